// A browser has neither a back key for the app nor a keyboard of its own to watch.
export const onBackKey =
  (_listener: () => boolean): (() => void) =>
  () => {};
export const onKeyboard =
  (_listener: (top: number | null) => void): (() => void) =>
  () => {};
export const keyboardVisible = (): boolean => false;
export function hideKeyboard(): void {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
}
