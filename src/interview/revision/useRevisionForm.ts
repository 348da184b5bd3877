import type { DraftController, UniversalWhoVaSession } from '@corvelle/quellform/native';
import { useRef } from 'react';
import { useAppState } from '../../app-state/appState';
import { useStableCallback } from '../../lib/useStableCallback';

export type RevisionFormHandle = ReturnType<typeof useRevisionForm>;

interface SaveListeners {
  /** After every write: without an error when it went through. */
  onSave?: (error?: Error) => void;
  /** After every write: whether the answers differ from those with which the form opened. */
  onCompared?: (isChanged: boolean) => void;
  /** The form could not take the stored answers and shows none of them. */
  onUnreadable: (error: Error) => void;
}

/** A screen's handle on its `RevisionForm`. */
export function useRevisionForm({ onSave, onCompared, onUnreadable }: SaveListeners) {
  const { activity } = useAppState();
  const controller = useRef<DraftController>(undefined);
  const session = useRef<UniversalWhoVaSession>(undefined);
  const isRestored = useRef(false);
  /** A new object for every write. */
  const lastWrite = useRef<{ error?: Error }>({});
  /** The answers as JSON text after the first write, and after the latest. */
  const answers = useRef<{ opened: string; saved: string }>(undefined);

  const callbacks = {
    onReady: useStableCallback((next: UniversalWhoVaSession) => {
      session.current = next;
    }),
    onDraftController: useStableCallback((next?: DraftController) => {
      controller.current = next;
    }),
    onDraftRestored: useStableCallback(({ status }: { status: string }) => {
      isRestored.current = status === 'restored';
      if (!isRestored.current) onUnreadable(lastWrite.current.error ?? new Error('revision_draft_missing'));
    }),
    onDraftSaved: useStableCallback(({ data }: { data: object }) => {
      lastWrite.current = {};
      const saved = JSON.stringify(data);
      // Typing is no touch. The timed saves don't count, or an open form would never let the phone lock.
      if (saved !== answers.current?.saved) activity();
      answers.current = { opened: answers.current?.opened ?? saved, saved };
      onSave?.();
      onCompared?.(saved !== answers.current.opened);
    }),
    onDraftError: useStableCallback((error: Error) => {
      lastWrite.current = { error };
      if (isRestored.current) onSave?.(error);
    }),
  };

  /** Rejects unless the answers were written: `saveDraft` itself also resolves after a failed or skipped write. */
  const save = useStableCallback(async () => {
    if (!controller.current) throw new Error('revision_controller_unavailable');
    const before = lastWrite.current;
    await controller.current.saveDraft();
    if (lastWrite.current === before) throw new Error('revision_save_failed');
    if (lastWrite.current.error) throw lastWrite.current.error;
  });

  return {
    controller,
    session,
    callbacks,
    save,
    /** Whether there are answers on the screen that could be lost. */
    isOpen: () => controller.current !== undefined && isRestored.current,
    /**
     * Compared with the form's own first write, not with the submitted text: opening reorders the answers and
     * recalculates some.
     */
    isChanged(): boolean {
      // Hands over what is still being typed.
      void controller.current?.saveDraft();
      return answers.current !== undefined && JSON.stringify(session.current?.data) !== answers.current.opened;
    },
  };
}
