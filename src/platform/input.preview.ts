// The panel's back key, Escape as its twin, and no on-screen keyboard: the tester has a real one.
const backListeners: (() => boolean)[] = [];

export function onBackKey(listener: () => boolean): () => void {
  backListeners.push(listener);
  return () => {
    const index = backListeners.indexOf(listener);
    if (index >= 0) backListeners.splice(index, 1);
  };
}

/** True when the app took the key; otherwise the phone goes one screen back. */
export const pressBack = (): boolean => [...backListeners].reverse().some((listener) => listener());

export const onKeyboard =
  (_listener: (top: number | null) => void): (() => void) =>
  () => {};
/** In a page every scrolling would count, the page's own too, and take the focus from the field that is being filled in. */
export const keyboardDismissMode: 'on-drag' | 'none' = 'none';
export const keyboardVisible = (): boolean => false;
export function hideKeyboard(): void {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
}
