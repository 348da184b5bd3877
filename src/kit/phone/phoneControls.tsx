/** The controls of phone screens: buttons, links, text fields, switches and choices. */
import { type ReactNode, useContext, useState } from 'react';
import {
  ActivityIndicator,
  type StyleProp,
  StyleSheet,
  Switch,
  type SwitchProps,
  Text,
  TextInput,
  type TextInputProps,
  View,
  type ViewStyle,
} from 'react-native';
import { t } from '../../language/i18n';
import { heading, inLanguage } from '../accessibility';
import { CheckboxBox } from '../choices';
import { Icon, icons } from '../icons';
import { Touchable } from '../Touchable';
import {
  type ButtonVariant,
  buttonTone,
  controls,
  disabledButtonTone,
  radius,
  SWITCH_THUMB,
  spacing,
  useTheme,
} from '../theme/theme';
import { useFocused } from '../useFocused';
import { CompactLinkContext, OnCardContext, useControlHeight, useUiStyles } from './ui';

/**
 * Translates a button's `kind` into the variant names of the theme, so `danger` becomes
 * `destructive`.
 */
const KINDS = { primary: 'default', secondary: 'secondary', danger: 'destructive' } as const;

/**
 * What `Button` takes. Most of the optional states are left out of what screen readers hear unless
 * they are given.
 */
export interface ButtonProps {
  label: string;
  onPress?: (() => void) | undefined;
  /**
   * Read only when `variant` is absent: `danger` together with the variant `secondary` draws a
   * secondary button.
   */
  kind?: keyof typeof KINDS | undefined;
  /**
   * Wins over `kind`. `outline` is drawn just like `secondary`.
   */
  variant?: ButtonVariant | undefined;
  /**
   * `sm` takes the compact height and tighter padding. `icon` keeps the full height, drops the
   * side padding and is at least as wide as it is high, so a one-character label gives a square.
   */
  size?: 'default' | 'sm' | 'icon' | undefined;
  disabled?: boolean | undefined;
  /** Shows a spinner and takes no presses. */
  loading?: boolean | undefined;
  /**
   * Falls back to the visible label; needed where that is a mere sign. It stays in force while the
   * spinner hides the text.
   */
  accessibilityLabel?: string | undefined;
  /** What a screen reader adds to the label. */
  accessibilityHint?: string | undefined;
  /**
   * False tells screen readers that something is collapsed; undefined says nothing about expanding
   * at all.
   */
  expanded?: boolean | undefined;
  /** For a button that is on or off, such as a filter. */
  pressed?: boolean | undefined;
  /** When given, the button is a tab. */
  selected?: boolean | undefined;
  /**
   * Applied last, so it overrides the height, the colours and the fading.
   */
  style?: StyleProp<ViewStyle>;
  /**
   * Replaces the tone's colour for the text and the spinner, on a disabled button too.
   */
  labelColor?: string | undefined;
  testID?: string | undefined;
}

/**
 * Turns the props into a tone, a height and the state for screen readers. `pressed` is renamed to
 * `isOn` because the style callback has a `pressed` of its own, which means a finger is down. If
 * both `pressed` and `selected` are given, `selected` is spread later and wins. While loading, the
 * label is made transparent rather than removed, so the button keeps its width under the spinner.
 */
export function Button({
  label,
  onPress,
  kind,
  variant = kind ? KINDS[kind] : 'default',
  size = 'default',
  disabled = false,
  loading = false,
  accessibilityLabel = label,
  accessibilityHint,
  expanded,
  pressed: isOn,
  selected,
  style,
  labelColor,
  testID,
}: ButtonProps) {
  const { ui } = useTheme();
  const styles = useUiStyles();
  const fullHeight = useControlHeight();
  const drawn = variant === 'outline' ? 'secondary' : variant;
  // A loading button keeps its normal colours even when it is also disabled, so that the spinner
  // does not appear on a greyed one.
  const faded = disabled && !loading;
  const filled = drawn === 'default' || drawn === 'secondary';
  // Only a filled button has a background to grey out. The other variants keep their tone when
  // disabled and are drawn at half opacity instead.
  const tone = faded && filled ? disabledButtonTone(ui) : buttonTone(ui, drawn);
  const color = labelColor ?? tone.fg;
  // A minimum only: a label that wraps or is enlarged can still make the button higher.
  const height = size === 'sm' ? controls.compactHeight : fullHeight;
  return (
    <Touchable
      accessibilityRole={selected === undefined ? 'button' : 'tab'}
      accessibilityLabel={accessibilityLabel}
      accessibilityHint={accessibilityHint}
      accessibilityState={{
        disabled: disabled || loading,
        busy: loading,
        ...(expanded !== undefined && { expanded }),
        ...(isOn !== undefined && { selected: isOn }),
        ...(selected !== undefined && { selected }),
      }}
      disabled={disabled || loading}
      hitSlop={spacing.xxs}
      onPress={onPress}
      testID={testID}
      style={({ pressed }) => [
        styles.button,
        { minHeight: height, backgroundColor: tone.bg },
        size === 'sm' && { paddingHorizontal: spacing.sm, paddingVertical: spacing.xxs },
        size === 'icon' && { minWidth: height, paddingHorizontal: 0 },
        faded ? !filled && { opacity: 0.5 } : pressed && { opacity: 0.85 },
        style,
      ]}
    >
      <Text style={[styles.buttonText, { color }, loading && { opacity: 0 }]}>{label}</Text>
      {loading && (
        <View aria-hidden style={styles.buttonSpinner}>
          <ActivityIndicator size="small" color={color} />
        </View>
      )}
    </Touchable>
  );
}

/**
 * What `TextLink` takes; unlike a button, a link always needs `onPress`.
 */
export interface TextLinkProps {
  label: string;
  onPress: () => void;
  disabled?: boolean | undefined;
  accessibilityLabel?: string | undefined;
  tone?: 'destructive' | undefined;
  /**
   * When given, it wins over what the surrounding context asks for.
   */
  size?: 'sm' | 'default' | undefined;
  testID?: string | undefined;
}

/**
 * A pressable text without a background. The small form changes only the type: the touch area
 * keeps its least width and height from the `link` style.
 */
export function TextLink({
  label,
  onPress,
  disabled = false,
  accessibilityLabel = label,
  tone,
  size,
  testID,
}: TextLinkProps) {
  const { ui, typography } = useTheme();
  const compact = useContext(CompactLinkContext);
  // The link's own size comes first, then the context. Inside a compact context a link with
  // `default` is therefore still drawn large.
  const small = (size ?? (compact ? 'sm' : 'default')) === 'sm';
  return (
    <Touchable
      accessibilityLabel={accessibilityLabel}
      accessibilityState={{ disabled }}
      disabled={disabled}
      onPress={onPress}
      testID={testID}
      style={({ pressed }) => [sheet.link, disabled ? { opacity: 0.5 } : pressed && { opacity: 0.7 }]}
    >
      <Text
        style={[
          small ? [typography.caption, { fontWeight: '600' }] : [typography.body, { fontWeight: '500' }],
          { color: tone === 'destructive' ? ui.destructiveText : ui.primary },
        ]}
      >
        {label}
      </Text>
    </Touchable>
  );
}

/**
 * Everything a TextInput takes, plus two switches for the look.
 */
export interface TextFieldProps extends TextInputProps {
  onCard?: boolean | undefined;
  /**
   * Adds the error style and `aria-invalid`. The attribute is left out when false, and one passed
   * by the caller comes later and wins.
   */
  invalid?: boolean | undefined;
}

/**
 * The order of the spreads matters: `rest` may replace the placeholder colour, but `focus` comes
 * after it and wins. In the style list later entries win, so the focus look lies over the error
 * look, and the caller's style over both.
 */
export function TextField({ onCard = false, invalid = false, style, onFocus, onBlur, ...rest }: TextFieldProps) {
  const { ui } = useTheme();
  const styles = useUiStyles();
  // The caller's focus handlers are taken out of `rest` and go in here, because the spread of
  // `focus` would otherwise replace them.
  const [focused, focus] = useFocused({ onFocus, onBlur });
  return (
    <TextInput
      placeholderTextColor={ui.mutedForeground}
      {...(invalid && { 'aria-invalid': true })}
      {...rest}
      {...focus}
      style={[
        styles.input,
        onCard && styles.inputOnCard,
        invalid && styles.inputError,
        // The border shows the focus; a browser's own outline would double it.
        focused && [styles.inputFocused, { outlineStyle: 'solid', outlineWidth: 0 }],
        style,
      ]}
    />
  );
}

/**
 * `secureTextEntry` is left out of the type because the show and hide button decides it.
 */
export interface PasswordInputProps extends Omit<TextFieldProps, 'secureTextEntry'> {
  /**
   * The default is looked up at each render, not once at loading, so it follows the language in
   * use at that time.
   */
  showLabel?: string | undefined;
  hideLabel?: string | undefined;
}

/**
 * Lays a toggle over the right end of a text field. Callers may change the capitals and correction
 * settings, which stand before `rest`, but not the hiding, which stands after it. The padding of
 * `passwordText` also comes after the caller's style, so long text does not run under the toggle.
 */
export function PasswordInput({
  showLabel = t('passwordShow'),
  hideLabel = t('passwordHide'),
  style,
  ...rest
}: PasswordInputProps) {
  const { ui } = useTheme();
  // Starts hidden each time the field is mounted, and each field has its own.
  const [shown, setShown] = useState(false);
  return (
    <View>
      <TextField
        autoCapitalize="none"
        autoCorrect={false}
        spellCheck={false}
        {...rest}
        secureTextEntry={!shown}
        style={[style, sheet.passwordText]}
      />
      <Touchable
        accessibilityLabel={shown ? hideLabel : showLabel}
        onPress={() => setShown(!shown)}
        style={sheet.passwordToggle}
      >
        <Icon name={shown ? icons.hide : icons.show} color={ui.mutedForeground} size={22} />
      </Touchable>
    </View>
  );
}

export interface FieldLabelProps {
  label: string;
  required?: boolean | undefined;
  testID?: string | undefined;
}

/**
 * The mark for a required entry is a Text within the Text, so it flows and wraps with the label,
 * while its own style keeps it lighter.
 */
export function FieldLabel({ label, required = false, testID }: FieldLabelProps) {
  const { ui, typography } = useTheme();
  const styles = useUiStyles();
  return (
    <Text style={styles.fieldLabel} testID={testID}>
      {label}
      {required && (
        <Text style={{ fontSize: typography.subhead.fontSize, fontWeight: '400', color: ui.mutedForeground }}>
          {`  ${t('fieldRequiredMark')}`}
        </Text>
      )}
    </Text>
  );
}

export function FieldHint({ children, testID }: { children?: ReactNode; testID?: string | undefined }) {
  const styles = useUiStyles();
  return (
    <Text style={styles.muted} testID={testID}>
      {children}
    </Text>
  );
}

/** What went wrong, read out at once; nothing without a text. */
export function ErrorText({ text }: { text: string | undefined }) {
  // The hook runs before the test of the text, so the order of hooks is the same with and without
  // an error. An empty string counts as no error.
  const styles = useUiStyles();
  return text ? (
    <Text accessibilityRole="alert" style={styles.error}>
      {text}
    </Text>
  ) : null;
}

/**
 * Marked as a second-level heading for screen readers. The capitals come from the style, so
 * callers pass ordinary spelling.
 */
export function SectionLabel({ children }: { children?: ReactNode }) {
  const { ui, typography } = useTheme();
  return (
    <Text {...heading(2)} style={[typography.caption, sheet.sectionLabel, { color: ui.mutedForeground }]}>
      {children}
    </Text>
  );
}

/**
 * The caller's props are spread last and can replace any of the theme's colours.
 */
export function ThemedSwitch(props: SwitchProps) {
  const { ui } = useTheme();
  return (
    <Switch
      trackColor={{ false: ui.border, true: ui.primary }}
      thumbColor={SWITCH_THUMB}
      ios_backgroundColor={ui.border}
      {...{ activeThumbColor: SWITCH_THUMB }} // the browser's name for the thumb of a switch that is on
      {...props}
    />
  );
}

/**
 * What `ChoiceRow` takes. The row keeps no choice itself: its mark moves only when the caller
 * passes a new `selected`.
 */
export interface ChoiceRowProps {
  label: string;
  secondaryLabel?: string | undefined;
  /** Tag of the language in which the second label is read out. */
  secondaryLanguage?: string | undefined;
  selected: boolean;
  /**
   * Also called when the row is already selected, so a caller decides whether that clears the
   * choice or does nothing.
   */
  onPress: () => void;
  /**
   * Decides the role for screen readers and the mark that is drawn, a box or a ring with a dot. It
   * does not clear other rows.
   */
  role?: 'radio' | 'checkbox' | undefined;
  disabled?: boolean | undefined;
  testID?: string | undefined;
}

/**
 * Screen readers get one label for the whole row: `Yes` with the second label `Oui` becomes `Yes,
 * Oui`. The second text carries its own language tag. A selected row keeps its tint while pressed,
 * since the selection is tested before the press.
 */
export function ChoiceRow({
  label,
  secondaryLabel,
  secondaryLanguage,
  selected,
  onPress,
  role = 'radio',
  disabled = false,
  testID,
}: ChoiceRowProps) {
  const { ui, typography } = useTheme();
  // An empty second label counts as none here, as it does in the drawing below.
  const minHeight = useRowHeight(Boolean(secondaryLabel));
  const color = disabled ? ui.disabled : ui.foreground;
  return (
    <Touchable
      accessibilityRole={role}
      accessibilityLabel={secondaryLabel ? `${label}, ${secondaryLabel}` : label}
      accessibilityState={{ checked: selected, disabled }}
      disabled={disabled}
      onPress={onPress}
      testID={testID}
      style={({ pressed }) => [
        sheet.choiceRow,
        { minHeight, backgroundColor: selected ? ui.primaryTint : pressed ? ui.muted : ui.card },
      ]}
    >
      {role === 'checkbox' ? (
        <CheckboxBox checked={selected} disabled={disabled} />
      ) : (
        <View style={[sheet.radio, { borderColor: disabled ? ui.disabled : selected ? ui.primary : ui.input }]}>
          {selected && <View style={[sheet.radioDot, { backgroundColor: disabled ? ui.disabled : ui.primary }]} />}
        </View>
      )}
      <View style={sheet.grow}>
        <Text style={[typography.body, { color, fontWeight: selected ? '600' : '400' }]}>{label}</Text>
        {secondaryLabel ? (
          <Text {...inLanguage(secondaryLanguage)} style={[typography.body, { color }]}>
            {secondaryLabel}
          </Text>
        ) : null}
      </View>
    </Touchable>
  );
}

/** The least height of list and choice rows: it grows with the text, but does not shrink. */
export function useRowHeight(twoLines: boolean): number {
  const { textScale } = useTheme();
  // At a text scale of 1.5 a row of two lines is at least 84 high; at 0.8 it stays at 56.
  return (twoLines ? 56 : 48) * Math.max(1, textScale);
}

/**
 * Binding `value` to the type parameter lets `onChange` hand back the caller's own union instead
 * of any string.
 */
interface SegmentOption<Value extends string> {
  value: Value;
  label: string;
  /** Tag of the language in which the label is read out. */
  language?: string | undefined;
}

/**
 * What `SegmentedControl` takes. Option values must be unique, as they serve as React keys and as
 * the test for the selected segment.
 */
export interface SegmentedControlProps<Value extends string> {
  options: readonly SegmentOption<Value>[];
  /**
   * If it matches no option, no segment is shown as chosen.
   */
  value: Value;
  /**
   * Called for each press, even on the segment that is already chosen.
   */
  onChange: (value: Value) => void;
  disabled?: boolean | undefined;
  accessibilityLabel?: string | undefined;
  testID?: string | undefined;
  compact?: boolean | undefined;
}

/**
 * Padding round the segments and gap between them. The height calculation subtracts it twice, so
 * all three have to use this one value.
 */
const TRACK_INSET = 2;

/**
 * Draws a track with one radio button per option, all equally wide. In high contrast each segment
 * gets a border of the same width, transparent where it is not chosen, so that nothing shifts when
 * the choice moves.
 */
export function SegmentedControl<Value extends string>({
  options,
  value,
  onChange,
  disabled = false,
  accessibilityLabel,
  testID,
  compact = false,
}: SegmentedControlProps<Value>) {
  const { ui, mode, fontSize, textScale, highContrast } = useTheme();
  const fullHeight = useControlHeight();
  const onCard = useContext(OnCardContext);
  // The track's padding is taken off above and below: with a control height of 44 a segment gets
  // 40, and the whole track is 44 again.
  const minHeight = (compact ? controls.compactHeight : fullHeight) - 2 * TRACK_INSET;
  // Extends the touch area upwards and downwards to the least target. With a target of 44 and a
  // segment of 32 that is 6 on each side; it is at least the inset, so that the track's rim also
  // reacts.
  const reach = Math.max(TRACK_INSET, (controls.minTouchTarget - minHeight) / 2);
  // A card-coloured segment would vanish on a card, and nearly so in the dark.
  const chosen =
    onCard || mode === 'dark' ? { fill: ui.primaryTint, text: ui.primary } : { fill: ui.card, text: ui.foreground };
  return (
    <View
      accessibilityRole="radiogroup"
      accessibilityLabel={accessibilityLabel}
      testID={testID}
      style={[sheet.segments, { backgroundColor: ui.muted }, compact && onCard && { marginVertical: -2 }]}
    >
      {options.map((option) => {
        const selected = option.value === value;
        return (
          <Touchable
            key={option.value}
            accessibilityRole="radio"
            accessibilityLabel={option.label}
            accessibilityState={{ checked: selected, disabled }}
            language={option.language}
            disabled={disabled}
            hitSlop={{ top: reach, bottom: reach }}
            onPress={() => onChange(option.value)}
            style={({ pressed }) => [
              sheet.segment,
              { minHeight, backgroundColor: selected ? chosen.fill : 'transparent' },
              // The greys of high contrast lie too close together to show the choice.
              highContrast && { borderWidth: 2, borderColor: selected ? ui.primary : 'transparent' },
              pressed && { opacity: 0.85 },
            ]}
          >
            <Text
              style={{
                textAlign: 'center',
                fontSize: fontSize.body,
                lineHeight: 20 * textScale,
                fontWeight: selected ? '600' : '400',
                color: disabled ? ui.mutedForeground : selected ? chosen.text : ui.foreground,
              }}
            >
              {option.label}
            </Text>
          </Touchable>
        );
      })}
    </View>
  );
}

/**
 * The password toggle is placed absolutely from top to bottom, so it stays centred on the field
 * whatever its height. Its width plus 4 is the room that `passwordText` keeps free. `flexShrink:
 * 0` keeps the radio ring round beside a long label, and `alignSelf` on `link` stops its touch
 * area from filling the row.
 */
const sheet = StyleSheet.create({
  link: {
    minHeight: controls.minTouchTarget,
    minWidth: controls.minTouchTarget,
    alignSelf: 'flex-start',
    alignItems: 'flex-start',
    justifyContent: 'center',
  },
  passwordText: { paddingRight: controls.minTouchTarget + 4 },
  passwordToggle: {
    position: 'absolute',
    top: 0,
    right: 0,
    bottom: 0,
    width: controls.minTouchTarget,
    minHeight: controls.minTouchTarget,
    alignItems: 'center',
    justifyContent: 'center',
  },
  sectionLabel: {
    fontWeight: '600',
    textTransform: 'uppercase',
    letterSpacing: 0.6,
    paddingHorizontal: 16,
    paddingTop: 8,
  },
  choiceRow: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 16,
    paddingVertical: 8,
  },
  radio: {
    width: 22,
    height: 22,
    flexShrink: 0,
    borderRadius: radius.full,
    borderWidth: 1.5,
    alignItems: 'center',
    justifyContent: 'center',
  },
  radioDot: { width: 10, height: 10, borderRadius: radius.full },
  grow: { flex: 1 },
  segments: { flexDirection: 'row', borderRadius: radius.lg, padding: TRACK_INSET, gap: TRACK_INSET },
  segment: {
    flex: 1,
    borderRadius: radius.md,
    paddingHorizontal: 4,
    alignItems: 'center',
    justifyContent: 'center',
  },
});
