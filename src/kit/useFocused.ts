import { useState } from 'react';
import type { TextInputProps } from 'react-native';

/** Whether a text field has the focus, and the handlers that tell it and whoever else asked. */
export function useFocused({ onFocus, onBlur }: Pick<TextInputProps, 'onFocus' | 'onBlur'>) {
  const [focused, setFocused] = useState(false);
  const handlers = {
    onFocus: (event) => {
      setFocused(true);
      onFocus?.(event);
    },
    onBlur: (event) => {
      setFocused(false);
      onBlur?.(event);
    },
  } satisfies TextInputProps;
  return [focused, handlers] as const;
}
