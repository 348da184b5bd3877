/** Text, number and choice inputs in the manner of the questionnaire's, without loading its engine. */
import { StyleSheet, Text, View } from 'react-native';
import { useFieldEdge } from '../../cases/fields/fieldEdge';
import { CheckMark } from '../../kit/choices';
import { TextField } from '../../kit/phone/phoneControls';
import { Touchable } from '../../kit/Touchable';
import { controls, radius, spacing, useTheme } from '../../kit/theme/theme';
import { useWholeNumber } from '../../lib/useWholeNumber';

/**
 * Texts by language code. `labelText` looks codes up in lower case with hyphens, so keys should be
 * written that way.
 */
type Labels = Readonly<Record<string, string | undefined>>;

/**
 * An `onAnswer` call with undefined means that the question has no answer. Of `issues` only the
 * number matters here: one or more turns the border to the error colour.
 */
interface ControlProps<Value> {
  question: {
    name: string;
    label?: Labels;
    appearance?: string;
    readOnly?: boolean;
    choices?: readonly { value: string; label?: Labels }[];
  };
  value: Value | undefined;
  locale: string;
  issues?: readonly unknown[];
  onAnswer(value: Value | undefined): void;
}

type ChoiceProps<Value> = ControlProps<Value> & { showEnglish?: boolean; choiceColumns?: number };

const GAP = 8;

/**
 * Tries the full code, then its language, then English, then whatever label is there. "pt_BR"
 * becomes "pt-br", so the order is "pt-br", "pt", "en". Empty texts are passed over, and
 * `fallback` is used when nothing is left.
 */
export function labelText(labels: Labels | undefined, locale: string, fallback: string): string {
  const code = locale.trim().replaceAll('_', '-').toLowerCase();
  const wanted = [code, code.split('-')[0] ?? '', 'en'].map((candidate) => labels?.[candidate]);
  return [...wanted, ...Object.values(labels ?? {})].find(Boolean) ?? fallback;
}

interface TextControlProps extends ControlProps<string> {
  onBlur?: () => void;
}

/**
 * `appearance` is a list of words separated by spaces; "multiline" and "numbers" are the ones
 * heeded here. An emptied field answers undefined, not an empty string.
 */
function TextControl({ question, value, locale, issues = [], onAnswer, onBlur }: TextControlProps) {
  const { ui } = useTheme();
  const words = question.appearance?.split(/\s+/) ?? [];
  const multiline = words.includes('multiline');
  return (
    <TextField
      testID={`question-${question.name}`}
      accessibilityLabel={labelText(question.label, locale, question.name)}
      aria-invalid={issues.length > 0}
      editable={!question.readOnly}
      multiline={multiline}
      inputMode={words.includes('numbers') ? 'numeric' : 'text'}
      autoComplete="off"
      value={value ?? ''}
      onChangeText={(text) => onAnswer(text || undefined)}
      onBlur={onBlur}
      style={[
        useFieldEdge(true),
        multiline && sheet.multiline,
        question.readOnly && sheet.readOnly,
        issues.length > 0 && { borderColor: ui.destructive },
      ]}
    />
  );
}

/**
 * The hook stands between the typed text and the numeric answer. Everything except digits and
 * minus signs is removed: "12a" answers 12 and an empty text answers undefined. A lone "-" or
 * "1-2" fits no whole number and gives no answer, so the previous one stands.
 */
function IntegerControl({ question, value, onAnswer, ...rest }: ControlProps<number>) {
  const { onChangeText, ...field } = useWholeNumber(value?.toString() ?? '', (text) => {
    const number = text.replace(/[^\d-]/g, '');
    if (/^(-?\d+)?$/.test(number)) onAnswer(number ? Number(number) : undefined);
  });
  // The hook's props come after the question's own and take precedence. `TextControl` reports an
  // emptied field as undefined, which is turned back into the empty text that the hook works with.
  return (
    <TextControl
      {...rest}
      {...field}
      question={{ ...question, appearance: 'numbers' }}
      onAnswer={(text = '') => onChangeText(text)}
    />
  );
}

/**
 * Hidden from screen readers, because the surrounding `Touchable` already announces whether the
 * choice is checked.
 */
function ChoiceIndicator({ multiple, chosen }: { multiple: boolean; chosen: boolean }) {
  const { ui } = useTheme();
  const look = { borderRadius: multiple ? 4 : radius.full, borderColor: chosen ? ui.primary : ui.input };
  return (
    <View aria-hidden style={[sheet.indicator, look, chosen && multiple && { backgroundColor: ui.primary }]}>
      {chosen && multiple && <CheckMark size={14} color={ui.primaryForeground} />}
      {chosen && !multiple && <View style={[sheet.dot, { backgroundColor: ui.primary }]} />}
    </View>
  );
}

/**
 * The shared control reports just the choice pressed; the single and multiple variants work out
 * the new answer from it.
 */
interface ChoiceControlProps extends Omit<ChoiceProps<readonly string[]>, 'onAnswer'> {
  multiple: boolean;
  onPress(choice: string): void;
}

function ChoiceControl(props: ChoiceControlProps) {
  const { question, value = [], locale, issues = [], multiple, showEnglish, choiceColumns = 1, onPress } = props;
  const { ui, typography } = useTheme();
  const name = labelText(question.label, locale, question.name);
  const columns = Math.max(1, choiceColumns);
  // Each column gives up its share of the gaps, so that a row adds up to the full width. Two
  // columns are 50% minus 4px each, and with the gap of 8px that makes 100%. The cast is there
  // because the style type knows no `calc`, which browsers do.
  const flexBasis = `calc(${100 / columns}% - ${(GAP * (columns - 1)) / columns}px)` as `${number}%`;
  return (
    <View
      testID={`question-${question.name}-choices`}
      role={multiple ? 'group' : 'radiogroup'}
      aria-label={name}
      style={sheet.choices}
    >
      {question.choices?.map((choice) => {
        const chosen = value.includes(choice.value);
        const label = labelText(choice.label, locale, choice.value);
        // An issue outranks the selection, so a chosen option also gets the error border.
        const borderColor = issues.length > 0 ? ui.destructive : chosen ? ui.primary : ui.input;
        return (
          <Touchable
            key={choice.value}
            testID={`question-${question.name}-choice-${choice.value}`}
            accessibilityRole={multiple ? 'checkbox' : 'radio'}
            accessibilityLabel={`${name}: ${label}`}
            accessibilityState={{ checked: chosen, disabled: question.readOnly === true }}
            aria-invalid={issues.length > 0}
            disabled={question.readOnly === true}
            onPress={() => onPress(choice.value)}
            style={({ pressed }) => [
              sheet.choice,
              { flexBasis, borderColor, backgroundColor: chosen ? ui.accent : ui.card },
              question.readOnly ? sheet.readOnly : pressed && { opacity: 0.85 },
            ]}
          >
            <ChoiceIndicator multiple={multiple} chosen={chosen} />
            <Text style={[typography.body, { flexShrink: 1, color: ui.foreground }]}>
              {showEnglish && locale !== 'en' ? `${label}\n${labelText(choice.label, 'en', '')}` : label}
            </Text>
          </Touchable>
        );
      })}
    </View>
  );
}

/**
 * Pressing the chosen option again answers the same value, so an answer can be changed here but
 * not removed.
 */
const SingleChoice = ({ value, onAnswer, ...rest }: ChoiceProps<string>) => (
  <ChoiceControl {...rest} multiple={false} value={value === undefined ? [] : [value]} onPress={onAnswer} />
);

/**
 * Builds a new array each time and leaves the one received untouched. From a and b, pressing a
 * leaves b, and pressing c appends it, so the order is that of pressing. Removing the last choice
 * answers an empty array, not undefined.
 */
function MultipleChoice({ value = [], onAnswer, ...rest }: ChoiceProps<readonly string[]>) {
  const toggle = (choice: string) =>
    onAnswer(value.includes(choice) ? value.filter((other) => other !== choice) : [...value, choice]);
  return <ChoiceControl {...rest} multiple value={value} onPress={toggle} />;
}

export const WhoVaQuestionControls = { Text: TextControl, Integer: IntegerControl, SingleChoice, MultipleChoice };

/**
 * Stands below the components that use it, which works because they read it only when they render.
 */
const sheet = StyleSheet.create({
  multiline: { minHeight: 72, verticalAlign: 'top' },
  readOnly: { opacity: 0.6 },
  choices: { flexDirection: 'row', flexWrap: 'wrap', gap: GAP },
  choice: {
    flexGrow: 1,
    minHeight: controls.minTouchTarget,
    flexDirection: 'row',
    alignItems: 'center',
    gap: GAP,
    paddingHorizontal: spacing.sm,
    paddingVertical: spacing.xxs,
    borderWidth: 1,
    borderRadius: radius.md,
  },
  indicator: { width: 22, height: 22, borderWidth: 2, alignItems: 'center', justifyContent: 'center' },
  dot: { width: 10, height: 10, borderRadius: radius.full },
});
