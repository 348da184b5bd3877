/** The controls for numbers: whole ones, decimals, and those within a range. */
import { useMemo, useState } from 'react';
import { typeIsValid } from '../engine/rules';
import type { AnswerValue } from '../engine/types';
import { isEmpty } from '../engine/values';
import { controlStyles as styles } from '../theme/styles';
import { type ControlProps, useHost } from './host';
import { NumberField } from './numberField';
import { decimalSign, foldDigits, formatGrouped, withoutGrouping } from './numberText';
import { ChoiceCell, questionId } from './parts';
import { controlLabel, hasAppearance, rangeOptions, rangeParameters, shownAnswer } from './questionReading';

/**
 * Each accepted change is answered at once, and the field normally shows the answer itself. `held`
 * steps in for the two texts that a whole number cannot express, a lone minus and a trailing
 * decimal sign.
 */
export function IntegerControl(props: ControlProps) {
  const { question, value, locale, onAnswer } = props;
  const [focused, setFocused] = useState(false);
  /** "2." or "-", shown beside this answer while more is typed: without it, 2.5 would become 25 and -99 become 99. */
  const [held, setHeld] = useState<{ text: string; answer: AnswerValue | undefined }>();
  const sign = decimalSign(locale);
  // The test for an empty answer is needed because `formatGrouped` reads an empty string as 0 and
  // would show "0" in an unanswered field.
  const grouped = hasAppearance(question, 'thousands-sep') && !focused && !isEmpty(value);
  const type = (typed: string) => {
    if (question.readOnly) return;
    const all = foldDigits(typed);
    // Everything from the decimal sign on is cut off. With an English locale "1,234.5" is split to
    // "1,234", loses its comma and is answered as 1234.
    const [whole = ''] = all.split(sign);
    // A sign counts as a decimal point only after a digit; ".5" has none before it, so the whole
    // text is filtered instead and gives 5.
    const hasPoint = whole !== all && /\d/.test(whole);
    const text = (hasPoint ? whole : all).replace(/[^0-9-]/g, '');
    const number = Number(text);
    // A lone minus answers nothing, so the earlier answer stands and comes back if the field is
    // left now.
    if (text === '-') setHeld({ text, answer: value });
    else if (text === '') {
      setHeld(undefined);
      onAnswer();
    } else if (/^-?\d+$/.test(text) && Number.isSafeInteger(number)) {
      setHeld(hasPoint ? { text: `${number}${sign}`, answer: number } : undefined);
      onAnswer(number);
    }
  };
  // The held text counts only beside the answer it was typed with. When "2." is held and the plus
  // button makes the answer 3, the two no longer match and "3" is shown.
  const shown = grouped ? formatGrouped(shownAnswer(value), locale) : shownAnswer(value);
  return (
    <NumberField
      {...props}
      text={held && held.answer === value ? held.text : shown}
      onChangeText={type}
      onStep={onAnswer}
      onFocus={() => setFocused(true)}
      onBlur={() => {
        // Leaving the field drops "2." or "-", so the plain answer is shown again.
        setHeld(undefined);
        setFocused(false);
      }}
    />
  );
}

/**
 * `onNumber` without a value clears the answer.
 */
interface NumberEntryOptions {
  decimal: boolean;
  grouped?: boolean;
  onNumber: (value?: number) => void;
}

/** A number field that keeps half a number ("-", "1.") on screen until it is left. */
function useNumberEntry(
  { question, value, locale }: ControlProps,
  { decimal, grouped = false, onNumber }: NumberEntryOptions,
) {
  // Undefined means that the field shows the answer. Once something is typed, that text takes its
  // place until a step, a blur or emptying the field, even if the answer changes meanwhile.
  const [typed, setTyped] = useState<string>();
  const [focused, setFocused] = useState(false);
  const answer =
    grouped && !focused && !isEmpty(value) ? formatGrouped(shownAnswer(value), locale) : shownAnswer(value);
  return {
    text: typed ?? answer,
    onChangeText: (input: string) => {
      if (question.readOnly) return;
      // The locale's decimal sign becomes a point before the check, so "2,5" is read as 2.5 where
      // a comma is the sign. Grouping is removed afterwards: an English "1,234.5" becomes
      // "1234.5".
      const number = foldDigits(input).replace(decimalSign(locale), '.');
      const text = grouped ? withoutGrouping(number) : number;
      if (input === '') {
        setTyped(undefined);
        onNumber();
      } else if ((decimal ? /^-?\d*(?:\.\d*)?$/ : /^-?\d*\.?$/).test(text)) {
        setTyped(text);
        // "1." is answered as 1 while the point stays on screen. "-" has no digit and is not
        // answered, because `Number` would make it NaN; the earlier answer stands. A number too
        // large to be finite is not answered either.
        if (/\d/.test(text) && Number.isFinite(Number(text))) onNumber(Number(text));
      }
    },
    onStep: (next: number) => {
      // Typed text would otherwise go on covering the number that the button has just set.
      setTyped(undefined);
      onNumber(next);
    },
    onFocus: () => setFocused(true),
    onBlur: () => {
      setTyped(undefined);
      setFocused(false);
    },
  };
}

/**
 * `entry` is spread after the props to supply the text and the handlers. The limits come from the
 * question's constraint, by the default in `NumberField`, and affect the buttons but not what may
 * be typed.
 */
export function DecimalControl(props: ControlProps) {
  const grouped = hasAppearance(props.question, 'thousands-sep');
  const entry = useNumberEntry(props, { decimal: true, grouped, onNumber: props.onAnswer });
  return <NumberField {...props} {...entry} decimal placeholder="0.0" />;
}

/** One press target for each value of the range: a row of stars, or of numbers. */
function RangeChoices({ stars, ...props }: ControlProps & { stars: boolean }) {
  const { question, value, locale, issues, onAnswer } = props;
  const { View, Text } = useHost();
  // The options are worked out again when the question object changes, not on each new answer.
  const options = useMemo(() => rangeOptions(rangeParameters(question)), [question]);
  const readOnly = question.readOnly ?? false;
  const invalid = issues.length > 0;
  // For an answer of 3, the stars 1, 2 and 3 are filled, yet only the third is marked as checked,
  // as a radio group has one choice. Without a number none is filled.
  const filled = (option: number) => typeof value === 'number' && option <= value;
  return (
    <View role="radiogroup" aria-label={controlLabel(question, locale)} style={styles.choiceRow}>
      {options.map((option) => (
        <ChoiceCell
          key={option}
          role="radio"
          aria-label={String(option)}
          aria-checked={value === option}
          aria-invalid={invalid || undefined}
          disabled={readOnly}
          testID={questionId(question.name, `${stars ? '-star-' : '-choice-'}${option}`)}
          onPress={() => onAnswer(option)}
          style={
            stars
              ? [styles.star, invalid && styles.inputError]
              : [
                  styles.choice,
                  styles.choiceInline,
                  invalid && styles.inputError,
                  value === option && styles.choiceSelected,
                  readOnly && styles.inputReadOnly,
                ]
          }
        >
          {stars ? (
            <Text style={filled(option) ? styles.starFilled : styles.starEmpty}>{filled(option) ? '★' : '☆'}</Text>
          ) : (
            <Text style={styles.choiceText}>{option}</Text>
          )}
        </ChoiceCell>
      ))}
    </View>
  );
}

function RangeField(props: ControlProps) {
  const { start, end, step } = rangeParameters(props.question);
  // The step decides whether fractions may be typed: 0.5 makes a decimal field, 1 a whole one.
  const decimal = !Number.isInteger(step);
  const entry = useNumberEntry(props, { decimal, onNumber: props.onAnswer });
  // A range may run downwards. From 10 to 0 with a step of −2 gives a minimum of 0, a maximum of
  // 10 and a step size of 2, so that plus still raises the number.
  const bounds = { min: Math.min(start, end), max: Math.max(start, end) };
  return <NumberField {...props} {...entry} decimal={decimal} bounds={bounds} stepSize={Math.abs(step)} />;
}

export function RangeControl(props: ControlProps) {
  const { question } = props;
  // A question for whole numbers may have a range with halves; those are no answers.
  const onAnswer = (value?: AnswerValue) => {
    // Clearing passes straight through. A number that does not fit the question's type is dropped,
    // and the earlier answer stays.
    if (value === undefined || typeIsValid(question, value)) props.onAnswer(value);
  };
  // "rating" wins over "picker" when a question has both. Both draw the same choices, as stars or
  // as numbers; other ranges get a number field.
  const stars = hasAppearance(question, 'rating');
  return stars || hasAppearance(question, 'picker') ? (
    <RangeChoices {...props} stars={stars} onAnswer={onAnswer} />
  ) : (
    <RangeField {...props} onAnswer={onAnswer} />
  );
}
