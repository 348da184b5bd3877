/*
 * Works out which mode the app is in for the current user and route, and draws a coloured band for
 * it, or nothing when there is no mode to tell of. The decision lies in `resolveModeBanner`; the
 * hook only gathers its input from app state and the router, so other components can ask the same
 * question without the band.
 */
import { usePathname } from 'expo-router';
import { StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useAppState } from '../app-state/appState';
import { heading } from '../kit/accessibility';
import { useShell } from '../kit/shellContext';
import { useTheme } from '../kit/theme/theme';
import { t } from '../language/i18n';
import { resolveModeBanner } from './appMode';

export function useMode(userId: string | null): ReturnType<typeof resolveModeBanner> {
  const { accounts, slot, standaloneAvailable, device } = useAppState();
  const pathname = usePathname();
  return resolveModeBanner({ pathname, userId, accounts, slot, standaloneAvailable, enrolled: device !== undefined });
}

/** Says on every screen that this is a demonstration, or that no server stands behind the phone. */
export function ModeBanner() {
  const { userId, header } = useShell();
  // Counts only when no header stands above, as the header already pads for it. With an inset of
  // 24 the top padding is 30 without a header and 6 with one.
  const insets = useSafeAreaInsets();
  const { ui, typography } = useTheme();
  const mode = useMode(userId);
  if (!mode) return null;
  const [fill, edge, text] =
    mode === 'demo'
      ? [ui.accent, ui.border, ui.accentForeground]
      : [ui.warning, ui.warningBorder, ui.warningForeground];
  return (
    <View
      testID="mode-banner"
      style={[
        sheet.band,
        { paddingTop: 6 + (header ? 0 : insets.top), backgroundColor: fill, borderBottomColor: edge },
      ]}
    >
      <Text {...heading(2)} style={[typography.subhead, { fontWeight: '700', color: text }]}>
        {t(mode === 'demo' ? 'modeDemo' : 'modeStandalone')}
      </Text>
    </View>
  );
}

const sheet = StyleSheet.create({ band: { borderBottomWidth: 1, paddingHorizontal: 12, paddingBottom: 6 } });
