import { StyleSheet, Text } from 'react-native';
import { radius, spacing, useTheme } from '../../kit/theme/theme';

export function Tag({ label, tone = 'plain' }: { label: string; tone?: 'plain' | 'accent' | 'success' | 'warning' }) {
  const { ui, typography } = useTheme();
  const [backgroundColor, color] = {
    plain: [ui.muted, ui.foreground],
    accent: [ui.primaryTint, ui.primary],
    success: [ui.success, ui.card],
    warning: [ui.attentionTint, ui.warningText],
  }[tone];
  return <Text style={[typography.caption, sheet.tag, { backgroundColor, color }]}>{label}</Text>;
}

const sheet = StyleSheet.create({
  tag: { fontWeight: '600', paddingHorizontal: spacing.xs, paddingVertical: 3, borderRadius: radius.full },
});
