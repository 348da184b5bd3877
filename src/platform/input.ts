// The phone's back key and on-screen keyboard.
import { BackHandler, Keyboard } from 'react-native';

/** Calls the newest listener first; one that returns true keeps the key from the others. */
export function onBackKey(listener: () => boolean): () => void {
  const subscription = BackHandler.addEventListener('hardwareBackPress', listener);
  return () => subscription.remove();
}

/** Reports the keyboard's top edge (screen units) when it shows or changes, and null when it hides. */
export function onKeyboard(listener: (top: number | null) => void): () => void {
  const subscriptions = [
    Keyboard.addListener('keyboardDidShow', ({ endCoordinates }) => listener(endCoordinates.screenY)),
    Keyboard.addListener('keyboardDidChangeFrame', ({ endCoordinates }) => listener(endCoordinates.screenY)),
    Keyboard.addListener('keyboardDidHide', () => listener(null)),
  ];
  return () => {
    for (const subscription of subscriptions) subscription.remove();
  };
}

/** A finger that scrolls puts the keyboard away. */
export const keyboardDismissMode: 'on-drag' | 'none' = 'on-drag';
export const keyboardVisible = (): boolean => Keyboard.isVisible();
export const hideKeyboard = (): void => Keyboard.dismiss();
