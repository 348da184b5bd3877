// Where an account may register a death, which of these places a registration begins with, and where it also interviews.
import type { AccessSummary } from '../../model/access';
import type { ReferencePack } from '../../model/referenceData';
import { hasInterviewRegistrationAccess } from '../../server/accessSummary';
import { registersDeaths, startsDirectly, targetsFrom } from '../../sync/reference/interviewTargets';
import { type ChainLookup, chainLookup, type Place, type SiteTarget, samePlace } from '../fields/sitePicker';
import { registrationTargetsFromAccess } from './registrationFields';

interface OfferedProject {
  project_id: string;
  project_name: string;
}

export interface RegistrationPlaces {
  projects: OfferedProject[];
  /** Of all these projects. */
  targets: SiteTarget[];
  chainOf: ChainLookup;
  /** They are the training project's. */
  practising: boolean;
}

export const NO_PLACES: RegistrationPlaces = { projects: [], targets: [], chainOf: () => undefined, practising: false };

/** What the phone knows of the account's projects: what the server has just said, or its own older copy. */
export interface KnownProjects {
  access?: AccessSummary | undefined;
  pack?: ReferencePack | undefined;
  /** The project in which the account practises. */
  trainingId?: string | undefined;
}

type Places = Omit<RegistrationPlaces, 'practising'>;

function fromAccess(access: AccessSummary, practising: boolean): Places {
  const { projects, training } = access;
  const listed = practising
    ? [training?.project]
    : projects.filter(({ project_id }) => project_id !== training?.project_id);
  const offered = listed.flatMap((project) => {
    const { project_id, project_name = '', actions } = project ?? {};
    return project_id && actions?.register_death?.length ? [{ project_id, project_name }] : [];
  });
  return {
    projects: offered,
    targets: registrationTargetsFromAccess(access, practising ? 'training' : 'normal').filter(({ projectId }) =>
      offered.some(({ project_id }) => project_id === projectId),
    ),
    chainOf: chainLookup(
      listed.flatMap((project) =>
        project?.project_id ? [{ projectId: project.project_id, units: project.units }] : [],
      ),
    ),
  };
}

function fromPack({ projects }: ReferencePack, isOffered: (projectId: string) => boolean): Places {
  const offered = projects.filter(({ project }) => isOffered(project.project_id) && registersDeaths(project));
  return {
    projects: offered.map(({ project: { project_id, project_name } }) => ({ project_id, project_name })),
    targets: offered.flatMap(({ project, units }) =>
      targetsFrom(project, units).filter(({ siteId }) => registersDeaths(project, siteId)),
    ),
    chainOf: chainLookup(projects.map(({ project, units }) => ({ projectId: project.project_id, units: units.units }))),
  };
}

/** Practice deaths and real ones never share a list of places. `wanted` is the project that the registration is for. */
export function registrationPlaces({ access, pack, trainingId }: KnownProjects, wanted?: string): RegistrationPlaces {
  const training = access ? (access.training?.project_id ?? undefined) : trainingId;
  const placesWhere = (practising: boolean): Places => {
    if (access) return fromAccess(access, practising);
    return pack ? fromPack(pack, (projectId) => (projectId === training) === practising) : NO_PLACES;
  };
  const of = (practising: boolean): RegistrationPlaces => ({ ...placesWhere(practising), practising });
  if (wanted) return of(wanted === training || wanted === trainingId);
  const [real, practice] = [of(false), of(true)];
  return real.projects.length > 0 || practice.projects.length === 0 ? real : practice;
}

/**
 * The project that a registration begins with. `named` are those that it was meant for, the strongest first; while none of
 * them is offered, another one is never taken without being asked for.
 */
export function firstProject(
  projects: readonly OfferedProject[],
  named: readonly (string | undefined)[],
): string | undefined {
  const wanted = named.filter(Boolean);
  const found = wanted.find((id) => projects.some(({ project_id }) => project_id === id));
  return found ?? (wanted.length === 0 && projects.length === 1 ? projects[0]?.project_id : undefined);
}

export const targetsOf = ({ targets }: RegistrationPlaces, projectId: string | undefined): SiteTarget[] =>
  targets.filter((target) => target.projectId === projectId);

interface PlaceChoice {
  places: RegistrationPlaces;
  projectId?: string | undefined;
  /** More places may still come. */
  isLoading: boolean;
}

/** Text key of what is still to be done before a registration has its place. */
export function placeToChoose({ places, projectId, isLoading }: PlaceChoice): string {
  if (targetsOf(places, projectId).length > 0) return 'siteUnitNotChosen';
  if (places.projects.length > 1 && !projectId) return 'chooseProject';
  return isLoading ? 'loading' : 'noSites';
}

/** The place of a registration that was stored before; also when the account no longer has it on its list. */
export const storedTarget = (targets: readonly SiteTarget[], projectId: string, place: Place): SiteTarget =>
  targets.find((target) => samePlace(target, place)) ?? {
    key: 'existing',
    label: place.siteId,
    projectId,
    siteId: place.siteId,
    orgUnitId: place.orgUnitId ?? undefined,
  };

/** Whether an interview may begin there on this phone. */
export function isInterviewPlace(target: SiteTarget, { pack, access }: KnownProjects): boolean {
  const entry = pack?.projects.find(({ project }) => project.project_id === target.projectId);
  const isKnown = targetsFrom(entry?.project, entry?.units).some((place) => samePlace(place, target));
  return isKnown && mayInterview(target, access);
}

/** Whether an interview may begin there without a registered death. */
export const isDirectPlace = (target: SiteTarget, known: KnownProjects): boolean => {
  const entry = known.pack?.projects.find(({ project }) => project.project_id === target.projectId);
  return startsDirectly(entry?.project, target.siteId) && isInterviewPlace(target, known);
};

const mayInterview = ({ projectId, siteId, orgUnitId }: SiteTarget, access: AccessSummary | undefined) =>
  !access || hasInterviewRegistrationAccess(access, projectId, siteId, orgUnitId);

/**
 * Whether a registration there waits in the queue, as the server answers it with a case to interview. That follows from the
 * access alone: the phone may not have the project's questionnaire yet.
 */
export const isQueuedPlace = (target: SiteTarget, known: KnownProjects): boolean =>
  known.access ? mayInterview(target, known.access) : isInterviewPlace(target, known);
