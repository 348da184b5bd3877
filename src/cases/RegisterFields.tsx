/** The single entries of the registration form, each with its label and what is wrong with it. */
import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { FieldHint, FieldLabel } from '../kit/phoneControls';
import { spacing } from '../kit/theme';
import { useUiStyles } from '../kit/ui';
import { t } from '../language/i18n';
import { SEX_VALUES } from '../store/registrationRules';
import { PhoneNumbers } from './phoneFields';
import { calculateRegistrationAge, formatRegistrationAge } from './registrationAge';
import {
  ChoiceList,
  NativeRegistrationFieldControl,
  type NativeRegistrationFieldControlProps,
} from './registrationControls';
import { BIRTH_MODES, type RegistrationFieldName, SEX_LABELS, type TextFieldEntry } from './registrationFields';
import type { Registration } from './useRegistration';

export interface FormProps {
  form: Registration;
}

/**
 * The one rule for when entries are locked. Locking them during a save keeps the user from
 * changing values that are just being written.
 */
export const isFormOff = ({ state }: Registration): boolean => state.readOnly || state.saving;

/**
 * Writes only when the issue differs, so a control that reports the same state again causes no
 * needless update. Leaving out the issue clears it. Issues go through session.change, values
 * through session.edit.
 */
const setIssue = ({ session }: Registration, name: RegistrationFieldName, issue?: string) => {
  const { issues } = session.view();
  if (issues[name] !== issue) session.change({ issues: { ...issues, [name]: issue } });
};

/**
 * Copies the fields from the session's current view, so that quick changes to two fields don't
 * overwrite each other.
 */
const setValue = ({ session }: Registration, name: RegistrationFieldName, value: string) =>
  session.edit({ fields: { ...session.view().fields, [name]: value } });

/** For entries that can't be wrong while they change. */
function answer(form: Registration, name: RegistrationFieldName, value: string): void {
  setValue(form, name, value);
  // Called without an issue, which removes any earlier complaint about this field.
  setIssue(form, name);
}

/**
 * The issue is a key of the string tables, not finished text. The alert role has it announced by
 * screen readers.
 */
function IssueText({ issue }: { issue: string | undefined }) {
  const styles = useUiStyles();
  return issue ? (
    <Text accessibilityRole="alert" style={styles.error}>
      {t(issue)}
    </Text>
  ) : null;
}

function Field({ children }: { children: ReactNode }) {
  return <View style={{ gap: spacing.xxs }}>{children}</View>;
}

/**
 * Takes label and appearance from the control's own props, so the types here follow when those
 * change.
 */
interface ControlProps extends FormProps, Pick<NativeRegistrationFieldControlProps, 'label' | 'appearance'> {
  name: RegistrationFieldName;
}

/**
 * Ties one named field to the session. Value and issue arrive through separate callbacks, so a
 * faulty entry is still kept as typed while its issue is shown.
 */
function Control({ form, name, ...looks }: ControlProps) {
  const { fields, issues } = form.state;
  return (
    <NativeRegistrationFieldControl
      {...looks}
      field={name}
      value={fields[name] ?? ''}
      issue={issues[name]}
      disabled={isFormOff(form)}
      onChange={(value) => setValue(form, name, value)}
      onIssue={(issue) => setIssue(form, name, issue)}
    />
  );
}

/**
 * Fields missing here get no appearance and keep the control's default look.
 */
const APPEARANCES: Partial<Record<RegistrationFieldName, 'multiline' | 'numbers'>> = {
  remarks: 'multiline',
  address: 'multiline',
  abha_number: 'numbers',
};

/**
 * Draws one text field from its table entry. The required mark gives way to the issue, so the two
 * never show together.
 */
export function TextEntry({ form, entry }: FormProps & { entry: TextFieldEntry }) {
  const { name, help, required = false } = entry;
  // This one entry stands for both of the informant's phone numbers, which are drawn and checked
  // together.
  if (name === 'informant_phone') return <PhoneEntry form={form} />;
  const issue = form.state.issues[name];
  const label = t(entry.label);
  return (
    <Field>
      <FieldLabel label={label} required={required && !issue} />
      <Control form={form} name={name} label={label} appearance={APPEARANCES[name]} />
      {help && <FieldHint>{t(help)}</FieldHint>}
      <IssueText issue={issue} />
    </Field>
  );
}

function PhoneEntry({ form }: FormProps) {
  const { fields, issues, server } = form.state;
  // Translates the stored key here, as PhoneNumbers is given finished text and not keys.
  const errorOf = (name: 'informant_phone' | 'informant_phone_2') => issues[name] && t(issues[name]);
  return (
    <PhoneNumbers
      edge
      values={fields}
      errors={{ informant_phone: errorOf('informant_phone'), informant_phone_2: errorOf('informant_phone_2') }}
      disabled={isFormOff(form)}
      onChange={(name, value) => answer(form, name, value)}
      onValidity={(name, valid) => {
        // A number that came from the server and hasn't been changed raises no issue, even if it
        // isn't valid; otherwise an old entry would get in the way of correcting something else.
        // If the server holds 12 and the field still says 12, there is no issue, but 123 is judged
        // anew. A missing number equals an empty one.
        const isAsBefore = server !== undefined && (fields[name] ?? '') === (server.fields[name] ?? '');
        setIssue(form, name, valid || isAsBefore ? undefined : 'errPhone');
      }}
    />
  );
}

export function SexEntry({ form }: FormProps) {
  const { fields, issues } = form.state;
  const issue = issues.deceased_sex;
  // A stored value outside the known list shows as no choice at all.
  const chosen = SEX_VALUES.find((sex) => sex === fields.deceased_sex) ?? '';
  return (
    <Field>
      <FieldLabel label={t('fieldSex')} required={!issue} />
      <ChoiceList
        accessibilityLabel={t('fieldSex')}
        options={SEX_VALUES.map((value) => ({ value, label: t(SEX_LABELS[value]) }))}
        value={chosen}
        disabled={isFormOff(form)}
        onChange={(sex) => answer(form, 'deceased_sex', sex)}
      />
      <IssueText issue={issue} />
    </Field>
  );
}

/** How much of the birth date is known, that much of it, and the age that follows. */
export function BirthEntry({ form }: FormProps) {
  const { fields, issues, birthMode } = form.state;
  const styles = useUiStyles();
  // The exact and the partial date are separate fields with separate issues, but they share one
  // line for the message.
  const issue = issues.date_of_birth ?? issues.date_of_birth_partial;
  // Worked out from the fields on each render and not stored here, so it follows every change of
  // the date.
  const age = calculateRegistrationAge(fields);
  const label = t('fieldDateOfBirth');
  // Names the control for screen readers. The unknown mode needs no name, as no control is drawn
  // for it. The control below has the mode as its key, so switching modes mounts a new one and
  // leaves no half-typed text of the old mode behind.
  const part = { exact: 'dobExact', 'month-year': 'dobMonthYear', year: 'dobYearField', unknown: '' }[birthMode];
  return (
    <Field>
      <FieldLabel label={label} required={birthMode !== 'unknown' && !issue} />
      <ChoiceList
        accessibilityLabel={`${label} ${t('dobPrecision')}`}
        options={BIRTH_MODES.map((mode) => ({ value: mode.value, label: t(mode.label) }))}
        value={birthMode}
        disabled={isFormOff(form)}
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
      <IssueText issue={issue} />
      {age && <Text style={styles.muted}>{formatRegistrationAge(age)}</Text>}
    </Field>
  );
}

/** Asked for while the day of birth is not known. */
export function AgeEntry({ form }: FormProps) {
  const { issues, birthMode } = form.state;
  // An exact date already gives the age, so asking for it as well could lead to two answers that
  // disagree.
  if (birthMode === 'exact') return null;
  // Without any birth date the age is the only hint and must be given; with a year or a month it
  // is optional.
  const isNeeded = birthMode === 'unknown';
  const label = t(isNeeded ? 'fieldEstimatedAgeRequired' : 'fieldAge');
  return (
    <Field>
      <FieldLabel label={label} required={isNeeded && !issues.age_years} />
      <Control form={form} name="age_years" label={label} />
      <IssueText issue={issues.age_years} />
    </Field>
  );
}
