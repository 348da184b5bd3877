/** Two small pieces that the panels of a case share. */
import { createContext } from 'react';
import { TextInput, type TextInputProps } from 'react-native';
import { useUiStyles } from '../kit/phone/ui';
import { useTheme } from '../kit/theme/theme';

/** Closes the area around a notes panel; none where nothing can be closed. */
export const NotesCloseContext = createContext<(() => void) | undefined>(undefined);

/** A plain text field on a card, without looks of its own for errors or focus. */
export function CardInput({ style, ...rest }: TextInputProps) {
  const { ui } = useTheme();
  const styles = useUiStyles();
  return (
    <TextInput placeholderTextColor={ui.mutedForeground} {...rest} style={[styles.input, styles.inputOnCard, style]} />
  );
}
