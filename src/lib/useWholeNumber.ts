import { useState } from 'react';

/** For a field that takes whole numbers only: a point stays until the field is left. Without it, 2.5 would become 25. */
export function useWholeNumber(value: string, onChangeText: (text: string) => void) {
  const [pointed, setPointed] = useState<string>();
  return {
    value: value !== '' && value === pointed ? `${value}.` : value,
    onChangeText(typed: string) {
      const [whole = ''] = typed.split('.');
      setPointed(whole === typed ? undefined : whole);
      onChangeText(whole);
    },
    onBlur: () => setPointed(undefined),
  };
}
