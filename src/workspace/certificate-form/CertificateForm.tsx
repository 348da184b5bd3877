import { memo, useCallback, useMemo } from 'react';
import { StyleSheet, View } from 'react-native';
import type { DorisWorkspaceState } from '../../coding/contracts/workspace';
import { type DorisCertificate, linesOf } from '../../coding/icd11/certificate';
import { reportedAge, unitTooLarge, warnings } from '../../coding/icd11/certificateRules';
import { todayIso } from '../../coding/icd11/datePrecision';
import { INTERVAL_UNITS } from '../../coding/icd11/interval';
import { heading } from '../../kit/accessibility';
import { Button, gap, Label, Muted, SectionTitle } from '../../kit/desk/formKit';
import { AdministrativeFields } from './AdministrativeFields';
import { CertificateDetails } from './CertificateDetails';
import { CertificateLine, type CertificateLineProps } from './CertificateLine';
import { insertLine, lineKey, MAX_LINES, setField } from './certificateEdits';
import type { SectionProps } from './fields';
import { interviewValue } from './interviewValues';

export interface CertificateFormProps extends Pick<CertificateLineProps, 'searching' | 'onSearch' | 'onEdit'> {
  certificate: DorisCertificate;
  doris: DorisWorkspaceState;
  reportedDeathDate: string | null | undefined;
  showAdministrative: boolean;
}

/** The same `value` for as long as `content` reads the same, so that a keystroke renders only what it changes. */
function useHeld<Value>(value: Value, content: unknown): Value {
  const text = JSON.stringify(content);
  // biome-ignore lint/correctness/useExhaustiveDependencies: compared by content
  return useMemo(() => value, [text]);
}

/** WHO's international form of the medical certificate of cause of death. It keeps no certificate of its own. */
export const CertificateForm = memo(function CertificateForm(props: CertificateFormProps) {
  const { certificate, doris, reportedDeathDate, showAdministrative, ...actions } = props;
  const { onEdit } = actions;
  const age = reportedAge(certificate);
  // The lines need the age only to dim units.
  const lineAge = useHeld(
    age,
    INTERVAL_UNITS.map(({ value }) => unitTooLarge(value, age)),
  );
  const warns = warnings(certificate, todayIso());
  const onChange = useCallback<SectionProps['onChange']>(
    (section, field, value) => onEdit((before) => setField(before, section, field, value)),
    [onEdit],
  );
  const { Part1: _, Part2, ...withoutCauses } = certificate;
  const fields = { certificate: withoutCauses, warns };
  const sections = { ...useHeld(fields, fields), provenance: doris.prefill_provenance, onChange };
  const lines = linesOf(certificate);
  const canAdd = lines.length < MAX_LINES;

  return (
    <>
      {showAdministrative ? (
        <AdministrativeFields
          {...sections}
          interviewAge={interviewValue(doris, 'EstimatedAge')}
          interviewDeathDate={interviewValue(doris, 'DateDeath')}
          reportedDeathDate={reportedDeathDate}
        />
      ) : (
        <Muted>Administrative data was not supplied for this certificate.</Muted>
      )}
      <SectionTitle style={sheet.frame}>Frame A: Medical data</SectionTitle>
      <View style={sheet.partTitle}>
        <Label {...heading(3)}>Part 1: Cause of death</Label>
        {canAdd && (
          <Button
            variant="secondary"
            label="Add line"
            onPress={() => onEdit((before) => insertLine(before, MAX_LINES))}
          />
        )}
      </View>
      {lines.map((line, index) => (
        <CertificateLine
          key={lineKey(line)}
          {...actions}
          place={index}
          line={line}
          age={lineAge}
          warning={warns[`Part1.${index}`]}
          isLast={index === lines.length - 1}
          canAddBelow={canAdd}
        />
      ))}
      <Label {...heading(3)} style={sheet.frame}>
        Part 2: Other significant conditions contributing to death
      </Label>
      <CertificateLine {...actions} place="part2" line={Part2} age={lineAge} warning={warns.Part2} />
      <CertificateDetails {...sections} />
    </>
  );
});

const sheet = StyleSheet.create({
  frame: { marginTop: gap.sm },
  partTitle: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: gap.sm,
  },
});
