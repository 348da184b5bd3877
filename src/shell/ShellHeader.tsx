/** The bar along the top: where the user is and the way back, whether work is on its way, and help, language, account. */
import { usePathname, useRouter } from 'expo-router';
import { useEffect, useRef } from 'react';
import { ActivityIndicator, type HostInstance, Image, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import appIcon from '../../assets/icon.png';
import { useAppState } from '../app-state/appState';
import { useAccount } from '../app-state/useAccount';
import { heading } from '../kit/accessibility';
import { Icon, type IconName, icons } from '../kit/icons';
import { focusForAccessibility } from '../kit/phone/ui';
import { type SyncSummary, useShell } from '../kit/shellContext';
import { Touchable } from '../kit/Touchable';
import { controls, radius, spacing, useTheme } from '../kit/theme/theme';
import { t } from '../language/i18n';
import type { AccountRecord } from '../model/account';
import DemoBadge from './demoTitle';
import { canTryDorisDemo, homeRoute, isPreLoginRoute, routeOf, showNativeBackTitle } from './navigation';
import { LanguageButton } from './sheets/LanguageButton';

/** Large system texts would push the controls off a narrow screen. */
const MOST_ENLARGED = 1.3;

/**
 * "asha devi rao" gives "AD", "Asha" gives "A", and a blank name gives "?".
 */
export function initials(name: string): string {
  // Empty pieces from spaces at either end are removed before the cut to two; otherwise " Asha
  // Devi" would lose its second word.
  const words = name.split(/\s+/).filter(Boolean).slice(0, 2);
  // `Array.from` splits by code point, so a character stored as two UTF-16 units is not cut in
  // half.
  return words.map((word) => (Array.from(word)[0] ?? '').toUpperCase()).join('') || '?';
}

/**
 * Busy wins over offline. When neither holds the result is undefined, and no chip is drawn.
 */
export function syncIndicator({ busy, offline }: SyncSummary): { label: string; busy: boolean } | undefined {
  if (busy) return { label: t('syncChipSyncing'), busy };
  return offline ? { label: t('syncChipOffline'), busy } : undefined;
}

/**
 * Kept apart from `HeaderBar`, so that the hooks in there run only once the state is ready and a
 * header is wanted.
 */
export function ShellHeader() {
  const { ready } = useAppState();
  const { header } = useShell();
  return ready && header ? <HeaderBar /> : null;
}

/**
 * With an account, past the login routes, the right side holds the sync chip and the account
 * button. Before login, or without an account, the language button stands there instead.
 */
function HeaderBar() {
  const { device } = useAppState();
  const { userId, openSheet } = useShell();
  const { ui } = useTheme();
  const insets = useSafeAreaInsets();
  const route = routeOf(usePathname());
  const account = useAccount(userId);
  const preLogin = isPreLoginRoute(route);
  // Before login, help depends on whether the demo can be tried. Elsewhere it is offered only
  // without an account.
  const showsHelp = preLogin ? canTryDorisDemo() : !account;
  return (
    <View
      testID="shell-header"
      style={{ paddingTop: insets.top, backgroundColor: ui.page, borderBottomColor: ui.border, ...sheet.bar }}
    >
      <View style={sheet.row}>
        {showNativeBackTitle(route, account) ? <BackAndTitle account={account} /> : <AppName />}
        <DemoBadge server={device?.server} />
        {account && !preLogin && <SyncChip />}
        {showsHelp && <HeaderButton icon={icons.help} label={t('formHelp')} onPress={() => openSheet('help')} />}
        {(preLogin || !account) && <LanguageButton color={ui.primary} />}
        {account && !preLogin && <AccountButton name={account.name} />}
      </View>
    </View>
  );
}

interface HeaderButtonProps {
  icon: IconName;
  label: string;
  onPress: () => void;
  testID?: string | undefined;
}

function HeaderButton({ icon, label, onPress, testID }: HeaderButtonProps) {
  const { ui } = useTheme();
  return (
    <Touchable accessibilityLabel={label} onPress={onPress} style={sheet.button} testID={testID}>
      <Icon name={icon} size={24} color={ui.primary} />
    </Touchable>
  );
}

/**
 * `account` may be undefined: the title still shows, and the way back then ends at the root.
 */
function BackAndTitle({ account }: { account: AccountRecord | undefined }) {
  const router = useRouter();
  const { screenTitle } = useShell();
  const { ui, typography } = useTheme();
  // Used as the key of the title, so a change of the system's text size mounts a new text instead
  // of updating the old one.
  const { fontScale } = useWindowDimensions();
  const title = useRef<HostInstance>(null);
  // Moves accessibility focus to the title whenever it changes, so that a screen reader follows to
  // the new screen. Only the title is a dependency: a new text size alone does not move the focus.
  useEffect(() => {
    if (screenTitle) void focusForAccessibility(title.current);
  }, [screenTitle]);

  function back(): void {
    // A page opened directly has no history to go back to. It is then replaced by the account's
    // home, not covered by it, so that going back from there does not return to this page.
    if (router.canGoBack()) router.back();
    else if (account) router.replace({ pathname: homeRoute(account), params: { userId: account.user_id } });
    else router.replace('/');
  }
  return (
    <>
      <HeaderButton icon={icons.back} label={t('back')} onPress={back} testID="header-back" />
      <Text
        key={fontScale}
        ref={title}
        {...heading(1)}
        numberOfLines={1}
        maxFontSizeMultiplier={MOST_ENLARGED}
        style={[typography.heading, sheet.title, { color: ui.foreground }]}
      >
        {screenTitle ?? ''}
      </Text>
    </>
  );
}

function AppName() {
  const { ui, typography } = useTheme();
  // Serves as the key of the name, for the same reason as in `BackAndTitle`.
  const { fontScale } = useWindowDimensions();
  return (
    <>
      <Image source={appIcon} accessibilityLabel={t('appName')} style={sheet.mark} />
      <Text
        key={fontScale}
        {...heading(2)}
        numberOfLines={1}
        maxFontSizeMultiplier={MOST_ENLARGED}
        style={[typography.heading, sheet.title, { color: ui.foreground }]}
      >
        {t('appName')}
      </Text>
    </>
  );
}

/**
 * While busy only the spinner is visible, and the label reaches screen readers alone; offline, a
 * dot and the label are drawn. The chip is 32 high, and the slop of 8 on each side makes 48 to
 * touch.
 */
function SyncChip() {
  const { sync, openSheet } = useShell();
  const { ui, typography } = useTheme();
  const state = syncIndicator(sync);
  if (!state) return null;
  return (
    <Touchable
      accessibilityLabel={state.label}
      accessibilityState={{ busy: state.busy }}
      hitSlop={8}
      onPress={() => openSheet('sync')}
      style={[sheet.chip, { backgroundColor: ui.muted }]}
      testID="sync-chip"
    >
      {state.busy ? (
        <ActivityIndicator aria-hidden size="small" color={ui.primary} />
      ) : (
        <>
          <View style={[sheet.dot, { backgroundColor: ui.warningBorder }]} />
          <Text
            numberOfLines={1}
            maxFontSizeMultiplier={MOST_ENLARGED}
            style={[typography.subhead, { color: ui.foreground }]}
          >
            {state.label}
          </Text>
        </>
      )}
    </Touchable>
  );
}

/**
 * Screen readers hear the menu's name, not the initials. The letters may grow to 1.2 times at most
 * and shrink to 0.7 to fit, because their circle has a fixed size of 32.
 */
function AccountButton({ name }: { name: string }) {
  const { openSheet } = useShell();
  const { ui, typography } = useTheme();
  const { fontScale } = useWindowDimensions();
  return (
    <Touchable
      accessibilityLabel={t('accountMenu')}
      onPress={() => openSheet('account')}
      style={sheet.button}
      testID="header-account"
    >
      <View style={[sheet.initials, { backgroundColor: ui.accent }]}>
        <Text
          key={fontScale}
          numberOfLines={1}
          adjustsFontSizeToFit
          minimumFontScale={0.7}
          maxFontSizeMultiplier={1.2}
          style={[typography.subhead, { fontWeight: '700', color: ui.accentForeground }]}
        >
          {initials(name)}
        </Text>
      </View>
    </Touchable>
  );
}

/**
 * `title` takes all the width that is left, which pushes the controls to the far end and cuts a
 * long title instead of them. `button` is at least as wide and high as the common control height,
 * though its icon is smaller.
 */
const sheet = StyleSheet.create({
  bar: { borderBottomWidth: StyleSheet.hairlineWidth },
  row: {
    minHeight: controls.minHeight,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.xs,
    paddingHorizontal: spacing.xs,
  },
  mark: { width: 28, height: 28, borderRadius: radius.md, marginLeft: spacing.xs },
  title: { flex: 1 },
  button: {
    minWidth: controls.minHeight,
    minHeight: controls.minHeight,
    alignItems: 'center',
    justifyContent: 'center',
  },
  chip: {
    height: 32,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    paddingHorizontal: spacing.sm,
    borderRadius: radius.full,
  },
  dot: { width: 8, height: 8, borderRadius: radius.full },
  initials: { width: 32, height: 32, borderRadius: radius.full, alignItems: 'center', justifyContent: 'center' },
});
