/**
 * How a list with fields in it scrolls. On a phone a finger that scrolls puts the keyboard away. In a browser page every
 * scrolling would count, the page's own too, and take the focus from a field that is being filled in.
 */
export const fieldScrolling = {
  keyboardDismissMode: typeof document === 'undefined' ? 'on-drag' : 'none',
  keyboardShouldPersistTaps: 'handled',
} as const;
