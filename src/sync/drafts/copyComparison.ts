// An interview on the phone beside the server's copy: what each has of its own, and whether the family has refused since.
import { builtInQuestionnaire } from '../../definitions/builtInQuestionnaire';
import type { LastChange } from '../../model/access';
import {
  type Answers,
  type CompletedDraft,
  type DraftEnvelope,
  type DraftRow,
  type InterviewPrefill,
  ONLY_TURNED,
} from '../../model/draft';
import { changesBetween, changesGiven } from '../../model/revisionVersions';
import type { StoreHandle } from '../../model/storeHandle';
import { byServerClock } from '../../server/phoneClock';
import { CONSENT_QUESTION, holdsMoreThanRefusal, isRefused } from '../../store/consent/consentAnswers';
import { consentForDraft } from '../../store/consent/consentStore';
import { getMeta } from '../../store/db/meta';
import { META } from '../../store/db/metaKeys';
import { getDraftPrefill } from '../../store/drafts/draftLists';
import { withInterviewerRecall } from '../../store/drafts/interviewerRecall';
import { hashInAnyOrder, knownVersions } from '../../store/drafts/knownVersions';
import { automaticNames, filledIn, hasGivenAnswers, initialDataFromPrefill } from '../../store/drafts/prefill';
import type { ServerDraftSummary } from './serverDrafts';

/** The server adds the outcome. */
export const withoutOutcome = ({ interview_outcome: _, ...answers }: Answers): Answers => answers;

/**
 * Whether the first has an answer that the second lacks, or has lost one that it began with and the second has. What the
 * form works out by itself is none.
 */
export async function hasMore(first: Answers, second: Answers, begunWith: Answers = {}): Promise<boolean> {
  const changes = Object.entries(changesBetween(withoutOutcome(second), withoutOutcome(first)));
  const names = changes.filter(([name, answer]) => (answer ?? begunWith[name]) !== undefined).map(([name]) => name);
  if (names.length === 0) return false;
  const automatic = automaticNames(await builtInQuestionnaire([]));
  return names.some((name) => !automatic.has(name));
}

/** Whether somebody has given more there. What the questionnaire proposes is also in a copy that was only opened. */
export async function hasMoreGiven(there: Answers, here: Answers): Promise<boolean> {
  const proposed = filledIn(await builtInQuestionnaire([]), there, null);
  return hasMore(Object.fromEntries(Object.entries(there).filter(([name]) => !Object.hasOwn(proposed, name))), here);
}

/** The server's open copy of an interview, as far as it is compared. */
export interface OpenCopy {
  draft: Pick<ServerDraftSummary, 'draft_id' | 'updated_at'>;
  answers: Answers;
  prefill: InterviewPrefill;
  answersSha256: string | null;
  lastChange: LastChange | undefined;
  /** No phone has ever saved it. */
  isFromBrowser: boolean;
}

/** What the phone knows of the last time that it and the server agreed. */
type Agreement = DraftRow & Pick<CompletedDraft, 'base_answers'>;

/** What the server's copy and the phone's had in common; undefined when nobody knows that. */
async function commonAnswers(
  db: StoreHandle,
  { id, server_draft_id, base_answers }: Agreement,
  { draft, answers, prefill, isFromBrowser }: OpenCopy,
): Promise<Answers | undefined> {
  const isShared = draft.draft_id === server_draft_id;
  // What was sent may have arrived although no reply came back, and one from a backup may have been sent since: but not into
  // a copy that no phone has ever saved.
  if (isShared ? !base_answers : !isFromBrowser && (await knownVersions(db, id))) return undefined;
  const agreed: Answers = isShared && base_answers ? JSON.parse(base_answers) : {};
  if (holdsMoreThanRefusal(agreed)) return agreed;
  // Begun here and there since, with what was known beforehand. The registration may have been corrected meanwhile.
  if (!holdsMoreThanRefusal(answers)) return answers;
  return {
    // Without a name that the questionnaire doesn't take.
    ...withInterviewerRecall(initialDataFromPrefill(prefill)),
    ...filledIn(await builtInQuestionnaire([]), answers, await getDraftPrefill(db, id)),
  };
}

/**
 * Whether the server's copy was changed elsewhere since the phone last agreed with it, otherwise than here. Undefined when
 * nobody knows what both had in common.
 */
export async function isChangedElsewhere(
  db: StoreHandle,
  known: Agreement,
  copy: OpenCopy,
  here: Answers,
): Promise<boolean | undefined> {
  const { draft, answers, answersSha256, lastChange } = copy;
  if (draft.updated_at === known.base_updated_at) return false;
  const sent = (await knownVersions(db, known.id)) ?? [];
  // In the browser somebody may have put back what an earlier one had. Each is noted with two hashes, its text's last.
  const isCurrent = (hash: string, place: number) =>
    lastChange?.via === 'browser' ? sent.at(place) === hash : sent.includes(hash);
  if (isCurrent(answersSha256 ?? '', -1) || isCurrent(hashInAnyOrder(answers), -2)) return false;
  const base = await commonAnswers(db, known, copy);
  if (!base) return undefined;
  const changes = changesGiven(base, answers);
  const own = Object.fromEntries(Object.entries(here).filter(([name]) => name in changes));
  return (await hasMore(changes, own)) || hasMore(own, changes);
}

/**
 * By the server's clock, or earlier: the phone's may have been changed since, and an interview that came from the server
 * has its time. Better to ask about an earlier refusal than to overrule a later one.
 */
const earliest = (time: string): number => Math.min(Date.parse(time), byServerClock(time));

export const begunAt = ({ startedAt, createdAt }: Pick<DraftEnvelope, 'startedAt' | 'createdAt'>): number =>
  earliest(startedAt ?? createdAt);

/**
 * Whether the respondent has refused the notice elsewhere, unknown to this phone, after the interview had begun here and
 * consent was last given. Of a "no" to the questionnaire's own question the server tells by itself.
 */
export async function isTakenBack(
  db: StoreHandle,
  known: Agreement,
  { draft, answers, lastChange }: OpenCopy,
  here: DraftEnvelope,
): Promise<boolean> {
  if (!lastChange?.refusal || isRefused(answers) || holdsMoreThanRefusal(answers)) return false;
  if (draft.updated_at === known.base_updated_at) return false;
  const { decision, recorded_at } = (await consentForDraft(db, known))?.record.envelope ?? {};
  const agreed = decision === 'granted' && recorded_at ? earliest(recorded_at) : 0;
  return Date.parse(draft.updated_at) > Math.max(begunAt(here), agreed);
}

/** Whether the family has agreed elsewhere after it had refused the notice here, and the interview has gone on there. */
export async function isAgreedSince(db: StoreHandle, known: Agreement, copy: OpenCopy): Promise<boolean> {
  const { decision, recorded_at } = (await consentForDraft(db, known))?.record.envelope ?? {};
  const isLater = decision === 'refused' && Date.parse(copy.draft.updated_at) > byServerClock(recorded_at ?? '');
  if (!isLater || !holdsMoreThanRefusal(copy.answers)) return false;
  const onlyOpened = { [CONSENT_QUESTION]: 'yes' };
  return (await isChangedElsewhere(db, known, copy, onlyOpened)) ?? hasMoreGiven(copy.answers, onlyOpened);
}

/** Where the server doesn't tell, the answers do: a refusal leaves hardly any. */
export const mayBeRefusal = ({ answers, lastChange }: Pick<OpenCopy, 'answers' | 'lastChange'>): boolean =>
  lastChange ? lastChange.refusal : !holdsMoreThanRefusal(answers);

/** Consent that was given after a refusal is news whatever the answers are. */
export const isConsentNew = async (db: StoreHandle, draftId: string): Promise<boolean> =>
  (await getMeta(db, META.resumeAfterConsent + draftId)) === true;

/**
 * Whether anybody has answered or cleared anything here since phone and server agreed. What the form or the registration
 * fills in doesn't count. Who agrees again after a refusal begins anew, and what was answered earlier stays gone.
 */
export async function isAnswered(db: StoreHandle, known: Agreement, { data }: DraftEnvelope): Promise<boolean> {
  if (!known.base_answers && (await isConsentNew(db, known.id))) return true;
  if (known.draft_sync_dirty === ONLY_TURNED) return false;
  const agreed: Answers = JSON.parse(known.base_answers ?? '{}');
  const changes = Object.entries(changesGiven(agreed, data)).map(([name, answer]) => [name, answer ?? agreed[name]]);
  return hasGivenAnswers(
    await builtInQuestionnaire([]),
    Object.fromEntries(changes),
    await getDraftPrefill(db, known.id),
  );
}
