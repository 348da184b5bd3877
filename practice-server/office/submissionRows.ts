// The submissions of the data-management page. Counts, list, panels and exports all take theirs from `submissionsOf`,
// and so agree for every filter that they share.
import type { Context } from 'hono';
import {
  AGE_GROUPS,
  ODK_STATUSES,
  ODK_SYNC_VALUES,
  SMARTVA_VALUES,
  WORKFLOW_VALUES,
} from '../../src/reports/data/dataVocabulary';
import { type Check, oneOf, optional, text } from '../checks';
import { answersOfCase, maskedId } from '../coding/casePages';
import { covers, type Practice, queryOf } from '../practice';
import type { Role } from '../state';
import { type CaseFacts, PENDING_CODING, type Reader, readerOf, visibleCases } from './caseFacts';

/**
 * Days in this form sort as text in order of time, which the date tests below rely on.
 */
const day = optional(text(/^\d{4}-\d{2}-\d{2}$/, 'a date'));
const FILTERS = {
  project: optional(text()),
  site: optional(text()),
  date_from: day,
  date_to: day,
  odk_status: optional(oneOf(...ODK_STATUSES)),
  smartva: optional(oneOf(...SMARTVA_VALUES)),
  age_group: optional(oneOf(...AGE_GROUPS)),
  gender: optional(text()),
  odk_sync: optional(oneOf(...ODK_SYNC_VALUES)),
  workflow: optional(oneOf(...WORKFLOW_VALUES)),
};
/**
 * Kept out of the common filters: a query takes it only where a caller passes it as `more`.
 */
export const SEARCH = { search: optional(text()) };
export type Filters = Partial<Record<keyof typeof FILTERS | 'search' | 'visit_note' | 'org_unit', string | undefined>>;

export type Submission = CaseFacts & { row: ReturnType<typeof rowOf> };

/**
 * Names, review comments and the visit's address depend on `seesPeople`. Their fields stay in the
 * row, as null or an empty list, so its shape is the same for every reader. A case without an ODK
 * record has a null review state, which differs from 'no_review_state', for a record that has none
 * yet.
 */
function rowOf({ state: { users } }: Practice, facts: CaseFacts, seesPeople: boolean, files: number) {
  const { interview, coded } = facts;
  const { odk, work } = interview;
  // Gives null for a missing user id, an unknown user and a reader who may not see people.
  const nameOf = (userId = '') => (seesPeople && users.get(userId)?.name) || null;
  const note = facts.death?.oversight?.visit_note;
  const flagged = facts.state === 'not_codeable_by_data_manager';
  return {
    va_sid: interview.va_sid,
    va_uniqueid_masked: maskedId(interview),
    project_id: facts.project_id,
    site_id: facts.site_id,
    va_submission_date: facts.submitted_at,
    va_data_collector: nameOf(interview.user_id),
    attachment_count: files,
    has_smartva: facts.smartva === 'available',
    has_smartva_failed: facts.smartva === 'failed',
    va_odk_reviewstate: odk ? (odk.review_state ?? 'no_review_state') : null,
    va_odk_reviewcomments: seesPeople ? (odk?.comments.map((body) => ({ body })) ?? []) : [],
    analytics_age_band: facts.age_band,
    va_deceased_gender: facts.sex,
    odk_sync_status: odk?.missing ? 'missing_in_odk' : 'in_sync',
    form_source: odk ? 'odk' : 'web',
    // The page has one state for all that can't be analysed: refused, broken off, or nobody to ask.
    workflow_state: facts.state === 'screening_pending' ? 'consent_refused' : facts.state,
    revision_requested: odk?.revision_requested ?? false,
    coded_on: coded?.at ?? null,
    coded_by: nameOf(coded?.user_id),
    va_dmreview_createdat: (flagged && work.events.at(-1)?.at) || null,
    va_consent: String(answersOfCase(interview).Id10013 ?? '') || null,
    visit_note: note ? { date: note.date, address: seesPeople ? note.address : null, redacted: !seesPeople } : null,
  };
}

export function visibleSubmissions(practice: Practice, reader: Reader): Submission[] {
  // Attachments are counted once by draft, rather than searched again for each case. A draft
  // without files isn't in the map and counts as 0.
  const files = new Map<string, number>();
  for (const { draft_id } of practice.state.attachments.values()) files.set(draft_id, (files.get(draft_id) ?? 0) + 1);
  return visibleCases(practice, reader).map((facts) => ({
    ...facts,
    row: rowOf(practice, facts, reader.seesPeople(facts), files.get(facts.interview.draft_id) ?? 0),
  }));
}

/** A refusal has no SmartVA result, and lacks none either. */
const smartvaOf = ({ row, smartva }: Submission) => (row.workflow_state === 'consent_refused' ? null : smartva);

/**
 * The type demands a test for every key of `Filters`, so a filter added there without one doesn't
 * compile.
 */
const TESTS: Record<keyof Filters, (submission: Submission, wanted: string) => boolean> = {
  // Searches the row, not the facts: where names are withheld they are null here, and a search
  // can't find a case by them.
  search: ({ row }, wanted) =>
    [row.va_uniqueid_masked, row.va_data_collector, row.coded_by].some((value) =>
      value?.toLowerCase().includes(wanted.toLowerCase()),
    ),
  // Takes a list: 'RIVER,HILLS' keeps the cases of either project.
  project: ({ project_id }, wanted) => wanted.split(',').includes(project_id),
  site: ({ site_id }, wanted) => wanted.split(',').includes(site_id),
  // Compares the day alone, so both ends count: a submission at '2024-05-01T09:30' passes with
  // '2024-05-01' as `date_from` and as `date_to`.
  date_from: ({ submitted_at }, wanted) => submitted_at.slice(0, 10) >= wanted,
  date_to: ({ submitted_at }, wanted) => submitted_at.slice(0, 10) <= wanted,
  odk_status: ({ row }, wanted) => row.va_odk_reviewstate === wanted,
  smartva: (submission, wanted) => smartvaOf(submission) === wanted,
  age_group: ({ age_band }, wanted) => age_band === wanted,
  gender: ({ sex }, wanted) => sex?.toLowerCase() === wanted.toLowerCase(),
  // The value 'all' lifts the default that `submissionsOf` sets.
  odk_sync: ({ row }, wanted) => wanted === 'all' || row.odk_sync_status === wanted,
  // 'pending_coding' stands for a group of states, and 'coded' asks whether there is a coding,
  // whatever the state is called. Other values are compared with the row's state, so
  // 'consent_refused' also finds the cases in 'screening_pending'.
  workflow({ row, state, coded }, wanted) {
    if (wanted === 'pending_coding') return PENDING_CODING.includes(state);
    return wanted === 'coded' ? coded !== null : row.workflow_state === wanted;
  },
  // Being given is enough; the wanted value isn't looked at.
  visit_note: ({ row }) => row.visit_note !== null,
  // Both units are sought in the case's own project. A case without a unit, or a unit of another
  // project, doesn't match.
  org_unit({ project, org_unit_id }, wanted) {
    const [above, own] = [wanted, org_unit_id].map((id) => project.units.find((unit) => unit.org_unit_id === id));
    return !!above && !!own && covers(above, own);
  },
};

export function narrowed(submissions: Submission[], filters: Filters): Submission[] {
  // Goes by the keys of `TESTS`, so other parameters of the query are passed over. An empty value
  // counts as not given, and with no filter given everything is kept.
  const given = (Object.keys(TESTS) as (keyof Filters)[]).filter((key) => filters[key]);
  return submissions.filter((submission) => given.every((key) => TESTS[key](submission, filters[key] as string)));
}

/** Checks the right and the query, which may hold `more` than the common filters. */
export function submissionsOf<More extends Record<string, Check<unknown>>>(
  c: Context,
  practice: Practice,
  roles: Role[],
  more: More,
) {
  const reader = readerOf(c, practice, roles);
  const asked = queryOf(c, { ...FILTERS, ...more });
  // Cases missing in ODK are left out unless asked for. Web forms have no ODK record and count as
  // in sync. `asked` keeps the query as it came, without this default.
  const filters = { ...asked, odk_sync: asked.odk_sync ?? 'in_sync' } as Filters;
  const visible = visibleSubmissions(practice, reader);
  return { asked, filters, visible, found: narrowed(visible, filters) };
}

/** In the order in which the keys first occur. */
export function groupedBy<Item, Key>(items: readonly Item[], keyOf: (item: Item) => Key): [Key, [Item, ...Item[]]][] {
  const groups = new Map<Key, [Item, ...Item[]]>();
  for (const item of items) {
    const key = keyOf(item);
    // `push` returns the new length, which is never 0, so the condition holds only when the key
    // has no group yet. Items keyed a, b, a give two groups: a with two items, then b with one.
    if (!groups.get(key)?.push(item)) groups.set(key, [item]);
  }
  return [...groups];
}
