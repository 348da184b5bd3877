/** How typing, deleting and pasting change a PIN that is shown in single boxes. */

export const PIN_BOXES = 6;

/** The PIN and the box that gets the focus. */
export interface PinChange {
  value: string;
  focus: number;
}

const LAST = PIN_BOXES - 1;

/** A box received a text: usually one digit, or its old digit together with the new one. */
export function applyPinInput(value: string, index: number, text: string): PinChange {
  const digits = text.replace(/\D/g, '');
  if (digits === '') {
    const shorter = value.slice(0, index) + value.slice(index + 1);
    return { value: shorter, focus: index < shorter.length ? index : Math.max(0, index - 1) };
  }
  if (digits.length > 2 || (digits.length === 2 && index >= value.length)) {
    const pasted = digits.slice(0, PIN_BOXES);
    return { value: pasted, focus: Math.min(pasted.length, LAST) };
  }
  const typed = digits.length === 2 && digits[0] === value[index] ? digits[1] : digits[0];
  const at = Math.min(index, value.length);
  return {
    value: (value.slice(0, at) + typed + value.slice(at + 1)).slice(0, PIN_BOXES),
    focus: Math.min(at + 1, LAST),
  };
}

export const backspaceFromEmpty = (value: string): PinChange => ({
  value: value.slice(0, -1),
  focus: Math.max(0, value.length - 1),
});
