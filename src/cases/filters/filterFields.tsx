/** The fields of the browser's filter panels. */
import { Text, TextInput, View } from 'react-native';
import { Touchable } from '../../kit/Touchable';
import { radius, useTheme } from '../../kit/theme/theme';
import { PAGE_FONT_FAMILY } from '../../kit/theme/webPalette';
import { useWholeNumber } from '../../lib/useWholeNumber';
import { useFilterStyles } from './filterStyles';

export interface ChipOption<Key extends string = string> {
  key: Key;
  label: string;
}

interface PillProps {
  label: string;
  /**
   * Turns the visible label into the spoken one, which can add what the label is about.
   */
  a11yLabel: (label: string) => string;
  selected: boolean;
  segment?: boolean;
  onPress: () => void;
}

/**
 * Segments sit side by side in a toggle and get a smaller extra touch margin than free chips, 4
 * against 8. The chosen style comes last in the list so that it overrides the base style.
 */
export function Pill({ label, a11yLabel, selected, segment = false, onPress }: PillProps) {
  const styles = useFilterStyles();
  return (
    <Touchable
      accessibilityLabel={a11yLabel(label)}
      accessibilityState={{ selected }}
      hitSlop={segment ? 4 : 8}
      onPress={onPress}
      style={[segment ? styles.segment : styles.chip, selected && styles.chosen]}
    >
      <Text style={[styles.chipText, selected && styles.chosenText]}>{label}</Text>
    </Touchable>
  );
}

export interface ChipGroupProps<Key extends string> {
  options: readonly ChipOption<Key>[];
  /**
   * A plain string, not one of the keys: a value that matches no option simply leaves every chip
   * unselected.
   */
  value: string;
  onChange: (key: Key) => void;
  a11yLabel: (label: string) => string;
}

/**
 * Pressing the selected chip reports its key again and doesn't unselect it, so a group that can be
 * unset needs an option for that, such as one with an empty key.
 */
export function ChipGroup<Key extends string>({ options, value, onChange, a11yLabel }: ChipGroupProps<Key>) {
  return (
    <View style={useFilterStyles().wrap}>
      {options.map(({ key, label }) => (
        <Pill key={key} label={label} a11yLabel={a11yLabel} selected={key === value} onPress={() => onChange(key)} />
      ))}
    </View>
  );
}

export interface FilterToggle {
  key: string;
  on: boolean;
  onLabel: string;
  offLabel: string;
  a11yLabel: (label: string) => string;
  /**
   * Receives the wanted state, not a request to flip.
   */
  onChange: (on: boolean) => void;
}

/**
 * Each half reports a fixed value, so pressing the half that is already active leaves the setting
 * as it is.
 */
export function SegmentedToggle({ toggle: { on, onLabel, offLabel, a11yLabel, onChange } }: { toggle: FilterToggle }) {
  return (
    <View style={useFilterStyles().segments}>
      <Pill segment label={onLabel} a11yLabel={a11yLabel} selected={on} onPress={() => onChange(true)} />
      <Pill segment label={offLabel} a11yLabel={a11yLabel} selected={!on} onPress={() => onChange(false)} />
    </View>
  );
}

/**
 * The value is text even for dates and numbers, and "" means unset. This lets one helper bind any
 * field of the advanced filter.
 */
export interface FilterFieldProps {
  label: string;
  value: string;
  onChange: (text: string) => void;
}

/** The browser's own date input: gives "YYYY-MM-DD", or "" while it holds no whole date. */
export function DateField({ label, value, onChange }: FilterFieldProps) {
  const styles = useFilterStyles();
  const { ui, narrow } = useTheme();
  // This is a DOM element, not a React Native one, so it needs React DOM and takes its look from a
  // plain CSS style object. The visible label is not tied to it, hence the aria-label.
  return (
    <View style={styles.field}>
      <Text style={styles.label}>{label}</Text>
      <input
        type="date"
        aria-label={label}
        value={value}
        onChange={(event) => onChange(event.target.value)}
        style={{
          boxSizing: 'border-box',
          width: '100%',
          minHeight: narrow ? 44 : 48,
          padding: '0 8px',
          border: `1px solid ${ui.input}`,
          borderRadius: radius.md,
          outlineColor: ui.ring,
          font: `16px ${PAGE_FONT_FAMILY}`,
          color: ui.foreground,
          background: ui.card,
        }}
      />
    </View>
  );
}

/**
 * Non-digits are removed before the text is passed on, so "1a2" becomes "12" and "-5" becomes "5".
 * The limit of three characters agrees with the age filter, which ignores anything but one to
 * three digits.
 */
export function NumberField({ label, value, onChange }: FilterFieldProps) {
  const styles = useFilterStyles();
  return (
    <View style={styles.field}>
      <Text style={styles.label}>{label}</Text>
      <TextInput
        accessibilityLabel={label}
        inputMode="numeric"
        maxLength={3}
        {...useWholeNumber(value, (text) => onChange(text.replace(/\D/g, '')))}
        style={styles.input}
      />
    </View>
  );
}
