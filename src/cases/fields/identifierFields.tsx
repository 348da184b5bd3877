/** Entry of the registration numbers that a project keeps of its deaths, checked while they are typed. */
import { useRef, useState } from 'react';
import { Text, View } from 'react-native';
import { heading } from '../../kit/accessibility';
import { Button, ErrorText, FieldHint, FieldLabel, TextField } from '../../kit/phone/phoneControls';
import { monoFont, Row, useUiStyles } from '../../kit/phone/ui';
import { spacing } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import type { IdentifierType } from '../../model/identifiers';
import { checkIdentifier, type IdentifierValues, typedCaret } from '../../store/cases/identifiers';
import { useFieldEdge } from './fieldEdge';
import { identifierIssueText } from './identifierTexts';

/** Room for separators that the check takes out again. */
const SPARE_CHARACTERS = 8;

export interface IdentifierFieldsProps {
  /**
   * May come in any order; the fields are sorted before they are shown.
   */
  types: readonly IdentifierType[];
  /**
   * Keyed by the type's code. A code without an entry is shown as an empty field.
   */
  values: IdentifierValues;
  /**
   * Receives the text as `typedCaret` returns it, which may differ from what was typed.
   */
  onChange: (code: string, value: string) => void;
  /** Messages by code; they stand before what the field itself finds wrong. */
  errors?: Readonly<Record<string, string>> | undefined;
  /** Hints by code that somebody else has the same number. */
  warnings?: Readonly<Record<string, string>> | undefined;
  /**
   * These two answer a warning. Without them its buttons are still shown, but pressing them does
   * nothing.
   */
  onContinue?: ((code: string) => void) | undefined;
  onEdit?: ((code: string) => void) | undefined;
  disabled?: boolean | undefined;
  edge?: boolean | undefined;
  title?: boolean | undefined;
}

export function IdentifierFields({ types, title = true, ...shared }: IdentifierFieldsProps) {
  const styles = useUiStyles();
  // A project without such numbers gets no heading either.
  if (types.length === 0) return null;
  // Copied first, because `sort` reorders in place and the list belongs to the caller. A missing
  // order counts as 0, so 2, none, 1 is shown as none, 1, 2; equal orders keep their sequence.
  const sorted = [...types].sort((a, b) => (a.sort_order ?? 0) - (b.sort_order ?? 0));
  return (
    <View testID="identifier-fields" style={{ gap: spacing.sm }}>
      {title && (
        <Text {...heading(2)} style={styles.headline}>
          {t('idSectionTitle')}
        </Text>
      )}
      {sorted.map((type) => (
        <IdentifierRow key={type.code} type={type} {...shared} />
      ))}
    </View>
  );
}

function IdentifierRow({
  type,
  values,
  onChange,
  errors = {},
  warnings = {},
  onContinue,
  onEdit,
  disabled = false,
  edge = false,
}: Omit<IdentifierFieldsProps, 'types' | 'title'> & { type: IdentifierType }) {
  const styles = useUiStyles();
  const outline = useFieldEdge(edge);
  // The selection before the next keystroke. It is kept in a ref because a change of it alone
  // needs no render.
  const caret = useRef({ start: 0, end: 0 });
  // Where the caret has to be put after the text was rewritten. While it is undefined the field
  // gets no `selection` and the platform moves the caret by itself.
  const [moved, setMoved] = useState<{ start: number; end: number }>();
  // `max_length` limits the input with some room to spare: 12 lets 20 characters in, and the check
  // then judges the number. Without a maximum the input is not limited.
  const { code, label, example, max_length, required_at_report: required = false } = type;
  const value = values[code] ?? '';
  // Worked out anew at each render from the value, so the message cannot lag behind the text.
  const issue = checkIdentifier(type, value);
  const message = errors[code] || (issue && identifierIssueText(type, issue));
  const warning = warnings[code];
  return (
    <View testID={`identifier-${code}`} style={{ gap: spacing.xxs }}>
      <FieldLabel label={label} required={required && !message} />
      <TextField
        accessibilityLabel={required ? t('idRequiredA11y', { label }) : label}
        testID={`identifier-input-${code}`}
        editable={!disabled}
        autoCapitalize="characters"
        autoCorrect={false}
        spellCheck={false}
        maxLength={max_length ? max_length + SPARE_CHARACTERS : undefined}
        value={value}
        {...(moved && { selection: moved })}
        onSelectionChange={({ nativeEvent }) => {
          caret.current = nativeEvent.selection;
          // Gives the caret back to the user as soon as the field reports a selection; a fixed
          // `selection` would hold it in place.
          setMoved(undefined);
        }}
        onChangeText={(text) => {
          // Needs the state before the change, which is still at hand here: the old value, the old
          // selection and the new text.
          const typed = typedCaret(value, caret.current, text);
          if (typed.caret !== undefined) setMoved({ start: typed.caret, end: typed.caret });
          onChange(code, typed.value);
        }}
        style={[{ fontFamily: monoFont }, outline]}
      />
      {example ? <FieldHint>{t('idExample', { example })}</FieldHint> : null}
      <ErrorText text={message} />
      {warning !== undefined && (
        <View accessibilityRole="alert" style={{ gap: spacing.xs }}>
          <Text style={styles.text}>{warning}</Text>
          <Row>
            <Button size="sm" kind="secondary" label={t('idWarnContinue')} onPress={() => onContinue?.(code)} />
            <Button size="sm" kind="secondary" label={t('idWarnEdit')} onPress={() => onEdit?.(code)} />
          </Row>
        </View>
      )}
    </View>
  );
}
