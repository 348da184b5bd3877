/** The pieces that several question controls are made of. */
import { type ReactNode, useState } from 'react';
import { englishBeside, localizeText } from '../engine/translations';
import type { ChoiceRecord } from '../engine/types';
import { plainText } from '../form/richText';
import { controlStyles as styles } from '../theme/styles';
import { defaultFormTheme, useFormTheme } from '../theme/theme';
import { domElement } from '../theme/themeBridge';
import { useHost } from './host';
import { type ControlIcon, iconGlyphs, iconPaths } from './icons';
import type { PressableElementProps, TextInputElementProps } from './types';

/**
 * Outside a themed form this gives the default theme, so callers can read a colour without a null
 * check. FocusRingInput asks useFormTheme itself, because there the absence of a theme changes
 * what is drawn.
 */
export const useThemeColours = () => useFormTheme() ?? defaultFormTheme;

/** The id of a question's main element; its other elements add a suffix. */
export const questionId = (name: string, suffix = '') => `question-${name}${suffix}`;

/** Names a group of controls in a browser. A phone's screen reader would stop there and read the question once more. */
export const groupName = (label: string) => (typeof document === 'undefined' ? {} : { 'aria-label': label });

/**
 * Without a RichText from the host the result is a bare string, which React Native accepts only
 * inside a text element. Whatever renders this, or the ChoiceLabel built on it, has to stand in a
 * Text.
 */
function Wording({ source }: { source: string }) {
  const { RichText } = useHost();
  return RichText ? <RichText source={source} /> : plainText(source);
}

interface ChoiceLabelProps {
  choice: ChoiceRecord;
  locale: string;
  showEnglish?: boolean | undefined;
}

/** The content of a choice's text, with the English wording below where it is asked for and says something else. */
export function ChoiceLabel({ choice, locale, showEnglish = false }: ChoiceLabelProps) {
  const { Text } = useHost();
  const label = <Wording source={localizeText(choice.label, locale, choice.value)} />;
  const english = showEnglish ? englishBeside(choice.label, locale) : '';
  // An empty string means that there is no second wording to show. The label then goes out
  // unwrapped and takes its language from the text around it.
  if (english === '') return label;
  // Each wording carries its own language, so that a screen reader can change its voice between
  // them. Nested Text elements flow on in one line, hence the explicit line break.
  return (
    <>
      <Text lang={locale} accessibilityLanguage={locale}>
        {label}
      </Text>
      {'\n'}
      <Text lang="en" accessibilityLanguage="en" style={styles.choiceEnglish}>
        <Wording source={english} />
      </Text>
    </>
  );
}

/**
 * This is decoration only and hidden from screen readers, so the control around it has to announce
 * the selected state itself. A selected radio shows a dot; a selected checkbox gets one more style
 * and a tick.
 */
export function ChoiceIndicator({ kind, selected }: { kind: 'radio' | 'checkbox'; selected: boolean }) {
  const { View, Text } = useHost();
  const radio = kind === 'radio';
  return (
    <View
      aria-hidden
      style={[
        styles.choiceIndicator,
        radio ? styles.choiceIndicatorRadio : styles.choiceIndicatorCheckbox,
        selected && styles.choiceIndicatorSelected,
        selected && !radio && styles.choiceIndicatorCheckboxSelected,
      ]}
    >
      {selected && radio && <View style={styles.choiceIndicatorRadioDot} />}
      {selected && !radio && <Text style={styles.choiceIndicatorCheck}>✓</Text>}
    </View>
  );
}

interface GlyphProps {
  icon: ControlIcon;
  color: string;
  size?: number;
}

export function Glyph({ icon, color, size = 24 }: GlyphProps) {
  const { Svg, SvgPath, Text } = useHost();
  // Both drawing elements are needed. If either is missing, a character stands in for the icon,
  // with a font size 2 below the icon's size: 22 for the default 24.
  if (!Svg || !SvgPath) {
    return (
      <Text aria-hidden style={{ color, fontSize: size - 2 }}>
        {iconGlyphs[icon]}
      </Text>
    );
  }
  // The view box stays 24 by 24 whatever the size, so the paths scale with it: at size 20 they are
  // drawn at 20/24 of their own measure. Each path is its own React key, so one icon must not list
  // the same path twice.
  return (
    <Svg width={size} height={size} viewBox="0 0 24 24" fill={color} aria-hidden focusable={false}>
      {iconPaths[icon].map((path) => (
        <SvgPath key={path} d={path} />
      ))}
    </Svg>
  );
}

const iconLabelRow = {
  maxWidth: '100%',
  flexDirection: 'row',
  alignItems: 'center',
  justifyContent: 'center',
  gap: 8,
} as const;

export function IconLabel({ icon, color, children }: { icon: ControlIcon; color: string; children: ReactNode }) {
  const { View, Svg, SvgPath } = useHost();
  // A host that cannot draw SVG gets the words alone here, not the character that Glyph would fall
  // back to. IconButton has no words to show, so it uses Glyph directly and keeps that character.
  if (!Svg || !SvgPath) return children;
  // The icon's own box may not shrink, so in a narrow button the label gives way and the icon
  // keeps its width.
  return (
    <View style={iconLabelRow}>
      <View style={{ flexShrink: 0 }}>
        <Glyph icon={icon} color={color} size={20} />
      </View>
      {children}
    </View>
  );
}

/**
 * The width from which a button grows or shrinks, before font scaling: a scale of 1.5 makes it
 * 180.
 */
const ACTION_WIDTH = 120;

interface ActionButtonProps {
  icon?: ControlIcon | undefined;
  label: string;
  primary?: boolean;
  invalid?: boolean;
  disabled?: boolean;
  busy?: boolean;
  testID: string;
  describedBy?: string | undefined;
  onPress: () => void;
}

/**
 * `busy` is only announced and does not stop presses; a caller who wants them blocked must set
 * `disabled` as well. The error style depends on whether the button is primary, and the disabled
 * style stands last so that it wins over both.
 */
export function ActionButton({
  icon,
  label,
  primary = false,
  invalid = false,
  disabled = false,
  busy = false,
  testID,
  describedBy,
  onPress,
}: ActionButtonProps) {
  const { Pressable, Text } = useHost();
  const theme = useThemeColours();
  const text = (
    <Text style={[primary ? styles.buttonText : styles.buttonTextSecondary, styles.actionButtonText]}>{label}</Text>
  );
  return (
    <Pressable
      role="button"
      aria-disabled={disabled}
      aria-busy={busy}
      aria-describedby={describedBy}
      aria-invalid={invalid || undefined}
      disabled={disabled}
      testID={testID}
      onPress={onPress}
      style={[
        styles.button,
        styles.actionButton,
        // Larger words need more room before two buttons stand side by side.
        { flexBasis: ACTION_WIDTH * (theme.fontScale ?? 1) },
        !primary && styles.buttonSecondary,
        invalid && (primary ? styles.buttonError : styles.buttonSecondaryError),
        disabled && styles.buttonDisabled,
      ]}
    >
      {icon ? (
        <IconLabel icon={icon} color={primary ? theme.onPrimary : theme.primary}>
          {text}
        </IconLabel>
      ) : (
        text
      )}
    </Pressable>
  );
}

/**
 * IconButton puts this last in its style list, so the zero padding and the minimum size win over
 * what the shared button styles say.
 */
const iconButtonShape = {
  minWidth: 48,
  minHeight: 48,
  paddingHorizontal: 0,
  alignItems: 'center',
  justifyContent: 'center',
} as const;

interface IconButtonProps {
  icon: ControlIcon;
  label: string;
  danger?: boolean;
  testID: string;
  onPress: () => void;
}

/**
 * The glyph is hidden from screen readers, so `label` is the button's only name and must say what
 * a press does. The hit slop adds 8 on every side, so a button of 48 by 48 reacts within 64 by 64.
 */
export function IconButton({ icon, label, danger = false, testID, onPress }: IconButtonProps) {
  const { Pressable } = useHost();
  const theme = useThemeColours();
  return (
    <Pressable
      role="button"
      aria-label={label}
      hitSlop={8}
      testID={testID}
      onPress={onPress}
      style={[
        styles.button,
        danger ? styles.buttonDanger : styles.buttonSecondary,
        styles.buttonCompact,
        iconButtonShape,
      ]}
    >
      <Glyph icon={icon} color={danger ? theme.danger : theme.primary} />
    </Pressable>
  );
}

interface ConfirmPromptProps {
  testID: string;
  prompt: string;
  confirmLabel: string;
  cancelLabel: string;
  confirmTone?: 'danger' | 'primary';
  onConfirm: () => void;
  onCancel: () => void;
}

const promptBox = { gap: 8, marginTop: 8 } as const;
/**
 * Wrapping lets the second button drop below the first when long labels don't fit side by side.
 */
const promptButtons = { flexDirection: 'row', flexWrap: 'wrap', gap: 8 } as const;

/**
 * The alert role has a screen reader read the question when it appears. The prompt keeps no state:
 * the caller shows it and must take it away again in both callbacks. The test ids of the buttons
 * are the prompt's own with "-yes" and "-cancel" added.
 */
export function ConfirmPrompt({
  testID,
  prompt,
  confirmLabel,
  cancelLabel,
  confirmTone = 'danger',
  onConfirm,
  onCancel,
}: ConfirmPromptProps) {
  const { View, Text, Pressable } = useHost();
  const danger = confirmTone === 'danger';
  return (
    <View role="alert" testID={testID} style={promptBox}>
      <Text style={styles.choiceText}>{prompt}</Text>
      <View style={promptButtons}>
        <Pressable
          role="button"
          testID={`${testID}-yes`}
          onPress={onConfirm}
          style={[styles.button, danger && styles.buttonDanger, styles.buttonCompact]}
        >
          <Text style={danger ? styles.buttonTextDanger : styles.buttonText}>{confirmLabel}</Text>
        </Pressable>
        <Pressable
          role="button"
          testID={`${testID}-cancel`}
          onPress={onCancel}
          style={[styles.button, styles.buttonSecondary, styles.buttonCompact]}
        >
          <Text style={styles.buttonTextSecondary}>{cancelLabel}</Text>
        </Pressable>
      </View>
    </View>
  );
}

/** How a text field says that it takes no text, or that what it holds is wrong. */
export const fieldState = (readOnly: boolean, invalid: boolean) => ({
  editable: !readOnly,
  'aria-invalid': invalid,
  // In a browser the mere mention makes a field read-only, whatever the value.
  ...(readOnly && { 'aria-readonly': true }),
});

/** The host's text field, with a ring around it while it has the focus in a themed form. */
export function FocusRingInput({ style, onFocus, onBlur, ...props }: TextInputElementProps) {
  const { TextInput } = useHost();
  // Read without the default, so an unthemed form gets neither the ring nor the placeholder
  // colour. The colour is spread before the caller's props, so a caller can still set another.
  const theme = useFormTheme();
  const [focused, setFocused] = useState(false);
  return (
    <TextInput
      {...(theme && { placeholderTextColor: theme.textMuted })}
      {...props}
      style={[style, theme && focused && styles.inputFocused]}
      onFocus={(event) => {
        // The caller's handlers are taken out of the props and called from here. Left in the
        // spread, they would be replaced by these and never run.
        setFocused(true);
        onFocus?.(event);
      }}
      onBlur={(event) => {
        setFocused(false);
        onBlur?.(event);
      }}
    />
  );
}

interface ChoiceCellProps extends Omit<PressableElementProps, 'onPress' | 'ref'> {
  /**
   * Takes no event, because the space bar calls it as well and has no press event to hand over.
   */
  onPress: () => void;
}

/** A press target that is no button. A browser presses only buttons with the space bar by itself. */
export function ChoiceCell({ onPress, disabled, ...props }: ChoiceCellProps) {
  const { Pressable } = useHost();
  const pressWithSpace = (event: { key?: string; target?: unknown; preventDefault(): void }) => {
    // Other keys pass through untouched, and so does a target in which `domElement` finds nothing.
    if (event.key !== ' ' || !domElement(event.target)) return;
    // Without this the browser would also scroll the page on a space.
    event.preventDefault();
    onPress();
  };
  // The key handler is left off while the cell is disabled, since it calls `onPress` directly and
  // would get past the Pressable's own check. It is cast to a plain object so that the type check
  // on the props lets it through.
  return (
    <Pressable
      {...props}
      {...(!disabled && ({ onKeyDown: pressWithSpace } as object))}
      disabled={disabled ?? false}
      aria-disabled={disabled ?? false}
      onPress={onPress}
    />
  );
}
