/** The pipeline of the whole view, what is overdue and, for a single project, the chosen area in detail. */
import { StyleSheet, View } from 'react-native';
import { Card, Note } from '../../browser/shell/pageParts';
import { spacing } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { countKey } from '../format';
import { RetryNotice } from '../parts';
import { AreaDetail, type AreaDetailProps } from './AreaDetail';
import type { AreaSummary, StageCounts } from './areaRequests';
import { hasDeathRegister } from './areas';
import { AttentionLine, type AttentionTab, Freshness, StageLine } from './statsParts';

/**
 * The two omitted props are worked out here, from `sole` and the summaries; the others go through
 * to AreaDetail untouched.
 */
export interface OverviewTabProps extends Omit<AreaDetailProps, 'summary' | 'showReported'> {
  stages: StageCounts | undefined;
  summaries: readonly AreaSummary[];
  /** Of the only project in view. */
  sole: AreaSummary | undefined;
  pending: number;
  failedCount: number;
  onRetryFailed: () => void;
  onAttention: (tab: AttentionTab) => void;
}

export function OverviewTab(props: OverviewTabProps) {
  // What is not named here ends up in `detail` and is spread onto AreaDetail, so a new prop of
  // that component needs no change in this one.
  const { stages, summaries, sole, pending, failedCount, onRetryFailed, onAttention, ...detail } = props;
  // The counts of each summary's card and of all its rows in one flat list: summaries with 3 and 2
  // rows give 4 + 3 = 7 entries. hasDeathRegister decides from them whether reported deaths are
  // shown.
  const counts = summaries.flatMap(({ card, rows }) => [card, ...rows].map((counted) => counted.counts));
  // AreaDetail is keyed by project, so another project starts afresh, with its staff list closed.
  // The last note appears only while nothing has loaded or failed.
  return (
    <View aria-busy={detail.busy} style={[sheet.tab, detail.busy && sheet.busy]}>
      {stages && (
        <Card style={sheet.pipeline}>
          <View style={sheet.stages}>
            <StageLine counts={stages.total} />
          </View>
          <AttentionLine counts={stages.total} thresholds={stages.thresholds} onOpen={onAttention} />
        </Card>
      )}
      {pending > 0 && <Note>{t(countKey('statsLoadingMore', pending), { count: pending })}</Note>}
      {failedCount > 0 && (
        <RetryNotice onRetry={onRetryFailed}>
          {t(countKey('statsSomeFailed', failedCount), { count: failedCount })}
        </RetryNotice>
      )}
      {sole ? (
        <AreaDetail key={sole.project_id} summary={sole} showReported={hasDeathRegister(counts)} {...detail} />
      ) : (
        <Freshness freshness={summaries[0]?.freshness} />
      )}
      {summaries.length === 0 && failedCount === 0 && <Note>{t('loading')}</Note>}
    </View>
  );
}

/**
 * Busy only dims the old figures; they stay readable until new ones replace them.
 */
const sheet = StyleSheet.create({
  tab: { gap: spacing.sm },
  busy: { opacity: 0.55 },
  pipeline: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: spacing.xl },
  stages: { flexGrow: 1, flexShrink: 1, flexBasis: 380 },
});
