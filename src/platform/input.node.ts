export { onBackKey, pressBack } from './preview/backKey';

const keyboardListeners = new Set<(top: number | null) => void>();
let keyboardTop: number | null = null;

export function onKeyboard(listener: (top: number | null) => void): () => void {
  keyboardListeners.add(listener);
  return () => keyboardListeners.delete(listener);
}

export const keyboardDismissMode: 'on-drag' | 'none' = 'none';
export const keyboardVisible = (): boolean => keyboardTop !== null;
export const hideKeyboard = (): void => moveKeyboard(null);

/** Shows the keyboard with its top edge there, or hides it with null. */
export function moveKeyboard(top: number | null): void {
  keyboardTop = top;
  for (const listener of [...keyboardListeners]) listener(top);
}
