/** The sections below the causes: manner of death, fetal or infant death, pregnancy, surgery and autopsy. */
import { memo } from 'react';
import { View } from 'react-native';
import { sectionOf } from '../../coding/icd11/certificate';
import { reportedAge, type Visibility, visibility } from '../../coding/icd11/certificateRules';
import { Alert, Card, CardTitle, FieldHint, gap, Label, Muted, useLayout } from '../../kit/desk/formKit';
import { Cell } from './controls';
import { bindField, ChoiceField, type CodeTable, DateValue, NumberField, type SectionProps, TextField } from './fields';

const YES_NO: CodeTable = [
  [1, 'Yes'],
  [0, 'No'],
  [9, 'Unknown'],
];

const MANNERS: CodeTable = [
  [0, 'Disease'],
  [1, 'Accident'],
  [2, 'Intentional self-harm'],
  [3, 'Assault'],
  [4, 'Legal intervention'],
  [5, 'War'],
  [6, 'Could not be determined'],
  [7, 'Pending investigation'],
  [9, 'Unknown'],
];

const PLACES: CodeTable = [
  [0, 'At home'],
  [1, 'Residential institution'],
  [2, 'School, other institution, public administration area'],
  [3, 'Sports and athletics area'],
  [4, 'Street and highway'],
  [5, 'Trade and service area'],
  [6, 'Industrial and construction area'],
  [7, 'Farm'],
  [8, 'Other place'],
  [9, 'Unknown'],
];

const TIMES_FROM_PREGNANCY: CodeTable = [
  [0, 'At death'],
  [1, 'Within 42 days'],
  [2, '43 days to 1 year'],
  [3, '1 year or more'],
  [9, 'Unknown'],
];

type DetailsProps = SectionProps & { shown: Visibility };

export const CertificateDetails = memo(function CertificateDetails(sections: SectionProps) {
  const props = { ...sections, shown: visibility(sections.certificate, reportedAge(sections.certificate)) };
  return (
    <>
      <MannerOfDeath {...props} />
      <FetalOrInfantDeath {...props} />
      <Pregnancy {...props} />
      <SurgeryAndAutopsy {...props} />
      <FieldHint>*fields are not mandatory</FieldHint>
    </>
  );
});

function MannerOfDeath(props: DetailsProps) {
  return (
    <Card>
      <CardTitle>Manner of death</CardTitle>
      <ChoiceField
        {...bindField(props, 'MannerOfDeath', 'MannerOfDeath')}
        label="Manner of death"
        name="doris_manner_of_death"
        options={MANNERS}
      />
      {props.shown.externalCause && (
        <>
          <Label>If external cause or poisoning:*</Label>
          <DateValue {...bindField(props, 'MannerOfDeath', 'DateOfExternalCauseOrPoisoning')} label="Date of injury" />
          <TextField
            {...bindField(props, 'MannerOfDeath', 'DescriptionExternalCause')}
            label="Please describe how external cause occurred (If poisoning please specify poisoning agent)"
            multiline
          />
          <Label>Place of occurrence of the external cause:*</Label>
          <ChoiceField
            {...bindField(props, 'MannerOfDeath', 'PlaceOfOccuranceExternalCause')}
            label="Place"
            name="doris_place"
            options={PLACES}
          />
        </>
      )}
    </Card>
  );
}

const NotApplicable = ({ children }: { children: string }) => (
  <Alert variant="warning" testID="not-applicable">
    {children}
  </Alert>
);

function FetalOrInfantDeath(props: DetailsProps) {
  const layout = useLayout();
  const number = (field: 'DeathWithin24h' | 'BirthWeight' | 'PregnancyWeeks' | 'AgeMother', label: string) => (
    <Cell>
      <NumberField {...bindField(props, 'FetalOrInfantDeath', field)} label={label} />
    </Cell>
  );
  return (
    <Card>
      <CardTitle>Fetal or infant death *</CardTitle>
      {props.shown.fetalOrInfant ? (
        <>
          <ChoiceField
            {...bindField(props, 'FetalOrInfantDeath', 'MultiplePregnancy')}
            label="Multiple pregnancy"
            name="doris_multiple_pregnancy"
            options={YES_NO}
          />
          <ChoiceField
            {...bindField(props, 'FetalOrInfantDeath', 'Stillborn')}
            label="Stillborn?"
            name="doris_stillborn"
            options={YES_NO}
          />
          <View style={[layout.grid, { gap: gap.lg }]}>
            {props.shown.hoursSurvived &&
              number('DeathWithin24h', 'If death within 24h specify number of hours survived')}
            {number('BirthWeight', 'Birth weight (in grams)')}
          </View>
          <View style={[layout.grid, { gap: gap.lg }]}>
            {number('PregnancyWeeks', 'Number of completed weeks of pregnancy')}
            {number('AgeMother', 'Age of mother (years)')}
          </View>
          <TextField
            {...bindField(props, 'FetalOrInfantDeath', 'PerinatalDescription')}
            label="If death was perinatal, please state conditions of mother that affected the fetus and newborn"
            multiline
          />
        </>
      ) : (
        <NotApplicable>This section is not applicable when it is not a fetal or infant death</NotApplicable>
      )}
    </Card>
  );
}

function Pregnancy(props: DetailsProps) {
  const { pregnancy, pregnancyFollowup } = props.shown;
  const wasPregnant = bindField(props, 'MaternalDeath', 'WasPregnant');
  const sex = sectionOf(props.certificate, 'AdministrativeData').Sex === 1 ? 'male' : 'not female';
  return (
    <Card>
      <CardTitle>Information on pregnancy</CardTitle>
      {pregnancy ? (
        <>
          <ChoiceField
            {...wasPregnant}
            label="For women, was the deceased pregnant?"
            name="doris_was_pregnant"
            options={YES_NO}
          />
          <ChoiceField
            {...bindField(props, 'MaternalDeath', 'TimeFromPregnancy')}
            label="If yes please specify the time from pregnancy"
            name="doris_time_from_pregnancy"
            options={TIMES_FROM_PREGNANCY}
            disabled={!pregnancyFollowup}
          />
          <ChoiceField
            {...bindField(props, 'MaternalDeath', 'PregnancyContribute')}
            label="Did the pregnancy contribute to the death?"
            name="doris_pregnancy_contribute"
            options={YES_NO}
            disabled={!pregnancyFollowup}
          />
          {!pregnancyFollowup && wasPregnant.value !== undefined && (
            <Muted>Pregnancy follow-up answers are excluded from processing unless pregnancy is Yes.</Muted>
          )}
        </>
      ) : (
        <NotApplicable>{`This section is not applicable when the selected sex is ${sex}`}</NotApplicable>
      )}
    </Card>
  );
}

function SurgeryAndAutopsy(props: DetailsProps) {
  return (
    <>
      <Card>
        <CardTitle>Surgery</CardTitle>
        <ChoiceField
          {...bindField(props, 'Surgery', 'WasPerformed')}
          label="Was surgery performed within the last 4 weeks?"
          name="doris_surgery_performed"
          options={YES_NO}
        />
        {props.shown.surgeryDetail && (
          <>
            <DateValue {...bindField(props, 'Surgery', 'Date')} label="If yes please specify date of surgery*" />
            <TextField
              {...bindField(props, 'Surgery', 'Reason')}
              label="If yes please specify reason for surgery (disease or condition)*"
            />
          </>
        )}
      </Card>
      <Card>
        <CardTitle>Autopsy</CardTitle>
        <ChoiceField
          {...bindField(props, 'Autopsy', 'WasRequested')}
          label="Was an autopsy requested?*"
          name="doris_autopsy_requested"
          options={YES_NO}
        />
        {props.shown.autopsyFindings && (
          <ChoiceField
            {...bindField(props, 'Autopsy', 'Findings')}
            label="If yes were the findings used in the certification?*"
            name="doris_autopsy_findings"
            options={YES_NO}
          />
        )}
      </Card>
    </>
  );
}
