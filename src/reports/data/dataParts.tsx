/** Small pieces of both tabs of the data-management page. */
import { StyleSheet, Text, View } from 'react-native';
import { heading } from '../../kit/accessibility';
import { controls, spacing, useTheme } from '../../kit/theme/theme';
import { PAGE_FONT_FAMILY } from '../../kit/theme/webPalette';
import { formatCount } from '../format';
import { Bar } from '../parts';

export const MISSING = '–';
/** The opacity of results that a newer request is about to replace, or failed to. */
export const DIMMED = 0.55;

export const countText = (count: number | undefined): string =>
  typeof count === 'number' ? formatCount(count) : MISSING;

export function Subheading({ children }: { children: string }) {
  const { ui, typography } = useTheme();
  return (
    <Text {...heading(3)} style={[typography.subhead, sheet.strong, { color: ui.foreground }]}>
      {children}
    </Text>
  );
}

/** A label and its figure over a bar that is `width` per cent full. */
export function LabelledBar({ label, figure, width }: { label: string; figure: string; width: number }) {
  const { ui, typography } = useTheme();
  const text = [typography.subhead, { color: ui.foreground }];
  return (
    <View style={sheet.bar}>
      <View style={sheet.line}>
        <Text style={[text, sheet.label]}>{label}</Text>
        <Text style={[text, sheet.strong, sheet.figure]}>{figure}</Text>
      </View>
      <Bar height={6} fills={[{ key: 'fill', width, color: ui.primary }]} />
    </View>
  );
}

/** The browser follows it with the user's cookies; the page never reads the file. */
export function ExportLink({ href, label }: { href: string; label: string }) {
  const { ui, fontSize } = useTheme();
  return (
    <a
      href={href}
      style={{
        display: 'flex',
        alignItems: 'center',
        alignSelf: 'flex-start',
        minHeight: controls.minTouchTarget,
        color: ui.primary,
        outlineColor: ui.ring,
        font: `${fontSize.body}px ${PAGE_FONT_FAMILY}`,
      }}
    >
      {label}
    </a>
  );
}

const sheet = StyleSheet.create({
  strong: { fontWeight: '600' },
  bar: { gap: spacing.xxs },
  line: { flexDirection: 'row', alignItems: 'baseline', gap: spacing.sm },
  label: { flex: 1 },
  figure: { fontVariant: ['tabular-nums'] },
});
