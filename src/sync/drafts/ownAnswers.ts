// Whether one copy of an interview has anything that another one lacks.
import { builtInQuestionnaire } from '../../definitions/builtInQuestionnaire';
import type { Answers, CompletedDraft, DraftRow, InterviewPrefill } from '../../model/draft';
import { changesBetween } from '../../model/revisionVersions';
import type { StoreHandle } from '../../model/storeHandle';
import { holdsMoreThanRefusal } from '../../store/consent/consentAnswers';
import { getMeta } from '../../store/db/meta';
import { META } from '../../store/db/metaKeys';
import { knownVersions } from '../../store/drafts/knownVersions';
import { automaticNames, initialDataFromPrefill } from '../../store/drafts/prefill';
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

/** The server's open copy of an interview, as far as it is compared. */
export interface OpenCopy {
  draft: Pick<ServerDraftSummary, 'draft_id' | 'updated_at'>;
  answers: Answers;
  prefill: InterviewPrefill;
  answersSha256: string | null;
}

/**
 * Whether the server's copy was changed elsewhere since the phone last agreed with it, otherwise than here. Undefined when
 * nobody knows what both had in common.
 */
export async function isChangedElsewhere(
  db: StoreHandle,
  known: Pick<DraftRow, 'id' | 'server_draft_id' | 'base_updated_at'> & Pick<CompletedDraft, 'base_answers'>,
  { draft, answers, prefill, answersSha256 }: OpenCopy,
  here: Answers,
): Promise<boolean | undefined> {
  if (draft.updated_at === known.base_updated_at) return false;
  // It may be what the phone sent when it got no reply.
  if (answersSha256 && (await knownVersions(db, known.id))?.includes(answersSha256)) return false;
  let base: Answers | undefined;
  if (draft.draft_id === known.server_draft_id) base = known.base_answers ? JSON.parse(known.base_answers) : undefined;
  // Begun here and there by itself, with the same that was known beforehand.
  else base = holdsMoreThanRefusal(answers) ? (initialDataFromPrefill(prefill) ?? {}) : answers;
  if (!base) return undefined;
  const changes = changesBetween(base, answers);
  const own = Object.fromEntries(Object.entries(here).filter(([name]) => name in changes));
  return (await hasMore(changes, own)) || hasMore(own, changes);
}

/** Consent that was given after a refusal is news whatever the answers are. */
export const isConsentNew = async (db: StoreHandle, draftId: string): Promise<boolean> =>
  (await getMeta(db, META.resumeAfterConsent + draftId)) === true;
