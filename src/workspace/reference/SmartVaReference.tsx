import { StyleSheet, View } from 'react-native';
import { Badge, Body, Card, CardTitle, gap, Label, Muted, uiRadius, useUi } from '../../kit/desk/formKit';
import { smartVaSummary } from './smartVaSummary';

/** What SmartVA made of the interview, as a reference beside the cause-of-death entry. */
export function SmartVaReference({ value }: { value: unknown }) {
  const { t } = useUi();
  const summary = smartVaSummary(value);
  return (
    <Card testID="smartva-reference">
      <CardTitle>SmartVA Analysis</CardTitle>
      {summary.noResult ? (
        <Muted>SmartVA produced no result for this case.</Muted>
      ) : (
        <>
          <Muted>{summary.demographics}</Muted>
          {summary.causes.map(({ rank, cause, likelihood, codes }) => (
            <View key={`${rank} ${cause}`} style={sheet.cause}>
              <View style={[sheet.rank, { backgroundColor: t.accent }]}>
                <Label>{rank}</Label>
              </View>
              <View style={sheet.causeText}>
                <View style={sheet.wrap}>
                  <Label style={sheet.shrink}>{cause}</Label>
                  {likelihood ? <Badge>{likelihood}</Badge> : null}
                </View>
                {codes ? <Muted>{codes}</Muted> : null}
              </View>
            </View>
          ))}
          <Listed label="Key symptoms: " items={summary.keySymptoms} />
          <Listed label="Previous diagnoses: " items={summary.diagnoses} />
          <Listed label="Narrative words: " items={summary.narrativeWords} />
          {summary.otherSymptoms.length > 0 && (
            <View style={{ gap: gap.xs }}>
              <Muted>Other symptoms</Muted>
              <View style={sheet.wrap}>
                {[...new Set(summary.otherSymptoms)].map((symptom) => (
                  <View key={symptom} style={sheet.shrink}>
                    <Badge>{symptom}</Badge>
                  </View>
                ))}
              </View>
            </View>
          )}
        </>
      )}
    </Card>
  );
}

function Listed({ label, items }: { label: string; items: string[] }) {
  if (items.length === 0) return null;
  return (
    <Body>
      <Label>{label}</Label>
      {items.join(', ')}
    </Body>
  );
}

const sheet = StyleSheet.create({
  cause: { flexDirection: 'row', alignItems: 'flex-start', gap: gap.sm },
  rank: { minWidth: 24, minHeight: 24, borderRadius: uiRadius.full, alignItems: 'center', justifyContent: 'center' },
  causeText: { flex: 1, gap: 2, paddingTop: 2 },
  wrap: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: gap.sm, rowGap: gap.xs },
  shrink: { flexShrink: 1 },
});
