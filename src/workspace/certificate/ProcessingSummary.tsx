import { memo, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { parseUcodParts } from '../../coding/contracts/doris';
import { recordOf } from '../../coding/icd11/certificate';
import {
  collapseBlankLines,
  dorisWarningCodes,
  summaryChecks,
  UCOD_CLUSTER_EXPLANATION,
  ucodClusterLines,
} from '../../coding/icd11/checkTexts';
import { BulletItem } from '../../kit/choices';
import {
  Alert,
  Badge,
  Body,
  Button,
  Card,
  CardTitle,
  FieldHint,
  font,
  gap,
  Label,
  Muted,
  ReportBox,
  Separator,
} from '../../kit/desk/formKit';
import { isFilledText } from '../../lib/guards';
import { dorisResult, whoNotes } from './results';
import { type TitleSource, useCodeTitles } from './useCodeTitles';

const MAX_TITLE_LOOKUPS = 5;

const statusOf = (engine: unknown) => {
  const { status } = recordOf(engine);
  return isFilledText(status) ? status : 'not processed';
};

/** `processing` is a fresh reply, or the record that was kept with a save. */
export const ProcessingSummary = memo(function ProcessingSummary({
  processing,
  ...source
}: TitleSource & { processing: object }) {
  const [open, setOpen] = useState(false);
  const { doris, codedit, ucod_parts, final_choice } = recordOf(processing);
  const { code, stemCode, uri, error, reject, report } = dorisResult(processing);
  const checked = recordOf(recordOf(codedit).result);
  const parts = parseUcodParts(ucod_parts);
  const [cause, ...attached] = ucodClusterLines(parts);
  const reports = [...new Set([report, checked.report, checked.tabularReport].map(collapseBlankLines))].filter(Boolean);
  const hasDetails = isFilledText(stemCode) || isFilledText(uri) || parts.length > 1 || reports.length > 0;

  return (
    <Card testID="processing-summary">
      <CardTitle>DORIS and CoDEdit</CardTitle>
      <Muted>DORIS: {statusOf(doris)}</Muted>
      {isFilledText(error) && <Alert variant="destructive">{error}</Alert>}
      {reject === true && <Alert variant="destructive">DORIS rejected the certificate result.</Alert>}
      {whoNotes(processing).map((note) => (
        <Muted key={note}>{note}</Muted>
      ))}
      {cause ? (
        <View style={{ gap: gap.xs }}>
          <Label style={sheet.cause}>{cause}</Label>
          {attached.map((line) => (
            <Body key={line}>{line}</Body>
          ))}
          {isFilledText(code) && (
            <Badge variant="outline" mono>
              {code}
            </Badge>
          )}
        </View>
      ) : (
        isFilledText(code) && <Label style={sheet.cause}>Computed UCOD: {code}</Label>
      )}
      <DorisChecks doris={doris} codedit={codedit} {...source} />
      {hasDetails && (
        <Button
          variant="outline"
          size="sm"
          label={open ? 'Hide details' : 'Details'}
          accessibilityLabel={open ? 'Hide DORIS code details' : 'Show DORIS code details'}
          accessibilityState={{ expanded: open }}
          onPress={() => setOpen(!open)}
          style={sheet.toggle}
        />
      )}
      {hasDetails && open && (
        <View style={{ gap: gap.sm }}>
          {parts.length > 1 && <Muted>{UCOD_CLUSTER_EXPLANATION}</Muted>}
          {isFilledText(stemCode) && <Body>Computed stem: {stemCode}</Body>}
          {isFilledText(uri) && <Body>Computed URI: {uri}</Body>}
          {reports.map((text) => (
            <ReportBox key={text}>{text}</ReportBox>
          ))}
        </View>
      )}
      <Separator />
      <Muted>CoDEdit: {statusOf(codedit)}</Muted>
      {isFilledText(final_choice) && <Label>Saved Step 1 choice: {final_choice}</Label>}
    </Card>
  );
});

/** What the two checks found, in plain words. */
export function DorisChecks({ doris, codedit, ...source }: TitleSource & { doris: unknown; codedit: unknown }) {
  const codes = dorisWarningCodes(dorisResult({ doris }).warning).slice(0, MAX_TITLE_LOOKUPS);
  const checks = summaryChecks(doris, codedit, useCodeTitles(source, codes));
  if (checks.length === 0)
    return statusOf(doris) === 'completed' ? <Muted>No problems found in the certificate.</Muted> : null;
  return (
    <Alert variant="warning">
      <View style={{ gap: gap.sm }}>
        <Label>Check before you decide</Label>
        {checks.map(({ text, original }, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two findings may read the same, and they never change places
          <View key={at}>
            <BulletItem textStyle={sheet.check}>{text}</BulletItem>
            {original ? <FieldHint style={sheet.original}>DORIS: {original}</FieldHint> : null}
          </View>
        ))}
      </View>
    </Alert>
  );
}

const sheet = StyleSheet.create({
  cause: { fontSize: font.title, lineHeight: 22 },
  toggle: { alignSelf: 'flex-start' },
  check: { fontSize: font.body, lineHeight: 21 },
  original: { marginLeft: 14, marginTop: 2 },
});
