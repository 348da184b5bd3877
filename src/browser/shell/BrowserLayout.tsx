import { type Href, Slot, usePathname, useRouter } from 'expo-router';
import { useEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { OutdatedBrowserNotice, outdatedBrowser } from '../../kit/OutdatedBrowserNotice';
import { useWhoWebTheme } from '../../kit/theme/formTheme';
import { spacing, useTheme } from '../../kit/theme/theme';
import { ToastProvider } from '../../kit/toasts';
import { t } from '../../language/i18n';
import { useDemoDocumentTitle } from '../../shell/documentTitle';
import { navEntries } from '../../shell/navigation';
import { claimFirstHomeLoad, homeLanding, readLastVisit } from '../../shell/roles';
import { losesWithPage } from '../../store/drafts/caseEntries';
import { AppStateProvider } from '../session/AppStateProvider';
import { useAppState } from '../session/appState';
import { SIGNED_OUT_KEY } from '../session/sessionStore';
import { LeaveDialog } from './LeaveDialog';
import { useActiveTab } from './NavigationMenu';
import { isGuarded } from './navigationGuard';
import { RestoredPageCover } from './RestoredPageCover';
import { SessionNotice } from './SessionNotice';

/** Holds every page of the browser front end. */
export function BrowserLayout() {
  const { mode } = useTheme();
  useWhoWebTheme();
  useEffect(() => {
    // Scroll bars and the browser's own date and audio controls follow it.
    document.documentElement.style.colorScheme = mode;
  }, [mode]);
  return (
    <SafeAreaProvider>
      <AppStateProvider>
        <ToastProvider>
          <SessionNotice />
          <Pages />
          <LeaveDialog />
          <RestoredPageCover />
          {outdatedBrowser() && (
            <View style={sheet.outdated}>
              <OutdatedBrowserNotice />
            </View>
          )}
        </ToastProvider>
      </AppStateProvider>
    </SafeAreaProvider>
  );
}

/** A slot, not a stack: as on any web site, a page that was left is gone and no longer saves or polls. */
function Pages() {
  useFirstLanding();
  useTabTitle();
  useSignOutElsewhere();
  return <Slot />;
}

/** A tab's first visit to "/" goes on to where the user works. */
function useFirstLanding(): void {
  const { bootstrap } = useAppState();
  const router = useRouter();
  const atHome = usePathname() === '/';
  useEffect(() => {
    if (!bootstrap) return;
    // Claimed on any page: in a tab opened at a bookmark, the menu's "Home" must lead home.
    const first = claimFirstHomeLoad(bootstrap.user.user_id);
    if (!first || !atHome || bootstrap.access.training?.pending) return;
    const landing = homeLanding(bootstrap, readLastVisit(bootstrap.user.user_id));
    if (landing) router.replace(landing as Href);
  }, [bootstrap, atHome, router]);
}

/** Named after the menu entry: a page's own title can hold a person's name, which the browser's history would keep. */
function useTabTitle(): void {
  const { bootstrap } = useAppState();
  const activeKey = useActiveTab();
  const { primary = [], more = [] } = bootstrap ? navEntries(bootstrap) : {};
  const entries = [...primary, ...more].flatMap((entry) => [entry, ...(entry.children ?? [])]);
  const labelKey = entries.find(({ key }) => key === activeKey)?.labelKey;
  useDemoDocumentTitle(labelKey ? `${t(labelKey)} · ${t('appName')}` : t('appName'));
}

/** Whoever sits here next would read on in a tab that was forgotten. Only what isn't saved stays, for its user's return. */
function useSignOutElsewhere(): void {
  const { closePages } = useAppState();
  useEffect(() => {
    const onStorage = ({ key }: StorageEvent) => {
      if (key === SIGNED_OUT_KEY && !isGuarded() && !losesWithPage()) closePages();
    };
    window.addEventListener('storage', onStorage);
    return () => window.removeEventListener('storage', onStorage);
  }, [closePages]);
}

const sheet = StyleSheet.create({ outdated: { position: 'absolute', right: spacing.xs, bottom: spacing.xs } });
