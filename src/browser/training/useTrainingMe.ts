/*
 * Loads the signed-in user's training data and answers the questions that pages ask about it.
 * Replies go through `trainingMeOf`, so pages can read both lists without checking for null.
 */
import { browserErrorText } from '../../kit/browserErrorText';
import { withoutNulls } from '../../lib/guards';
import { useLoad } from '../../lib/useLoad';
import { getTrainingMe } from '../../server/training';
import { useAppState } from '../session/appState';

export type TrainingArea = 'interview' | 'coding' | 'review';

export interface TrainingMe {
  participations: {
    role: string;
    coder_slot?: string | number | null;
    session_code: string;
    session_name: string;
    session_type?: string | null;
  }[];
  /** The user has not started the training yet. */
  pending: boolean;
  areas: string[];
}

/**
 * The defaults come first, so whatever the reply does contain wins over them.
 */
export const trainingMeOf = (reply: unknown): TrainingMe => ({
  participations: [],
  pending: false,
  areas: [],
  ...(withoutNulls(reply) as Partial<TrainingMe>),
});

/**
 * False while nothing has loaded, the same as for a role that is not held.
 */
export const trainsAs = (me: TrainingMe | undefined, role: string): boolean =>
  me?.participations.some((participation) => participation.role === role) ?? false;

/**
 * The first participation as coder decides, even if a later one has a slot.
 */
export const coderSlotOf = (me: TrainingMe | undefined) =>
  me?.participations.find(({ role }) => role === 'coder')?.coder_slot ?? undefined;

export function useTrainingMe() {
  const { bootstrap } = useAppState();
  const { data, error, update } = useLoad(
    bootstrap ? [bootstrap.user.user_id] : null,
    async () => trainingMeOf(await getTrainingMe(bootstrap?.csrf)),
    { errorText: browserErrorText },
  );
  // `setMe` puts a reply that the page already holds in place of the loaded data.
  return { me: data, error: error?.text ?? '', setMe: (me: TrainingMe) => update(() => me) };
}
