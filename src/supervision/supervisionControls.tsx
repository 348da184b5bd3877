/** What the forms of the supervisor's decisions are made of. */
import { type ReactNode, useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { Field } from '../kit/phone/Field';
import { Button, type ButtonProps, ChoiceRow, ErrorText, FieldLabel, TextField } from '../kit/phone/phoneControls';
import { SeparatedRows } from '../kit/phone/phoneLists';
import { Row, useUiStyles } from '../kit/phone/ui';
import { radius, spacing, useTheme } from '../kit/theme/theme';
import { useAction } from '../kit/useAction';
import { t } from '../language/i18n';
import { ApiError } from '../model/errors';
import type { SupervisionHost } from './supervisionHost';
import { supervisionErrorText } from './supervisionTexts';

/** Refusals because the case isn't as the screen shows it. */
const OUTDATED_CODES: readonly unknown[] = ['wrong_state', 'conflict', 'not_a_candidate', 'case_not_submitted'];

/** Runs a form's request one at a time and keeps the text of its failure. */
export function useSupervisionAction(host: SupervisionHost) {
  const { busy, message, attempt } = useAction();
  const [isOutdated, setOutdated] = useState(false);
  const send = (task: () => Promise<unknown>) =>
    void attempt(task, (error) => {
      setOutdated(error instanceof ApiError && (error.status === 409 || OUTDATED_CODES.includes(error.code)));
      return supervisionErrorText(error, host.errorText);
    });
  return { busy, failure: { text: message, isOutdated }, send };
}

interface ActionFailureProps {
  /** `isOutdated`: the case has changed since it was loaded, perhaps by this very request, whose first reply was lost. */
  failure: { text: string; isOutdated: boolean };
  onReload: () => void;
}

export const ActionFailure = ({ failure: { text, isOutdated }, onReload }: ActionFailureProps) => (
  <>
    <ErrorText text={text} />
    {text !== '' && isOutdated && (
      <Row>
        <Button size="sm" kind="secondary" label={t('refresh')} onPress={onReload} />
      </Row>
    )}
  </>
);

export function FormBox({ children }: { children: ReactNode }) {
  const { ui } = useTheme();
  return <View style={[sheet.form, { borderTopColor: ui.separator }]}>{children}</View>;
}

interface TextEntryProps {
  label: string;
  value: string;
  maxLength: number;
  onChange: (text: string) => void;
}

export function TextEntry({ label, value, maxLength, onChange }: TextEntryProps) {
  const styles = useUiStyles();
  return (
    <Field>
      <Text style={styles.muted}>{label}</Text>
      <TextField
        onCard
        accessibilityLabel={label}
        autoCorrect={false}
        {...{ value, maxLength }}
        onChangeText={onChange}
      />
    </Field>
  );
}

export const ReasonWarning = () => <Text style={useUiStyles().error}>{t('supervisionReasonWarning')}</Text>;

interface SingleChoiceProps<Value> {
  name: string;
  label: string;
  options: readonly { value: Value; label: string }[];
  value: Value | undefined;
  onChange: (value: Value) => void;
}

export function SingleChoice<Value extends string>({
  name,
  label,
  options,
  value,
  onChange,
}: SingleChoiceProps<Value>) {
  const { ui } = useTheme();
  return (
    <Field>
      <FieldLabel label={label} required={value === undefined} />
      {/* A long list scrolls by itself, so that the form's buttons stay near. */}
      <ScrollView
        nestedScrollEnabled
        keyboardShouldPersistTaps="handled"
        style={[sheet.choices, { borderColor: ui.border }]}
      >
        <View testID={name} accessibilityRole="radiogroup" accessibilityLabel={label}>
          <SeparatedRows choice>
            {options.map((option) => (
              <ChoiceRow
                key={option.value}
                label={option.label}
                selected={option.value === value}
                onPress={() => onChange(option.value)}
              />
            ))}
          </SeparatedRows>
        </View>
      </ScrollView>
    </Field>
  );
}

/** The primary button, and "Close". */
export const FormButtons = ({ onClose, ...primary }: ButtonProps & { onClose: () => void }) => (
  <Row>
    <Button {...primary} />
    <Button kind="secondary" label={t('supervisionClose')} onPress={onClose} />
  </Row>
);

const sheet = StyleSheet.create({
  form: { gap: spacing.sm, paddingTop: spacing.sm, borderTopWidth: StyleSheet.hairlineWidth },
  choices: { maxHeight: 300, borderWidth: 1, borderRadius: radius.lg },
});
