// What the server lets a user do, in plain labels, kept for when the phone is offline.
import { type Checked, createChecks, passes } from '../../lib/check';
import { parseTime } from '../../lib/dates';
import { isRecord, isSha256, isText } from '../../lib/guards';
import type { AccessGrant, AccessProject, AccessSummary } from '../../model/access';
import type { Slot } from '../../model/account';
import { malformedReply } from '../../model/errors';
import type { ReferencePack } from '../../model/referenceData';
import { offlineCodingProjectIds } from '../../server/variant';
import { accessLabel, SEPARATOR } from './accessLabels';

/** A saved profile counts only while all of this is unchanged. */
export interface ProfileIdentity {
  slot: Slot;
  server: string;
  userId: string;
  /**
   * A digest of the access summary. When the user's access changes, so does this, and the saved
   * profile stops matching.
   */
  accessDigest: string;
}

const MAX_ENTRIES = 1000;
/**
 * Counts UTF-16 units, not bytes; a text of exactly 4000 still passes.
 */
const MAX_TEXT = 4000;
/**
 * Limits the whole profile as JSON text, 256 × 1024 characters. It is needed beside the other
 * limits, since 1000 projects with texts of 4000 each would pass those and still be huge.
 */
const MAX_JSON = 262_144;
/**
 * Keeps a value the server left out apart from one it gave as 'Off' or 'Disabled'.
 */
const NOT_SUPPLIED = 'Not supplied by server';

const { shape, string, listOf, where, oneOf, guard } = createChecks((path) => new Error(path));
const text = where(string, ({ length }) => length <= MAX_TEXT);
const texts = where(listOf(text), ({ length }) => length <= MAX_ENTRIES);
const profileProject = shape({
  id: text,
  name: text,
  rights: texts,
  intake: text,
  codingMode: text,
  classification: text,
  selfCoding: text,
  localCoding: text,
  codingScope: text,
});
/**
 * Guards what is read back as well as what is about to be saved. A changed field makes older saved
 * profiles fail here, and they are then treated as absent until the next online load.
 */
const savedProfile = shape({
  schema: oneOf(1),
  slot: oneOf('active', 'demo'),
  server: string,
  userId: string,
  accessDigest: guard(isSha256),
  refreshedAt: where(string, (time) => !Number.isNaN(parseTime(time))),
  name: string,
  roles: texts,
  codingLanguages: texts,
  projects: where(listOf(profileProject), ({ length }) => length <= MAX_ENTRIES),
});

export type ProfileProject = Checked<typeof profileProject>;
export type SavedAccessProfile = Checked<typeof savedProfile>;

/**
 * Looks for the most exact name first and ends with a general phrase. For a unit that is the
 * grant's own unit_name, then the project's list by id, then 'Assigned unit'. The || also skips
 * empty names, which ?? would keep.
 */
function scopeOf({ scope, unit_name, org_unit_id, site_id }: AccessGrant, { units, sites, actions }: AccessProject) {
  if (scope === 'project') return 'Whole project';
  if (scope === 'org_unit')
    return unit_name || units?.find((unit) => unit.org_unit_id === org_unit_id)?.unit_name || 'Assigned unit';
  const nameIn = (places: { site_id: string; site_name: string }[]) =>
    places.find((place) => place.site_id === site_id)?.site_name;
  // A site missing from the project's own list may still be named among the places for interviews
  // or death registration, so those are searched next.
  return nameIn(sites) || nameIn([...actions.interview, ...actions.register_death]) || 'Assigned site';
}

/**
 * An active coder grant for the project with codes true gives 'Coder · Whole project · Coding
 * allowed'. The same grant when inactive gives 'Coder · Whole project · Inactive · Coding
 * unavailable'. Without a codes field there is no part about coding at all, as the filter drops
 * the false values.
 */
const rightOf = (grant: AccessGrant, project: AccessProject): string =>
  [
    accessLabel(grant.role),
    scopeOf(grant, project),
    !grant.active && 'Inactive',
    grant.codes !== undefined && (grant.active && grant.codes ? 'Coding allowed' : 'Coding unavailable'),
    grant.source === 'self_coding' && 'Self-coding',
  ]
    .filter(Boolean)
    .join(SEPARATOR);

function projectEntry(project: AccessProject, codesLocally: boolean): ProfileProject {
  const { settings, self_coding } = project;
  const offline = self_coding?.offline_coding;
  const scope = settings?.coding_scope;
  // Used when there is no coding scope: settings without one mean the whole project, but missing
  // settings say nothing. With a scope of level_code 'L2' and above_mode 'off' the text is 'L2 ·
  // Off'.
  const wholeScope = settings ? 'Whole project' : NOT_SUPPLIED;
  return {
    id: project.project_id,
    name: project.project_name,
    rights: project.grants.map((grant) => rightOf(grant, project)),
    intake: settings ? accessLabel(settings.web_intake_mode) : NOT_SUPPLIED,
    codingMode: offline ? accessLabel(offline.project_mode) : NOT_SUPPLIED,
    classification: offline?.icd_classification.toUpperCase() ?? NOT_SUPPLIED,
    selfCoding: self_coding ? (self_coding.enabled ? 'Enabled' : 'Disabled') : NOT_SUPPLIED,
    localCoding: codesLocally ? 'Eligible' : 'Unavailable',
    codingScope: scope ? scope.level_code + SEPARATOR + accessLabel(scope.above_mode) : wholeScope,
  };
}

/**
 * Turns the summary into labels but doesn't test the limits on length; saveProfile passes the
 * result through parseSavedAccessProfile before storing it.
 */
export function projectAccessProfile(summary: AccessSummary, identity: ProfileIdentity): SavedAccessProfile {
  const { slot, server, userId, accessDigest } = identity;
  if (summary.user.user_id !== userId) throw malformedReply();
  // Worked out once for the whole summary, then looked up by id for each project's localCoding.
  const codedLocally = offlineCodingProjectIds(summary);
  return {
    schema: 1,
    slot,
    server,
    userId,
    accessDigest,
    refreshedAt: new Date().toISOString(),
    name: summary.user.name,
    roles: [...(summary.is_admin ? ['admin'] : []), ...summary.roles].map(accessLabel),
    codingLanguages: summary.user.coding_languages ?? [],
    projects: summary.projects.map((project) => projectEntry(project, codedLocally.includes(project.project_id))),
  };
}

/**
 * Returns undefined instead of throwing, so the caller decides what a bad profile means:
 * saveProfile reports a malformed reply, loadAccessProfile an unavailable profile.
 */
export function parseSavedAccessProfile(value: unknown, identity: ProfileIdentity): SavedAccessProfile | undefined {
  // Compares each identity field with the saved field of the same name, so a field added to
  // ProfileIdentity must also be written into the profile or nothing will ever match.
  if (!isRecord(value) || Object.entries(identity).some(([name, own]) => value[name] !== own)) return undefined;
  return passes(savedProfile, value) && JSON.stringify(value).length <= MAX_JSON
    ? (value as SavedAccessProfile)
    : undefined;
}

/**
 * A default locale with code 'en' and label 'English' gives 'English (en) · Default'; several
 * locales are joined with commas.
 */
export function profileQuestionnaireLanguages(
  projectId: string,
  reference: ReferencePack | undefined,
): string | undefined {
  const options = reference?.projects.find(({ project }) => project.project_id === projectId)?.project.form_options;
  const locales = options?.available_locales;
  if (!Array.isArray(locales) || locales.length === 0) return undefined;
  // One malformed entry drops the whole list, so a partial list is never passed off as complete.
  if (!locales.every((locale) => isRecord(locale) && isText(locale.code) && isText(locale.label))) return undefined;
  return locales
    .map(({ code, label, under_review }) =>
      [`${label} (${code})`, code === options?.default_locale && 'Default', under_review && 'Under review']
        .filter(Boolean)
        .join(SEPARATOR),
    )
    .join(', ');
}
