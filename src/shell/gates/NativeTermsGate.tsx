// Covers the screens of an account that must accept the terms, is blocked or must sign in again, and shows app-wide
// errors as toasts. Header, warnings and tabs lie outside it.
import { useGlobalSearchParams, usePathname, useRouter } from 'expo-router';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { acceptDeviceTerms, refreshAccessSummary } from '../../accounts/accessRefresh';
import { signOut } from '../../accounts/signOut';
import { useAppState } from '../../app-state/appState';
import { goHome } from '../../app-state/goHome';
import { useAccount } from '../../app-state/useAccount';
import { errorText } from '../../kit/errorText';
import { Covered } from '../../kit/phone/Covered';
import { Button } from '../../kit/phone/phoneControls';
import { Screen, useUiStyles } from '../../kit/phone/ui';
import { useToast } from '../../kit/toasts';
import { useAction } from '../../kit/useAction';
import { t } from '../../language/i18n';
import type { AccountRecord } from '../../model/account';
import { isSessionEnd } from '../../model/errors';
import { isOutOfReach, startPatience } from '../../server/network';
import { routeOf } from '../navigation';
import { needsServer } from './accessGate';

/** What the user must know at once; other failures in the background may wait behind a tap. */
const LOST_ACCESS = ['sessionRevoked', 'accessRemovedKept'];

function useErrorToasts(pageShown: boolean): void {
  const { error, errorBlocking, clearError, backgroundError, dismissBackgroundError } = useAppState();
  const { show } = useToast();
  useEffect(() => {
    if (!error || errorBlocking) return;
    show({ kind: 'error', text: error });
    clearError();
  }, [error, errorBlocking, clearError, show]);
  useEffect(() => {
    if (!backgroundError || pageShown) return;
    const isLost = LOST_ACCESS.some((key) => backgroundError === t(key));
    if (backgroundError === t('errDeviceRevoked')) show({ kind: 'error', text: backgroundError });
    else
      show({ kind: 'error', text: isLost ? backgroundError : t('backgroundRefreshFailed'), detail: backgroundError });
    dismissBackgroundError();
  }, [backgroundError, pageShown, dismissBackgroundError, show]);
}

/** The three ways out of the page, one at a time. */
function useGateActions(account: AccountRecord | undefined, routeUserId: string | undefined) {
  const router = useRouter();
  const { lockNow, reload, postponeTerms, clearError } = useAppState();
  const { show } = useToast();
  const { busy, run: runAlone } = useAction();
  const [message, setMessage] = useState('');
  const latestRoute = useRef(routeUserId);
  useEffect(() => {
    latestRoute.current = routeUserId;
    setMessage('');
  }, [routeUserId]);

  /** On the page, or as a toast once the user has gone elsewhere: signing out locks first, which leads home. */
  function tell(userId: string, text: string): void {
    if (latestRoute.current === userId) setMessage(text);
    else show({ kind: 'error', text });
  }

  async function run(
    action: (userId: string) => Promise<void>,
    failed: (error: unknown, userId: string) => Promise<void>,
  ) {
    if (!account) return;
    await runAlone(async () => {
      setMessage('');
      try {
        await action(account.user_id);
      } catch (error) {
        tell(account.user_id, errorText(error));
        await failed(error, account.user_id).catch(() => {});
      }
    });
  }

  const accept = () =>
    run(
      async (userId) => {
        try {
          await startPatience()(() => acceptDeviceTerms(userId));
        } catch (error) {
          if (!isOutOfReach(error)) throw error;
          await postponeTerms();
          show({ kind: 'info', text: t('termsLater') });
          return;
        }
        await reload();
        if (latestRoute.current === userId) {
          router.replace({ pathname: '/unlock', params: { userId, refresh: '1' } });
        }
      },
      async (error, userId) => {
        await reload();
        if (isSessionEnd(error) && latestRoute.current === userId) goHome(router);
      },
    );
  const retry = () =>
    run(async (userId) => {
      if (await refreshAccessSummary(userId)) clearError();
      await reload();
    }, reload);
  const leave = () =>
    run(
      async (userId) => {
        if (!(await lockNow())) {
          tell(userId, t('errGeneric'));
          return;
        }
        await signOut(userId);
        await reload();
        goHome(router);
      },
      async () => {},
    );
  return { busy, message, accept, retry, leave, home: () => goHome(router) };
}

export default function NativeTermsGate({ children }: { children?: ReactNode }) {
  const ui = useUiStyles();
  const { error, errorBlocking } = useAppState();
  const path = routeOf(usePathname());
  const { userId, mode, by } = useGlobalSearchParams<{ userId?: string; mode?: string; by?: string }>();
  const account = useAccount(userId);
  // Without a session nobody can accept them: the next sign-in tells whether they still stand.
  const terms = account?.terms_required === true && !account.needs_sign_in;
  const blocked = account && needsServer({ path, mode, by }, account) ? account.access_blocked : undefined;
  const blockingError = errorBlocking ? error : undefined;
  const pageShown = account !== undefined && (terms || Boolean(blocked) || Boolean(blockingError));
  const actions = useGateActions(account, userId);
  const { busy } = actions;
  useErrorToasts(pageShown);

  const message = actions.message || (account && blockingError);
  const title = terms ? 'termsTitle' : blocked ? 'maintenanceTitle' : 'serverError';

  return (
    <View style={styles.fill}>
      <Covered covered={pageShown}>{children}</Covered>
      {pageShown && (
        <View style={StyleSheet.absoluteFill} accessibilityViewIsModal>
          <Screen title={t(title)}>
            {terms ? (
              <>
                <Text style={ui.text}>{t('termsConfidential')}</Text>
                <Text style={ui.text}>{t('termsNoSharing')}</Text>
                <Text style={ui.text}>{t('termsPurpose')}</Text>
                <Button label={t('acceptTerms')} loading={busy} onPress={() => void actions.accept()} />
              </>
            ) : (
              <>
                {blocked && <Text style={ui.text}>{t('maintenanceBody')}</Text>}
                <Button label={t('retry')} loading={busy} onPress={() => void actions.retry()} />
              </>
            )}
            {message ? (
              <Text selectable accessibilityRole="alert" style={ui.error}>
                {message}
              </Text>
            ) : null}
            <Button label={t('home')} kind="secondary" disabled={busy} onPress={actions.home} />
            <Button label={t('signOut')} kind="danger" disabled={busy} onPress={() => void actions.leave()} />
          </Screen>
        </View>
      )}
    </View>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
