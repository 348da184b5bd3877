import { useState } from 'react';

/** Asks the device for an answer, once at a time. A failure or a dismissal leaves the answer, and can be tried again. */
export function useDeviceAnswer(ask: () => Promise<string | null | undefined>, onAnswer: (answer: string) => void) {
  const [busy, setBusy] = useState(false);
  const press = async () => {
    setBusy(true);
    try {
      const answer = await ask();
      if (answer) onAnswer(answer);
    } catch {
      // The button is free again.
    } finally {
      setBusy(false);
    }
  };
  return { busy, press: () => void press() };
}
