/*
 * Renders a labelled text field that asks for a given word. It keeps no state and doesn't compare
 * the input: the caller holds the value and decides whether it matches.
 */
import { Field } from '../../kit/phone/Field';
import { FieldLabel, TextField } from '../../kit/phone/phoneControls';
import { t } from '../../language/i18n';

interface TypedWordProps {
  /** What the user has to type. */
  word: string;
  value: string;
  onChange: (value: string) => void;
  testID?: string | undefined;
}

/** Stands before a step that cannot be undone. */
export function TypedWord({ word, value, onChange, testID }: TypedWordProps) {
  // Serves as the visible label and as the accessibility label, so a screen reader also names the
  // word to type.
  const label = t('pinErasePrompt', { word });
  return (
    <Field>
      <FieldLabel label={label} />
      <TextField
        accessibilityLabel={label}
        autoCapitalize="characters"
        autoCorrect={false}
        value={value}
        onChangeText={onChange}
        testID={testID}
      />
    </Field>
  );
}
