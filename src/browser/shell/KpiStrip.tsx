import { StyleSheet, Text, View } from 'react-native';
import { useUiStyles } from '../../kit/phone/ui';
import { spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { useLoad } from '../../lib/useLoad';
import type { CsrfContext } from '../../model/errors';
import { createWebWorkspaceTransport, type WebWorkspaceTransport } from '../../server/browser/workspaceTransport';

export interface ProjectKpis {
  project_id: string;
  project_name: string;
  deaths_reported: number;
  interviews_done: number;
  interviews_pct: number | null;
  coded: number;
  coded_pct: number | null;
}

/** The pages on which the shell shows the strip above the content. */
export const KPI_SCREENS: readonly string[] = [];

export async function getHomeKpis(transport: WebWorkspaceTransport): Promise<ProjectKpis[]> {
  const projects = (await transport('/api/v1/me/kpis'))?.projects;
  return Array.isArray(projects) ? projects : [];
}

const cellsOf = (row: ProjectKpis) =>
  [
    { key: 'kpiDeathsCount', count: row.deaths_reported, percent: null },
    { key: 'kpiInterviewsCount', count: row.interviews_done, percent: row.interviews_pct },
    { key: 'kpiCodedCount', count: row.coded, percent: row.coded_pct },
  ].map(({ percent, ...cell }) => ({ ...cell, share: typeof percent === 'number' ? `${percent}%` : '' }));

function spokenRow(row: ProjectKpis): string {
  const parts = cellsOf(row).map(({ key, count, share }) => t(key, { count }) + (share && ` (${share})`));
  return `${row.project_name}: ${parts.join(' · ')}`;
}

export function KpiStrip({ csrf }: { csrf: CsrfContext }) {
  const styles = useUiStyles();
  const { ui } = useTheme();
  const { data: rows, loading } = useLoad([], () => getHomeKpis(createWebWorkspaceTransport(csrf)), { version: csrf });
  if (!rows?.length) return loading && !rows ? <View style={sheet.placeholder} /> : null;
  return (
    <View>
      <View aria-hidden style={[sheet.cells, sheet.header]}>
        {['kpiColDeaths', 'kpiColInterviews', 'kpiColCoded'].map((key) => (
          <Text key={key} style={[styles.muted, sheet.cell, sheet.figure]}>
            {t(key)}
          </Text>
        ))}
      </View>
      {rows.map((row) => (
        <View
          key={row.project_id}
          role="group"
          aria-label={spokenRow(row)}
          style={[sheet.project, { borderColor: ui.separator }]}
        >
          <Text aria-hidden numberOfLines={2} style={styles.fieldLabel}>
            {row.project_name}
          </Text>
          <View aria-hidden style={sheet.cells}>
            {cellsOf(row).map(({ key, count, share }) => (
              <View key={key} style={sheet.cell}>
                <Text style={[styles.text, sheet.figure]}>{count}</Text>
                {share ? <Text style={[styles.muted, sheet.figure]}>{share}</Text> : null}
              </View>
            ))}
          </View>
        </View>
      ))}
    </View>
  );
}

const sheet = StyleSheet.create({
  placeholder: { height: 56 },
  header: { paddingBottom: spacing.xxs },
  project: { borderTopWidth: StyleSheet.hairlineWidth, paddingVertical: spacing.xs },
  cells: { flexDirection: 'row', gap: spacing.xs },
  cell: { flex: 1 },
  figure: { textAlign: 'right', fontVariant: ['tabular-nums'] },
});
