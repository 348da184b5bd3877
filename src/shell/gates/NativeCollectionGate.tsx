/** Stands before every screen of the stack: shows it, or what its account has to do first. */
import { Redirect, useGlobalSearchParams, usePathname, useRouter } from 'expo-router';
import { type ReactNode, useCallback, useLayoutEffect, useState } from 'react';
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { refreshAccessSummary } from '../../accounts/accessRefresh';
import { useAppState } from '../../app-state/appState';
import { goHome, RedirectHome } from '../../app-state/goHome';
import { useAccount } from '../../app-state/useAccount';
import { errorText } from '../../kit/errorText';
import { Covered } from '../../kit/phone/Covered';
import { Button } from '../../kit/phone/phoneControls';
import { FullSpinner } from '../../kit/phone/stateViews';
import { Screen, useUiStyles } from '../../kit/phone/ui';
import { useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { usePhoneClock } from '../../server/phoneClock';
import { isOrvoVariant } from '../../server/variant';
import { isUnlocked } from '../../store/db/interviewerDb';
import { type RouteParams, routeOf, routeParam } from '../navigation';
import { gateDecision, needsAccessRefresh, pathOfRouteFile } from './accessGate';
import { ClockBlock } from './ClockWarning';
import { NativePendingWorkspace } from './NativePendingWorkspace';

interface NativeCollectionGateProps {
  children?: ReactNode;
  /** The route file's name; without one the gate goes by the current path. */
  routeName?: string | undefined;
  params?: RouteParams | undefined;
}

function useAccessRefresh(userId: string | undefined) {
  const { reload } = useAppState();
  const [loading, setLoading] = useState(false);
  const [error, setError] = useState('');
  const refresh = useCallback(async () => {
    if (!userId) return;
    setLoading(true);
    setError('');
    try {
      const summary = await refreshAccessSummary(userId);
      await reload();
      if (!summary) setError(t('errGeneric'));
    } catch (failure) {
      setError(errorText(failure));
      await reload().catch(() => {});
    } finally {
      setLoading(false);
    }
  }, [userId, reload]);
  return { loading, error, refresh };
}

export function NativeCollectionGate({ children, routeName, params: own = {} }: NativeCollectionGateProps) {
  const { ready, standaloneAvailable } = useAppState();
  const { level: clockLevel } = usePhoneClock();
  const pathname = usePathname();
  const shared = useGlobalSearchParams();
  const path = routeName === undefined ? routeOf(pathname) : pathOfRouteFile(routeName);
  const param = (name: string) => (typeof own[name] === 'string' ? own[name] : routeParam(shared, name));
  const mode = param('mode');
  const userId = routeParam(routeName === undefined ? shared : own, 'userId');
  const account = useAccount(userId);
  const access = useAccessRefresh(userId);

  const asks = needsAccessRefresh({ path, mode }, account);
  const flags = account && [
    account.standalone,
    account.collection_access,
    account.registration_access,
    account.coding_access,
    account.reviewing_access,
    account.supervision_access,
  ];
  // Before the first rendering, so that nobody sees the page say that something went wrong.
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked again only when path or access have changed
  useLayoutEffect(() => {
    if (asks) void access.refresh();
  }, [path, String(flags)]);

  const decision = gateDecision({
    path,
    mode,
    view: param('view'),
    by: param('by'),
    ready,
    standaloneAvailable,
    account,
    unlocked: account !== undefined && isUnlocked(account.user_id),
    clockLevel,
    orvo: isOrvoVariant(),
  });
  switch (decision.show) {
    case 'screen':
      return (
        <View style={sheet.fill}>
          <Covered covered={decision.clockBlock}>{children}</Covered>
          {decision.clockBlock && <ClockBlock />}
        </View>
      );
    case 'redirect':
      return <Redirect href={{ pathname: decision.pathname, params: decision.params }} />;
    case 'home':
      return <RedirectHome />;
    case 'loading':
      return <FullSpinner />;
    case 'sign out first':
      return <SignOutFirst />;
    case 'pending work':
      return account ? <NativePendingWorkspace userId={account.user_id} /> : null;
    case 'access check':
      return <AccessCheck {...access} />;
  }
}

function AccountsButton() {
  const router = useRouter();
  return <Button kind="secondary" label={t('accounts')} onPress={() => goHome(router)} />;
}

function SignOutFirst() {
  const styles = useUiStyles();
  return (
    <Screen title={t('accountsTitle')}>
      <Text style={styles.text}>{t('standaloneLogoutRequired')}</Text>
      <AccountsButton />
    </Screen>
  );
}

function AccessCheck({ loading, error, refresh }: ReturnType<typeof useAccessRefresh>) {
  const { ui } = useTheme();
  const styles = useUiStyles();
  return (
    <Screen title={t('accountsTitle')}>
      {loading ? (
        <ActivityIndicator accessibilityLabel={t('loading')} color={ui.primary} />
      ) : (
        <Text style={styles.error}>{error || t('errGeneric')}</Text>
      )}
      <Button label={t('retryAccess')} loading={loading} onPress={() => void refresh()} />
      <AccountsButton />
    </Screen>
  );
}

const sheet = StyleSheet.create({ fill: { flex: 1 } });
