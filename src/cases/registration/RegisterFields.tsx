/** The single entries of the registration form, each with its label and what is wrong with it. */
import { Text } from 'react-native';
import { Field } from '../../kit/phone/Field';
import { ErrorText, FieldHint, FieldLabel } from '../../kit/phone/phoneControls';
import { useUiStyles } from '../../kit/phone/ui';
import { t } from '../../language/i18n';
import type { RegistrationFields } from '../../model/cases';
import { SEX_VALUES } from '../../store/cases/registrationRules';
import { PhoneNumbers } from '../fields/phoneFields';
import {
  ChoiceList,
  NativeRegistrationFieldControl,
  type NativeRegistrationFieldControlProps,
} from '../fields/registrationControls';
import { calculateRegistrationAge, formatRegistrationAge } from './registrationAge';
import { BIRTH_MODES, type RegistrationFieldName, SEX_LABELS, type TextFieldEntry } from './registrationFields';
import { type RegistrationForm, useFormOff, usePiece } from './useRegistration';

export interface FormProps {
  form: RegistrationForm;
}

function setIssue({ session }: RegistrationForm, name: RegistrationFieldName, issue?: string): void {
  const { issues } = session.view();
  if (issues[name] !== issue) session.change({ issues: { ...issues, [name]: issue } });
}

const setValue = ({ session }: RegistrationForm, name: RegistrationFieldName, value: string) =>
  session.edit({ fields: { ...session.view().fields, [name]: value } });

/** For entries that can't be wrong while they change. */
function answer(form: RegistrationForm, name: RegistrationFieldName, value: string): void {
  setValue(form, name, value);
  setIssue(form, name);
}

const useIssue = (form: RegistrationForm, name: RegistrationFieldName) => usePiece(form, ({ issues }) => issues[name]);
const useValue = (form: RegistrationForm, name: RegistrationFieldName) =>
  usePiece(form, ({ fields }) => fields[name] ?? '');

interface ControlProps extends FormProps, Pick<NativeRegistrationFieldControlProps, 'label' | 'appearance'> {
  name: RegistrationFieldName;
}

function Control({ form, name, ...looks }: ControlProps) {
  return (
    <NativeRegistrationFieldControl
      {...looks}
      field={name}
      value={useValue(form, name)}
      issue={useIssue(form, name)}
      disabled={useFormOff(form)}
      onChange={(value) => setValue(form, name, value)}
      onIssue={(issue) => setIssue(form, name, issue)}
    />
  );
}

const APPEARANCES: Partial<Record<RegistrationFieldName, 'multiline' | 'numbers'>> = {
  remarks: 'multiline',
  address: 'multiline',
  abha_number: 'numbers',
};

export const TextEntry = ({ form, entry }: FormProps & { entry: TextFieldEntry }) =>
  entry.name === 'informant_phone' ? <PhoneEntry form={form} /> : <LabelledEntry form={form} entry={entry} />;

function LabelledEntry({ form, entry }: FormProps & { entry: TextFieldEntry }) {
  const { name, help, required = false } = entry;
  const issue = useIssue(form, name);
  const label = t(entry.label);
  return (
    <Field>
      <FieldLabel label={label} required={required && !issue} />
      <Control form={form} name={name} label={label} appearance={APPEARANCES[name]} />
      {help && <FieldHint>{t(help)}</FieldHint>}
      <ErrorText text={issue && t(issue)} />
    </Field>
  );
}

function PhoneEntry({ form }: FormProps) {
  const [first, second] = [useIssue(form, 'informant_phone'), useIssue(form, 'informant_phone_2')];
  return (
    <PhoneNumbers
      edge
      values={{
        informant_phone: useValue(form, 'informant_phone'),
        informant_phone_2: useValue(form, 'informant_phone_2'),
      }}
      errors={{ informant_phone: first && t(first), informant_phone_2: second && t(second) }}
      disabled={useFormOff(form)}
      onChange={(name, value) => answer(form, name, value)}
      onValidity={(name, valid) => {
        const { fields, server } = form.session.view();
        const isAsBefore = server !== undefined && (fields[name] ?? '') === (server.fields[name] ?? '');
        setIssue(form, name, valid || isAsBefore ? undefined : 'errPhone');
      }}
    />
  );
}

export function SexEntry({ form }: FormProps) {
  const issue = useIssue(form, 'deceased_sex');
  const chosen = useValue(form, 'deceased_sex');
  return (
    <Field>
      <FieldLabel label={t('fieldSex')} required={!issue} />
      <ChoiceList
        accessibilityLabel={t('fieldSex')}
        options={SEX_VALUES.map((value) => ({ value, label: t(SEX_LABELS[value]) }))}
        value={SEX_VALUES.find((sex) => sex === chosen) ?? ''}
        disabled={useFormOff(form)}
        onChange={(sex) => answer(form, 'deceased_sex', sex)}
      />
      <ErrorText text={issue && t(issue)} />
    </Field>
  );
}

function ageText(fields: RegistrationFields): string {
  const age = calculateRegistrationAge(fields);
  return age ? formatRegistrationAge(age) : '';
}

/** How much of the birth date is known, that much of it, and the age that follows. */
export function BirthEntry({ form }: FormProps) {
  const styles = useUiStyles();
  const birthMode = usePiece(form, (state) => state.birthMode);
  const issue = usePiece(form, ({ issues }) => issues.date_of_birth ?? issues.date_of_birth_partial);
  const age = usePiece(form, ({ fields }) => ageText(fields));
  const label = t('fieldDateOfBirth');
  const part = { exact: 'dobExact', 'month-year': 'dobMonthYear', year: 'dobYearField', unknown: '' }[birthMode];
  return (
    <Field>
      <FieldLabel label={label} required={birthMode !== 'unknown' && !issue} />
      <ChoiceList
        accessibilityLabel={`${label} ${t('dobPrecision')}`}
        options={BIRTH_MODES.map((mode) => ({ value: mode.value, label: t(mode.label) }))}
        value={birthMode}
        disabled={useFormOff(form)}
        onChange={form.actions.chooseBirthMode}
      />
      {birthMode !== 'unknown' && (
        <Control
          key={birthMode}
          form={form}
          name={birthMode === 'exact' ? 'date_of_birth' : 'date_of_birth_partial'}
          appearance={birthMode}
          label={`${label}, ${t(part)}`}
        />
      )}
      <ErrorText text={issue && t(issue)} />
      {age !== '' && <Text style={styles.muted}>{age}</Text>}
    </Field>
  );
}

/** Asked for while the day of birth is not known. */
export function AgeEntry({ form }: FormProps) {
  const birthMode = usePiece(form, (state) => state.birthMode);
  const issue = useIssue(form, 'age_years');
  if (birthMode === 'exact') return null;
  const isNeeded = birthMode === 'unknown';
  const label = t(isNeeded ? 'fieldEstimatedAgeRequired' : 'fieldAge');
  return (
    <Field>
      <FieldLabel label={label} required={isNeeded && !issue} />
      <Control form={form} name="age_years" label={label} />
      <ErrorText text={issue && t(issue)} />
    </Field>
  );
}
