import { TextField, type TextFieldProps } from './phoneControls';

/** A text field on a card. */
export const CardInput = ({ style, ...rest }: TextFieldProps) => (
  // Android would centre the text of a tall field.
  <TextField {...rest} onCard style={[rest.multiline && { textAlignVertical: 'top' }, style]} />
);
