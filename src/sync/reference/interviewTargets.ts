/** Where and how new interviews of a project begin. */
import { builtInQuestionnaire } from '../../definitions/builtInQuestionnaire';
import { INSTRUMENT_CODE } from '../../definitions/definitionIdentity';
import type { ProjectUnits, ReferenceProject } from '../../model/referenceData';
import { instrumentCodeOf } from './referencePack';

/** One place where an interview may start: a site, or a unit of a site. */
export interface InterviewTarget {
  key: string;
  label: string;
  projectId: string;
  siteId: string;
  orgUnitId?: string | undefined;
  siteName: string;
  unitName?: string | undefined;
}

/** What the form engine's draft of a new interview says of its questionnaire. */
export interface DraftDefaults {
  instrumentId: string;
  instrumentVersion: string;
  currentSection: string;
}

export function targetsFrom(
  project: ReferenceProject | null | undefined,
  units: ProjectUnits | null | undefined,
): InterviewTarget[] {
  if (!project || !units) return [];
  const { project_id: projectId, sites } = project;
  const choices = units.units.filter((unit) => unit.selectable && unit.is_active !== false);
  return sites.flatMap(({ site_id: siteId, site_name }) => {
    const siteName = site_name || siteId;
    const site = { key: `${projectId}:${siteId}`, label: siteName, projectId, siteId, siteName };
    if (units.levels.length === 0) return [site];
    return choices.map(({ org_unit_id: orgUnitId, unit_name: unitName }) => ({
      ...site,
      key: `${site.key}:${orgUnitId}`,
      label: `${siteName} · ${unitName}`,
      orgUnitId,
      unitName,
    }));
  });
}

function takesIn(project: ReferenceProject | null | undefined, siteId: string | null | undefined, mode: string) {
  const sites = project?.sites.filter((site) => !siteId || site.site_id === siteId) ?? [];
  return sites.some((site) => [mode, 'both'].includes(site.web_intake_mode ?? project?.web_intake_mode ?? ''));
}

/** Can an interview begin there without a registered death? */
export const startsDirectly = (project: ReferenceProject | null | undefined, siteId?: string | null): boolean =>
  takesIn(project, siteId, 'direct');

export const registersDeaths = (project: ReferenceProject | null | undefined, siteId?: string | null): boolean =>
  takesIn(project, siteId, 'death_register');

export async function draftSyncDefaults(project: Pick<ReferenceProject, 'form_options'>): Promise<DraftDefaults> {
  if (instrumentCodeOf(project) !== INSTRUMENT_CODE) throw new Error('instrument_incompatible');
  const { id, version, sections } = await builtInQuestionnaire(project.form_options.enabled_extensions ?? []);
  const [first] = sections;
  if (!first) throw new Error('instrument_incompatible');
  return { instrumentId: id, instrumentVersion: version, currentSection: first.name };
}
