import { useRouter } from 'expo-router';
import { useAppState } from '../app-state/appState';
import { goHome } from '../app-state/goHome';
import { useUnlocked } from '../app-state/useUnlocked';
import { useShell } from '../kit/shellContext';
import { useToast } from '../kit/toasts';
import { type Action, useAction } from '../kit/useAction';
import { usePush } from '../kit/usePush';
import { t } from '../language/i18n';
import { type AlertButton, showAlert } from '../platform/dialogs';
import { isUnlocked } from '../store/db/interviewerDb';

/** What every section of the settings screen is given. */
export interface SectionProps {
  settings: ReturnType<typeof useSettings>;
}

export const genericFailure = (): string => t('errGeneric');

/** Takes the screen's turn, but keeps its own failure: the screen is long, and a message must stand by its row. */
export function useSectionAction({ turn }: SectionProps['settings']): Action {
  const own = useAction();
  return { ...own, busy: turn.busy, attempt: (...task) => turn.run(() => own.attempt(...task)) };
}

export function useSettings() {
  const app = useAppState();
  const shell = useShell();
  const router = useRouter();
  const push = usePush();
  const toast = useToast();
  const account = app.accounts.find(({ user_id }) => user_id === shell.userId);
  const unlocked = useUnlocked(account?.user_id ?? '');
  return {
    app,
    shell,
    account,
    unlocked,
    /** Signed in, and the PIN entered: the user may manage the account that the server keeps. */
    mayManage: unlocked && shell.server !== undefined && !account?.needs_sign_in,
    /** Shared by all that changes slot, lock or accounts, so that none overlap. */
    turn: useAction(),
    /** Opens a screen for the current account, if there is one. */
    open: (pathname: string) => push({ pathname, params: shell.userId ? { userId: shell.userId } : {} }),
    router,
    goHome: (path?: string) => goHome(router, path),
    /** Asks before something is done to the account. A lock leaves the question open, for whoever picks the phone up. */
    confirm(title: string, message: string, { onPress, ...button }: AlertButton): void {
      const confirmed = () => {
        if (account && isUnlocked(account.user_id)) onPress?.();
        else toast.show({ kind: 'error', text: t('dataLocked') });
      };
      showAlert(title, message, [
        { text: t('cancel'), style: 'cancel' },
        { ...button, onPress: confirmed },
      ]);
    },
    /** Locking leads home: what follows it runs on a screen that is gone, and its failure shows as a toast. */
    async lock(): Promise<void> {
      if (!(await app.lockNow())) throw new Error('lock_failed');
    },
  };
}
