/** The menu beside every page: a sidebar in a wide window, else a rail of icons that opens a drawer. */
import { type Href, useGlobalSearchParams, usePathname, useRouter } from 'expo-router';
import { Fragment, type ReactNode, useEffect, useState } from 'react';
import { Image, ScrollView, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { browserErrorText } from '../../kit/browserErrorText';
import { XMark } from '../../kit/choices';
import { Icon, icons } from '../../kit/icons';
import { ModalWindow } from '../../kit/ModalWindow';
import { useUiStyles } from '../../kit/phone/ui';
import { Scrim } from '../../kit/Scrim';
import { Touchable } from '../../kit/Touchable';
import { controls, radius, spacing, useTheme } from '../../kit/theme/theme';
import { useToast } from '../../kit/toasts';
import { t } from '../../language/i18n';
import type { ClientBootstrap } from '../../server/browser/intakeRequests';
import { activeTab, type NavEntry, navEntries, routeOf } from '../../shell/navigation';
import { openServerPage } from '../../shell/roles';
import { useAppState } from '../session/appState';
import { NavIcon } from './NavIcon';
import { guardedNavigate, withdrawLeave } from './navigationGuard';

const WIDE_FROM = 900;
const TRIGGER_ID = 'tamsel-navigation-trigger';
const LOGO = { uri: '/static/tamsel_logo.png' };

const ICONS: Readonly<Record<string, string>> = {
  '/': 'home',
  '/death-registration': 'fileText',
  '/collection': 'clipboardList',
  '/coding': 'pencil',
  '/reviewing': 'checks',
  '/statistics': 'chartBar',
  '/training': 'school',
  '/organization': 'sitemap',
  '/users': 'users',
  '/settings': 'settings',
  '/data': 'database',
  '/mentoring': 'bank',
  '/admin/': 'shield',
};

export const useActiveTab = () => activeTab(routeOf(usePathname()), useGlobalSearchParams());

interface NavigationLinkProps {
  item: { label: string; icon: string };
  active: boolean;
  compact: boolean;
  expanded?: boolean | undefined;
  onPress: () => void;
}

export function NavigationLink({ item, active, compact, expanded, onPress }: NavigationLinkProps) {
  const { ui, typography } = useTheme();
  const [hovered, setHovered] = useState(false);
  const color = active ? ui.primary : ui.foreground;
  return (
    <Touchable
      // React Native has no property for a tooltip.
      ref={(view) => void (compact && (view as HTMLElement | null)?.setAttribute('title', item.label))}
      accessibilityLabel={item.label}
      accessibilityHint={active ? t('active') : undefined}
      accessibilityState={{ selected: active, ...(expanded !== undefined && { expanded }) }}
      onPress={onPress}
      onHoverIn={() => setHovered(true)}
      onHoverOut={() => setHovered(false)}
      style={[
        sheet.link,
        compact && sheet.compactLink,
        { backgroundColor: active ? ui.accent : hovered ? ui.muted : 'transparent' },
      ]}
    >
      <NavIcon name={item.icon} color={active ? color : ui.mutedForeground} />
      {!compact && (
        <Text style={[typography.subhead, sheet.label, { color, fontWeight: active ? '700' : '500' }]}>
          {item.label}
        </Text>
      )}
    </Touchable>
  );
}

/** Its label says to a screen reader whose entries these are: "Interview" of the training is no real one. */
function SubList({ label, compact, children }: { label: string; compact: boolean; children: ReactNode }) {
  const { ui } = useTheme();
  return (
    <View
      role="group"
      aria-label={label}
      style={[sheet.subList, compact && sheet.compactSubList, { borderColor: ui.border }]}
    >
      {children}
    </View>
  );
}

export function NavigationMenu() {
  const { bootstrap, unscopedBootstrap } = useAppState();
  const session = unscopedBootstrap ?? bootstrap;
  return session ? <Menu session={session} /> : null;
}

function Menu({ session }: { session: ClientBootstrap }) {
  const { logout } = useAppState();
  const toast = useToast();
  const router = useRouter();
  const { ui } = useTheme();
  const styles = useUiStyles();
  const wide = useWindowDimensions().width >= WIDE_FROM;
  const activeKey = useActiveTab();
  const { primary, more } = navEntries(session);
  const moreIsCurrent = more.some(({ key }) => key === activeKey);
  const [moreOpen, setMoreOpen] = useState(moreIsCurrent);
  const [drawerOpen, setDrawerOpen] = useState(false);
  if (wide && drawerOpen) setDrawerOpen(false);
  const closeDrawer = () => setDrawerOpen(false);

  useEffect(() => {
    // Not while somebody is typing, as when a tablet is turned: the next space would open the menu.
    if (wide || drawerOpen || document.activeElement?.matches('input, textarea')) return;
    document.getElementById(TRIGGER_ID)?.focus();
  }, [wide, drawerOpen]);

  const open = ({ route, params, serverPath }: NavEntry) =>
    guardedNavigate(() => {
      closeDrawer();
      if (route) router.push({ pathname: route, params } as Href);
      else if (serverPath) openServerPage(session.user.user_id, serverPath);
    });
  const signOut = () =>
    guardedNavigate(async () => {
      closeDrawer();
      const left = await logout().catch((error) =>
        toast.show({ kind: 'error', text: `${t('stillSignedIn')} ${browserErrorText(error)}` }),
      );
      if (!left) withdrawLeave();
    });

  function links(compact: boolean) {
    const link = (entry: NavEntry) => (
      <Fragment key={entry.key}>
        <NavigationLink
          item={{ label: t(entry.labelKey), icon: ICONS[entry.key] ?? 'dot' }}
          active={entry.key === activeKey}
          compact={compact}
          onPress={() => open(entry)}
        />
        {entry.children && (
          <SubList label={t(entry.labelKey)} compact={compact}>
            {entry.children.map(link)}
          </SubList>
        )}
      </Fragment>
    );
    return (
      <>
        {primary.map(link)}
        <NavigationLink
          item={{ label: t('navMore'), icon: 'dots' }}
          active={moreIsCurrent && !moreOpen}
          compact={compact}
          expanded={moreOpen}
          onPress={() => setMoreOpen(!moreOpen)}
        />
        {moreOpen && (
          <SubList label={t('navMore')} compact={compact}>
            {more.map(link)}
            <NavigationLink
              item={{ label: t('signOut'), icon: 'logout' }}
              active={false}
              compact={compact}
              onPress={signOut}
            />
          </SubList>
        )}
      </>
    );
  }

  const surface = { backgroundColor: ui.card, borderColor: ui.border };
  const fullMenu = (
    <ScrollView contentContainerStyle={sheet.fullMenu}>
      <View role="heading" aria-level={2}>
        <Image source={LOGO} accessibilityLabel={t('appName')} resizeMode="contain" style={sheet.brand} />
      </View>
      <Text numberOfLines={2} style={[styles.muted, sheet.user]}>
        {session.user.name}
      </Text>
      {links(false)}
    </ScrollView>
  );

  return (
    <View role="navigation" aria-label={t('menuLabel')} style={[wide ? sheet.sidebar : sheet.rail, surface]}>
      {wide ? (
        fullMenu
      ) : (
        <ScrollView contentContainerStyle={sheet.railMenu} showsVerticalScrollIndicator={false}>
          <Touchable
            id={TRIGGER_ID}
            accessibilityLabel={t('openMenu')}
            accessibilityHint={t('menuLabel')}
            accessibilityState={{ expanded: drawerOpen }}
            onPress={() => setDrawerOpen(true)}
            style={[sheet.link, sheet.compactLink]}
          >
            <Icon name={icons.menu} size={22} color={ui.foreground} />
          </Touchable>
          {links(true)}
        </ScrollView>
      )}
      {drawerOpen && <Drawer onClose={closeDrawer}>{fullMenu}</Drawer>}
    </View>
  );
}

/** The modal window keeps Tab inside and closes on Escape. */
function Drawer({ onClose, children }: { onClose: () => void; children: ReactNode }) {
  const { ui } = useTheme();
  const styles = useUiStyles();
  return (
    <ModalWindow label={t('menuLabel')} animation="none" onClose={onClose}>
      <View id="tamsel-navigation-drawer" style={[sheet.drawer, { backgroundColor: ui.card, boxShadow: ui.shadow }]}>
        <View style={sheet.drawerHeader}>
          <Text style={styles.headline}>{t('menuLabel')}</Text>
          <Touchable
            id="tamsel-navigation-close"
            ref={focusOnMount}
            accessibilityLabel={t('closeMenu')}
            onPress={onClose}
            style={[sheet.link, sheet.compactLink]}
          >
            <XMark color={ui.foreground} size={20} />
          </Touchable>
        </View>
        {children}
      </View>
      <Scrim label={t('closeMenu')} onPress={onClose} />
    </ModalWindow>
  );
}

const focusOnMount = (view: unknown) => (view as HTMLElement | null)?.focus();

const sheet = StyleSheet.create({
  sidebar: { width: 240, borderRightWidth: 1 },
  rail: { width: 56, borderRightWidth: 1 },
  fullMenu: { padding: spacing.sm, gap: 2 },
  railMenu: { paddingVertical: spacing.xs, alignItems: 'center', gap: 2 },
  brand: { width: 208, height: 68 },
  user: { paddingHorizontal: spacing.sm, paddingBottom: spacing.sm },
  link: {
    minHeight: controls.minTouchTarget,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    paddingHorizontal: spacing.sm,
    borderRadius: radius.lg,
  },
  compactLink: { width: controls.minTouchTarget, paddingHorizontal: 0, justifyContent: 'center' },
  label: { flexShrink: 1 },
  subList: { marginLeft: 21, paddingLeft: spacing.xxs, borderLeftWidth: 2, gap: 2 },
  compactSubList: { marginLeft: 0, paddingLeft: 0 },
  drawer: { flex: 1, width: 280, maxWidth: '85%', zIndex: 1 },
  drawerHeader: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    paddingTop: spacing.xs,
    paddingLeft: spacing.lg,
    paddingRight: spacing.xs,
  },
});
