// Sends the edits of a submitted interview as one snapshot with a reason.
import type { UniversalWhoVaSession, ValidationResult } from '@corvelle/quellform/browser';
import { type RefObject, useRef, useState } from 'react';
import { createRevisionBase, type SubmittedVersion } from '../../interview/revision/revisionBase';
import { RevisionMemoryStore } from '../../interview/revision/revisionMemoryStore';
import {
  finishesInterview,
  isPartialOutcome,
  reasonFits,
  reasonsFor,
  revisionOutcome,
} from '../../interview/revision/revisionReasons';
import { withOwnTimes } from '../../interview/revision/revisionRules';
import { createRevisionSnapshot } from '../../interview/revision/revisionSnapshot';
import { t } from '../../language/i18n';
import type { Answers } from '../../model/draft';
import { ApiError, isMissing, unlessMissing } from '../../model/errors';
import type { RevisionReason, RevisionSnapshot } from '../../model/revision';
import { isSignedOutError } from '../../server/api';
import { getRevisionDetail, postRevision, type RevisionDetail } from '../../server/browser/revisionRequests';
import type { OpenInterview } from './interviewLoading';
import type { DraftSaving } from './useDraftSaving';

/** The server has judged the snapshot; after any other failure it may have arrived, and is sent again as it is. */
const isFinal = (error: unknown) =>
  isMissing(error) ||
  (error instanceof ApiError && [400, 409, 413, 422].includes(error.status) && !isSignedOutError(error));

/** The interview as the server has it. */
interface Sent {
  answers: Answers;
  outcome: string;
}

interface Pending extends Sent {
  snapshot: RevisionSnapshot;
}

const versionOf = ({ envelope, prefill, answers_sha256 }: RevisionDetail): SubmittedVersion => ({
  answers: envelope.data,
  prefill,
  sha256: answers_sha256,
});

export type RevisionSending = ReturnType<typeof useRevisionSending>;

interface RevisionInputs {
  interview: OpenInterview;
  saving: DraftSaving;
  form: RefObject<UniversalWhoVaSession | undefined>;
  bySupervisor: boolean;
}

export function useRevisionSending({ interview, saving, form, bySupervisor }: RevisionInputs) {
  const { bootstrap, resolved, revision, store } = interview;
  const [sent, setSent] = useState<Sent>(() => {
    const answers = revision?.envelope.data ?? {};
    return { answers, outcome: String(answers.interview_outcome) };
  });
  const [reason, setReason] = useState<RevisionReason>();
  const [pending, setPending] = useState<Pending>();
  const [wasDropped, setWasDropped] = useState(false);
  const [isChanged, setChanged] = useState(false);
  const [timesAsked, setTimesAsked] = useState(0);
  const generation = useRef(0);
  const [base] = useState(() => revision && createRevisionBase(versionOf(revision)));

  function noteSent(next: Sent): void {
    setSent(next);
    if (reason === 'finish_partial' && !isPartialOutcome(next.outcome)) setReason(undefined);
  }

  /**
   * Whether somebody has corrected the interview meanwhile. Then the own changes are entered into that version, and
   * nothing is sent before the user has seen it.
   */
  async function takeCorrections(isCurrent: () => boolean): Promise<boolean> {
    if (!revision || !base) return false;
    const reading = getRevisionDetail(bootstrap.links.intakeDrafts, revision.draft.draft_id, bootstrap.csrf);
    // A missing interview is left for the revision's own request, whose refusal says more.
    const detail = await unlessMissing(reading);
    const newer = detail && versionOf(detail);
    if (!newer || !base.isOvertakenBy(newer)) return false;
    // Also what was typed meanwhile.
    await saving.save();
    const { current: session } = form;
    if (!isCurrent() || !session) return true;
    const text = base.takeOver(newer, session);
    setPending(undefined);
    noteSent({ answers: newer.answers, outcome: String(newer.answers.interview_outcome) });
    saving.showError(text);
    return true;
  }

  /** Nothing when the page has moved on, or the revision has to be looked at again. */
  async function deliver(next: Pending, isCurrent: () => boolean): Promise<Sent | undefined> {
    setPending(next);
    setWasDropped(false);
    if (await takeCorrections(isCurrent)) return undefined;
    base?.noteSending({ answers: next.answers, sha256: next.snapshot.answersSha256 });
    const reply = await postRevision(bootstrap.csrf, next.snapshot).catch((error: unknown) => {
      if (isFinal(error)) {
        setPending(undefined);
        setWasDropped(true);
      }
      throw error;
    });
    if (!isCurrent()) return undefined;
    setPending(undefined);
    const now = { answers: next.answers, outcome: reply.outcome };
    noteSent(now);
    base?.noteReceived(next.answers);
    return now;
  }

  function finish({ snapshot }: Pending): void {
    if (generation.current === snapshot.generation) saving.finish({ submitted: 'correction' });
    else saving.showError(t('revisionUnsavedWarning'));
  }

  async function retry(isCurrent: () => boolean): Promise<void> {
    if (!pending || !(await deliver(pending, isCurrent))) return;
    await saving.save();
    const data = store instanceof RevisionMemoryStore ? store.getCurrent()?.data : undefined;
    const { answers } = pending;
    const isSent =
      data && JSON.stringify(withOwnTimes(data, answers, resolved.instrument, false)) === JSON.stringify(answers);
    // Each press on "Complete" since has stamped the end anew, which is no change.
    if (isSent) saving.finish({ submitted: 'correction' });
    else finish(pending);
  }

  function askForReason(): void {
    setTimesAsked((times) => times + 1);
    saving.showError(t('revisionInvalidReason'));
  }

  /** One whose reply was lost may have arrived, and used up its reason. What was changed since follows at once. */
  async function deliverPending(isCurrent: () => boolean): Promise<Sent | undefined> {
    if (!pending) return sent;
    try {
      return await deliver(pending, isCurrent);
    } catch (error) {
      if (isFinal(error) && generation.current !== pending.snapshot.generation) return sent;
      throw error;
    }
  }

  async function send({ valid, issues }: ValidationResult, isCurrent: () => boolean): Promise<void> {
    const before = await deliverPending(isCurrent);
    if (!before) return;
    const draft = store instanceof RevisionMemoryStore ? store.getCurrent() : undefined;
    if (!revision || !draft) throw new ApiError(404, 'not_found');
    const outcome = revisionOutcome(draft.data, valid);
    const isFinished = finishesInterview(before.outcome, outcome);
    const answers = withOwnTimes(draft.data, before.answers, resolved.instrument, isFinished);
    const isSent = before !== sent && JSON.stringify(answers) === JSON.stringify(before.answers);
    if (isSent) return saving.finish({ submitted: 'correction' });

    const isUsedUp = reason === 'finish_partial' && !isPartialOutcome(before.outcome);
    const reasonCode = bySupervisor ? 'supervisor_correction' : reason;
    if (!reasonCode || isUsedUp) return askForReason();
    if (!outcome) return saving.showError(t(valid ? 'revisionConsentRequired' : 'serverValidation'));
    if (reasonCode !== 'supervisor_correction' && !reasonFits(reasonCode, before.outcome, outcome)) {
      return askForReason();
    }
    const snapshot = await createRevisionSnapshot({
      vaSid: revision.draft.va_sid,
      reasonCode,
      data: answers,
      completion: { valid, issues },
      draft,
      generation: generation.current,
    });
    const next = { snapshot, answers, outcome };
    if (isCurrent() && (await deliver(next, isCurrent))) finish(next);
  }

  return {
    reasons: reasonsFor(sent.outcome),
    reason,
    /** How often a revision was held back until a reason is chosen that fits. */
    timesAsked,
    isPending: pending !== undefined,
    wasDropped,
    send,
    /** There are changes that the server doesn't have. */
    isChanged,
    retry: () => saving.attempt(retry),
    chooseReason(code: RevisionReason): void {
      setReason(code);
      setWasDropped(false);
    },
    noteChange(): void {
      generation.current += 1;
      setChanged(true);
      setWasDropped(false);
    },
  };
}
