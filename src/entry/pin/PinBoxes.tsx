/*
 * Shows a PIN as a row of single-digit inputs over one string that the parent owns. What a box
 * receives goes through the rules in pinInput, and the result is stored, reported to the parent
 * and turned into a focus move. A ref mirrors the string, so input that arrives between two
 * renders builds on the newest digits. The parent can also act from outside by changing a counter,
 * which shakes the row or pulls the focus to it.
 */
import { useEffect, useRef, useState } from 'react';
import { Animated, StyleSheet, TextInput } from 'react-native';
import { StateIcon } from '../../kit/phone/stateViews';
import { useUiStyles } from '../../kit/phone/ui';
import { Touchable } from '../../kit/Touchable';
import { controls, spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { applyPinInput, backspaceFromEmpty, PIN_BOXES, type PinChange } from './pinInput';

interface PinBoxesProps {
  value: string;
  onChange: (value: string) => void;
  label: string;
  /** Each new number shakes the boxes, as after a wrong PIN. */
  shakeSignal?: number | undefined;
  autoFocus?: boolean | undefined;
  onFilled?: (() => void) | undefined;
  /** Each new number moves the focus here. */
  focusSignal?: number | undefined;
}

const BOXES = Array.from({ length: PIN_BOXES }, (_, index) => index);
/**
 * Sideways offsets of the row, one per step. The last must be 0 so that the row comes to rest
 * where it began; five steps of 50 ms take 250 ms.
 */
const SHAKE = [6, -6, 4, -4, 0];
const SHAKE_STEP_MS = 50;

/** Six boxes for the digits of a PIN. */
export function PinBoxes({
  value,
  onChange,
  label,
  shakeSignal = 0,
  autoFocus = true,
  onFilled,
  focusSignal = 0,
}: PinBoxesProps) {
  const { ui, textScale } = useTheme();
  const styles = useUiStyles();
  const [shown, setShown] = useState(false);
  const [focused, setFocused] = useState<number | null>(null);
  const [offset] = useState(() => new Animated.Value(0));
  const boxes = useRef<({ focus(): void } | null)[]>([]);
  // Digits can come faster than the screen is rendered.
  const latest = useRef(value);
  // Takes over values the parent sets by itself, such as the clearing after a mismatch. Without it
  // the next digit would be added to the old PIN.
  useEffect(() => {
    latest.current = value;
  }, [value]);

  useEffect(() => {
    // Zero means that no signal was given yet, so the row doesn't shake when it first appears.
    if (shakeSignal === 0) return;
    const steps = SHAKE.map((toValue) =>
      Animated.timing(offset, { toValue, duration: SHAKE_STEP_MS, useNativeDriver: false }),
    );
    Animated.sequence(steps).start();
    boxes.current[0]?.focus();
  }, [shakeSignal, offset]);

  useEffect(() => {
    // Goes to the first empty box, or to the last one when all are full: two digits give index 2,
    // six give min(6, 5) = 5. Reading the ref keeps the value out of the dependencies, so typing
    // doesn't trigger this.
    if (focusSignal !== 0) boxes.current[Math.min(latest.current.length, PIN_BOXES - 1)]?.focus();
  }, [focusSignal]);

  function change({ value: next, focus }: PinChange): void {
    // Must be read before the ref is overwritten. It lets onFilled run only on the step from fewer
    // than six digits to six, not when a digit of a full PIN is replaced.
    const wasFull = latest.current.length === PIN_BOXES;
    // Set at once and not left to the effect, because the next digit may arrive before the render.
    latest.current = next;
    onChange(next);
    // When onFilled runs, the focus isn't moved here, so the owner can send it elsewhere, as the
    // setup screen does with its confirmation boxes.
    if (onFilled && !wasFull && next.length === PIN_BOXES) onFilled();
    else boxes.current[focus]?.focus();
  }

  // Boxes grow with the text scale but don't shrink below 56 by 48, while the font follows the
  // scale both ways. At 1.5 they are 84 high with a 33 font; at 0.5 they stay 56 high with an 11
  // font.
  const scale = Math.max(1, textScale);
  const size = { height: 56 * scale, maxWidth: 48 * scale, fontSize: 22 * textScale };
  return (
    <Animated.View role="group" accessibilityLabel={label} style={[sheet.row, { transform: [{ translateX: offset }] }]}>
      {BOXES.map((index) => (
        <TextInput
          key={index}
          ref={(box) => {
            boxes.current[index] = box;
          }}
          testID={`pin-box-${index}`}
          accessibilityLabel={`${label} ${index + 1} / ${PIN_BOXES}`}
          keyboardType="number-pad"
          inputMode="numeric"
          secureTextEntry={!shown}
          autoFocus={autoFocus && index === 0}
          autoComplete="off"
          importantForAutofill="no"
          autoCorrect={false}
          selectTextOnFocus
          value={value[index] ?? ''}
          onChangeText={(text) => change(applyPinInput(latest.current, index, text))}
          onKeyPress={({ nativeEvent: { key } }) => {
            const typed = latest.current;
            // Backspace in an empty box changes no text, so onChangeText can't report it. The
            // index test limits this to boxes behind the last digit; in a filled box both handlers
            // would act and delete two digits. With '123' and the box at index 4, the PIN becomes
            // '12' and the focus goes to index 2.
            if (key === 'Backspace' && typed !== '' && index >= typed.length) change(backspaceFromEmpty(typed));
          }}
          onFocus={() => setFocused(index)}
          onBlur={() => setFocused((now) => (now === index ? null : now))}
          style={[
            styles.input,
            styles.inputHairline,
            sheet.box,
            size,
            focused === index && [styles.inputFocused, sheet.noOutline],
          ]}
        />
      ))}
      <Touchable
        accessibilityLabel={t(shown ? 'pinHide' : 'pinShow')}
        onPress={() => setShown(!shown)}
        style={sheet.toggle}
      >
        <StateIcon name={shown ? 'eyeOff' : 'eye'} color={ui.mutedForeground} />
      </Touchable>
    </Animated.View>
  );
}

const sheet = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: spacing.xs },
  box: { flex: 1, minWidth: 0, paddingHorizontal: 0, textAlign: 'center' },
  // The border shows the focus; a browser's own outline would double it.
  noOutline: { outlineStyle: 'solid', outlineWidth: 0 },
  toggle: {
    minWidth: controls.minTouchTarget,
    minHeight: controls.minTouchTarget,
    alignItems: 'center',
    justifyContent: 'center',
  },
});
