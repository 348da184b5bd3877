/** The pieces that several tabs of the statistics page show. */
import { Fragment, type ReactNode } from 'react';
import { type StyleProp, StyleSheet, Text, type TextStyle, View } from 'react-native';
import { Note } from '../../browser/shell/pageParts';
import { controls, spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { StatPressable } from '../controls';
import { countKey, formatDays } from '../format';
import { Caption, RetryNotice, Spoken } from '../parts';
import type { AreaCounts, AreaSummary, StageCountSet, StageCounts } from './areaRequests';

interface Children {
  children?: ReactNode;
}

export function Warning({ style, children }: Children & { style?: StyleProp<TextStyle> }) {
  const { ui, typography } = useTheme();
  return <Text style={[typography.subhead, { color: ui.warningText }, style]}>{children}</Text>;
}

/** Renders nothing without an error. */
export const LoadFailed = ({ error, onRetry }: { error: string; onRetry: () => void }) =>
  error ? <RetryNotice onRetry={onRetry}>{`${t('statsLoadFailed')}\n${error}`}</RetryNotice> : null;

const STAGES = [
  ['reported', 'statsStageReported'],
  ['interviewed', 'statsStageInterviewed'],
  ['coded', 'statsStageCoded'],
] as const;

export function StageLine({ counts }: { counts: StageCountSet }) {
  const { ui, typography } = useTheme();
  return (
    <Spoken label={t('statsSummary', counts)} style={sheet.stages}>
      {STAGES.map(([stage, labelKey], at) => (
        <Fragment key={stage}>
          {at > 0 && <Text style={[typography.title, { color: ui.mutedForeground, fontWeight: '400' }]}>→</Text>}
          <View>
            <Note>{t(labelKey)}</Note>
            <Text style={[typography.title, { color: ui.foreground }]}>{counts[stage]}</Text>
          </View>
        </Fragment>
      ))}
    </Spoken>
  );
}

type Thresholds = StageCounts['thresholds'];
export type AttentionTab = 'deaths' | 'codings';

export function overdueLines(counts: StageCountSet, thresholds: Thresholds) {
  const line = (tab: AttentionTab, key: string, count: number, days: number) => ({
    tab,
    count,
    text: t(countKey(key, count), { count, days }),
  });
  return [
    line('deaths', 'statsOverdueInterviews', counts.overdue_interview, thresholds.interview_days),
    line('codings', 'statsOverdueCodings', counts.overdue_coding, thresholds.coding_days),
  ];
}

interface AttentionLineProps {
  counts: StageCountSet;
  thresholds: Thresholds;
  onOpen: (tab: AttentionTab) => void;
}

export function AttentionLine({ counts, thresholds, onOpen }: AttentionLineProps) {
  const lines = overdueLines(counts, thresholds).filter(({ count }) => count > 0);
  if (lines.length === 0) return null;
  return (
    <View style={sheet.attention}>
      {lines.map(({ tab, text }) => (
        <StatPressable key={tab} label={text} onPress={() => onOpen(tab)} style={sheet.attentionItem}>
          <Warning style={sheet.underlined}>{text}</Warning>
        </StatPressable>
      ))}
    </View>
  );
}

const WARNINGS = [
  ['pending_over_7_days', 'statsPendingOver7'],
  ['pending_over_30_days', 'statsPendingOver30'],
  ['smartva_failed', 'statsSmartvaFailed'],
] as const;

export const warningTexts = (counts: AreaCounts): string[] =>
  WARNINGS.flatMap(([name, key]) => (counts[name] > 0 ? t(key, { count: counts[name] }) : []));

export function Freshness({ freshness }: Pick<AreaSummary, 'freshness'> | { freshness: undefined }) {
  if (!freshness) return null;
  const { live_at_display: live, snapshot_refreshed_display: snapshot } = freshness;
  return (
    <Caption>{t(snapshot ? 'statsFreshness' : 'statsFreshnessNoSnapshot', { live: live ?? '', snapshot })}</Caption>
  );
}

const MEDIANS = [
  ['death_to_interview_days', 'statsMedianInterview'],
  ['interview_to_final_cod_days', 'statsMedianCod'],
] as const;

export function Medians({ summary, fallback = true }: { summary: AreaSummary; fallback?: boolean }) {
  const lines = MEDIANS.flatMap(([name, key]) => {
    const days = formatDays(summary.card.medians?.[name] ?? null);
    return days === null ? [] : t(countKey(key, days), { days });
  });
  if (lines.length === 0 && fallback) lines.push(t('statsMediansNone'));
  return lines.map((line) => <Note key={line}>{line}</Note>);
}

const sheet = StyleSheet.create({
  stages: {
    flexDirection: 'row',
    // In large letters a phone is too narrow for all three, and a shrunken label would break within its word.
    flexWrap: 'wrap',
    alignItems: 'flex-end',
    justifyContent: 'space-between',
    gap: spacing.xs,
    maxWidth: 440,
  },
  attention: { flexDirection: 'row', flexWrap: 'wrap', columnGap: spacing.lg, maxWidth: '100%' },
  attentionItem: { minHeight: controls.minTouchTarget, maxWidth: '100%', justifyContent: 'center' },
  underlined: { textDecorationLine: 'underline' },
});
