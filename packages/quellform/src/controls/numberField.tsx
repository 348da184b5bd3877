/** A number between a minus and a plus button, with its unit. */
import { useEffect, useEffectEvent, useState } from 'react';
import { controlStyles as styles } from '../theme/styles';
import { type ControlProps, useHost } from './host';
import { decimalsOf, roundTo } from './numberText';
import { FocusRingInput, fieldState, questionId, useThemeColours } from './parts';
import { constraintBounds, controlLabel, type NumberBounds, numericUnit } from './questionReading';
import type { TextInputElementProps } from './types';

/**
 * Timings of a held button, in milliseconds. The long press starts after 400, the first repeat
 * follows 320 later, and each further wait is 0.85 of the last: 272, then about 231, and so on.
 * The eleventh shortening would fall below 60 and is held there.
 */
const HOLD_MS = 400;
const FIRST_REPEAT_MS = 320;
const FASTEST_REPEAT_MS = 60;
const ACCELERATION = 0.85;

interface StepButtonProps {
  glyph: string;
  label: string;
  disabled: boolean;
  testID: string;
  onStep: () => void;
}

/** Steps once when pressed, and ever faster while it is held. */
export function StepButton({ glyph, label, disabled, testID, onStep }: StepButtonProps) {
  const { Pressable, Text } = useHost();
  const [held, setHeld] = useState(false);
  // Each step changes the number and so brings a new `onStep`. The effect event calls the latest
  // one; a timer holding the first would step to the same number again and again. It returns false
  // once the button is disabled, such as at a limit, which ends the chain.
  const step = useEffectEvent(() => {
    if (disabled) setHeld(false);
    else onStep();
    return !disabled;
  });
  // Depends on `held` alone, so the renders caused by stepping do not restart the timers or reset
  // the speed. `timer` always names the pending timeout, and the cleanup cancels that one on
  // release or unmounting.
  useEffect(() => {
    if (!held) return;
    let delay = FIRST_REPEAT_MS;
    const repeat = () => {
      if (!step()) return;
      delay = Math.max(FASTEST_REPEAT_MS, delay * ACCELERATION);
      timer = setTimeout(repeat, delay);
    };
    let timer = setTimeout(repeat, delay);
    return () => clearTimeout(timer);
  }, [held]);
  return (
    <Pressable
      role="button"
      aria-label={label}
      aria-disabled={disabled}
      disabled={disabled}
      delayLongPress={HOLD_MS}
      testID={testID}
      onPress={onStep}
      onLongPress={() => {
        // React Native does not call `onPress` after a handled long press, so the first step is
        // made here. The repeats start with `held`.
        onStep();
        setHeld(true);
      }}
      onPressOut={() => setHeld(false)}
      style={[styles.stepButton, disabled && styles.buttonDisabled]}
    >
      <Text aria-hidden style={styles.stepGlyph}>
        {glyph}
      </Text>
    </Pressable>
  );
}

/**
 * Used for the width of the field. A whole number up to 120 has 3 slots, giving 24 + 12 × 3 = 60
 * at a font scale of 1; a decimal one has 5 slots, giving 84.
 */
const PADDING = 24;
const CHARACTER_WIDTH = 12;

/**
 * The parent owns both the text and the answer. Typing is reported as raw text for the parent to
 * interpret, while the buttons report a finished number through `onStep`.
 */
interface NumberFieldProps extends Pick<ControlProps, 'question' | 'value' | 'locale' | 'messages' | 'issues'> {
  decimal?: boolean;
  bounds?: NumberBounds;
  stepSize?: number;
  /** What the field shows; the buttons count from `value`. */
  text: string;
  placeholder?: string;
  onChangeText: (text: string) => void;
  onStep: (value: number) => void;
  onFocus?: TextInputElementProps['onFocus'];
  onBlur?: TextInputElementProps['onBlur'];
}

export function NumberField({
  question,
  value,
  locale,
  messages,
  issues,
  decimal = false,
  bounds = constraintBounds(question),
  stepSize = decimal ? 0.1 : 1,
  text,
  placeholder,
  onChangeText,
  onStep,
  onFocus,
  onBlur,
}: NumberFieldProps) {
  const { View, Text } = useHost();
  const { fontScale = 1 } = useThemeColours();
  const { min, max } = bounds;
  const readOnly = question.readOnly ?? false;
  // An answer that is not a number counts as none, and the buttons then start from `min` or 0.
  const current = typeof value === 'number' ? value : undefined;
  const unit = numericUnit(question, messages);
  // Without a maximum, room for three characters is reserved. Decimals get two more, for the sign
  // and one digit.
  const slots = Math.max(3, String(max ?? 999).length) + (decimal ? 2 : 0);

  // Removes the error of binary fractions: 0.2 + 0.1 gives 0.30000000000000004 and is answered as
  // 0.3. A step of 0.25 keeps two decimals, and a whole-number field keeps none.
  const round = (next: number) => roundTo(next, decimal ? Math.max(1, decimalsOf(stepSize)) : 0);
  // With no minimum, the number is compared with itself and comes back unchanged.
  const notBelowMin = (next: number) => Math.max(next, min ?? next);
  // On an empty field without a minimum the first press gives 0 − 1 = −1 for a step of 1. With a
  // minimum the button is disabled while the field is empty.
  const decrease = () => onStep(notBelowMin(round((current ?? min ?? 0) - stepSize)));
  // An empty field starts one step below the minimum, so the first press lands on it: with a
  // minimum of 5 and a step of 1, 4 + 1 = 5. Without a minimum it lands on 0.
  const increase = () => {
    const start = current ?? (min ?? 0) - stepSize;
    const next = notBelowMin(round(start + stepSize));
    // A step that would pass the maximum stops at it: from 9 with a step of 3 and a maximum of 10,
    // the result is 10 and not 12.
    onStep(max !== undefined && start < max ? Math.min(next, max) : next);
  };
  return (
    <View style={styles.numberRow}>
      <StepButton
        glyph="−"
        label={messages.decrease}
        disabled={readOnly || (min !== undefined && (current === undefined || current <= min))}
        testID={questionId(question.name, '-decrease')}
        onStep={decrease}
      />
      <FocusRingInput
        aria-label={controlLabel(question, locale)}
        {...fieldState(readOnly, issues.length > 0)}
        autoCapitalize="none"
        autoCorrect={false}
        spellCheck={false}
        inputMode={decimal ? 'decimal' : 'numeric'}
        keyboardType={decimal ? 'decimal-pad' : 'number-pad'}
        placeholder={placeholder}
        value={text}
        onChangeText={onChangeText}
        onFocus={onFocus}
        onBlur={onBlur}
        testID={questionId(question.name)}
        style={[
          styles.input,
          styles.numberInput,
          // A number that is longer than expected still shows whole.
          { width: PADDING + CHARACTER_WIDTH * fontScale * Math.max(slots, text.length) },
          issues.length > 0 && styles.inputError,
          readOnly && styles.inputReadOnly,
        ]}
      />
      <StepButton
        glyph="+"
        label={messages.increase}
        disabled={readOnly || (current !== undefined && max !== undefined && current >= max)}
        testID={questionId(question.name, '-increase')}
        onStep={increase}
      />
      {unit !== '' && (
        <Text style={styles.unit} testID={questionId(question.name, '-unit')}>
          {unit}
        </Text>
      )}
    </View>
  );
}
