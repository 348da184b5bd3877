/** The small pieces of the queue's cards. */
import { useMemo } from 'react';
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { Strokes } from '../kit/Strokes';
import { Touchable } from '../kit/Touchable';
import { controls, radius, spacing, useTheme } from '../kit/theme/theme';
import { caseFacts } from './caseTexts';
import type { QueueRow, Tile } from './queueRules';

export function useQueueStyles() {
  const { colors, ui, typography } = useTheme();
  return useMemo(() => {
    const box = {
      paddingHorizontal: spacing.xs,
      paddingVertical: 2,
      borderRadius: radius.sm,
      maxWidth: '100%',
    } as const;
    const wrapping = { flexDirection: 'row', flexWrap: 'wrap' } as const;
    return StyleSheet.create({
      card: { gap: spacing.xs },
      titleRow: { flexDirection: 'row', alignItems: 'flex-start', gap: spacing.xs },
      grow: { flex: 1 },
      chips: { ...wrapping, gap: 6 },
      fact: { ...typography.caption, ...box, color: colors.textMuted, backgroundColor: colors.surfaceMuted },
      badge: {
        ...typography.caption,
        ...box,
        fontWeight: '600',
        color: ui.accentForeground,
        backgroundColor: ui.accent,
      },
      tiles: { ...wrapping, gap: spacing.xs },
      tile: {
        flexGrow: 1,
        flexBasis: 84,
        paddingVertical: spacing.xs,
        paddingHorizontal: spacing.sm,
        borderRadius: radius.md,
        backgroundColor: colors.surfaceMuted,
      },
      tileValue: { ...typography.heading, color: colors.text },
      tileLabel: { ...typography.caption, color: colors.textMuted },
      iconButton: {
        width: controls.minTouchTarget,
        height: controls.minTouchTarget,
        borderRadius: radius.md,
        alignItems: 'center',
        justifyContent: 'center',
      },
      pencil: { ...typography.body, color: colors.accent },
      success: { ...typography.subhead, color: colors.success },
      activeCard: { borderWidth: 1, borderColor: colors.accent },
      empty: { ...typography.body, color: colors.textMuted, textAlign: 'center', paddingVertical: spacing.md },
      pager: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: spacing.xs },
    });
  }, [colors, ui, typography]);
}

export function Labels({ texts, kind }: { texts: readonly string[]; kind: 'fact' | 'badge' }) {
  const sheet = useQueueStyles();
  if (texts.length === 0) return null;
  return (
    <View style={sheet.chips}>
      {texts.map((text) => (
        <Text key={text} style={sheet[kind]}>
          {text}
        </Text>
      ))}
    </View>
  );
}

export const CaseCardDetails = ({ item }: { item: QueueRow }) => <Labels texts={caseFacts(item)} kind="fact" />;

export function StatTiles({ tiles }: { tiles: readonly Tile[] }) {
  const sheet = useQueueStyles();
  return (
    <View style={sheet.tiles}>
      {tiles.map(
        ([label, count]) =>
          count !== undefined && (
            <View key={label} accessible style={sheet.tile}>
              <Text style={sheet.tileValue}>{count}</Text>
              <Text style={sheet.tileLabel}>{label}</Text>
            </View>
          ),
      )}
    </View>
  );
}

export const LoadingMark = () => (
  <ActivityIndicator accessibilityLabel="Loading queue" color={useTheme().colors.accent} />
);

const TWO_ARROWS = 'M4 12a8 8 0 0 1 14.5 -4.6M19 3v5h-5M20 12a8 8 0 0 1 -14.5 4.6M5 21v-5h5';

interface RefreshIconProps {
  onPress: () => void;
  disabled: boolean;
  loading?: boolean;
}

export function RefreshIcon({ onPress, disabled, loading = false }: RefreshIconProps) {
  const sheet = useQueueStyles();
  const { colors } = useTheme();
  if (loading) {
    return (
      <View style={sheet.iconButton}>
        <LoadingMark />
      </View>
    );
  }
  return (
    <Touchable
      accessibilityLabel="Refresh cases"
      accessibilityState={{ disabled }}
      disabled={disabled}
      onPress={onPress}
      style={[sheet.iconButton, disabled && { opacity: 0.5 }]}
    >
      <Strokes path={TWO_ARROWS} size={22} color={colors.text} />
    </Touchable>
  );
}
