// A browser has neither a back key for the app nor a keyboard of its own to watch.
export const onBackKey =
  (_listener: () => boolean): (() => void) =>
  () => {};
export const onKeyboard =
  (_listener: (top: number | null) => void): (() => void) =>
  () => {};
/** In a page every scrolling would count, the page's own too, and take the focus from the field that is being filled in. */
export const keyboardDismissMode: 'on-drag' | 'none' = 'none';
export const keyboardVisible = (): boolean => false;
export function hideKeyboard(): void {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
}
