import { useRouter } from 'expo-router';
import { signOut } from '../accounts/signOut';
import { useAppState } from '../app-state/appState';
import { goHome } from '../app-state/goHome';
import { errorText } from '../kit/errorText';
import { useToast } from '../kit/toasts';
import { t } from '../language/i18n';
import { confirmSignOut } from './signOutQuestion';

/** Asks first. Signing out locks, which leads home; there a toast says when it failed, as it would look done otherwise. */
export function useSignOut(): (userId: string) => void {
  const router = useRouter();
  const { show } = useToast();
  const { lockNow, reload } = useAppState();

  async function leave(userId: string): Promise<void> {
    if (!(await lockNow())) return show({ kind: 'error', text: t('errGeneric') });
    try {
      await signOut(userId);
      await reload();
      goHome(router);
    } catch (error) {
      show({ kind: 'error', text: errorText(error) });
      await reload().catch(() => {});
    }
  }
  return (userId) => void confirmSignOut(userId, () => void leave(userId));
}
