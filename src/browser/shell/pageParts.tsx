/** The lines of text that every page is made of. */
import type { ReactNode } from 'react';
import { Text } from 'react-native';
import { heading } from '../../kit/accessibility';
import { useUiStyles } from '../../kit/phone/ui';

interface Props {
  children?: ReactNode;
}

export const Headline = ({ children }: Props) => (
  <Text {...heading(2)} style={useUiStyles().headline}>
    {children}
  </Text>
);

export const Paragraph = ({ children }: Props) => <Text style={useUiStyles().text}>{children}</Text>;

export const Note = ({ children }: Props) => <Text style={useUiStyles().muted}>{children}</Text>;

/** Renders nothing without a message. */
export function ErrorLine({ children }: Props) {
  const styles = useUiStyles();
  return children ? (
    <Text role="alert" style={styles.error}>
      {children}
    </Text>
  ) : null;
}
