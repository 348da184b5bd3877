import { usePathname } from 'expo-router';
import { useEffect } from 'react';
import { Screen, type ScreenProps } from '../../kit/phone/ui';
import { t } from '../../language/i18n';
import { routeOf } from '../../shell/navigation';
import { ROLE_SCREENS, rememberVisit } from '../../shell/roles';
import { useAppState } from '../session/appState';
import { KPI_SCREENS, KpiStrip } from './KpiStrip';
import { LoginLanding } from './LoginLanding';
import { NavigationMenu } from './NavigationMenu';
import { Note } from './pageParts';
import { UiLanguageSwitcher } from './UiLanguageSwitcher';

/** Without `headerAction` the page gets the language switcher; with null, nothing. */
export type WebShellProps = Omit<ScreenProps, 'sidebar' | 'variant'>;

/** The frame of every page. Its children are rendered only while somebody is signed in. */
export function WebShell({ headerAction = <UiLanguageSwitcher />, children, ...page }: WebShellProps) {
  const { ready, bootstrap } = useAppState();
  const path = routeOf(usePathname());
  const userId = bootstrap?.user.user_id;
  useEffect(() => {
    if (userId && ROLE_SCREENS.includes(path)) rememberVisit(userId, path);
  }, [userId, path]);

  if (!ready) {
    return (
      <Screen title={t('appName')}>
        <Note>{t('loading')}</Note>
      </Screen>
    );
  }
  if (!bootstrap) return <LoginLanding />;
  return (
    <Screen {...page} sidebar={<NavigationMenu />} headerAction={headerAction}>
      {KPI_SCREENS.includes(path) && <KpiStrip csrf={bootstrap.csrf} />}
      {children}
    </Screen>
  );
}
