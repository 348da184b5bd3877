import { usePreventRemove } from 'expo-router';
import { type RefObject, useCallback, useRef, useState } from 'react';

/** What the back key, the back gesture and a call of "back" ask for; the last is a browser that goes through its history. */
const BACKWARDS = ['GO_BACK', 'POP', 'RESET'];

interface LeaveGuard {
  /** Called in the place of a step back; `proceed` takes it after all. With `everyAction`, not every step leads back. */
  handler: RefObject<((proceed: () => void, leadsBack: boolean) => void) | undefined>;
  /** When it answers false, nothing is stopped. */
  holds: RefObject<(() => boolean) | undefined>;
  /** Lets the screen go from now on. */
  release: () => void;
}

/** Keeps a screen from being left before its work is saved. With `everyAction`, also for steps that do not lead back. */
export function useLeaveGuard(everyAction = false): LeaveGuard {
  const [released, setReleased] = useState(false);
  const handler = useRef<(proceed: () => void, leadsBack: boolean) => void>(undefined);
  const holds = useRef<() => boolean>(undefined);
  const letGo = usePreventRemove(!released, ({ data, repeat }) => {
    const proceed = () => {
      setReleased(true);
      repeat();
    };
    const leadsBack = BACKWARDS.includes(data.action.type);
    const isStopped = everyAction || leadsBack;
    if (handler.current && (holds.current?.() ?? true) && isStopped) handler.current(proceed, leadsBack);
    else proceed();
  });
  const release = useCallback(() => {
    setReleased(true);
    letGo();
  }, [letGo]);
  return { handler, holds, release };
}
