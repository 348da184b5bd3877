/** What the on-screen keyboard leaves of the screen. */
import { useCallback, useEffect, useState } from 'react';
import { Dimensions } from 'react-native';
import { physicalScreen } from '../../platform/build';
import { hideKeyboard, keyboardVisible, onKeyboard } from '../../platform/input';
import { onLifecycle } from '../../platform/lifecycle';

/** Only an on-screen keyboard: whoever works with a real one keeps the focus. */
export function putKeyboardAway(): void {
  if (keyboardVisible()) hideKeyboard();
}

export function useKeyboardOpen(): boolean {
  const [open, setOpen] = useState(keyboardVisible);
  useEffect(() => onKeyboard((top) => setOpen(top !== null)), []);
  return open;
}

/** How much of the window the keyboard covers; none when the system has already made the window smaller. */
export function missingKeyboardSpace(windowHeight: number, screenHeight: number, keyboardTop: number): number {
  const overlap = windowHeight - keyboardTop;
  return overlap <= 0 || keyboardTop >= screenHeight ? 0 : Math.round(overlap);
}

/** The room to keep free at the bottom, and a check for a keyboard that went away without saying so. */
export function useKeyboardInset(): [inset: number, recheck: () => void] {
  const [inset, setInset] = useState(0);
  useEffect(() => {
    const stops = [
      onKeyboard((top) =>
        setInset(
          top === null ? 0 : missingKeyboardSpace(Dimensions.get('window').height, physicalScreen().height, top),
        ),
      ),
      onLifecycle(() => setInset(0)),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, []);
  const recheck = useCallback(() => {
    if (!keyboardVisible()) setInset(0);
  }, []);
  return [inset, recheck];
}
