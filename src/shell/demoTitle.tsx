/** Marks a public demonstration, so that nobody takes it for the real thing. */
import { StyleSheet, Text, View } from 'react-native';
import { isDemoServer } from '../accounts/accountServer';
import { radius, spacing, ui, uiHighContrast, useTheme } from '../kit/theme/theme';
import { t } from '../language/i18n';

export const DEMO_TITLE_PREFIX = 'DEMO - ';

export const withDemoPrefix = (title: string): string =>
  title.startsWith(DEMO_TITLE_PREFIX) ? title : DEMO_TITLE_PREFIX + title;

/** Looks the same in every theme. */
export default function DemoBadge({ server }: { server: string | null | undefined }) {
  const { highContrast, typography } = useTheme();
  if (!isDemoServer(server)) return null;
  const colours = (highContrast ? uiHighContrast : ui).light;
  return (
    <View
      accessible
      accessibilityLabel={t('demoBadge')}
      style={[sheet.badge, { backgroundColor: colours.warning, borderColor: colours.warningBorder }]}
    >
      <Text
        numberOfLines={1}
        maxFontSizeMultiplier={1.2}
        style={[typography.caption, { fontWeight: '700', color: colours.warningForeground }]}
      >
        {t('demoHeaderBadge')}
      </Text>
    </View>
  );
}

const sheet = StyleSheet.create({
  badge: { borderWidth: 1, borderRadius: radius.sm, paddingHorizontal: spacing.xs, paddingVertical: 2 },
});
