/** Fields of the registration forms: phone numbers, and text that grows while it is typed. */
import { useState } from 'react';
import { View } from 'react-native';
import { Field } from '../../kit/phone/Field';
import { Button, ErrorText, FieldLabel, TextField } from '../../kit/phone/phoneControls';
import { spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { normalisePhone, PHONE_PLACEHOLDER, phoneDigits, phoneDisplay } from '../../store/cases/phoneNumbers';
import { useFieldEdge } from './fieldEdge';

interface PhoneFieldProps {
  label: string;
  /** At most ten digits, or the beginning of a number with its country code. */
  value: string;
  error?: string | undefined;
  disabled?: boolean | undefined;
  onChange: (value: string) => void;
  /** Told whenever the field is left. */
  onValidity?: ((valid: boolean) => void) | undefined;
  /** Draws the field's outline, for places where its ground does not show. */
  edge?: boolean | undefined;
}

export function PhoneField({
  label,
  value,
  error,
  disabled = false,
  onChange,
  onValidity,
  edge = false,
}: PhoneFieldProps) {
  const outline = useFieldEdge(edge);
  return (
    <Field>
      <TextField
        accessibilityLabel={label}
        keyboardType="phone-pad"
        inputMode="tel"
        autoCorrect={false}
        placeholder={PHONE_PLACEHOLDER}
        editable={!disabled}
        value={phoneDisplay(value)}
        onChangeText={(text) => onChange(phoneDigits(text))}
        onBlur={() => onValidity?.(value === '' || normalisePhone(value) !== null)}
        style={outline}
      />
      <ErrorText text={error} />
    </Field>
  );
}

type PhoneName = 'informant_phone' | 'informant_phone_2';

export interface PhoneNumbersProps {
  values: Partial<Record<PhoneName, string | undefined>>;
  errors?: Partial<Record<PhoneName, string | undefined>> | undefined;
  disabled?: boolean | undefined;
  onChange: (name: PhoneName, value: string) => void;
  onValidity?: ((name: PhoneName, valid: boolean) => void) | undefined;
  edge?: boolean | undefined;
}

/** The informant's number, and a second one once it is asked for. */
export function PhoneNumbers({
  values,
  errors = {},
  disabled = false,
  onChange,
  onValidity,
  edge = false,
}: PhoneNumbersProps) {
  const [added, setAdded] = useState(false);
  const field = (name: PhoneName, label: string) => (
    <Field>
      <FieldLabel label={label} />
      <PhoneField
        label={label}
        value={values[name] ?? ''}
        error={errors[name]}
        disabled={disabled}
        edge={edge}
        onChange={(value) => onChange(name, value)}
        onValidity={(valid) => onValidity?.(name, valid)}
      />
    </Field>
  );
  return (
    <View style={{ gap: spacing.xs }}>
      {field('informant_phone', t('fieldPhoneNumber'))}
      {added || values.informant_phone_2
        ? field('informant_phone_2', t('fieldInformantPhone2'))
        : !disabled && <Button kind="secondary" label={t('addAnotherNumber')} onPress={() => setAdded(true)} />}
    </View>
  );
}

interface MultilineInputProps {
  label: string;
  value: string;
  onChange: (value: string) => void;
  disabled?: boolean | undefined;
  edge?: boolean | undefined;
}

/** Room above and below the lines. */
const INSET = 2 * spacing.xs + 4;
/** Above and below; in high contrast they are widest. */
const BORDERS = 6;
const MIN_LINES = 2;
const MAX_LINES = 6;

export function MultilineInput({ label, value, onChange, disabled = false, edge = false }: MultilineInputProps) {
  const outline = useFieldEdge(edge);
  const { lineHeight } = useTheme().typography.body;
  const [content, setContent] = useState(0);
  const height = Math.min(Math.max(content, MIN_LINES * lineHeight), MAX_LINES * lineHeight) + INSET;
  return (
    <TextField
      multiline
      accessibilityLabel={label}
      editable={!disabled}
      value={value}
      onChangeText={onChange}
      onContentSizeChange={({ nativeEvent }) => {
        const needed = nativeEvent.contentSize.height;
        // A browser tells the field's own height while the text needs less, and the field would grow and grow.
        if (needed > height || needed < height - BORDERS) setContent(needed);
      }}
      style={[outline, { height, textAlignVertical: 'top' }]}
    />
  );
}
