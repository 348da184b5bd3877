/*
 * Shows a title, a message marked as an alert for screen readers, and one button that leads home.
 * It passes no path, so `goHome` chooses the destination itself.
 */
import { useRouter } from 'expo-router';
import { Text } from 'react-native';
import { goHome } from '../app-state/goHome';
import { Button } from '../kit/phone/phoneControls';
import { Screen, useUiStyles } from '../kit/phone/ui';
import { t } from '../language/i18n';

/** For a phone on which nothing can be coded. */
export function CodingOnWeb() {
  const router = useRouter();
  const styles = useUiStyles();
  return (
    <Screen title={t('workspaceTitle')}>
      <Text accessibilityRole="alert" style={styles.text}>
        {t('codingOnWeb')}
      </Text>
      <Button kind="secondary" label={t('home')} onPress={() => goHome(router)} />
    </Screen>
  );
}
