import { useRouter } from 'expo-router';
import { useState } from 'react';
import { countDeletionLosses, deleteProfile, ProfileDeleteRefusedError } from '../../accounts/profileDeletion';
import { useAppState } from '../../app-state/appState';
import { goHome } from '../../app-state/goHome';
import type { Action } from '../../kit/useAction';
import { useBackWithin } from '../../kit/useBackWithin';
import { clearProfileDeleteGrant } from '../../store/db/grants';
import { hasInterviewerStore } from '../../store/db/interviewerDb';
import { genericFailure } from './genericFailure';
import { deletionErrorText } from './unlockRules';

/**
 * How far the deletion of the profile has come: first the user proves to be its owner; then the number of unsent items
 * is known, or null when the store stayed closed.
 */
type DeletionStage = 'none' | 'auth' | number | null;

/** `onNoStore`: the user keeps a profile that has no store. */
export function useProfileDeletion(userId: string, asked: boolean, entry: Action, onNoStore: () => void) {
  const { busy, run, report, setMessage } = entry;
  const { reload, lockNow } = useAppState();
  const router = useRouter();
  const [deletion, setDeletion] = useState<DeletionStage>(asked ? 'auth' : 'none');
  const [losesCoding, setLosesCoding] = useState(false);
  const deleting = deletion !== 'none';

  function closeDeletion(): void {
    setDeletion('none');
    setMessage('');
    clearProfileDeleteGrant(userId);
    void lockNow()
      .then(() => hasInterviewerStore(userId))
      .then((hasStore) => hasStore || onNoStore())
      .catch((error) => report(genericFailure(error)));
  }
  useBackWithin(deleting ? () => busy || closeDeletion() : undefined);

  return {
    deletion,
    deleting,
    losesCoding,
    startDeletion() {
      setMessage('');
      setDeletion('auth');
    },
    /** The user has proved to be the owner. */
    countUnsent: async () => {
      const losses = await countDeletionLosses(userId);
      setLosesCoding(losses !== undefined && losses.codings > 0);
      setDeletion(losses?.unsent ?? null);
    },
    closeDeletion,
    confirmDeletion: (unsent: number | null, isLossAccepted: boolean) =>
      void run(async () => {
        setMessage('');
        try {
          await deleteProfile(userId, unsent, isLossAccepted);
          await reload();
          goHome(router);
        } catch (error) {
          // The proof holds for a short while: the user gives it again.
          if (error instanceof ProfileDeleteRefusedError && error.code === 'not_verified') setDeletion('auth');
          else report(deletionErrorText(error));
        }
      }),
  };
}
