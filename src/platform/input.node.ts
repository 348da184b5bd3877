const backListeners: (() => boolean)[] = [];
const keyboardListeners = new Set<(top: number | null) => void>();
let keyboardTop: number | null = null;

export function onBackKey(listener: () => boolean): () => void {
  backListeners.push(listener);
  return () => {
    const index = backListeners.indexOf(listener);
    if (index >= 0) backListeners.splice(index, 1);
  };
}

export function onKeyboard(listener: (top: number | null) => void): () => void {
  keyboardListeners.add(listener);
  return () => keyboardListeners.delete(listener);
}

export const keyboardDismissMode: 'on-drag' | 'none' = 'none';
export const keyboardVisible = (): boolean => keyboardTop !== null;
export const hideKeyboard = (): void => moveKeyboard(null);

/** Presses the back key; true when some listener took it. */
export const pressBack = (): boolean => [...backListeners].reverse().some((listener) => listener());

/** Shows the keyboard with its top edge there, or hides it with null. */
export function moveKeyboard(top: number | null): void {
  keyboardTop = top;
  for (const listener of [...keyboardListeners]) listener(top);
}
