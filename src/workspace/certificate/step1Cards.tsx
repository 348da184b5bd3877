/** The coder's Step 1 work, as the final step of a masked project shows it. */
import { StyleSheet, View } from 'react-native';
import type { CodAssessment } from '../../coding/contracts/workspace';
import { conditionsOf, type DorisCondition, linesOf, recordOf } from '../../coding/icd11/certificate';
import { Alert, Body, Card, CardTitle, gap, Label, Muted } from '../../kit/desk/formKit';
import { intervalInWords } from '../certificate-form/interviewValues';
import { AssociatedVaCodes } from '../reference/AssociatedVaCodes';
import type { VaDefinitionSource } from '../reference/useVaDefinition';
import { InfoButton } from './FinalCausePicker';
import { DorisChecks } from './ProcessingSummary';
import { withTitle } from './results';
import { type TitleSource, useCodeTitles, useSuggestion } from './useCodeTitles';

export function CertificateReference({ certificate }: { certificate: object | null | undefined }) {
  if (!certificate) return null;
  const part2 = conditionsOf(recordOf(certificate).Part2);
  const named = ({ Text, Code }: DorisCondition) => [Text, Code].filter(Boolean).join(' — ');
  const timed = (condition: DorisCondition) =>
    `${named(condition)}${condition.Interval ? ` (${intervalInWords(condition.Interval)})` : ''}`;
  const lines = linesOf(certificate).map((line, at) => ({
    title: `Part I, line ${at + 1}`,
    texts: conditionsOf(line).map(timed),
  }));
  if (part2.length > 0) lines.push({ title: 'Part II', texts: part2.map(named) });
  return (
    <Card>
      <CardTitle>Your Step 1 certificate</CardTitle>
      {lines.map(({ title, texts }) => (
        <View key={title}>
          <Label>{title}</Label>
          {[...new Set(texts)].map((text) => (
            <Muted key={text}>{text}</Muted>
          ))}
        </View>
      ))}
    </Card>
  );
}

export interface Step1DorisCardProps extends TitleSource {
  api: TitleSource['api'] & VaDefinitionSource;
  saved: object | null | undefined;
  certificate: object | null | undefined;
  chosenCode: string | undefined;
  onDetails: (code: string) => void;
}

export function Step1DorisCard({ saved, certificate, chosenCode, onDetails, ...source }: Step1DorisCardProps) {
  const { codes, title } = useSuggestion(source, saved, certificate);
  const [code] = codes;
  const { doris, codedit } = recordOf(saved);
  return (
    <Card>
      <CardTitle>DORIS result from Step 1 (for information)</CardTitle>
      {code ? (
        <>
          <View style={sheet.row}>
            <Label style={sheet.grow}>DORIS suggests: {withTitle(code, title)}</Label>
            <InfoButton code={code} onPress={onDetails} />
          </View>
          {chosenCode !== code && <AssociatedVaCodes api={source.api} code={code} />}
        </>
      ) : saved ? (
        <Alert variant="destructive">DORIS could not select an underlying cause from this certificate.</Alert>
      ) : (
        <Muted>No DORIS result was saved with Step 1.</Muted>
      )}
      {saved && <DorisChecks doris={doris} codedit={codedit} {...source} />}
    </Card>
  );
}

export function Step1AssignedCard({ initial, ...source }: TitleSource & { initial: CodAssessment | null | undefined }) {
  const others = [initial?.other_conditions ?? []].flat().join(', ');
  return (
    <Card>
      <CardTitle>Your Step 1 assigned causes</CardTitle>
      <View style={{ gap: gap.xs }}>
        <CodeWithTitle label="Immediate cause: " value={initial?.immediate_cod || '-'} {...source} />
        <CodeWithTitle label="Step 1 underlying cause: " value={initial?.antecedent_cod || '-'} {...source} />
        <Body>
          <Label>Other conditions: </Label>
          {others || '-'}
        </Body>
      </View>
    </Card>
  );
}

export function CodeWithTitle({ label, value, ...source }: TitleSource & { label: string; value: string }) {
  const code = value.trim();
  const title = useCodeTitles(source, /^[A-Z0-9][A-Z0-9.&/]*$/.test(code) ? [code] : [])(code);
  return (
    <Body>
      <Label>{label}</Label>
      {title ? withTitle(code, title) : value}
    </Body>
  );
}

const sheet = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: gap.sm },
  grow: { flex: 1 },
});
