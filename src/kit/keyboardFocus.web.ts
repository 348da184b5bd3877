// In the browser our controls are no native ones: they draw their own focus and listen for the space bar.
import type { FocusEvent } from 'react-native';

/** Whether this focus came from the keyboard; a click needs no outline. */
export const showsFocus = (event: FocusEvent): boolean =>
  (event.target as unknown as Element).matches(':focus-visible');

/** For roles other than "button", which the browser presses by itself. */
export const pressWithSpace = (press: () => void): object => ({
  onKeyDown: (event: { key: string; preventDefault: () => void }) => {
    if (event.key !== ' ') return;
    event.preventDefault();
    press();
  },
});
