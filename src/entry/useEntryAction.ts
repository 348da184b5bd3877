import { useEffect, useRef, useState } from 'react';
import { useToast } from '../shell/toasts';

export type EntryAction = ReturnType<typeof useEntryAction>;

/** Runs the actions of one entry screen, never two at a time, and keeps what it says about them. */
export function useEntryAction() {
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

  return {
    busy,
    message,
    setMessage,
    isRunning: () => running.current,
    async run(action: () => Promise<unknown>): Promise<void> {
      if (running.current) return;
      running.current = true;
      setBusy(true);
      try {
        await action();
      } finally {
        running.current = false;
        setBusy(false);
      }
    },
    /** Locking an open store closes the screen under a running action; its failure then shows as a toast. */
    report(text: string, show: (text: string) => void = setMessage): void {
      if (shown.current) show(text);
      else toast.show({ kind: 'error', text });
    },
  };
}
