import {
  type DraftController,
  finishRecordings,
  type RestoreStatus,
  type UniversalWhoVaSession,
} from '@corvelle/quellform/native';
import { useRouter } from 'expo-router';
import { type RefObject, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { useAppState } from '../../app-state/appState';
import type { SaveReason } from '../../app-state/appStore';
import { errorText, isStorageFull } from '../../kit/errorText';
import { useToast } from '../../kit/toasts';
import { useLeaveGuard } from '../../kit/useLeaveGuard';
import { t } from '../../language/i18n';
import { useStableCallback } from '../../lib/useStableCallback';
import type { AccountRecord } from '../../model/account';
import { onLifecycle } from '../../platform/lifecycle';
import { describeError, recordError } from '../../server/errorLog';
import { goBack } from '../../shell/goBack';
import { deleteUnsentDraft } from '../../store/drafts/draftLifecycle';
import { isNeverSentDraft } from '../../store/drafts/draftLists';
import type { SaveState } from '../FormTopBar';
import type { LoadedInterview } from '../loading/loadedInterview';
import { createRecordingWatch } from '../recordingWatch';
import { createInterviewStore } from './interviewStore';

/** The question that stands over the questionnaire. */
type SavingDialog = 'leave' | 'delete' | undefined;

/** Failures that no further attempt can mend: an unattended phone must not stay open for them. */
const FINAL_FAILURES = ['project_access_revoked', 'interview_access_changed'];

/** A camera that never comes back must not keep the phone open. */
const CAPTURE_MS = 20_000;

const passing = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

/** Keeps the interview's draft saved, on every way out of the screen too. */
export function useInterviewSaving(
  account: AccountRecord,
  interview: LoadedInterview,
  draftId: string,
  lockVersion: RefObject<number>,
) {
  const { activity, onBeforeLock } = useAppState();
  const router = useRouter();
  const { show } = useToast();
  const guard = useLeaveGuard();
  const [saveState, setSaveState] = useState<SaveState>('saved');
  const [canDelete, setCanDelete] = useState(false);
  const [dialog, setDialog] = useState<SavingDialog>();
  const [recordings] = useState(createRecordingWatch);

  const controller = useRef<DraftController>(undefined);
  const session = useRef<UniversalWhoVaSession>(undefined);
  const isRestored = useRef(false);
  /** What became of the last save, and how many there were. */
  const lastSave = useRef<{ count: number; failure?: Error | undefined }>({ count: 0 });
  const isClosed = useRef(false);
  const isNoPending = useRef(false);
  const { db } = interview;
  const store = useMemo(
    () =>
      createInterviewStore(interview, draftId, {
        isClosed: () => isClosed.current,
        isNoPending: () => isNoPending.current,
        lockVersion: () => lockVersion.current,
        activity,
        isRecording: recordings.isRecording,
      }),
    [interview, draftId, activity, recordings, lockVersion],
  );

  const report = (error: unknown) => show({ kind: 'error', text: errorText(error) });

  function noteSave(failure?: Error): void {
    lastSave.current = { count: lastSave.current.count + 1, failure };
    setSaveState(failure ? 'unsaved' : 'saved');
  }
  /** Also called when the stored draft could not be brought back. */
  const onDraftError = useStableCallback((error: Error) => {
    recordError(`draft ${describeError(error)}`);
    noteSave(error);
    show({ kind: 'error', text: isStorageFull(error) ? errorText(error) : t('errGeneric') });
  });
  const checkNeverSent = useStableCallback(() => {
    if (canDelete) return;
    isNeverSentDraft(db, draftId)
      .then((neverSent) => neverSent && setCanDelete(true))
      .catch(() => {});
  });
  const onDraftSaved = useStableCallback(() => {
    noteSave();
    checkNeverSent();
  });
  useEffect(checkNeverSent, [checkNeverSent]);

  /** Fails when the answers are not in the store afterwards: the form itself only reports a failed write. */
  async function flushDraft(): Promise<void> {
    await controller.current?.saveDraft();
    const { failure } = lastSave.current;
    if (failure) throw isStorageFull(failure) ? failure : new Error('draft_save_failed');
  }

  /** The same for a form that is about to go, with what is still being recorded or photographed. */
  async function finishForm(): Promise<void> {
    if (!(await finishRecordings())) throw new Error('draft_save_failed');
    await flushDraft();
  }

  const saveBeforeLock = useStableCallback(async (reason: SaveReason) => {
    // What the camera brings back after a long absence comes together with the lock.
    if (reason === 'lock') await Promise.race([finishRecordings(), passing(CAPTURE_MS)]);
    const { count } = lastSave.current;
    await controller.current?.saveDraft();
    const { count: now, failure } = lastSave.current;
    const isLost = now !== count && failure && !FINAL_FAILURES.includes(failure.message);
    if (reason === 'lock' && isLost && controller.current && isRestored.current) throw failure;
  });
  useEffect(() => onBeforeLock(saveBeforeLock), [onBeforeLock, saveBeforeLock]);
  // Whatever takes the screen away without asking: the form is still there at this moment.
  useLayoutEffect(() => () => void controller.current?.saveDraft(), []);
  useEffect(
    () =>
      onLifecycle((state) => {
        if (state !== 'active') void controller.current?.saveDraft();
      }),
    [],
  );

  function exit(): void {
    guard.release();
    goBack(router, account);
  }

  const isLeaving = useRef(false);
  const leave = useStableCallback(async () => {
    // From the preview of the answers, the way back leads to the questions.
    if (isLeaving.current || controller.current?.closePreview()) return;
    isLeaving.current = true;
    try {
      await finishForm();
      exit();
    } catch (error) {
      setSaveState('unsaved');
      report(error);
      setDialog('leave');
    } finally {
      isLeaving.current = false;
    }
  });

  async function saveNow(): Promise<void> {
    setSaveState('saving');
    try {
      await flushDraft();
      setSaveState('saved');
      show({ kind: 'success', text: t('draftSaved') });
    } catch (error) {
      setSaveState('unsaved');
      report(error);
    }
  }

  async function deleteThisDraft(): Promise<void> {
    setDialog(undefined);
    isClosed.current = true;
    try {
      if (!(await deleteUnsentDraft(db, draftId))) throw new Error('draft_not_deletable');
    } catch {
      isClosed.current = false;
      setCanDelete(false);
      show({ kind: 'error', text: t('deleteDraftFailed') });
      return;
    }
    show({ kind: 'success', text: t('deleteDraftDone') });
    router.dismissTo(
      interview.standalone
        ? { pathname: '/standalone', params: { userId: account.user_id } }
        : { pathname: '/worklist', params: { userId: account.user_id, view: 'interviews', filter: 'drafts' } },
    );
  }

  const onDraftController = useStableCallback((next?: DraftController) => {
    controller.current = next;
    if (next) return;
    session.current = undefined;
    isRestored.current = false;
  });
  const onRestored = useStableCallback((status: RestoreStatus) => {
    isRestored.current = status !== 'error';
  });

  /** The questionnaire is on the screen: from now on a step back saves first. */
  const guardLeaving = useStableCallback(() => {
    guard.handler.current = () => void leave();
    guard.holds.current = () => controller.current !== undefined;
  });

  return {
    store,
    session,
    controller,
    recordings,
    isNoPending,
    saveState,
    canDelete,
    dialog,
    setDialog,
    report,
    finishForm,
    saveNow,
    leave,
    exit,
    deleteThisDraft,
    guardLeaving,
    /** No save after this one may change the draft. */
    close: () => {
      isClosed.current = true;
    },
    onDraftController,
    onDraftError,
    onDraftSaved,
    onRestored,
  };
}

export type InterviewSaving = ReturnType<typeof useInterviewSaving>;
