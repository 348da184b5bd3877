/** The counts for the current filters. All but the total set or lift a filter when pressed. */
import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Card } from '../../browser/shell/pageParts';
import { radius, spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { capitalised } from '../../workspace/panels/answerText';
import { StatPressable, TextAction } from '../controls';
import { formatCount } from '../format';
import { Caption, Spoken } from '../parts';
import { countText, DIMMED } from './dataParts';
import { cardActive } from './dataQuery';
import type { DmKpi } from './dataRequests';
import { CARDS, type DataCard, type DataFilters } from './dataVocabulary';

interface DataCardsProps {
  filters: DataFilters;
  /**
   * Called for cards that have a filter. It gets the whole card and not a new state, so the
   * receiver decides whether to set or to lift.
   */
  onCard: (card: DataCard) => void;
  /**
   * Undefined until the counts are there. The cards are drawn all the same, and `countText` gets
   * undefined for each number.
   */
  kpi: DmKpi | undefined;
  loadedAt: string;
  /**
   * Dims the strip and also tells assistive technology that it is changing, whereas `stale` only
   * dims it.
   */
  busy: boolean;
  /** The counts are those of earlier filters. */
  stale: boolean;
  canRefresh: boolean;
  /**
   * Changes the text of the refresh button and makes a press do nothing, so a second refresh can't
   * start while one runs.
   */
  refreshing: boolean;
  onRefresh: () => void;
}

/**
 * The least width of a card in pixels. Times the number of cards, it is also the width from which
 * they all fit in one row.
 */
const CARD_WIDTH = 104;
// Where one row can't hold them all, at most six share a row, so that a laptop doesn't show the last card alone.
const COLUMN = `clamp(${CARD_WIDTH}px, (${CARDS.length * CARD_WIDTH}px - 100%) * 999, 16%)`;
/**
 * The factor 999 turns the difference in width into a switch. With ten cards the limit is 1040px.
 * At 1100px the middle term is negative, so a column needs 104px and all ten fit. At 1000px it is
 * 39960px, which is cut to 16%, or 160px, and six columns fit. Below 650px, 16% is less than
 * 104px, and `clamp` then keeps the lower bound.
 */
const GRID = { display: 'grid', gridTemplateColumns: `repeat(auto-fit, minmax(${COLUMN}, 1fr))` };

export const DataCards = memo(function DataCards({
  filters,
  onCard,
  kpi,
  loadedAt,
  busy,
  stale,
  canRefresh,
  refreshing,
  onRefresh,
}: DataCardsProps) {
  const { ui, typography } = useTheme();
  // Without the split no caption is drawn. With it, a reason that is absent counts as 0.
  const reasons = kpi?.not_analysable_by_reason;
  return (
    <View aria-busy={busy} style={{ opacity: busy || stale ? DIMMED : 1 }}>
      <Card style={sheet.strip}>
        <div role="toolbar" aria-label={t('dataCardsLabel')} style={GRID}>
          {CARDS.map((card) => {
            // The text key is built from the card's key, so a card added to CARDS also needs a
            // `dataCard…` text.
            const label = t(`dataCard${capitalised(card.key)}`);
            // `card.count` names the field of the counts that this card shows.
            const count = countText(kpi?.[card.count]);
            const spoken = `${label}: ${count}`;
            // Worked out from the filters rather than remembered from a press, so a filter that
            // was set elsewhere marks its card too.
            const selected = cardActive(card, filters);
            const style = [sheet.card, selected && { borderColor: ui.primary, backgroundColor: ui.accent }];
            const content = (
              <>
                <Text style={[typography.headline, sheet.strong, { color: ui.foreground }]}>{count}</Text>
                <Text
                  style={[
                    typography.caption,
                    selected && sheet.strong,
                    { color: selected ? ui.accentForeground : ui.mutedForeground },
                  ]}
                >
                  {label}
                </Text>
              </>
            );
            // A card without a filter has nothing to set or lift. It is drawn as plain content
            // with the same spoken text and style.
            return card.filter ? (
              <StatPressable
                key={card.key}
                label={t(selected ? 'dataCardLift' : 'dataCardShow', { card: spoken })}
                selected={selected}
                onPress={() => onCard(card)}
                style={style}
              >
                {content}
              </StatPressable>
            ) : (
              <Spoken key={card.key} label={spoken} style={style}>
                {content}
              </Spoken>
            );
          })}
        </div>
      </Card>
      <View style={sheet.notes}>
        {reasons && (
          <Caption>
            {t('dataNotAnalysableSplit', {
              refused: formatCount(reasons.refused ?? 0),
              unavailable: formatCount(reasons.respondent_unavailable ?? 0),
              partial: formatCount(reasons.partially_completed ?? 0),
            })}
          </Caption>
        )}
        <View style={sheet.freshness}>
          <Caption>{t('dataCountsNote', { time: loadedAt })}</Caption>
          {canRefresh && (
            <TextAction
              small
              label={t(refreshing ? 'dataRefreshing' : 'dataRefresh')}
              onPress={() => refreshing || onRefresh()}
            />
          )}
        </View>
      </View>
    </View>
  );
});

/**
 * The card's bottom border is there from the start, in a transparent colour. Selection changes
 * only the colour, so the numbers don't move.
 */
const sheet = StyleSheet.create({
  strip: { padding: spacing.xxs },
  card: {
    paddingVertical: spacing.xs,
    paddingHorizontal: 10,
    borderTopLeftRadius: radius.md,
    borderTopRightRadius: radius.md,
    borderBottomWidth: 2,
    borderColor: 'transparent',
  },
  strong: { fontWeight: '600' },
  notes: { paddingTop: spacing.xs },
  freshness: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: spacing.sm },
});
