/** What every pressable control of the kits is made of: a touch area that also shows keyboard focus in the browser. */
import { type Ref, useState } from 'react';
import { type AccessibilityState, type HostInstance, Pressable, type PressableProps } from 'react-native';
import { inLanguage, stateProps } from './accessibility';
import { useTheme } from './theme/theme';

export type TouchableProps = Omit<PressableProps, 'ref' | 'role' | 'onPress' | 'accessibilityState'> & {
  onPress?: (() => void) | undefined;
  accessibilityState?: AccessibilityState | undefined;
  /** Tag of the language in which the control is to be read out. */
  language?: string | undefined;
  /** The id of a text that the browser reads out after the label. */
  describedBy?: string | undefined;
  /** Shows the focus on the phone too, where the system otherwise marks it. */
  ringOnPhone?: boolean | undefined;
  ref?: Ref<HostInstance> | undefined;
};

/** The browser's element behind an event; on the phone there is none. */
function browserElement({ target }: { target?: unknown }): Element | null {
  return typeof (target as Partial<Element> | null)?.matches === 'function' ? (target as Element) : null;
}

/** A browser presses buttons with the space bar by itself, but not our checkboxes, radios and menu items. */
const pressWithSpace = (press: () => void): object => ({
  onKeyDown: (event: { key?: string; target?: unknown; preventDefault: () => void }) => {
    if (event.key !== ' ' || !browserElement(event)) return;
    event.preventDefault();
    press();
  },
});

const RING_DISTANCE = 2;

export function Touchable({
  style,
  onPress,
  onFocus,
  onBlur,
  accessibilityRole = 'button',
  accessibilityState = {},
  language,
  describedBy,
  ringOnPhone = false,
  disabled = false,
  ...rest
}: TouchableProps) {
  const { ui, focusWidth } = useTheme();
  const [focused, setFocused] = useState(false);
  // A browser takes the focus from a control that is disabled without saying so.
  if (focused && disabled) setFocused(false);
  const ring = focused && {
    outlineColor: ui.ring,
    outlineStyle: 'solid' as const,
    outlineWidth: focusWidth,
    outlineOffset: RING_DISTANCE,
  };
  const press = () => onPress?.();
  return (
    <Pressable
      {...rest}
      {...stateProps(accessibilityRole, accessibilityState)}
      {...inLanguage(language)}
      {...(describedBy !== undefined && { 'aria-describedby': describedBy })}
      {...(!disabled && accessibilityRole !== 'button' && pressWithSpace(press))}
      accessibilityRole={accessibilityRole}
      disabled={disabled ?? false}
      onPress={press}
      onFocus={(event) => {
        // A click focuses too, but needs no outline.
        setFocused(browserElement(event)?.matches(':focus-visible') ?? ringOnPhone);
        onFocus?.(event);
      }}
      onBlur={(event) => {
        setFocused(false);
        onBlur?.(event);
      }}
      style={(state) => [typeof style === 'function' ? style(state) : style, ring]}
    />
  );
}
