/**
 * Keeps the account's projects on the phone: downloaded whole once a day or when asked, adapted at once when the account's
 * rights change. What is no longer granted is removed; work that was not sent stays.
 */
import { rememberTrainingProject } from '../../accounts/accountAccess';
import { authedRequest } from '../../accounts/authedRequest';
import { createNativeDefinitionCache } from '../../definitions/definitionCache';
import { isRecord } from '../../lib/guards';
import type { AccessProject, AccessSummary, IntakeAction } from '../../model/access';
import { ApiError } from '../../model/errors';
import type { FormOptions, PrefillPolicy, ProjectUnits, ReferencePack, ReferenceSite } from '../../model/referenceData';
import type { StoreHandle } from '../../model/storeHandle';
import { parseAccessSummary } from '../../server/accessSummary';
import { ACCESS_PATH, INTAKE_API } from '../../server/api';
import { ErrorCode } from '../../server/errorCodes';
import { withTrainingCollection } from '../../server/training';
import { deleteMeta, getMeta, setMeta } from '../../store/db/meta';
import { projectIds } from '../../store/drafts/draftLists';
import { isProjectOpen } from '../../store/drafts/openDrafts';
import { purgeProjectData } from '../../store/projectPurge';
import { rememberCollectionGate } from './collectionGate';
import { recordPausedProjects } from './pausedProjects';
import { fetchTranslation, translationKey, versionOf } from './questionnaireTranslations';
import {
  exposedPack,
  instrumentCodeOf,
  isCompatibleBootstrap,
  isCompletePack,
  isFreshPack,
  isIntakeMode,
  PACK_VERSION,
  PARTIAL_PACK,
  REFERENCE_MAX_AGE_MS,
  readStoredPack,
  type StoredEntry,
  type StoredReferencePack,
  storePack,
  translatedLocales,
  validBootstrapShape,
} from './referencePack';

const BOOTSTRAP = 'bootstrap';
const PROJECT = 'project';
const UNITS = 'units';
const ATTEMPT_AT = 'referenceDataAttemptAt';
const TRAINING_PROJECT = 'training.project_id';
/** What a server leaves out that has no start values to give. */
const NO_PREFILL = { direct: {}, units: {}, answer_fields: {}, locked_fields: [] };
const INTERVIEWER = 'interviewer';

/** The account's training project as the store knows it; with an account, its requests are marked from now on. */
export async function trainingProjectOnPhone(db: StoreHandle, accountId?: string): Promise<string | undefined> {
  const stored = await getMeta(db, TRAINING_PROJECT);
  const projectId = typeof stored === 'string' && stored ? stored : undefined;
  if (accountId) rememberTrainingProject(accountId, projectId);
  return projectId;
}

async function keepTrainingProject(db: StoreHandle, accountId: string, { training }: AccessSummary): Promise<void> {
  if (training?.project_id) {
    rememberTrainingProject(accountId, training.project_id);
    await setMeta(db, TRAINING_PROJECT, training.project_id);
  } else {
    await trainingProjectOnPhone(db, accountId).catch(() => {});
  }
}

// The training project arrives unchecked, so its parts may be missing.
const mayAct = ({ actions }: Partial<AccessProject>, action: IntakeAction) => (actions?.[action]?.length ?? 0) > 0;

const whereInterviewing = ({ projects }: AccessSummary) => projects.filter((project) => mayAct(project, 'interview'));

const interviewSites = ({ project_id, sites = [] }: Partial<AccessProject>, mode: ReferenceSite['web_intake_mode']) =>
  sites
    .filter(({ roles }) => roles.includes(INTERVIEWER))
    .map(({ site_id, site_name }) => ({ project_id: project_id ?? '', site_id, site_name, web_intake_mode: mode }));

const unitsOf = ({ has_tree, levels = [], units = [] }: Partial<AccessProject>): ProjectUnits =>
  has_tree
    ? { scoped: true, levels, units: units.filter((unit) => !unit.selectable || unit.roles.includes(INTERVIEWER)) }
    : { scoped: false, levels: [], units: [] };

async function requestRecord(accountId: string, projectId: string, path: string, failure: string) {
  const { body } = await authedRequest(accountId, path, { projectId });
  if (!isRecord(body)) throw new Error(failure);
  return body;
}

export const fetchProjectFormOptions = (accountId: string, projectId: string): Promise<FormOptions> =>
  requestRecord(
    accountId,
    projectId,
    `/api/v1/organization/${encodeURIComponent(projectId)}/form-options`,
    'invalid_form_options',
  );

async function loadProject(accountId: string, db: StoreHandle, access: AccessProject): Promise<StoredEntry> {
  const { project_id, project_name, smartva_targets } = access;
  const form_options = await fetchProjectFormOptions(accountId, project_id);
  const policyPath = `${INTAKE_API}/projects/${encodeURIComponent(project_id)}/prefill-policy`;
  const policy = await requestRecord(accountId, project_id, policyPath, 'invalid_prefill_policy');
  const { web_intake_mode, instrument_version, definition_sha256 } = form_options;
  // A project without a questionnaire of its own names neither: it is interviewed with the built-in one.
  const usesBuiltIn = instrument_version == null && definition_sha256 == null;
  if (!isIntakeMode(web_intake_mode) || !(usesBuiltIn || typeof instrument_version === 'string')) {
    throw new Error('instrument_incompatible');
  }
  const project = {
    project_id,
    project_name,
    web_intake_mode,
    ...(smartva_targets && { smartva_targets }),
    sites: interviewSites(access, web_intake_mode),
    form_options,
    prefill_policy: { ...NO_PREFILL, ...(policy as PrefillPolicy) },
  };
  const translations: StoredEntry['translations'] = {};
  for (const locale of translatedLocales(project)) {
    const version = versionOf(project, locale);
    const code = instrumentCodeOf(project);
    translations[locale] = (await fetchTranslation(accountId, db, project_id, code, locale, version)) ?? null;
  }
  return { project, units: unitsOf(access), translations };
}

/** Clears away what the account may no longer see, and notes where unsent work is left behind. */
async function withdrawProjects(
  accountId: string,
  db: StoreHandle,
  access: AccessSummary,
  stored: StoredReferencePack | undefined,
): Promise<void> {
  const { projects } = access;
  const storedProjects = stored?.projects.map(({ project }) => project) ?? [];
  const local = new Set([...(await projectIds(db)), ...storedProjects.map(({ project_id }) => project_id)]);
  const collecting = projects.filter((project) => mayAct(project, 'interview') || mayAct(project, 'register_death'));
  const kept = new Set(collecting.map(({ project_id }) => project_id));
  const definitions = createNativeDefinitionCache(db, accountId);
  for (const projectId of local) {
    // With an interview open, it waits for the next refresh.
    if (!kept.has(projectId) && !isProjectOpen(projectId)) await purgeProjectData(db, projectId, definitions);
  }

  const interviewing = whereInterviewing(access);
  const names = [...storedProjects, ...projects].map((project) => [project.project_id, project.project_name] as const);
  await recordPausedProjects(db, local, new Set(interviewing.map(({ project_id }) => project_id)), new Map(names));
}

async function loadReferenceData(
  accountId: string,
  db: StoreHandle,
  known: AccessSummary | undefined,
): Promise<StoredReferencePack> {
  const access = withTrainingCollection(
    known ?? parseAccessSummary((await authedRequest(accountId, ACCESS_PATH)).body),
  );
  await keepTrainingProject(db, accountId, access);
  // A known one was stored when it arrived, with that time.
  if (!known) await rememberCollectionGate(db, access);
  const stored = await readStoredPack(db);
  await withdrawProjects(accountId, db, access, stored);

  const interviewing = whereInterviewing(access);
  const isGranted = (id: string) => interviewing.some(({ project_id }) => project_id === id);
  if (stored?.projects.some(({ project }) => !isGranted(project.project_id))) {
    await storePack(db, {
      ...stored,
      bootstrap: {
        ...stored.bootstrap,
        user: access.user,
        projects: stored.bootstrap.projects.filter(({ project_id }) => isGranted(project_id)),
      },
      projects: stored.projects.filter(({ project }) => isGranted(project.project_id)),
      bundledInstrumentVersion: PARTIAL_PACK,
      readyAt: 0,
    });
  }
  await deleteMeta(db, [UNITS, PROJECT]); // of versions that knew one project only
  if (interviewing.length === 0) throw new ApiError(403, ErrorCode.NO_COLLECTION_ACCESS);

  const projects = await Promise.all(interviewing.map((project) => loadProject(accountId, db, project)));
  const bootstrap = {
    user: access.user,
    instrument_version: projects[0]?.project.form_options.instrument_version ?? '',
    projects: projects.map(({ project }) => project),
  };
  if (!isCompatibleBootstrap(bootstrap)) throw new Error('instrument_incompatible');
  return { bootstrap, projects, bundledInstrumentVersion: PACK_VERSION, readyAt: Date.now() };
}

async function storeProjects(db: StoreHandle, projects: readonly StoredEntry[]): Promise<void> {
  for (const { project, units, translations = {} } of projects) {
    const { project_id } = project;
    await setMeta(db, PROJECT, project, project_id);
    await setMeta(db, UNITS, units, project_id);
    for (const [locale, translation] of Object.entries(translations)) {
      const key = translationKey(instrumentCodeOf(project), locale, versionOf(project, locale));
      if (translation) await setMeta(db, key, translation, project_id);
    }
  }
}

const restoreDefinitions = (accountId: string, db: StoreHandle, projects: readonly { project_id: string }[]) => {
  const definitions = createNativeDefinitionCache(db, accountId);
  for (const { project_id } of projects) definitions.restoreProject(project_id);
};

export interface ReferenceRefresh {
  force?: boolean | undefined;
  /** A forced download that is already under way will do: for whoever asks without knowing of a change. */
  join?: boolean | undefined;
  /** What the server said right before that the account may do; without it the download asks. */
  access?: AccessSummary | undefined;
}

/** After a failed download: what an unforced refresh may still go by. */
async function packWithoutNetwork(
  db: StoreHandle,
  before: StoredReferencePack | undefined,
): Promise<StoredReferencePack | undefined> {
  const now = await readStoredPack(db);
  const bootstrap: unknown = now?.bootstrap;
  if (isCompletePack(now)) return now;
  if (!isCompletePack(before)) return undefined;
  if (!validBootstrapShape(bootstrap)) return before;
  const left = new Set(bootstrap.projects.map(({ project_id }) => project_id));
  return before.bootstrap.projects.every(({ project_id }) => left.has(project_id)) ? before : undefined;
}

async function refreshOnce(
  accountId: string,
  db: StoreHandle,
  { force = false, access }: ReferenceRefresh,
): Promise<ReferencePack> {
  const stored = await readStoredPack(db);
  if (!force) {
    if (isCompletePack(stored) && isFreshPack(stored)) return exposedPack(stored);
    const sinceAttempt = Date.now() - Number(await getMeta(db, ATTEMPT_AT));
    if (sinceAttempt >= 0 && sinceAttempt < REFERENCE_MAX_AGE_MS) {
      if (isCompletePack(stored)) return exposedPack(stored);
      throw new Error('reference_refresh_throttled');
    }
  }
  let pack: StoredReferencePack;
  try {
    pack = await loadReferenceData(accountId, db, access);
  } catch (error) {
    if (!(error instanceof TypeError)) throw error; // every network failure is one
    await setMeta(db, ATTEMPT_AT, Date.now());
    const usable = force ? undefined : await packWithoutNetwork(db, stored);
    if (!usable) throw error;
    return exposedPack(usable);
  }
  await setMeta(db, BOOTSTRAP, pack.bootstrap);
  await storeProjects(db, pack.projects);
  // Last, so that a complete pack always finds its parts.
  await storePack(db, { ...pack, ...exposedPack(pack), translationsStored: true });
  await setMeta(db, ATTEMPT_AT, 0);
  restoreDefinitions(accountId, db, pack.bootstrap.projects);
  return exposedPack(pack);
}

interface Flight {
  running: Promise<ReferencePack>;
  forced: boolean;
  /** A forced refresh that waits for the running one. */
  next?: Promise<ReferencePack>;
}

const flightsByStore = new WeakMap<StoreHandle, Map<string, Flight>>();

/**
 * Gives the account's projects, downloaded again when they are old or `force` is set. One download at a time: a forced
 * call waits for the running one and then downloads anew, the others join.
 */
export function refreshReferenceData(
  accountId: string,
  db: StoreHandle,
  options: ReferenceRefresh = {},
): Promise<ReferencePack> {
  const flights = flightsByStore.get(db) ?? new Map<string, Flight>();
  flightsByStore.set(db, flights);
  const start = (refresh: ReferenceRefresh) => {
    const flight: Flight = {
      running: refreshOnce(accountId, db, refresh).finally(() => {
        if (flight.next === undefined) flights.delete(accountId);
      }),
      forced: refresh.force === true,
    };
    flights.set(accountId, flight);
    return flight.running;
  };
  const flight = flights.get(accountId);
  if (!flight) return start(options);
  if (options.force && !(options.join && flight.forced)) {
    const again = () => start({ force: true });
    flight.next ??= flight.running.then(again, again);
  }
  return flight.next ?? flight.running;
}

export const refreshBootstrap = (accountId: string, db: StoreHandle): Promise<ReferencePack> =>
  refreshReferenceData(accountId, db, { force: true });

/** Applies new rights to the stored projects; undefined when there is nothing to apply them to. */
export async function reconcileReferenceAccess(
  db: StoreHandle,
  summary: AccessSummary,
): Promise<ReferencePack | undefined> {
  const access = withTrainingCollection(summary);
  const accountId = access.user.user_id;
  await keepTrainingProject(db, accountId, access);
  const stored = await readStoredPack(db);
  await withdrawProjects(accountId, db, access, stored);
  const interviewing = whereInterviewing(access);
  restoreDefinitions(accountId, db, interviewing);
  if (interviewing.length === 0 || !isCompletePack(stored)) return undefined;

  const projects = stored.projects.flatMap((entry) => {
    const granted = interviewing.find(({ project_id }) => project_id === entry.project.project_id);
    if (!granted) return [];
    const { smartva_targets: _, ...project } = entry.project;
    return [
      {
        ...entry,
        project: {
          ...project,
          ...(granted.smartva_targets && { smartva_targets: granted.smartva_targets }),
          sites: interviewSites(granted, project.web_intake_mode),
        },
        units: unitsOf(granted),
      },
    ];
  });
  const bootstrap = { ...stored.bootstrap, user: access.user, projects: projects.map(({ project }) => project) };
  if (!isCompatibleBootstrap(bootstrap)) throw new Error('instrument_incompatible');
  const pack = { ...stored, bootstrap, projects, readyAt: Date.now() };
  await storePack(db, pack);
  await setMeta(db, BOOTSTRAP, bootstrap);
  await storeProjects(db, exposedPack(pack).projects);
  return exposedPack(pack);
}
