/** The cards and lines of text that every page is made of. */
import type { ReactNode } from 'react';
import { type StyleProp, Text, View, type ViewStyle } from 'react-native';
import { heading } from '../../kit/accessibility';
import { useUiStyles } from '../../kit/phone/ui';

interface Props {
  children?: ReactNode;
}

/** Stays at the top while the page scrolls. React Native's types lack the browser's "sticky". */
export const STICKY = { position: 'sticky', top: 0, zIndex: 20 } as unknown as ViewStyle;

interface CardProps extends Props {
  style?: StyleProp<ViewStyle>;
  testID?: string | undefined;
}

export const Card = ({ style, ...box }: CardProps) => <View {...box} style={[useUiStyles().card, style]} />;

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
