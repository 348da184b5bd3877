/*
 * Runs the editing of one open revision, from its saves to its place in the queue. The lock, the
 * background, the unmount, the leave guard and the save button share trySave, which returns a
 * failure instead of throwing it. Completion goes its own way: complete checks reason and outcome,
 * saves the form, and lets the store seal itself before queueRevision runs. Both leave and
 * complete ask isCurrent again after waiting, as the screen may be gone or the phone locked by
 * then.
 */
import type { ValidationResult } from '@corvelle/quellform/native';
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useAppState } from '../../app-state/appState';
import { isStorageFull } from '../../kit/errorText';
import { useToast } from '../../kit/toasts';
import { useAction } from '../../kit/useAction';
import { useLeaveGuard } from '../../kit/useLeaveGuard';
import { t } from '../../language/i18n';
import { useStableCallback } from '../../lib/useStableCallback';
import { ApiError } from '../../model/errors';
import type { RevisionReason } from '../../model/revision';
import { onLifecycle } from '../../platform/lifecycle';
import { ErrorCode } from '../../server/errorCodes';
import { isUnlocked } from '../../store/db/interviewerDb';
import { holdDraftOpen } from '../../store/drafts/openDrafts';
import { effectiveRevisionOutcome, queueRevision } from '../../sync/drafts/revisions';
import { isUploadable } from '../../sync/upload/submission';
import type { SaveState } from '../FormTopBar';
import type { EditableRevision } from './openRevision';
import { finishesInterview, reasonFits } from './revisionReasons';
import { createOpenRevisionStore } from './revisionStore';
import { useRevisionForm } from './useRevisionForm';

export interface RevisionEditorInput {
  userId: string;
  open: EditableRevision;
  onLeave: () => void;
  onUnreadable: (error: Error) => void;
}

/** Failures that no further attempt can mend: an unattended phone must not stay open for them. */
const FINAL_FAILURES = ['project_access_revoked', 'revision_access_changed', 'revision_not_found'];

const messageOf = (error: unknown) => (error instanceof Error ? error.message : '');

/**
 * The demand for this reason comes either as a plain error message or as a server code, and both
 * must be recognised.
 */
const needsFinishPartial = (error: unknown) =>
  messageOf(error) === 'finish_partial_required' ||
  (error instanceof ApiError && error.code === ErrorCode.REQUIRED_FINISH_PARTIAL);

function queueFailureKey(error: unknown): string {
  if (needsFinishPartial(error)) return 'revisionInvalidReason';
  if (messageOf(error) === 'consent_required') return 'revisionConsentRequired';
  return isStorageFull(error) ? 'phoneStorageFull' : 'revisionRetry';
}

/** Keeps an open revision saved, on every way out of the screen too, and queues it with its reason. */
export function useRevisionEditor({ userId, open, onLeave, onUnreadable }: RevisionEditorInput) {
  const { db, row } = open;
  const { onBeforeLock } = useAppState();
  const { show } = useToast();
  const guard = useLeaveGuard();
  const action = useAction();
  const isMounted = useRef(true);
  // Must stay a passive effect. React cleans up layout effects first, so isMounted is still true
  // when the layout cleanup below calls trySave; otherwise that last save would be skipped.
  useEffect(() => {
    isMounted.current = true;
    return () => {
      isMounted.current = false;
    };
  }, []);
  const isCurrent = () => isMounted.current && isUnlocked(userId);
  // The initialiser runs once per mount, which keeps a single store across renders. It holds the
  // first render's open and userId, so another revision needs a new mount.
  const [store] = useState(() => createOpenRevisionStore(open, isCurrent));
  // A grant that is taken away meanwhile leaves the project on the phone until this is saved.
  useEffect(() => holdDraftOpen(row.draft_id, row.project_id), [row.draft_id, row.project_id]);
  const [saveState, setSaveState] = useState<SaveState>('saved');
  const [reason, setReason] = useState<RevisionReason>();
  const [isChoosingReason, setChoosingReason] = useState(true);
  // Stays true once set; isMissing also requires that no reason is chosen, so choosing one clears
  // the mark.
  const [isReasonMissed, setReasonMissed] = useState(false);
  const [isAskingToLeave, setAskingToLeave] = useState(false);

  /** These texts are longer than a toast shows at first: a tap opens the rest. */
  const refuse = (key: string) => isCurrent() && show({ kind: 'error', text: t(key), detail: t(key) });
  function warnUnsaved(): void {
    setSaveState('unsaved');
    refuse('revisionUnsavedWarning');
  }
  const form = useRevisionForm({ onSave: (error) => (error ? warnUnsaved() : setSaveState('saved')), onUnreadable });

  /** The failure, when answers on the screen are not in the store afterwards. */
  const trySave = useStableCallback(async (): Promise<unknown> => {
    // With no access or no open form there is nothing to save, and callers see this as no failure.
    if (!isCurrent() || !form.isOpen()) return undefined;
    try {
      await form.save();
      return undefined;
    } catch (error) {
      warnUnsaved();
      return error;
    }
  });

  useEffect(
    () =>
      onBeforeLock(async (why) => {
        const failure = await trySave();
        // Only a lock is answered with an error, and only when another attempt could help. After
        // 'revision_not_found', for example, the handler ends quietly.
        if (failure && why === 'lock' && !FINAL_FAILURES.includes(messageOf(failure))) {
          throw new Error('revision_save_failed');
        }
      }),
    [onBeforeLock, trySave],
  );
  // Nobody waits for this save, which is fine because trySave catches the failure and shows it
  // itself.
  useEffect(() => onLifecycle((state) => state !== 'active' && void trySave()), [trySave]);
  // Whatever takes the screen away without asking: the form is still there at this moment.
  useLayoutEffect(() => () => void trySave(), [trySave]);

  function exit(): void {
    guard.release();
    onLeave();
  }

  const leave = useStableCallback(() => {
    // From the preview of the answers, the way back leads to the questions.
    if (form.controller.current?.closePreview()) return;
    void action.run(async () => {
      const failure = await trySave();
      if (!isCurrent()) return;
      // A failed save asks first, since leaving now could lose answers.
      if (failure) setAskingToLeave(true);
      else exit();
    });
  });
  useEffect(() => {
    guard.handler.current = leave;
  }, [guard.handler, leave]);

  async function saveNow(): Promise<void> {
    setSaveState('saving');
    // On failure trySave has already set the state to 'unsaved' and warned.
    if (await trySave()) return;
    setSaveState('saved');
    show({ kind: 'success', text: t('revisionSaved') });
  }

  function askForReason(): void {
    setReasonMissed(true);
    setChoosingReason(true);
    refuse('revisionInvalidReason');
  }

  // The order of the checks decides which message appears: a missing reason, then missing consent,
  // then a reason that does not fit. For an interview sent as partially_completed and completed
  // now, more_information is turned back and finish_partial passes.
  async function complete({ valid, issues, data }: ValidationResult): Promise<unknown> {
    const completion = { valid, issues: [...issues] };
    const outcome = effectiveRevisionOutcome(data, completion);
    if (!reason) return askForReason();
    if (valid && outcome === null) return refuse('revisionConsentRequired');
    if (!reasonFits(reason, row.original_outcome, outcome)) return askForReason();
    if (!isUploadable(data, completion)) return refuse('finishNeedsOutcome');
    try {
      if (valid) form.session.current?.complete();
      else form.session.current?.dropIgnoredAnswers();
      // The queue takes the stored answers.
      await form.save();
      if (!isCurrent()) return;
      const isFinished = finishesInterview(row.original_outcome, outcome);
      // Must succeed before exit: a sealed store ignores the save that the unmount sets off. If
      // queueing fails, seal opens the store again and editing goes on. isFinished is true for
      // null turned 'completed', so the interview gets a new end time; an already completed one
      // keeps its old end.
      await store.seal(isFinished, () => queueRevision(db, row.draft_id, reason, completion));
      if (!isCurrent()) return;
      exit();
      show({ kind: 'success', text: t('revisionSaved') });
    } catch (error) {
      // Chosen in advance, so that the next attempt carries the required reason.
      if (needsFinishPartial(error)) setReason('finish_partial');
      refuse(queueFailureKey(error));
    }
  }

  return {
    form,
    store,
    saveState,
    busy: action.busy,
    saveNow,
    leave,
    complete: (result: ValidationResult) => void action.run(() => complete(result)),
    leaveDialog: isAskingToLeave && {
      // Leaves in spite of the failed save; the unmount still makes one more attempt.
      onConfirm() {
        setAskingToLeave(false);
        exit();
      },
      onCancel: () => setAskingToLeave(false),
    },
    reason: {
      chosen: reason,
      isMissing: isReasonMissed && !reason,
      isChoosing: isChoosingReason,
      setChoosing: setChoosingReason,
      choose: setReason,
    },
  };
}

/**
 * Derived from the hook's return value, so it follows changes made there.
 */
export type ReasonChoice = ReturnType<typeof useRevisionEditor>['reason'];
