/** Asks for the interviewer's profile: when standalone mode is set up, and wherever the profile is changed later. */
import { useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import { Button, ChoiceRow, FieldHint, FieldLabel, TextField, TextLink } from '../kit/phone/phoneControls';
import { Card, Notice, SeparatedRows } from '../kit/phone/phoneLists';
import { useUiStyles } from '../kit/phone/ui';
import { controls, spacing } from '../kit/theme/theme';
import { formatWhen } from '../language/dateText';
import { t } from '../language/i18n';
import type { MortalityLevel, OfflineProfile, ProfileSex, RequiredProfileField } from './offlineProfile';

interface FieldProps {
  label: string;
  value: string;
  onChange: (text: string) => void;
  required?: boolean | undefined;
  numeric?: boolean | undefined;
  hint?: string | false | undefined;
  invalid?: boolean | undefined;
}

export function Field({ label, value, onChange, required, numeric = false, hint, invalid }: FieldProps) {
  return (
    <View style={{ gap: spacing.xs }}>
      <FieldLabel label={label} required={required} />
      {hint ? <FieldHint>{hint}</FieldHint> : null}
      <TextField
        onCard
        invalid={invalid}
        accessibilityLabel={label}
        autoCapitalize="none"
        keyboardType={numeric ? 'number-pad' : 'default'}
        value={value}
        onChangeText={onChange}
      />
    </View>
  );
}

interface ChoiceGroupProps<Value extends string> {
  label: string;
  choices: readonly { value: Value; label: string }[];
  value: Value | null;
  onChange: (value: Value | null) => void;
  required?: boolean | undefined;
}

export function ChoiceGroup<Value extends string>({
  label,
  choices,
  value,
  onChange,
  required,
}: ChoiceGroupProps<Value>) {
  const rows = [{ value: null, label: t('offlineProfileLevelUnset') }, ...choices];
  return (
    <View style={{ gap: spacing.xxs }}>
      <FieldLabel label={label} required={required} />
      {/* The rows reach the edges of the card. */}
      <View
        accessibilityRole="radiogroup"
        accessibilityLabel={label}
        style={{ marginHorizontal: -controls.cardPadding }}
      >
        <SeparatedRows choice>
          {rows.map((row) => (
            <ChoiceRow
              key={row.value ?? ''}
              label={row.label}
              selected={row.value === value}
              onPress={() => onChange(row.value)}
            />
          ))}
        </SeparatedRows>
      </View>
    </View>
  );
}

const sexes = (): { value: ProfileSex; label: string }[] => [
  { value: 'male', label: t('offlineProfileMale') },
  { value: 'female', label: t('offlineProfileFemale') },
  { value: 'other', label: t('offlineProfileOther') },
];

const levels = (): { value: MortalityLevel; label: string }[] => [
  { value: 'none', label: t('offlineProfileLevelNone') },
  { value: 'low', label: t('offlineProfileLevelLow') },
  { value: 'high', label: t('offlineProfileLevelHigh') },
];

/** The profile while it is being typed. */
type Entered = Omit<OfflineProfile, 'age_years' | 'updated_at'> & { age: string };

const entered = (profile?: OfflineProfile | null): Entered => ({
  name: profile?.name ?? '',
  age: profile?.age_years?.toString() ?? '',
  sex: profile?.sex ?? null,
  designation: profile?.designation ?? '',
  facility_name: profile?.facility_name ?? '',
  country: profile?.country ?? '',
  state: profile?.state ?? '',
  org_code: profile?.org_code ?? '',
  hiv_mortality: profile?.hiv_mortality ?? null,
  malaria_mortality: profile?.malaria_mortality ?? null,
});

interface OfflineProfileFormProps {
  initialProfile?: OfflineProfile | null | undefined;
  submitLabel: string;
  loading?: boolean | undefined;
  error?: string | undefined;
  savedAt?: string | undefined;
  /** Gets the values as they were typed; saving checks them. */
  onSubmit: (values: OfflineProfile) => void;
  onCancel?: (() => void) | undefined;
  cancelLabel?: string | undefined;
  /** An interview can only start with the whole profile, so nothing is folded away. */
  allRequired?: boolean | undefined;
  /** What was wrong when the form was last sent off. */
  missing?: readonly RequiredProfileField[] | undefined;
}

export function OfflineProfileForm({
  initialProfile,
  submitLabel,
  loading = false,
  error,
  savedAt,
  onSubmit,
  onCancel,
  cancelLabel,
  allRequired = false,
  missing = [],
}: OfflineProfileFormProps) {
  const styles = useUiStyles();
  const [values, setValues] = useState(() => entered(initialProfile));
  const [opened, setOpened] = useState(Boolean(initialProfile));
  useEffect(() => {
    if (!initialProfile) return;
    setValues(entered(initialProfile));
    setOpened(true);
  }, [initialProfile]);

  const set =
    <Name extends keyof Entered>(name: Name) =>
    (value: Entered[Name]) =>
      setValues((current) => ({ ...current, [name]: value }));
  const field = (name: 'name' | 'age' | 'designation' | 'facility_name' | 'country' | 'state' | 'org_code') => ({
    value: values[name],
    onChange: set(name),
  });
  const choice = <Name extends 'sex' | 'hiv_mortality' | 'malaria_mortality'>(name: Name) => ({
    value: values[name],
    onChange: set(name),
    required: allRequired,
  });

  function submit(): void {
    const { age, ...rest } = values;
    onSubmit({
      ...rest,
      age_years: age.trim() === '' ? null : Number(age),
      updated_at: initialProfile?.updated_at ?? '',
    });
  }

  const saved = formatWhen(savedAt);
  return (
    <>
      <Card label={t('offlineProfileSectionProfile')}>
        <Field
          label={t('offlineProfileName')}
          {...field('name')}
          required={allRequired}
          hint={allRequired && t('profileNameHint')}
          invalid={missing.includes('name')}
        />
        <Field
          label={t('offlineProfileCountry')}
          {...field('country')}
          required={allRequired}
          invalid={missing.includes('country')}
        />
        {!allRequired && (
          <TextLink
            label={t(opened ? 'offlineProfileHideOptional' : 'offlineProfileShowOptional')}
            onPress={() => setOpened(!opened)}
          />
        )}
      </Card>
      {(opened || allRequired) && (
        <>
          {/* Age and sex are not optional where the whole profile is needed. */}
          <Card label={allRequired ? undefined : t('offlineProfileSectionOptional')}>
            <Field
              label={t('offlineProfileAge')}
              {...field('age')}
              required={allRequired}
              numeric
              hint={allRequired && t('profileAgeHint')}
              invalid={missing.includes('age_years')}
            />
            <ChoiceGroup label={t('offlineProfileSex')} choices={sexes()} {...choice('sex')} />
            <Field label={t('offlineProfileDesignation')} {...field('designation')} />
            <Field label={t('offlineProfileFacility')} {...field('facility_name')} />
            <Field label={t('offlineProfileState')} {...field('state')} />
            <Field label={t('offlineProfileOrgCode')} {...field('org_code')} />
          </Card>
          <Card label={t('offlineProfileSectionPresets')}>
            <ChoiceGroup label={t('offlineProfileHiv')} choices={levels()} {...choice('hiv_mortality')} />
            <ChoiceGroup label={t('offlineProfileMalaria')} choices={levels()} {...choice('malaria_mortality')} />
          </Card>
        </>
      )}
      {saved ? <Text style={styles.muted}>{t('offlineProfileSaved', { time: saved })}</Text> : null}
      <Button label={submitLabel} loading={loading} onPress={submit} />
      {error ? <Notice tone="error">{error}</Notice> : null}
      {onCancel && cancelLabel ? (
        <Button kind="secondary" label={cancelLabel} disabled={loading} onPress={onCancel} />
      ) : null}
    </>
  );
}
