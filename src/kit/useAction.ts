import { useEffect, useRef, useState } from 'react';
import { errorText } from './errorText';
import { useToast } from './toasts';

export type Action = ReturnType<typeof useAction>;

/** Runs a screen's actions one at a time (a double tap is ignored), with their busy flag and failure message. */
export function useAction() {
  const toast = useToast();
  const [busy, setBusy] = useState(false);
  const [message, setMessage] = useState('');
  const running = useRef(false);
  const shown = useRef(true);
  useEffect(() => {
    shown.current = true;
    return () => {
      shown.current = false;
    };
  }, []);

  /** For an action that handles its own failures. */
  async function run(action: () => Promise<unknown>): Promise<void> {
    if (running.current) return;
    running.current = true;
    setBusy(true);
    try {
      await action();
    } finally {
      running.current = false;
      setBusy(false);
    }
  }

  /** Locking an open store unmounts the screen under a running action; its failure then shows as a toast. */
  function report(text: string, show: (text: string) => void = setMessage): void {
    if (shown.current) show(text);
    else toast.show({ kind: 'error', text });
  }

  /** Clears `message`, runs the action and puts the text of its failure there. Never rejects. */
  const attempt = (action: () => Promise<unknown>, textOf: (error: unknown) => string = errorText): Promise<void> =>
    run(async () => {
      setMessage('');
      try {
        await action();
      } catch (error) {
        report(textOf(error));
      }
    });

  return {
    busy,
    message,
    setMessage,
    isRunning: () => running.current,
    isShown: () => shown.current,
    run,
    attempt,
    report,
  };
}
