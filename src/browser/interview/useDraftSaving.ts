// Whether an open interview has unsaved answers, and saving them on every way out.
import type { DraftController } from '@corvelle/quellform/browser';
import { type Href, useRouter } from 'expo-router';
import { useEffect, useRef } from 'react';
import { browserErrorText } from '../../kit/browserErrorText';
import { useToast } from '../../kit/toasts';
import { useAction } from '../../kit/useAction';
import { t } from '../../language/i18n';
import { useStore } from '../../lib/createStore';
import { useLatest } from '../../lib/useLatest';
import { useFailureRetry } from '../../lib/useLoad';
import { useStableCallback } from '../../lib/useStableCallback';
import type { Answers } from '../../model/draft';
import { ApiError } from '../../model/errors';
import { isSignedOutError } from '../../server/api';
import { ErrorCode } from '../../server/errorCodes';
import { useAppState } from '../session/appState';
import { guardedNavigate } from '../shell/navigationGuard';
import { useNavigationGuard } from '../shell/useNavigationGuard';
import { draftReloadUrl } from './draftReload';
import { serialise } from './draftSections';
import type { OpenInterview } from './interviewLoading';
import { interviewErrorText, revisionErrorText, unsavedRevisionText } from './interviewTexts';
import type { FinalSave } from './useInterviewOpening';

interface SavingInputs {
  interview: OpenInterview;
  returnRoute: string;
  onClosed(save: FinalSave): void;
  sendAttachments(): Promise<unknown>;
}

interface Edits {
  unsaved: boolean;
  latest?: Answers;
  /** The canonical text of the answers as they were last saved. */
  savedText: string;
  /** The page is on its way out by its own doing; one more save would undo that. */
  ended: boolean;
}

const ignore = () => {};

/** The answers are saved, but not all that was recorded or photographed. Its question says why, and may still hold it. */
class FileNotKeptError extends Error {
  readonly question: string;
  constructor(question: string) {
    super();
    this.question = question;
  }
}

export type DraftSaving = ReturnType<typeof useDraftSaving>;

export function useDraftSaving({ interview, returnRoute, onClosed, sendAttachments }: SavingInputs) {
  const { bootstrap, detail, draftId, runtime, saveState, server } = interview;
  const { change } = saveState;
  const state = useStore(saveState);
  const { onBeforeLock } = useAppState();
  const router = useRouter();
  const action = useAction();
  const toast = useToast();
  const mounted = useLatest();
  const controller = useRef<DraftController>(undefined);
  const edits = useRef<Edits>(undefined);
  edits.current ??= { unsaved: false, savedText: serialise(detail.envelope.data ?? {}), ended: false };
  const edit = edits.current;
  const textOf = server ? interviewErrorText : revisionErrorText;

  /** The form's `saveDraft` never rejects; only the flush tells whether the server has the answers. */
  async function save(): Promise<void> {
    if (edit.ended) return;
    await controller.current?.saveDraft();
    await server?.flush();
  }

  /** Before the form goes away: also a running recording, and what is answered while the save is on its way. */
  async function saveAll(): Promise<void> {
    const notKept = await runtime.finishAttachments();
    const before = edit.latest;
    await save();
    if (edit.latest !== before) await saveAll();
    if (notKept !== undefined) throw new FileNotKeptError(notKept);
  }

  function report(error: unknown, text: (error: unknown) => string = textOf): void {
    // The page can't tell when the file is stored or given up, and a line that stayed would then be wrong.
    if (error instanceof FileNotKeptError) {
      toast.show({ kind: 'error', text: t('leaveBodyFailed') });
      controller.current?.goToQuestion(error.question);
      return;
    }
    const isStale = error instanceof ApiError && error.code === ErrorCode.DRAFT_STALE;
    const hasPrompt = (isStale && server?.heldStaleChange()) || (isSignedOutError(error) && server?.isSignedOut());
    if (!hasPrompt) change({ error: text(error) });
  }

  /** One action at a time; its failure goes into the error line. */
  const attempt = (work: (isCurrent: () => boolean) => Promise<unknown>, text?: (error: unknown) => string) =>
    action.run(async () => {
      change({ error: '' });
      await work(mounted.watch()).catch((error: unknown) => report(error, text));
    });

  function isDirty(): boolean {
    if (edit.ended) return false;
    const refusal = server?.refusal();
    if (refusal) return refusal === 'unsaved';
    if (runtime.hasUnfinishedAttachments()) return true;
    if (!edit.unsaved) return false;
    return !server || saveState.get().saveFailed || !edit.latest || serialise(edit.latest) !== edit.savedText;
  }

  async function saveForLeaving(): Promise<boolean> {
    try {
      await saveAll();
      if (server || !edit.unsaved) return true;
      change({ error: unsavedRevisionText() });
    } catch (error) {
      change({ saveFailed: true });
      report(error);
    }
    return false;
  }
  useNavigationGuard(
    isDirty,
    saveForLeaving,
    () => saveState.get().saveFailed,
    () => edit.latest,
  );

  // Nothing waits here: a page that is being closed gets no further turn.
  const saveNow = useStableCallback(() => {
    if (edit.ended) return;
    void controller.current?.saveDraft();
    server?.flush().catch(ignore);
  });
  const beforeLock = useStableCallback(() => saveAll().finally(sendAttachments));
  const close = useStableCallback(() => {
    server?.dispose();
    if (server) onClosed({ userId: bootstrap.user.user_id, run: save });
  });
  useEffect(() => {
    const ended = new AbortController();
    // Captured, so that text that is still being typed has become an answer when the guard is asked.
    const options = { signal: ended.signal, capture: true };
    window.addEventListener('beforeunload', saveNow, options);
    window.addEventListener('pagehide', saveNow, options);
    const handleVisibility = () => document.visibilityState === 'hidden' && saveNow();
    document.addEventListener('visibilitychange', handleVisibility, options);
    const removeHook = onBeforeLock(beforeLock);
    return () => {
      ended.abort();
      removeHook();
      close();
    };
  }, [saveNow, beforeLock, close, onBeforeLock]);

  const retrySave = () =>
    attempt(async () => {
      // Automatic saves are off while one is held, so the store lacks what was typed since.
      await controller.current?.saveDraft();
      change({ saveHeld: false });
      await server?.retrySave().then(() => {
        change({ saveFailed: false });
        // So that the form knows.
        return controller.current?.saveDraft();
      }, ignore);
    });
  // New terms hold every save until they are accepted in another tab.
  useFailureRetry(state.saveHeld && !server?.heldStaleChange(), retrySave);

  function reloadPage(): void {
    edit.ended = true;
    window.location.replace(draftReloadUrl(window.location.href, draftId));
  }

  const staleChange = state.overtaken ?? (state.saveHeld ? server?.heldStaleChange()?.change : undefined);
  return {
    ...state,
    staleChange,
    busy: action.busy,
    controller,
    latestAnswers: () => edit.latest,
    save,
    saveAll,
    attempt,
    reloadPage,
    showError: (error: string) => change({ error }),

    leaveToCollection: () => guardedNavigate(() => router.replace(returnRoute as Href)),
    /** Leaves without the guard, once the interview is done with. */
    finish(params: Record<string, string> = {}): void {
      edit.ended = true;
      router.replace({ pathname: returnRoute, params } as Href);
    },

    /** With the form's answers once it has read the draft. */
    noteOpened(answers: Answers): void {
      if (server?.noteOpened(answers)) edit.savedText = serialise(answers);
    },
    noteChange(answers: Answers): void {
      edit.unsaved = true;
      edit.latest = answers;
    },
    // The last controller is kept: it still saves after its form has gone.
    onDraftController: useStableCallback((next?: DraftController) => {
      controller.current = next ?? controller.current;
    }),
    onDraftSaved({ data }: { data: Answers }): void {
      if (!server) return;
      edit.savedText = serialise(data);
      if (edit.latest && serialise(edit.latest) === edit.savedText) edit.unsaved = false;
      if (saveState.get().saveFailed) change({ saveFailed: false, error: '' });
    },
    onDraftError(error: unknown): void {
      const hasPrompt = server?.isSignedOut() || server?.isSaveHeld();
      const text = server ? browserErrorText : revisionErrorText;
      change({ saveFailed: true, ...(!hasPrompt && { error: text(error) }) });
    },

    resume: () =>
      attempt(async () => {
        try {
          await server?.resume();
          change({ saveFailed: false, sessionEnded: false });
        } catch (error) {
          // Once signed in again, a save that fails is reported by the store.
          if (server?.isSignedOut()) change({ error: t('sessionEndedStillOut') });
          else change({ sessionEnded: false });
          if (error instanceof TypeError) change({ error: browserErrorText(error) });
        }
      }),
    retrySave,
    keepNewer(): void {
      if (state.overtaken) {
        server?.discardOvertakenAnswers();
        change({ overtaken: undefined, error: '' });
      } else {
        server?.keepNewerVersion();
        change({ saveHeld: false });
        reloadPage();
      }
    },
    keepMine: () =>
      attempt(async (isCurrent) => {
        if (state.overtaken) {
          // biome-ignore lint/correctness/useHookAtTopLevel: a method of the store, not a hook
          await server?.useOvertakenAnswers();
          if (isCurrent()) reloadPage();
          return;
        }
        // Automatic saves are off while the choice is open, so the store lacks what was typed since.
        await controller.current?.saveDraft();
        change({ saveHeld: false });
        // biome-ignore lint/correctness/useHookAtTopLevel: a method of the store, not a hook
        await server?.useMyAnswers().then(() => change({ saveFailed: false }), ignore);
      }),
  };
}
