/** The blocks that the statistics and data-management pages both show. */
import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { ErrorLine } from '../browser/shell/pageParts';
import { Button } from '../kit/phone/phoneControls';
import { radius, spacing, useTheme } from '../kit/theme/theme';
import { t } from '../language/i18n';

interface Children {
  children?: ReactNode;
}

export function Caption({ children }: Children) {
  const { ui, typography } = useTheme();
  return <Text style={[typography.caption, { color: ui.mutedForeground }]}>{children}</Text>;
}

/** Read out as one sentence instead of its parts. */
export const Spoken = ({ label, style, children }: Children & { label: string; style?: StyleProp<ViewStyle> }) => (
  <View role="img" aria-label={label} style={style}>
    {children}
  </View>
);

export const RetryNotice = ({ onRetry, children }: Children & { onRetry: () => void }) => (
  <View style={sheet.notice}>
    <ErrorLine>{children}</ErrorLine>
    <Button kind="secondary" size="sm" label={t('statsRetry')} onPress={onRetry} />
  </View>
);

interface BarProps {
  height: number;
  /** All start at the left edge, a later one over the earlier ones. Widths are in per cent. */
  fills: readonly { key: string; width: number; color: string }[];
}

export function Bar({ height, fills }: BarProps) {
  const { ui } = useTheme();
  return (
    <View aria-hidden style={[sheet.track, { height, backgroundColor: ui.secondary }]}>
      {fills.map(({ key, width, color }) => (
        <View key={key} style={[sheet.fill, { width: `${width}%`, backgroundColor: color }]} />
      ))}
    </View>
  );
}

const sheet = StyleSheet.create({
  notice: { alignItems: 'flex-start', gap: spacing.xs },
  track: { borderRadius: radius.sm, overflow: 'hidden' },
  fill: { position: 'absolute', left: 0, top: 0, bottom: 0 },
});
