/** The user's projects side by side; a card opens its project's overview. */
import { StyleSheet, Text, View } from 'react-native';
import { Note } from '../../browser/shell/pageParts';
import { useUiStyles } from '../../kit/phone/ui';
import { radius, spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { StatPressable } from '../controls';
import { type AreaProject, type AreaSummary, projectStages, type StageCounts } from './areaRequests';
import { Freshness, LoadFailed, Medians, overdueLines, StageLine, Warning } from './statsParts';
import type { SummaryLoads } from './useSummaries';

export interface ProjectsTabProps {
  projects: readonly AreaProject[];
  stages: StageCounts | undefined;
  /**
   * Keyed by project id. A project without an entry counts as still loading.
   */
  loads: SummaryLoads;
  onOpen: (projectId: string) => void;
  onRetry: (projectId: string) => void;
}

/**
 * The cards keep the order of the projects, whatever order their summaries arrive in.
 */
export function ProjectsTab({ projects, stages, loads, onOpen, onRetry }: ProjectsTabProps) {
  const { ui } = useTheme();
  const { headline } = useUiStyles();
  const card = [sheet.card, { borderColor: ui.border, backgroundColor: ui.background }];
  return (
    <div style={GRID}>
      {projects.map(({ project_id: id, project_name: name }) => {
        // The empty object covers a project that has no entry yet: both values are then undefined
        // and the card shows the loading note.
        const { summary, error } = loads[id] ?? {};

        // An error takes over the card only when there is no summary to show. That card is a plain
        // view, so that its retry button does not sit inside another pressable. Figures need the
        // summary and the stages; with just one of them the card still says that it is loading.
        return !summary && error ? (
          <View key={id} style={card}>
            <Text style={headline}>{name}</Text>
            <LoadFailed error={error} onRetry={() => onRetry(id)} />
          </View>
        ) : (
          <StatPressable key={id} label={t('statsProjectCardOpen', { name })} onPress={() => onOpen(id)} style={card}>
            <Text style={headline}>{name}</Text>
            {summary && stages ? <Figures summary={summary} stages={stages} /> : <Note>{t('loading')}</Note>}
          </StatPressable>
        );
      })}
    </div>
  );
}

/**
 * The stage and overdue counts are this project's share of the common stages, while the medians
 * and the freshness come from its own summary.
 */
function Figures({ summary, stages }: { summary: AreaSummary; stages: StageCounts }) {
  // Taken once and used for both the stage line and the overdue lines, so the two agree. An
  // overdue count of 0 is still shown, but as a plain note and not as a warning.
  const counts = projectStages(stages, summary.project_id);
  return (
    <>
      <StageLine counts={counts} />
      <View style={sheet.lines}>
        {overdueLines(counts, stages.thresholds).map(({ tab, count, text }) =>
          count > 0 ? <Warning key={tab}>{text}</Warning> : <Note key={tab}>{text}</Note>,
        )}
        <Medians summary={summary} fallback={false} />
      </View>
      <Freshness freshness={summary.freshness} />
    </>
  );
}

/** Unlike a wrapping row, a grid keeps an odd last card as wide as the others. */
const GRID = {
  display: 'grid',
  gridTemplateColumns: 'repeat(auto-fill, minmax(min(420px, 100%), 1fr))',
  gap: spacing.sm,
};

/**
 * Shared by the failed and the pressable card, so a project keeps its look when a retry succeeds.
 */
const sheet = StyleSheet.create({
  card: { borderWidth: 1, borderRadius: radius.lg, padding: spacing.md, gap: spacing.sm },
  lines: { gap: spacing.xxs },
});
