// Turns everything that an interviewer has to look at into one sorted list.
import { revisionRefusalKey } from '../../kit/errorText';
import { dateOnly, formatWhen } from '../../language/dateText';
import { t, uiLanguageTag } from '../../language/i18n';
import { parseTime } from '../../lib/dates';
import { isText } from '../../lib/guards';
import type { CaseDetail, RegistrationRecord } from '../../model/cases';
import { holdOf } from '../../model/draftHolds';
import type { RevisionRow, SubmittedDraftSummary } from '../../model/revision';
import { ErrorCode } from '../../server/errorCodes';
import { canFollowUpDeath, canStartDeathInterview } from '../../store/cases/deathActions';
import { isCaseGone, isClosedOnServer, mayGiveUp } from '../../store/drafts/draftLists';
import { revisionName } from '../../store/drafts/prefill';
import type { SendErrorNote } from '../../store/sendErrors';
import { otherDraftWarning } from '../caseCardTexts';
import type { InterviewItem, InterviewLine, NamedDraft } from './interviewList';

type Text = string | null | undefined;

/** A case as the server's pages list it. */
export interface OnlineCase
  extends Pick<
    CaseDetail,
    | 'death_id'
    | 'unique_id'
    | 'project_id'
    | 'state'
    | 'updated_at'
    | 'unit_name'
    | 'my_draft_id'
    | 'other_draft_active'
    | 'other_draft_started_at'
    | 'other_draft_started_by'
    | 'other_complete_interview'
    | 'code_now'
  > {
  deceased_name?: Text;
  deceased_sex?: Text;
  age_years?: number | null | undefined;
  date_of_death?: Text;
  village?: Text;
}

export interface InterviewSources {
  drafts: readonly NamedDraft[];
  registrations: readonly RegistrationRecord[];
  /** On the phone. */
  cases: readonly CaseDetail[];
  onlineCases: readonly OnlineCase[];
  submitted: readonly SubmittedDraftSummary[];
  revisions: readonly RevisionRow[];
  /** Why the server refused an interview or a registration, by its id. */
  refusals?: ReadonlyMap<string, SendErrorNote> | undefined;
  sync?: { lastAt?: number | null | undefined } | undefined;
}

const SHORT_ID = 8;
const KIND_ORDER = { drafts: 0, revisions: 1, todo: 2, sent: 3 };
const SENT_STATES: readonly string[] = ['completed', 'submitted', 'cancelled', 'closed', 'duplicate', 'not_codeable'];

function whenText(key: string, time: Text): string | undefined {
  const when = formatWhen(time);
  return when ? t(key, { time: when }) : undefined;
}

const errorLine = (text: string): InterviewLine => ({ text, tone: 'error' });

/** The user may no longer send from there. Such a refusal brings no words of its own. */
const RIGHTS_REFUSALS: ReadonlyMap<string | undefined, string> = new Map([
  [ErrorCode.PROJECT_FORBIDDEN, 'refusalNoRights'],
  [ErrorCode.FORBIDDEN, 'refusalNoRights'],
  [ErrorCode.PROJECT_INTAKE_OFF, 'errProjectIntakeOff'],
]);

function rightsLines(refusal: SendErrorNote | undefined): InterviewLine[] {
  const key = refusal?.status === 403 && RIGHTS_REFUSALS.get(refusal.code);
  return key ? [errorLine(t(key))] : [];
}

function refusalLines(refusal: SendErrorNote | undefined): InterviewLine[] {
  const reason = refusal?.message;
  if (reason) return [errorLine(t('refusalNotAccepted', { reason }))];
  // The form shows where, if that is known.
  const isToMend = refusal?.fields !== undefined || refusal?.status === 422 || refusal?.status === 400;
  return isToMend ? [errorLine(t('refusalNotAcceptedNoReason'))] : rightsLines(refusal);
}

/** A case of the phone in the shape of the server's pages. */
const listed = ({ deceased, household_address, ...detail }: CaseDetail): OnlineCase => ({
  ...detail,
  deceased_name: deceased.name,
  deceased_sex: deceased.sex,
  age_years: deceased.age_years,
  date_of_death: deceased.date_of_death,
  village: household_address.village_ward,
});

/** A ward may well be known by its number. */
const textOrNull = (value: unknown) => (isText(value) || typeof value === 'number' ? String(value) : null);

/** The server's descriptive values are unchecked, and one odd value must not break the whole list. */
const withTexts = (line: OnlineCase): OnlineCase => ({
  ...line,
  deceased_name: textOrNull(line.deceased_name),
  deceased_sex: textOrNull(line.deceased_sex),
  date_of_death: isText(line.date_of_death) ? line.date_of_death : null,
  unit_name: textOrNull(line.unit_name),
  village: textOrNull(line.village),
});

const caseSearch = (detail: OnlineCase | undefined) => [
  detail?.deceased_name,
  detail?.unique_id,
  detail?.unit_name,
  detail?.village,
];

/** What the card of an interview says of the deceased. */
const deceasedIn = (detail: OnlineCase | undefined) => ({
  ageYears: detail?.age_years,
  sex: detail?.deceased_sex,
  unit: detail?.unit_name,
  dateOfDeath: dateOnly(detail?.date_of_death),
});

function otherDraftText(detail: OnlineCase, sync: InterviewSources['sync']): string {
  const started = new Date(detail.other_draft_started_at ?? Number.NaN);
  if (Number.isNaN(started.getTime())) return otherDraftWarning(undefined, undefined, sync ?? {});
  const date = started.toLocaleDateString(uiLanguageTag(), { day: 'numeric', month: 'short' });
  const name = detail.other_draft_started_by;
  return name ? t('otherDraftCheckBy', { name, date }) : t('otherDraftCheck', { date });
}

function caseLines(detail: OnlineCase, sync: InterviewSources['sync']): InterviewLine[] {
  const texts: string[] = [];
  if (detail.other_draft_active) texts.push(otherDraftText(detail, sync));
  if (detail.other_complete_interview) texts.push(t('otherCompleteInterviewNotice'));
  if (detail.code_now) texts.push(t('readyForCodeOnWeb'));
  return texts.map((text) => ({ text }));
}

function draftIssueLines(draft: NamedDraft, refusal: SendErrorNote | undefined): InterviewLine[] {
  const issue = draft.upload_issue;
  const { textKey, isDamage } = holdOf(issue) ?? {};
  const isExplained = !issue || issue === 'case_conflict';
  const held = [...(isExplained ? refusalLines(refusal) : []), ...(textKey ? [errorLine(t(textKey))] : [])];
  const closed = isCaseGone(draft) ? 'draftClosedOnServer' : 'draftSyncBlockedAttention';
  const blocked = isClosedOnServer(draft) ? [errorLine(t(closed))] : [];
  return isDamage ? [...held, ...blocked] : [...blocked, ...held];
}

function draftTitle(draft: NamedDraft, detail: OnlineCase | undefined): Pick<InterviewItem, 'title' | 'caseId'> {
  const shortId = draft.id.slice(0, SHORT_ID);
  if (detail?.deceased_name) return { title: detail.deceased_name, caseId: detail.unique_id };
  if (draft.deceased_name) return { title: draft.deceased_name, caseId: draft.unique_id || shortId };
  return draft.unique_id ? { title: draft.unique_id } : { title: t('untitledInterview'), caseId: shortId };
}

function draftAction(draft: NamedDraft): InterviewItem['action'] {
  const hold = holdOf(draft.upload_issue);
  if (hold?.solvedBy === 'nothing') return undefined;
  if (!draft.completed || hold?.solvedBy === 'consent') return { type: 'resume', label: t('actionResume'), draft };
  return hold ? undefined : { type: 'reopen', label: t('actionReopen'), draft };
}

function draftItem(
  draft: NamedDraft,
  detail: OnlineCase | undefined,
  { refusals, sync }: InterviewSources,
): InterviewItem {
  const completed = draft.completed === 1;
  const refusal = refusals?.get(draft.id);
  const hold = holdOf(draft.upload_issue);
  const isUnknownToServer =
    !completed && !draft.server_draft_id && !draft.base_updated_at && !draft.is_sent && !hold && !refusal;
  return {
    key: `draft-${draft.id}`,
    kind: 'drafts',
    ...draftTitle(draft, detail),
    ...deceasedIn(detail),
    badge: completed ? { label: t('draftReady'), tone: 'accent' } : { label: t('badgeDraft'), tone: 'warning' },
    action: draftAction(draft),
    timeText: completed
      ? whenText('interviewCompleted', draft.completed_at ?? draft.updated_at)
      : (whenText('interviewStarted', draft.started_at) ?? whenText('interviewLastSaved', draft.updated_at)),
    lines: [...(detail ? caseLines(detail, sync) : []), ...draftIssueLines(draft, refusal)],
    retryDemo: hold?.labelKey ? draft : undefined,
    retryLabel: hold?.labelKey && t(hold.labelKey),
    deletable: isUnknownToServer || mayGiveUp(draft) ? draft : undefined,
    search: [draft.deceased_name, draft.unique_id, ...caseSearch(detail)],
    updatedAt: draft.updated_at,
  };
}

function registrationItem(record: RegistrationRecord, refusal: SendErrorNote | undefined): InterviewItem {
  const { client_death_id: clientDeathId, fields, created_at } = record;
  const needsEdit = record.state === 'needs_edit';
  const isTooLate = refusal?.code === ErrorCode.CASE_COMPLETED;
  return {
    key: `registration-${clientDeathId}`,
    kind: 'drafts',
    title: fields.refusal_only ? t('outcome_refused') : (fields.deceased_name ?? ''),
    sex: fields.deceased_sex,
    dateOfDeath: dateOnly(fields.date_of_death),
    badge: needsEdit ? { label: t('needsEdit'), tone: 'warning' } : { label: t('pendingSend'), tone: 'neutral' },
    action: fields.refusal_only ? undefined : { type: 'registration', label: t('viewDetails'), clientDeathId },
    timeText: whenText('interviewSaved', created_at),
    lines: !needsEdit
      ? rightsLines(refusal)
      : isTooLate
        ? [errorLine(t('registrationTooLate'))]
        : refusalLines(refusal),
    discardable: needsEdit && fields.refusal_only ? clientDeathId : undefined,
    search: [fields.deceased_name],
    updatedAt: created_at,
  };
}

export function localRevisionStatus({ refusal_code, state }: Pick<RevisionRow, 'refusal_code' | 'state'>): string {
  const refusal = revisionRefusalKey(refusal_code);
  if (refusal) return t(refusal);
  if (state === 'ready') return t('revisionSaved');
  return t(state === 'attention' ? 'revisionRetry' : 'draftInProgress');
}

/** What a submitted interview and a revision of it have in common. */
function submittedItem(source: SubmittedDraftSummary | RevisionRow, knownName?: Text) {
  const name = revisionName(source) || knownName;
  return {
    title: name ?? (source.unique_id || source.draft_id.slice(0, SHORT_ID)),
    caseId: name ? source.unique_id : undefined,
    action: { type: 'revise' as const, label: t('reviseInterview'), source },
    search: [name, source.unique_id],
  };
}

function revisionItem(row: RevisionRow): InterviewItem {
  const failed = row.state === 'attention';
  return {
    ...submittedItem(row),
    key: `revision-${row.draft_id}`,
    kind: 'revisions',
    badge: { label: t('badgeRevision'), tone: failed ? 'warning' : 'accent' },
    timeText: whenText('interviewSaved', row.updated_at),
    lines: [{ text: localRevisionStatus(row), tone: failed ? 'error' : undefined }],
    updatedAt: row.updated_at,
  };
}

function caseItem(detail: OnlineCase, sync: InterviewSources['sync']): InterviewItem {
  const { death_id: deathId, unique_id, deceased_name: name, state } = detail;
  const isSent = SENT_STATES.includes(state) || (state === 'refused' && detail.other_complete_interview === true);
  const canStart = !isSent && canStartDeathInterview(state);
  return {
    key: `case-${deathId}`,
    kind: isSent ? 'sent' : 'todo',
    title: name || unique_id,
    caseId: name ? unique_id : undefined,
    ...deceasedIn(detail),
    badge: isSent ? { label: t('badgeSent'), tone: 'neutral' } : { label: t('badgeTodo'), tone: 'accent' },
    action: {
      type: 'case',
      label: t(canStart ? 'actionStart' : 'viewDetails'),
      deathId,
      projectId: detail.project_id,
    },
    timeText: isSent ? whenText('interviewSubmittedAt', detail.updated_at) : undefined,
    lines: caseLines(detail, sync),
    search: caseSearch(detail),
    updatedAt: detail.updated_at,
  };
}

function sentItem(
  summary: SubmittedDraftSummary,
  detail: OnlineCase | undefined,
  sync: InterviewSources['sync'],
): InterviewItem {
  const item = submittedItem(summary, detail?.deceased_name);
  return {
    ...item,
    ...deceasedIn(detail),
    key: `sent-${summary.draft_id}`,
    kind: 'sent',
    badge: { label: t('badgeSent'), tone: 'neutral' },
    timeText: whenText('interviewSubmittedAt', summary.updated_at),
    lines: detail ? caseLines(detail, sync) : [],
    search: [...item.search, ...caseSearch(detail)],
    updatedAt: summary.updated_at,
  };
}

const { compare } = new Intl.Collator();

/** By kind, then the latest first; what has no time comes last. */
const byKindAndTime = (a: InterviewItem, b: InterviewItem): number =>
  KIND_ORDER[a.kind] - KIND_ORDER[b.kind] || compare(b.updatedAt ?? '', a.updatedAt ?? '');

export function buildInterviewItems(sources: InterviewSources): InterviewItem[] {
  const { drafts, registrations, submitted, revisions, refusals, sync } = sources;
  // The phone's copy of a case takes the place of the server's line.
  const cases = new Map(sources.onlineCases.map((line) => [line.death_id, withTexts(line)]));
  for (const detail of sources.cases) cases.set(detail.death_id, withTexts(listed(detail)));
  const byUniqueId = new Map([...cases.values()].map((detail) => [detail.unique_id, detail]));

  const idsOf = (name: 'death_id' | 'unique_id' | 'server_draft_id') => new Set(drafts.map((draft) => draft[name]));
  const [deathIds, uniqueIds, serverIds] = [idsOf('death_id'), idsOf('unique_id'), idsOf('server_draft_id')];
  /** The interview on the phone is shown instead. */
  const hasDraft = ({ death_id, unique_id, my_draft_id }: OnlineCase) =>
    deathIds.has(death_id) || uniqueIds.has(unique_id) || (Boolean(my_draft_id) && serverIds.has(my_draft_id ?? ''));
  const submittedIds = new Set(submitted.map(({ draft_id }) => draft_id));
  const submittedAt = new Map<string | null, number>();
  for (const { death_id, updated_at } of submitted) {
    submittedAt.set(death_id, Math.max(parseTime(updated_at), submittedAt.get(death_id) ?? 0));
  }
  /** A submitted interview is shown in the place of its case, unless it was a partial one: then there is more to do. */
  const isDone = ({ death_id, state, my_draft_id, updated_at }: OnlineCase) => {
    const hasNext = Boolean(my_draft_id) && !submittedIds.has(my_draft_id ?? '');
    // Since a partial interview the next visit was planned. An older state only hasn't heard of the interview yet.
    const isFollowedUp = canFollowUpDeath(state) && parseTime(updated_at) > (submittedAt.get(death_id) ?? 0);
    return submittedAt.has(death_id) && state !== 'paused' && !hasNext && !isFollowedUp;
  };

  return [
    ...drafts.map((draft) =>
      draftItem(draft, cases.get(draft.death_id ?? '') ?? byUniqueId.get(draft.unique_id ?? ''), sources),
    ),
    ...registrations.map((record) => registrationItem(record, refusals?.get(record.client_death_id))),
    ...revisions.map(revisionItem),
    ...[...cases.values()]
      .filter((detail) => !hasDraft(detail) && !isDone(detail))
      .map((detail) => caseItem(detail, sync)),
    ...submitted.map((summary) => sentItem(summary, cases.get(summary.death_id ?? ''), sync)),
  ].sort(byKindAndTime);
}
