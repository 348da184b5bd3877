import { Text } from 'react-native';
import { heading } from '../../kit/accessibility';
import { useUiStyles } from '../../kit/phone/ui';

/** The title of a card, or at level 3 of a question or group inside it. */
export function PanelHeading({ children, level = 2 }: { children: string; level?: 2 | 3 }) {
  const styles = useUiStyles();
  return (
    <Text {...heading(level)} style={level === 2 ? styles.headline : styles.fieldLabel}>
      {children}
    </Text>
  );
}
