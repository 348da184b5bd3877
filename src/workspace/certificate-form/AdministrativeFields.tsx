import { memo } from 'react';
import { View } from 'react-native';
import { Card, CardTitle, FieldError, FieldHint, gap, useLayout } from '../../kit/desk/formKit';
import { Caution, Cell } from './controls';
import {
  bindField,
  ChoiceField,
  type CodeTable,
  DateValue,
  type FieldProps,
  Labelled,
  type SectionProps,
} from './fields';
import { IntervalField } from './IntervalField';
import { dateInWords, intervalInWords } from './interviewValues';

const SEXES: CodeTable = [
  [1, 'Male'],
  [2, 'Female'],
  [9, 'Unknown'],
];

export interface AdministrativeFieldsProps extends SectionProps {
  interviewAge: string | undefined;
  interviewDeathDate: string | undefined;
  reportedDeathDate: string | null | undefined;
}

export const AdministrativeFields = memo(function AdministrativeFields(props: AdministrativeFieldsProps) {
  const layout = useLayout();
  const death = bindField(props, 'AdministrativeData', 'DateDeath');
  return (
    <Card>
      <CardTitle>Administrative Data</CardTitle>
      <ChoiceField {...bindField(props, 'AdministrativeData', 'Sex')} label="Sex" name="doris_sex" options={SEXES} />
      <View style={[layout.grid, { gap: gap.lg }]}>
        <Cell>
          <DateValue {...bindField(props, 'AdministrativeData', 'DateBirth')} label="Date of birth" />
        </Cell>
        <Cell badged>
          <DateValue {...death} label="Date of death" fullOnly />
          <OtherDeathDates
            doris={String(death.value ?? '')}
            interview={props.interviewDeathDate}
            reported={props.reportedDeathDate}
          />
        </Cell>
        <EstimatedAge
          {...bindField(props, 'AdministrativeData', 'EstimatedAge')}
          label="Estimated age"
          interview={props.interviewAge}
        />
      </View>
    </Card>
  );
});

const EstimatedAge = memo(function EstimatedAge({
  interview,
  ...props
}: FieldProps & { interview: string | undefined }) {
  const { section, field, value, onChange } = props;
  const differs = interview !== undefined && interview !== value;
  return (
    <Cell badged>
      <Labelled {...props} badge={differs ? undefined : props.badge}>
        <IntervalField
          raw={String(value ?? '')}
          onChange={(age) => onChange(section, field, age)}
          inputLabel="Estimated age"
          unitLabel="Estimated age unit"
          placeholder="Age"
          unitPlaceholder="Age unit"
        />
      </Labelled>
      {interview !== undefined &&
        (differs ? (
          <Caution testID="interview-age">{`Interview: ${intervalInWords(interview)}. Differs from the age above.`}</Caution>
        ) : (
          <FieldHint testID="interview-age">{`Interview: ${intervalInWords(interview)}`}</FieldHint>
        ))}
    </Cell>
  );
});

interface OtherDeathDatesProps {
  /** The certificate's own date of death. */
  doris: string;
  interview: string | undefined;
  reported: string | null | undefined;
}

function OtherDeathDates({ doris, interview, reported }: OtherDeathDatesProps) {
  function line(label: string, testID: string, date: string | null | undefined) {
    if (!date) return null;
    const text = `${label}: ${dateInWords(date)}`;
    return doris && doris.slice(0, 10) !== date.slice(0, 10) ? (
      <FieldError testID={testID}>{`${text}. Differs from the date above.`}</FieldError>
    ) : (
      <FieldHint testID={testID}>{text}</FieldHint>
    );
  }
  return (
    <>
      {line('Interview', 'interview-death-date', interview)}
      {line('Reported', 'reported-death-date', reported)}
    </>
  );
}
