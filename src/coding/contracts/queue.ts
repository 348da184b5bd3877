// The coder's and the reviewer's lists, projects and counts.
import type { Check, Checked } from '../../lib/check';
import { checks, onlyTrue, optionalBoolean, optionalNullableString, optionalString } from './checks';

const { array, boolean, fail, guard, lenient, listOf, nullable, nullableString, number } = checks;
const { oneOf, record, shape, string, stringArray } = checks;

/**
 * Text, a number and null pass unchanged, so a reader must handle all three. A missing age is
 * undefined and is refused.
 */
const age = guard(
  (value): value is string | number | null => value === null || typeof value === 'string' || typeof value === 'number',
);
/**
 * Spread into the shapes of all three lists, together with the fields below, so that their rows
 * share the same identifying fields.
 */
const who = { va_deceased_age: age, va_sid: string, va_uniqueid_masked: string };
const whence = { va_form_id: string, project_id: string, site_id: string, va_submission_date: string };

const queueCase = shape({
  ...who,
  ...whence,
  va_data_collector: nullableString,
  va_deceased_gender: nullableString,
  va_narration_language: nullableString,
  va_reviewed_at: optionalString,
  recodeable: optionalBoolean,
});

const coderAvailableCase = shape({
  ...who,
  deceased_name: optionalNullableString,
  ...whence,
  va_data_collector: nullableString,
  va_deceased_gender: nullableString,
});

const codedCase = shape({
  ...who,
  ...whence,
  va_deceased_gender: nullableString,
  va_coding_date: string,
  va_code_status: string,
  recodeable: boolean,
  /** The interview changed after it was coded. */
  needs_recode: onlyTrue,
  recode_until: optionalNullableString,
  /** The server's verdict on a coding that was made on the phone. */
  server_status: lenient(oneOf('pending', 'refused')),
});

export type QueueCase = Checked<typeof queueCase>;
export type CoderAvailableCase = Checked<typeof coderAvailableCase>;
/**
 * `server_code` is not part of the row's shape; coderHistoryCase adds it to rows that have a
 * server status.
 */
export type CoderHistoryCase = Checked<typeof codedCase> & { server_code?: string | null };

/**
 * Checks the row first, then goes back to the raw value for the server's code, which counts only
 * beside a verdict. A row without a server status is returned without the field, even if the
 * server sent one.
 */
const coderHistoryCase: Check<CoderHistoryCase> = (value, path) => {
  const row = codedCase(value, path);
  if (!row.server_status) return row;
  // A missing code becomes null before the check, so with a server status the field is present as
  // text or null, and any other kind fails under its own path.
  return { ...row, server_code: nullableString(record(value, path).server_code ?? null, `${path}.server_code`) };
};

const paging = shape({ count: number, limit: number, offset: number, has_more: boolean });

/** `count` is the number of rows in this page, not a total. */
type Paging = Checked<typeof paging>;
export type CoderHistoryPage = Paging & { history: CoderHistoryCase[] };

/**
 * Builds the parser for one kind of page: `base` begins the names of failures, `list` is the key
 * that holds the rows, and `row` checks each of them. The parser it returns needs the limit and
 * offset of the request, so that a reply to a different page is refused instead of being shown in
 * the wrong place.
 */
const pageOf =
  <List extends string, Row>(base: string, list: List, row: Check<Row>) =>
  (reply: unknown, limit: number, offset: number) => {
    const sent = record(reply, base)[list];
    // Tested before the rows are checked, so an oversized list is refused without walking through
    // it.
    if (Array.isArray(sent) && sent.length > limit) fail(`${base}.paging`);
    const rows = array(sent, `${base}.${list}`, row);
    const page = paging(reply, base);
    // With limit 20 and offset 40, a page of 7 rows must say count 7, limit 20 and offset 40. A
    // short page is fine as long as its count agrees with its rows.
    if (page.count !== rows.length || page.limit !== limit || page.offset !== offset) fail(`${base}.paging`);
    // The computed key loses its literal type, so the assertion restores the link between the
    // list's name and its rows.
    return { [list]: rows, ...page } as Paging & Record<List, Row[]>;
  };

/**
 * The four parsers differ in the key of their list as well as in the row, so the key must match
 * what the endpoint sends.
 */
export const parseCoderQueue = pageOf('coding.available', 'forms', coderAvailableCase);
export const parseCoderHistory = pageOf('coding.history', 'history', coderHistoryCase);
export const parseReviewerQueue = pageOf('reviewing.available', 'cases', queueCase);
export const parseReviewerHistory = pageOf('reviewing.history', 'history', queueCase);

const projectOption = shape({ project_id: string, project_name: string });
/**
 * Kept as a plain set of checks because it is a whole reply for the reviewer and one part of the
 * coder's.
 */
const projectOptions = {
  project_options: listOf(projectOption),
  // A missing value is turned into null first, so readers have one way to see that there is no
  // last project.
  last_project_id: (value: unknown, path: string) => nullableString(value ?? null, path),
};
const reviewerProjects = shape(projectOptions);
const coderProjects = shape({ projects: stringArray, ...projectOptions, station_coding_disabled: onlyTrue });
/**
 * `allocation` is null or names one case by its `va_sid`; the three counts are required beside it
 * in either case.
 */
const reviewerStats = shape({
  allocation: nullable(shape({ va_sid: string })),
  in_scope: number,
  completed: number,
  available: number,
});

export type ProjectOptions = Checked<typeof reviewerProjects>;
export type CoderProjects = Checked<typeof coderProjects>;
export type ReviewerStats = Checked<typeof reviewerStats>;

export const parseCoderProjects = (reply: unknown): CoderProjects => coderProjects(reply, 'coding.projects');
export const parseReviewerProjects = (reply: unknown): ProjectOptions => reviewerProjects(reply, 'reviewing.projects');
export const parseReviewerStats = (reply: unknown): ReviewerStats => reviewerStats(reply, 'reviewing.stats');
