import { type ToastMessage, useToast } from '../kit/toasts';
import { useStableCallback } from '../lib/useStableCallback';
import { ALLOCATION_LOST } from './allocationLost';

const OUTCOMES = {
  saved: { kind: 'success', text: 'Cause of death saved.' },
  reported: { kind: 'success', text: 'Reported as not codeable.' },
  lost: { kind: 'error', text: ALLOCATION_LOST },
  unanswered: {
    kind: 'error',
    text: `${ALLOCATION_LOST} What you sent before may have been saved: look among your finished cases.`,
  },
} as const satisfies Record<string, ToastMessage>;

export type Outcome = keyof typeof OUTCOMES;

/** Says how the work on a case ended. Every outcome leads back to the queue, so a refusal would pass for a save. */
export function useOutcomeToast(): (outcome: Outcome) => void {
  const toast = useToast();
  return useStableCallback((outcome: Outcome) => toast.show(OUTCOMES[outcome]));
}
