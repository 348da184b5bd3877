/** The small controls that the statistics and data-management pages share. */
import type { CSSProperties, ReactNode } from 'react';
import { type AccessibilityRole, type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { Touchable } from '../kit/Touchable';
import { controls, radius, spacing, useTheme } from '../kit/theme/theme';
import { PAGE_FONT_FAMILY } from '../kit/theme/webPalette';

/**
 * The props selected, checked and expanded are handed on as the accessibility state; leave out
 * those that don't apply to the control.
 */
export interface StatPressableProps {
  label: string;
  onPress: () => void;
  selected?: boolean | undefined;
  checked?: boolean | undefined;
  expanded?: boolean | undefined;
  role?: AccessibilityRole | undefined;
  style?: StyleProp<ViewStyle>;
  children?: ReactNode;
}

/**
 * The rest object collects whatever is not taken out by name, and goes to accessibilityState as it
 * is. A new prop that isn't a state must therefore be named in the parameter list. The caller's
 * style comes last, so an opacity in it overrides the pressed one.
 */
export const StatPressable = ({ label, role = 'button', style, children, onPress, ...state }: StatPressableProps) => (
  <Touchable
    accessibilityRole={role}
    accessibilityLabel={label}
    accessibilityState={state}
    onPress={onPress}
    style={({ pressed }) => [pressed && sheet.pressed, style]}
  >
    {children}
  </Touchable>
);

/** A caption above a control. */
export function Labelled({ label, children }: { label: string; children?: ReactNode }) {
  // The caption is plain text that is not tied to the control below it, which is why the controls
  // repeat the label as their own aria-label.
  const { ui, typography } = useTheme();
  return (
    <View style={sheet.labelled}>
      <Text style={[typography.subhead, { color: ui.mutedForeground }]}>{label}</Text>
      {children}
    </View>
  );
}

/**
 * The type parameter carries a union of values through to onChange, so that a caller with fixed
 * choices gets back one of them and not just a string.
 */
export interface Option<Value extends string = string> {
  value: Value;
  label: string;
}

interface OptionsProps<Value extends string> {
  label: string;
  options: readonly Option<Value>[];
  /**
   * Null means that nothing is chosen: ChoiceRow then marks no button, and SelectRow passes an
   * empty string to the select.
   */
  value: Value | null;
  onChange: (value: Value) => void;
}

/**
 * One button for each option, in a row that wraps. Option values serve as keys and must be unique.
 */
export function ChoiceRow<Value extends string>({ label, options, value, onChange }: OptionsProps<Value>) {
  const { ui, fontSize } = useTheme();
  return (
    <Labelled label={label}>
      <View role="toolbar" aria-label={label} style={sheet.choices}>
        {options.map((option) => {
          const selected = option.value === value;
          // The selected button can be pressed too, so onChange may get the value that is already
          // set.
          return (
            <StatPressable
              key={option.value}
              label={option.label}
              selected={selected}
              onPress={() => onChange(option.value)}
              style={[
                sheet.choice,
                {
                  borderColor: selected ? ui.primary : ui.input,
                  backgroundColor: selected ? ui.accent : ui.background,
                },
              ]}
            >
              <Text
                style={{
                  fontSize: fontSize.body,
                  fontWeight: selected ? '600' : '400',
                  color: selected ? ui.accentForeground : ui.foreground,
                }}
              >
                {option.label}
              </Text>
            </StatPressable>
          );
        })}
      </View>
    </Labelled>
  );
}

/** For the browser's own fields: drop-down lists, dates and texts. */
export function useFieldStyle(): CSSProperties {
  // These are styles for DOM elements and not for React Native views, hence the CSS strings with
  // their units. The theme's mode goes into colorScheme so that parts the browser draws itself,
  // such as a list's arrow or a date picker, match the page.
  const { ui, fontSize, mode } = useTheme();
  return {
    boxSizing: 'border-box',
    width: '100%',
    minHeight: controls.minTouchTarget,
    padding: `0 ${spacing.sm}px`,
    border: `1px solid ${ui.input}`,
    borderRadius: radius.md,
    outlineColor: ui.ring,
    background: ui.background,
    color: ui.foreground,
    colorScheme: mode,
    font: `${fontSize.body}px ${PAGE_FONT_FAMILY}`,
  };
}

/**
 * The value should be among the options, because a browser's select can't show one that it doesn't
 * have. The cast in onChange holds as every entry's value comes from options; an empty choice
 * needs an option of its own with an empty value.
 */
export function SelectRow<Value extends string>({ label, options, value, onChange }: OptionsProps<Value>) {
  const field = useFieldStyle();
  return (
    <Labelled label={label}>
      <select
        aria-label={label}
        value={value ?? ''}
        onChange={(event) => onChange(event.target.value as Value)}
        style={{ ...field, maxWidth: 480, textOverflow: 'ellipsis' }}
      >
        {options.map((option) => (
          <option key={option.value} value={option.value}>
            {option.label}
          </option>
        ))}
      </select>
    </Labelled>
  );
}

/**
 * Text that looks like a link but acts as a button. When small, the later style in the list wins,
 * so the minimum height drops from the touch target to 32, and the text takes the caption size.
 */
export function TextAction({ label, onPress, small = false }: { label: string; onPress: () => void; small?: boolean }) {
  const { ui, fontSize } = useTheme();
  return (
    <StatPressable label={label} onPress={onPress} style={[sheet.action, small && sheet.smallAction]}>
      <Text style={[sheet.underlined, { color: ui.primary, fontSize: small ? fontSize.caption : fontSize.body }]}>
        {label}
      </Text>
    </StatPressable>
  );
}

const sheet = StyleSheet.create({
  pressed: { opacity: 0.85 },
  labelled: { gap: spacing.xxs, maxWidth: '100%' },
  choices: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.xs },
  choice: {
    minHeight: controls.minTouchTarget,
    minWidth: controls.minTouchTarget,
    maxWidth: '100%',
    paddingHorizontal: spacing.sm,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderRadius: radius.md,
  },
  action: { alignSelf: 'flex-start', maxWidth: '100%', justifyContent: 'center', minHeight: controls.minTouchTarget },
  smallAction: { minHeight: 32 },
  underlined: { textDecorationLine: 'underline' },
});
