import { useMemo } from 'react';
import { StyleSheet } from 'react-native';
import { controls, radius, spacing, useTheme } from '../../kit/theme/theme';

export function useFilterStyles() {
  const { ui, typography, narrow } = useTheme();
  return useMemo(() => {
    const wrap = {
      flexDirection: 'row',
      flexWrap: 'wrap',
      alignItems: 'center',
      gap: narrow ? 6 : spacing.xs,
    } as const;
    const spread = { ...wrap, justifyContent: 'space-between' } as const;
    const control = {
      minHeight: narrow ? controls.minTouchTarget : controls.minHeight,
      borderWidth: 1,
      borderColor: ui.input,
      borderRadius: radius.md,
      backgroundColor: ui.card,
    };
    const pill = {
      minHeight: 32,
      justifyContent: 'center',
      paddingHorizontal: narrow ? 9 : 12,
      borderRadius: radius.full,
    } as const;
    const small = { ...typography.subhead, color: ui.mutedForeground };
    return StyleSheet.create({
      wrap,
      spread,
      shrink: { flexShrink: 1 },
      card: { gap: spacing.sm, padding: spacing.sm, borderRadius: radius.lg, backgroundColor: ui.muted },
      input: { ...control, paddingHorizontal: spacing.xs, fontSize: 16, color: ui.foreground, outlineColor: ui.ring },
      search: { flexGrow: 1000, flexShrink: 1, flexBasis: 220, minWidth: 0, paddingHorizontal: spacing.sm },
      button: {
        ...control,
        ...wrap,
        flexWrap: 'nowrap',
        flexGrow: narrow ? 1 : 0,
        justifyContent: 'center',
        paddingHorizontal: spacing.sm,
      },
      buttonText: { ...small, fontWeight: '600', color: ui.foreground },
      badge: { ...pill, minHeight: 20, minWidth: 20, paddingHorizontal: 6, backgroundColor: ui.primary },
      badgeText: { ...typography.caption, fontWeight: '700', textAlign: 'center', color: ui.primaryForeground },
      chip: { ...pill, maxWidth: '100%', borderWidth: 1, borderColor: ui.border, backgroundColor: ui.card },
      segments: {
        ...pill,
        flexDirection: 'row',
        paddingHorizontal: 0,
        borderWidth: 1,
        borderColor: ui.border,
        backgroundColor: ui.card,
      },
      segment: { ...pill, minHeight: 30 },
      chosen: { borderColor: ui.primary, backgroundColor: ui.primary },
      chipText: { ...small, fontWeight: '600' },
      chosenText: { color: ui.primaryForeground },
      link: { ...small, fontWeight: '600', color: ui.primary, padding: spacing.xxs },
      label: small,
      field: { flex: 1, minWidth: 0, gap: spacing.xxs },
      pair: { flexDirection: 'row', alignItems: 'flex-end', gap: spacing.xs },
      section: { gap: spacing.xs },
      sectionTitle: { ...typography.caption, fontWeight: '600', textTransform: 'uppercase', color: ui.mutedForeground },
      group: { gap: spacing.sm, padding: spacing.sm, borderWidth: 1, borderColor: ui.border, borderRadius: radius.lg },
      layer: narrow ? { flex: 1, justifyContent: 'flex-end' } : { flex: 1, alignItems: 'flex-end' },
      panel: {
        backgroundColor: ui.card,
        borderColor: ui.border,
        zIndex: 1,
        ...(narrow
          ? { maxHeight: '85%', borderTopLeftRadius: 16, borderTopRightRadius: 16 }
          : { flex: 1, width: 380, maxWidth: '100%', borderLeftWidth: 1 }),
      },
      panelTitle: { ...typography.headline, flexShrink: 1, color: ui.foreground },
      panelHeader: { ...spread, flexWrap: 'nowrap', padding: spacing.sm },
      panelBody: { padding: spacing.sm, gap: spacing.md },
      panelFooter: { ...spread, padding: spacing.sm, borderTopWidth: 1, borderColor: ui.border },
    });
  }, [ui, typography, narrow]);
}
