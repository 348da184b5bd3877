/** The statistics page's two charts: an area's pipeline, and the top causes of death. */
import { StyleSheet, Text, View } from 'react-native';
import { Headline, Note } from '../../browser/shell/pageParts';
import { spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { StatPressable, TextAction } from '../controls';
import { formatPercent } from '../format';
import { Bar, Caption, Spoken } from '../parts';
import type { AreaSummaryRow, Causes } from './areaRequests';
import { stageWidths } from './areas';
import { Warning, warningTexts } from './statsParts';

export interface PipelineRowProps {
  row: AreaSummaryRow;
  /** The count that fills the track, the same for all rows of a list. */
  scale: number;
  showReported?: boolean;
  onOpen?: (() => void) | undefined;
  link?: { label: string; onPress: () => void } | undefined;
}

export function PipelineRow({ row: { name, counts }, scale, showReported = true, onOpen, link }: PipelineRowProps) {
  const { ui, typography } = useTheme();
  const { deaths_reported: reported, submitted: interviewed, final_cod: coded } = counts;
  const widths = stageWidths(counts, scale);
  const segments = [
    { key: 'statsReported', count: reported, width: widths.reported, color: ui.border },
    { key: 'statsInterviewed', count: interviewed, width: widths.interviewed, color: ui.mutedForeground },
    { key: 'statsCoded', count: coded, width: widths.coded, color: ui.primary },
  ].slice(showReported ? 0 : 1);
  const warnings = warningTexts(counts);
  const labelKey = `statsRow${onOpen ? 'Open' : 'Static'}${showReported ? '' : 'NoRegister'}`;
  const frame = { label: t(labelKey, { name, reported, interviewed, coded }), style: sheet.rowContent };

  const content = (
    <>
      <View style={sheet.line}>
        <Text style={[typography.body, sheet.name, sheet.bold, { color: ui.foreground }]}>{name}</Text>
        {onOpen && <Text style={[typography.headline, { color: ui.primary }]}>›</Text>}
      </View>
      <Bar height={10} fills={segments} />
      <View style={sheet.legend}>
        {segments.map(({ key, count, color }) => (
          <View key={key} style={sheet.legendItem}>
            <View style={[sheet.swatch, { backgroundColor: color }]} />
            <Note>{t(key, { count })}</Note>
          </View>
        ))}
      </View>
      {warnings.length > 0 && <Warning style={typography.caption}>{warnings.join(' · ')}</Warning>}
    </>
  );
  return (
    <View style={[sheet.row, { borderColor: ui.border }]}>
      {onOpen ? (
        <StatPressable {...frame} onPress={onOpen}>
          {content}
        </StatPressable>
      ) : (
        <Spoken {...frame}>{content}</Spoken>
      )}
      {link && <TextAction small {...link} />}
    </View>
  );
}

export function CausesList({ causes: { hidden, coded, rows } }: { causes: Causes }) {
  const { ui, typography } = useTheme();
  const shown = hidden ? [] : rows;
  const text = [typography.subhead, { color: ui.foreground }];
  return (
    <>
      <Headline>{t('statsCausesHeading')}</Headline>
      {hidden && <Note>{t('statsCausesHidden', { coded })}</Note>}
      {shown.map(({ coded_count: count, suppressed, ...cause }) => {
        const label = suppressed ? t('statsOtherCauses') : cause.label;
        const percent = formatPercent(cause.percent);
        const width = Math.max(1, Math.min(100, cause.percent));
        return (
          <Spoken key={label} label={t('statsCauseRow', { label, count, percent })} style={sheet.cause}>
            <View style={sheet.line}>
              <Text style={[text, sheet.name]}>{label}</Text>
              <Text style={[text, sheet.figures]}>{`${count} · ${percent}%`}</Text>
            </View>
            <Bar height={6} fills={[{ key: 'share', width, color: suppressed ? ui.mutedForeground : ui.primary }]} />
          </Spoken>
        );
      })}
      {shown.some(({ suppressed }) => suppressed) && <Caption>{t('statsCausesSuppressed')}</Caption>}
    </>
  );
}

const sheet = StyleSheet.create({
  row: { borderTopWidth: 1, paddingTop: spacing.sm },
  rowContent: { gap: 6 },
  line: { flexDirection: 'row', alignItems: 'baseline', gap: spacing.sm },
  name: { flex: 1 },
  bold: { fontWeight: '700' },
  figures: { fontVariant: ['tabular-nums'] },
  legend: { flexDirection: 'row', flexWrap: 'wrap', columnGap: spacing.md },
  legendItem: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  swatch: { width: 8, height: 8, borderRadius: 2 },
  cause: { gap: spacing.xxs },
});
