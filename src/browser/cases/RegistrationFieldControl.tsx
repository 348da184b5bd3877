/** One field of a death registration, with the control that suits it. */

import { View } from 'react-native';
import { MultilineInput, PhoneField } from '../../cases/fields/phoneFields';
import type { BirthMode, RegistrationFieldName } from '../../cases/registration/registrationFields';
import { Button, ErrorText } from '../../kit/phone/phoneControls';
import { styles } from '../../kit/phone/ui';
import { t, uiLocale } from '../../language/i18n';
import { localToday, MAX_REGISTRATION_AGE } from '../../store/cases/registrationRules';
import { DateControl } from './DateControl';
import { WhoVaQuestionControls } from './questionControls';
import { BIRTH_PRECISIONS } from './registrationForm';

/**
 * Chooses the control by field name; a name that isn't listed here gets a plain text input. A new
 * date, number or phone field must be added, or it loses the checks of its control.
 */
export function registrationFieldKind(field: string) {
  if (['date_of_death', 'date_of_birth', 'date_of_birth_partial'].includes(field)) return 'date';
  if (field === 'age_years') return 'integer';
  if (field === 'informant_phone' || field === 'informant_phone_2') return 'phone';
  return field === 'address' || field === 'remarks' ? 'multiline' : 'text';
}

/**
 * Values are text for every kind of field, the age included, and '' stands for no answer. The
 * control keeps no copy: what it shows is what the parent passes back.
 */
interface RegistrationFieldControlProps {
  field: RegistrationFieldName;
  label: string;
  value: string;
  onChange(value: string): void;
  issueMessage?: string | undefined;
  /** Told what the control itself finds wrong, and nothing once that is gone. */
  onIssue?: ((message?: string) => void) | undefined;
  /**
   * Sets how precise a date field is, and other kinds ignore it. 'unknown' is excluded because it
   * has no precision to ask for; without a value the field is treated as 'exact'.
   */
  dateAppearance?: Exclude<BirthMode, 'unknown'> | undefined;
  readOnly?: boolean | undefined;
}

export function RegistrationFieldControl(props: RegistrationFieldControlProps) {
  const { field, label, value, onChange, issueMessage, onIssue, dateAppearance = 'exact', readOnly = false } = props;
  const kind = registrationFieldKind(field);
  // The phone field returns early because it differs twice: it displays its error itself, so no
  // `ErrorText` follows, and it reports validity through a callback of its own, apart from the
  // text.
  if (kind === 'phone') {
    const onValidity = (valid: boolean) => onIssue?.(valid ? undefined : t('errPhone'));
    return <PhoneField edge {...{ label, value, onChange, onValidity }} error={issueMessage} disabled={readOnly} />;
  }

  // Passes on the text first and then the issue. A control that clears its answer with undefined
  // stores ''. Calling `onIssue` without a message matters too: it removes the complaint about the
  // previous value.
  function change(text = '', issue?: string): void {
    onChange(text);
    onIssue?.(issue);
  }
  // A cleared age arrives as undefined, becomes NaN and is stored as '' without an issue, since
  // comparisons with NaN are false. An age out of range is still stored, so the user sees what was
  // typed: -1 gives '-1' together with the age message, while 0 is accepted.
  const changeAge = (age = Number.NaN) =>
    change(Number.isNaN(age) ? '' : String(age), age < 0 || age > MAX_REGISTRATION_AGE ? t('errAge') : undefined);
  // The question controls expect a question object and a list of issues, so the field's name,
  // label and single message are put into that shape once for both the number and the text
  // control.
  const asked = {
    question: { name: field, label: { en: label }, readOnly },
    locale: uiLocale(),
    issues: issueMessage ? [issueMessage] : [],
  };
  // The age is converted only when there is text, because `Number('')` is 0 and would show an
  // unanswered age as nought; the text '0' is truthy and still shows 0. The date of death can't be
  // later than `localToday()`.
  return (
    <>
      {kind === 'date' && (
        <DateControl
          {...{ label, value, readOnly }}
          precision={BIRTH_PRECISIONS[dateAppearance]}
          max={field === 'date_of_death' ? localToday() : undefined}
          placeholder={t('dobSelectYear')}
          error={Boolean(issueMessage)}
          onChange={change}
        />
      )}
      {kind === 'integer' && (
        <WhoVaQuestionControls.Integer {...asked} value={value ? Number(value) : undefined} onAnswer={changeAge} />
      )}
      {kind === 'multiline' && <MultilineInput edge {...{ label, value }} disabled={readOnly} onChange={change} />}
      {kind === 'text' && <WhoVaQuestionControls.Text {...asked} value={value || undefined} onAnswer={change} />}
      <ErrorText text={issueMessage} />
    </>
  );
}

/**
 * `Value` is inferred from the options, so `onChange` receives one of their values. `value` is a
 * looser string or undefined, which lets a caller pass a choice that has not been made yet.
 */
interface ButtonChoiceProps<Value extends string> {
  label: string;
  options: readonly { value: Value; label: string }[];
  value: string | undefined;
  disabled?: boolean | undefined;
  onChange(value: Value): void;
}

/** A row of buttons of which the chosen one is filled. */
export function ButtonChoice<Value extends string>({
  label,
  options,
  value,
  disabled,
  onChange,
}: ButtonChoiceProps<Value>) {
  // A value that matches no option leaves all buttons unfilled. `pressed` states the choice apart
  // from the colour. Pressing the chosen button calls `onChange` again with the same value, so
  // callers must tolerate a repeat.
  return (
    <View role="group" aria-label={label} style={styles.row}>
      {options.map((option) => (
        <Button
          key={option.value}
          size="sm"
          kind={option.value === value ? 'primary' : 'secondary'}
          pressed={option.value === value}
          label={option.label}
          disabled={disabled}
          style={{ maxWidth: '100%' }}
          onPress={() => onChange(option.value)}
        />
      ))}
    </View>
  );
}
