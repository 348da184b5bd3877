/** The bar along the bottom: the selected account's kinds of work, and the work that waits to be sent. */
import { useGlobalSearchParams, useNavigationContainerRef, usePathname, useRouter } from 'expo-router';
import { useCallback, useEffect } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useAccount } from '../app-state/useAccount';
import { Icon, icons } from '../kit/icons';
import { useShell } from '../kit/shellContext';
import { Touchable } from '../kit/Touchable';
import { radius, useTheme } from '../kit/theme/theme';
import { useToastClearance } from '../kit/toasts';
import { t } from '../language/i18n';
import { useStableCallback } from '../lib/useStableCallback';
import { onBackKey } from '../platform/input';
import { activeNativeTab, isNativeTabRoot, type NativeTab, nativeTabs, routeOf, tabMove } from './navigation';

const BAR_HEIGHT = 56;
/** These screens need the room for themselves. */
const WITHOUT_TABS: readonly string[] = ['/workspace', '/offline-coding'];

export function ShellTabs() {
  const { tabs, userId } = useShell();
  const route = routeOf(usePathname());
  return tabs && userId && !WITHOUT_TABS.includes(route) ? <TabBar userId={userId} route={route} /> : null;
}

interface StackState {
  routes: readonly { name: string; state?: unknown }[];
}

/** The router keeps the app's stack inside one route of its own. */
function stackRouteNames(root: StackState | undefined): string[] {
  const [first] = root?.routes ?? [];
  if (root?.routes.length === 1 && first?.name === '__root') return stackRouteNames(first.state as StackState);
  return root?.routes.map(({ name }) => name) ?? [];
}

function useTabPress(userId: string, route: string, tabs: NativeTab[], active: NativeTab['key'] | undefined) {
  const router = useRouter();
  const navigation = useNavigationContainerRef();
  const { openSheet } = useShell();
  const fromTabRoot = isNativeTabRoot(route, useAccount(userId));
  const press = useCallback(
    (tab: NativeTab) => {
      if (!tab.route) return openSheet('sync');
      const open = navigation.isReady() ? stackRouteNames(navigation.getRootState() as StackState) : [];
      // The home opens its lists above itself, under its own route, and "dismissTo" stops at the nearest screen of one.
      const [lowest, nearest] = [open.indexOf(tab.route.slice(1)), open.lastIndexOf(tab.route.slice(1))];
      const isBelow = lowest < nearest;
      if (tab.key === active && !(tab.key === 'home' && isBelow)) return;
      const move = tabMove(tab, tabs[0]?.route, open, fromTabRoot);
      if (isBelow) router.dismiss(open.length - 1 - lowest);
      router[move]({ pathname: tab.route, params: { userId, ...tab.params } });
    },
    [router, navigation, openSheet, userId, tabs, active, fromTabRoot],
  );
  return { press, fromTabRoot };
}

function TabBar({ userId, route }: { userId: string; route: string }) {
  const params = useGlobalSearchParams();
  const insets = useSafeAreaInsets();
  const { ui } = useTheme();
  const tabs = nativeTabs(useAccount(userId));
  const active = activeNativeTab(route, params);
  const { press, fromTabRoot } = useTabPress(userId, route, tabs, active);
  useToastClearance(BAR_HEIGHT + insets.bottom);

  const [home] = tabs;
  const backGoesHome = active !== undefined && active !== 'home' && fromTabRoot;
  // Stable: listening anew would put the bar before a sheet that has opened since.
  const goHome = useStableCallback(() => {
    if (home) press(home);
    return home !== undefined;
  });
  useEffect(() => (backGoesHome ? onBackKey(goHome) : undefined), [backGoesHome, goHome]);

  return (
    <View
      accessibilityRole="tablist"
      style={[sheet.bar, { paddingBottom: insets.bottom, backgroundColor: ui.page, borderTopColor: ui.border }]}
    >
      {tabs.map((tab) => (
        <Tab key={tab.key} tab={tab} selected={tab.key === active} onPress={() => press(tab)} />
      ))}
    </View>
  );
}

function Tab({ tab, selected, onPress }: { tab: NativeTab; selected: boolean; onPress: () => void }) {
  const { sync } = useShell();
  const { ui, typography } = useTheme();
  const label = t(tab.labelKey);
  const color = selected ? ui.primary : ui.mutedForeground;
  const unsent = tab.key === 'sync' ? (sync.work?.unsent ?? 0) : 0;
  return (
    <Touchable
      accessibilityRole="tab"
      accessibilityLabel={unsent > 0 ? `${label}, ${t('syncChipUnsent', { count: unsent })}` : label}
      accessibilityState={{ selected }}
      onPress={onPress}
      style={sheet.tab}
      testID={`tab-${tab.key}`}
    >
      <View>
        <Icon name={icons[tab.key]} size={24} color={color} />
        {unsent > 0 && (
          <View style={[sheet.badge, { backgroundColor: ui.attention }]}>
            <Text maxFontSizeMultiplier={1.2} style={[typography.caption, sheet.count, { color: ui.onAttention }]}>
              {unsent > 99 ? '99+' : unsent}
            </Text>
          </View>
        )}
      </View>
      <Text
        numberOfLines={1}
        adjustsFontSizeToFit
        minimumFontScale={0.92}
        maxFontSizeMultiplier={1.5}
        style={[typography.caption, { fontWeight: selected ? '700' : '400', color }]}
      >
        {label}
      </Text>
    </Touchable>
  );
}

const sheet = StyleSheet.create({
  bar: { flexDirection: 'row', borderTopWidth: StyleSheet.hairlineWidth },
  tab: { flex: 1, height: BAR_HEIGHT, alignItems: 'center', justifyContent: 'center' },
  badge: {
    position: 'absolute',
    top: -4,
    left: 14,
    minWidth: 18,
    height: 18,
    paddingHorizontal: 4,
    borderRadius: radius.full,
    alignItems: 'center',
    justifyContent: 'center',
  },
  count: { fontWeight: '700', lineHeight: 16, fontSize: 11 },
});
