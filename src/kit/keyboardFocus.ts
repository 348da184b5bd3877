// On the phone the system marks the focused control and presses it with a keyboard's keys.
import type { FocusEvent } from 'react-native';

export const showsFocus = (_event: FocusEvent): boolean => false;
export const pressWithSpace = (_press: () => void): object => ({});
