/*
 * Shows a titled screen with a muted line of text while something is pending, and below it
 * whatever the caller adds, such as a retry button.
 */
import type { ReactNode } from 'react';
import { Text } from 'react-native';
import { Screen, useUiStyles } from '../kit/phone/ui';
import { t } from '../language/i18n';

interface WaitingScreenProps {
  text: string;
  title?: string;
  children?: ReactNode;
}

export function WaitingScreen({ text, title = t('localCases'), children }: WaitingScreenProps) {
  const styles = useUiStyles();
  return (
    <Screen title={title}>
      <Text style={styles.muted}>{text}</Text>
      {children}
    </Screen>
  );
}
