// Sends the edits of a submitted interview as one snapshot with a reason.
import type { ValidationResult } from '@corvelle/quellform/browser';
import { useRef, useState } from 'react';
import { RevisionMemoryStore } from '../../interview/revision/revisionMemoryStore';
import { isPartialOutcome, reasonFits, reasonsFor, revisionOutcome } from '../../interview/revision/revisionReasons';
import { createRevisionSnapshot } from '../../interview/revision/revisionSnapshot';
import { t } from '../../language/i18n';
import { ApiError } from '../../model/errors';
import type { RevisionReason, RevisionSnapshot } from '../../model/revision';
import { postRevision } from '../../server/browser/revisionRequests';
import type { OpenInterview } from './interviewLoading';
import type { DraftSaving } from './useDraftSaving';

/** The server has judged the snapshot; after any other failure it may have arrived, and is sent again as it is. */
const FINAL_STATUSES = [404, 409, 422];

export type RevisionSending = ReturnType<typeof useRevisionSending>;

export function useRevisionSending(interview: OpenInterview, saving: DraftSaving, bySupervisor: boolean) {
  const { bootstrap, revision, store } = interview;
  const [submittedOutcome, setSubmittedOutcome] = useState(String(revision?.envelope.data.interview_outcome));
  const [reason, setReason] = useState<RevisionReason>();
  const [pending, setPending] = useState<RevisionSnapshot>();
  const [wasDropped, setWasDropped] = useState(false);
  const generation = useRef(0);

  async function sendRevisionSnapshot(snapshot: RevisionSnapshot, isCurrent: () => boolean): Promise<void> {
    setPending(snapshot);
    setWasDropped(false);
    const reply = await postRevision(bootstrap.csrf, snapshot).catch((error: unknown) => {
      if (error instanceof ApiError && FINAL_STATUSES.includes(error.status)) {
        setPending(undefined);
        setWasDropped(true);
      }
      throw error;
    });
    if (!isCurrent()) return;
    setPending(undefined);
    setSubmittedOutcome(reply.outcome);
    if (reason === 'finish_partial' && !isPartialOutcome(reply.outcome)) setReason(undefined);
    if (generation.current === snapshot.generation) saving.finish({ submitted: 'correction' });
    else saving.showError(t(reply.changed ? 'revisionSaved' : 'revisionNoCodingChange'));
  }

  async function send({ valid, issues }: ValidationResult, isCurrent: () => boolean): Promise<void> {
    if (pending) return sendRevisionSnapshot(pending, isCurrent);
    const reasonCode = bySupervisor ? 'supervisor_correction' : reason;
    if (!revision || !reasonCode) return saving.showError(t('revisionInvalidReason'));
    const draft = store instanceof RevisionMemoryStore ? store.getCurrent() : undefined;
    if (!draft) throw new ApiError(404, 'not_found');
    const outcome = revisionOutcome(draft.data, valid);
    if (!outcome) return saving.showError(t(valid ? 'revisionConsentRequired' : 'serverValidation'));
    if (reasonCode !== 'supervisor_correction' && !reasonFits(reasonCode, submittedOutcome, outcome)) {
      return saving.showError(t('revisionInvalidReason'));
    }
    const snapshot = await createRevisionSnapshot({
      vaSid: revision.draft.va_sid,
      reasonCode,
      data: draft.data,
      completion: { valid, issues },
      draft,
      generation: generation.current,
    });
    if (isCurrent()) await sendRevisionSnapshot(snapshot, isCurrent);
  }

  return {
    reasons: reasonsFor(submittedOutcome),
    reason,
    isPending: pending !== undefined,
    wasDropped,
    send,
    retry: () => pending && saving.attempt((isCurrent) => sendRevisionSnapshot(pending, isCurrent)),
    chooseReason(code: RevisionReason): void {
      setReason(code);
      setWasDropped(false);
    },
    noteChange(): void {
      generation.current += 1;
      setWasDropped(false);
    },
  };
}
