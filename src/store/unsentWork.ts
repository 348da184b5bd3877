// What still waits to be sent from an account, and why some of it cannot be.
import type { StoreHandle } from '../model/storeHandle';
import type { UnsentItem, UnsentKind, UnsentState, UnsentWorkSummary } from '../model/unsentWork';
import { META } from './db/metaKeys';
import { type SendErrorNote, sendRefusals } from './sendErrors';

/**
 * This caps only the item list of the summary. The counts are taken from the full arrays, so with
 * 60 items they still add up to 60 while 50 are listed.
 */
export const MAX_ITEMS = 50;
/** Outcomes with which an interview is sent although the form finds it incomplete. */
export const INCOMPLETE_OUTCOMES: readonly string[] = ['partially_completed', 'respondent_unavailable'];

/** Before an item's id, so that all items have keys of their own. */
const KEY_PREFIX: Record<UnsentKind, string> = {
  interview: 'd',
  attachment: 'f',
  registration: 'r',
  attempt: 'a',
  visit: 'a',
  revision: 'v',
};

/** An item before its send-error note is looked up by its id. */
interface Found {
  id: string;
  kind: UnsentKind;
  title: string;
  state: UnsentState;
  issue?: string | null | undefined;
  deathId?: string | undefined;
}

interface InterviewRow {
  id: string;
  unique_id: string | null;
  death_id: string | null;
  client_death_id: string | null;
  upload_issue: string | null;
  valid: number | null;
  outcome: unknown;
  /** It was sent, and waits for a coding that somebody has to finish or give up. */
  lacks_coding: number;
}
interface FileRow {
  id: string;
  draft_id: string;
  unique_id: string | null;
}
interface RegistrationRow {
  client_death_id: string;
  state: string;
  deceased_name: string | null;
}
interface ActionRow {
  client_id: string;
  kind: string;
  death_id: string | null;
  client_death_id: string | null;
  state: string;
}
interface RevisionRow {
  draft_id: string;
  state: string;
  refusal_code: string | null;
  va_sid: string | null;
  deceased_name: string | null;
  given: string | null;
  surname: string | null;
}

/**
 * A valid interview passes whatever its outcome. An invalid one passes only with an outcome from
 * INCOMPLETE_OUTCOMES, and the outcome is checked for being a string first because it is read out
 * of stored JSON and may be null or of another type.
 */
export const isUploadableVerdict = (valid: boolean, outcome: unknown): boolean =>
  valid === true || (typeof outcome === 'string' && INCOMPLETE_OUTCOMES.includes(outcome));

const short = (id: string) => id.slice(0, 8);

/** Sent, but without a coding for the answers that went; one that the server refused counts as none. */
const LACKS_CODING = `EXISTS (SELECT 1 FROM meta WHERE key = '${META.codingLeft}' || drafts.id AND NOT EXISTS (
  SELECT 1 FROM offline_coding c WHERE c.client_draft_id = drafts.id AND c.ucod_code IS NOT NULL
    AND lower(c.answers_sha256) = json_extract(meta.value, '$') AND c.updated_at IS NOT (
      SELECT json_extract(r.value, '$') FROM meta r WHERE r.key = '${META.codingRefused}' || drafts.id)))`;

/** Sent interviews that stayed for coding work that somebody has to finish or give up. */
export async function countCopiesForCoding(db: StoreHandle): Promise<number> {
  // The draft must be completed and free of an upload issue as well. An interview with an issue is
  // reported under that issue instead, just as interviewItem tests `sendable` before it looks at
  // `lacks_coding`.
  const found = await db.getFirstAsync<{ n: number }>(
    `SELECT COUNT(*) AS n FROM drafts WHERE completed = 1 AND upload_issue IS NULL AND ${LACKS_CODING}`,
  );
  return found?.n ?? 0;
}

/**
 * Several things can be wrong with one interview, but it gets one issue. The order is the stored
 * upload issue, then `not_ready`, then the missing coding, then the registration. An invalid
 * interview with an unlisted outcome whose registration is also stuck therefore shows `not_ready`.
 */
function interviewItem(row: InterviewRow, waitsInVain: (clientDeathId: string) => boolean): Found {
  // The death is known only by its local id so far. As soon as `death_id` is filled in, the state
  // of the registration no longer matters.
  const needsRegistration = Boolean(row.client_death_id) && !row.death_id;
  const sendable = !row.upload_issue && isUploadableVerdict(row.valid === 1, row.outcome);
  // The fallback to an empty string only satisfies the types, since `needsRegistration` already
  // implies a local id.
  const stranded = needsRegistration && waitsInVain(row.client_death_id ?? '');
  const item = { id: row.id, kind: 'interview', title: row.unique_id || short(row.id) } as const;
  if (sendable && row.lacks_coding) return { ...item, state: 'attention', issue: 'coding_not_sent' };
  return {
    ...item,
    state: !sendable || stranded ? 'attention' : needsRegistration ? 'waiting' : 'ready',
    issue: row.upload_issue || (sendable ? (stranded ? 'registration_not_sent' : null) : 'not_ready'),
  };
}

/**
 * An action that is not pending needs an edit, whatever its ids are. A pending one is ready with a
 * `death_id`, waits while its registration is pending, and is stranded otherwise, which includes
 * having neither id. `deathId` is passed on only for an action that needs an edit and whose death
 * is known.
 */
function actionItem(row: ActionRow, waitsInVain: (clientDeathId: string) => boolean): Found {
  const pending = row.state === 'pending';
  const stranded = !row.death_id && (!row.client_death_id || waitsInVain(row.client_death_id));
  return {
    id: row.client_id,
    kind: row.kind === 'visit' ? 'visit' : 'attempt',
    title: short(row.death_id || row.client_death_id || row.client_id),
    state: !pending || stranded ? 'attention' : row.death_id ? 'ready' : 'waiting',
    issue: pending ? (stranded ? 'registration_not_sent' : null) : 'needs_edit',
    ...(!pending && row.death_id && { deathId: row.death_id }),
  };
}

function withNote({ id, kind, title, state, issue, deathId }: Found, note: SendErrorNote | undefined): UnsentItem {
  // The note's reference wins over the issue worked out locally. The state is left as it was, so
  // an item can be `ready` and still carry the error of an earlier attempt.
  const error = note?.ref || issue;
  // Attempts and visits share the prefix `a`, so an attempt with the id `x1` gets the key `a:x1`.
  // Both are rows of `case_actions`, and their `client_id` has to be unique across the two kinds.
  // The conditional spreads leave a property out altogether when it has no value.
  return {
    key: `${KEY_PREFIX[kind]}:${id}`,
    kind,
    title,
    state,
    ...(error && { error }),
    ...(note?.message && { reason: note.message }),
    ...(deathId && { deathId }),
  };
}

/**
 * Everything is read first, then classified in memory. Interviews must come first, because
 * attachments take over their state, and the registrations must be indexed before that, because
 * interviews and actions depend on them.
 */
export async function summariseWork(db: StoreHandle): Promise<UnsentWorkSummary> {
  // The results are matched to the names by position, so a query that is added or moved needs the
  // same change in both lists. One failing query rejects the whole summary.
  const [interviews, registrations, actions, revisions, notes, open, files] = await Promise.all([
    db.getAllAsync<InterviewRow>(
      `SELECT id, unique_id, death_id, client_death_id, upload_issue, json_extract(completion, '$.valid') AS valid,
        json_extract(envelope, '$.data.interview_outcome') AS outcome, ${LACKS_CODING} AS lacks_coding
      FROM drafts WHERE completed = 1 AND project_id IS NOT NULL ORDER BY updated_at`,
    ),
    db.getAllAsync<RegistrationRow>(
      `SELECT client_death_id, state, json_extract(fields, '$.deceased_name') AS deceased_name
      FROM registrations ORDER BY created_at`,
    ),
    db.getAllAsync<ActionRow>(
      'SELECT client_id, kind, death_id, client_death_id, state FROM case_actions ORDER BY created_at, client_id',
    ),
    db.getAllAsync<RevisionRow>(
      `SELECT draft_id, state, json_extract(row_json, '$.refusal_code') AS refusal_code,
        json_extract(row_json, '$.va_sid') AS va_sid, json_extract(row_json, '$.deceased_name') AS deceased_name,
        json_extract(row_json, '$.prefill.deceased.givenNames') AS given,
        json_extract(row_json, '$.prefill.deceased.surname') AS surname
      FROM revision_drafts ORDER BY updated_at DESC, draft_id`,
    ),
    sendRefusals(db),
    db.getFirstAsync<{ n: number }>('SELECT COUNT(*) AS n FROM drafts WHERE completed = 0'),
    db.getAllAsync<FileRow>(
      `SELECT a.id, a.draft_id, d.unique_id FROM attachments a JOIN drafts d ON d.id = a.draft_id
      WHERE a.uploaded_at IS NULL AND d.completed = 1 ORDER BY a.created_at, a.id`,
    ),
  ]);

  const registrationStates = new Map(registrations.map(({ client_death_id, state }) => [client_death_id, state]));
  // A registration that is not in the map gives undefined, which counts as waiting in vain just
  // like one in another state than `pending`.
  const waitsInVain = (clientDeathId: string) => registrationStates.get(clientDeathId) !== 'pending';

  const found: Found[] = interviews.map((row) => interviewItem(row, waitsInVain));
  // This has to be built while `found` holds nothing but interviews, or ids of other kinds would
  // get into the map.
  const interviewStates = new Map(found.map(({ id, state }) => [id, state]));
  for (const { id, draft_id, unique_id } of files) {
    // The interview query skips drafts without a project but the file query does not, so a file's
    // interview can be absent here. Such a file counts as ready.
    const state = interviewStates.get(draft_id) ?? 'ready';
    const issue = state === 'attention' ? 'not_ready' : null;
    found.push({ id, kind: 'attachment', title: unique_id || short(draft_id), state, issue });
  }
  for (const { client_death_id: id, state, deceased_name } of registrations) {
    const item = { id, kind: 'registration', title: deceased_name || short(id) } as const;
    found.push(
      state === 'pending' ? { ...item, state: 'ready' } : { ...item, state: 'attention', issue: 'needs_edit' },
    );
  }
  found.push(...actions.map((row) => actionItem(row, waitsInVain)));
  // Revisions still being edited are not listed. They only add to `inProgress` below.
  const finishedRevisions = revisions.filter(({ state }) => state !== 'editing');
  for (const row of finishedRevisions) {
    // Missing parts are dropped before joining, so a surname alone gives no leading space. With no
    // part at all the result is an empty string, and the title falls back to `va_sid` and then to
    // the shortened id.
    const name = row.deceased_name || [row.given, row.surname].filter(Boolean).join(' ');
    found.push({
      id: row.draft_id,
      kind: 'revision',
      title: name || row.va_sid || short(row.draft_id),
      state: row.state === 'ready' ? 'ready' : 'attention',
      issue: row.refusal_code,
    });
  }

  const items = found.map((item) => withNote(item, notes.get(item.id)));
  // Filtering keeps the order within both groups. Attention items are put first below, so that the
  // cut at MAX_ITEMS drops the others before them.
  const attention = items.filter(({ state }) => state === 'attention');
  const others = items.filter(({ state }) => state !== 'attention');
  const unsentFiles = others.filter(({ kind }) => kind === 'attachment').length;
  // Files that need attention count under `attention`, not under `unsentFiles`. With 2 open drafts
  // and 5 revisions, 3 of them finished, `inProgress` is 2 + 5 - 3 = 4.
  return {
    unsent: others.length - unsentFiles,
    unsentFiles,
    attention: attention.length,
    inProgress: (open?.n ?? 0) + revisions.length - finishedRevisions.length,
    items: [...attention, ...others].slice(0, MAX_ITEMS),
  };
}
