/*
 * Draws a small card that tells whose case is open: age, gender and place of the survey on one
 * line, the project on the next. One list of parts feeds both the visible line and the spoken
 * label of the group, so a change to it reaches both. The demo mark is added to each of them
 * separately.
 */
import { StyleSheet, Text, View } from 'react-native';
import type { WorkspaceRecord } from '../../coding/contracts/workspace';
import { Row, useUiStyles } from '../../kit/phone/ui';
import { radius, spacing, useTheme } from '../../kit/theme/theme';
import { capitalised } from '../panels/answerText';

/** Who died, and in which project. */
export function CaseSummary({ workspace: { case: facts } }: { workspace: WorkspaceRecord }) {
  const { ui, typography } = useTheme();
  const styles = useUiStyles();
  // Blank or missing parts fall out before joining, so no stray comma is left: a blank district
  // with the state "Goa" gives "Goa". With neither, the result is an empty string, which the
  // filter of the next line drops.
  const place = [facts.survey_district?.trim(), facts.survey_state?.trim()].filter(Boolean).join(', ');
  // An age of 0 is kept and shown as "Age 0", since ?? replaces only null and undefined. Gender
  // uses ||, so an empty string becomes a dash too.
  const parts = [`Age ${facts.age ?? '-'}`, capitalised(facts.gender || '-'), place].filter(Boolean);
  const project = facts.project_code ?? '-';
  const demo = { backgroundColor: ui.warning, borderColor: ui.warningBorder, color: ui.warningForeground };
  return (
    <View
      role="group"
      aria-label={[...parts, ...(facts.is_demo_project ? ['DEMO'] : [])].join(', ')}
      testID="case-summary"
      style={[styles.card, sheet.card]}
    >
      <Row>
        <Text style={[styles.fieldLabel, sheet.facts]}>{parts.join(' · ')}</Text>
        {facts.is_demo_project && <Text style={[typography.caption, sheet.demo, demo]}>DEMO</Text>}
      </Row>
      <Text style={styles.muted}>
        {facts.is_org_project ? `Project: ${project}` : `Project / Site: ${project}/${facts.site_code ?? '-'}`}
      </Text>
    </View>
  );
}

const sheet = StyleSheet.create({
  card: { gap: 0, paddingVertical: spacing.sm },
  facts: { flexShrink: 1 },
  demo: {
    overflow: 'hidden',
    borderWidth: 1,
    borderRadius: radius.sm,
    paddingHorizontal: spacing.xxs,
    fontWeight: '700',
  },
});
