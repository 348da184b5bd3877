/*
 * Renders the facts of one supervised case as a few lines of text: name and state, a joined line
 * of details, identifiers, who worked on it and when, and a pending flag if there is one. It holds
 * no state and sends nothing, and what it shows depends only on the row and the variant.
 */
import { StyleSheet, Text, View } from 'react-native';
import { IdentifierFacts } from '../cases/identifiers/IdentifierFacts';
import { heading } from '../kit/accessibility';
import { stateLabel, useUiStyles } from '../kit/phone/ui';
import { spacing } from '../kit/theme/theme';
import { t } from '../language/i18n';
import { joined } from '../lib/joined';
import type { SupervisionCase } from './supervisionApi';
import { orDash, whenText } from './supervisionTexts';

/**
 * The name is a level 2 heading on a card and level 3 in the detail view, where the view's own
 * title already takes level 2.
 */
export function CaseSummary({ row, variant = 'card' }: { row: SupervisionCase; variant?: 'card' | 'detail' }) {
  const styles = useUiStyles();
  // The age is tested by type and not by truth, so that an age of 0 is shown as an age and not as
  // a dash.
  const facts = [
    row.unique_id,
    orDash(row.deceased_sex),
    typeof row.age_years === 'number' ? t('supervisionAge', { years: row.age_years }) : t('emptyDash'),
    t('supervisionDied', { date: orDash(row.date_of_death) }),
    t('supervisionReported', { date: whenText(row.created_at) }),
    row.unit_name || t('supervisionNoUnit'),
    row.village_ward,
  ];
  // Details still pending replace the name even if one is there. A pending flag other than
  // `duplicate` is worded as a cancellation.
  return (
    <View style={sheet.lines}>
      <View style={sheet.head}>
        <Text {...heading(variant === 'card' ? 2 : 3)} style={[styles.headline, sheet.name]}>
          {row.details_pending ? t('supervisionDetailsPending') : orDash(row.deceased_name)}
        </Text>
        <Text style={styles.muted}>{stateLabel(row.state)}</Text>
      </View>
      <Text style={styles.muted}>{joined(facts)}</Text>
      <IdentifierFacts identifiers={row.identifiers} variant={variant} />
      <Text style={styles.muted}>
        {t('supervisionByline', {
          registered: orDash(row.registered_by_name),
          started: orDash(row.started_by_name),
          updated: whenText(row.updated_at),
        })}
      </Text>
      {row.last_edited_by_name ? (
        <Text style={styles.muted}>
          {t('supervisionLastEdited', { name: row.last_edited_by_name, date: whenText(row.last_edited_at) })}
        </Text>
      ) : null}
      {row.pending_flag ? (
        <Text style={styles.error}>
          {t(row.pending_flag === 'duplicate' ? 'supervisionPendingDuplicate' : 'supervisionPendingCancel')}
        </Text>
      ) : null}
    </View>
  );
}

/**
 * A long name shrinks and wraps, which leaves room for the state beside it.
 */
const sheet = StyleSheet.create({
  lines: { gap: spacing.xxs },
  head: { flexDirection: 'row', alignItems: 'baseline', justifyContent: 'space-between', gap: spacing.xs },
  name: { flexShrink: 1 },
});
