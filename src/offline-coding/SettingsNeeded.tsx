import { useRouter } from 'expo-router';
import type { ReactNode } from 'react';
import { Text } from 'react-native';
import { Button } from '../kit/phone/phoneControls';
import { Screen, useUiStyles } from '../kit/phone/ui';
import { t } from '../language/i18n';

interface SettingsNeededProps {
  userId?: string | undefined;
  title?: string;
  text?: string;
  buttonLabel?: string;
  children?: ReactNode;
}

/** Says why coding on the phone can't go on, by default that it is switched off, and leads to the settings. */
export function SettingsNeeded({
  userId,
  title = t('icd11DorisDisabledTitle'),
  text = t('icd11DorisDisabledBody'),
  buttonLabel = t('icd11DorisOpenSettings'),
  children,
}: SettingsNeededProps) {
  const router = useRouter();
  const styles = useUiStyles();
  return (
    <Screen title={title}>
      <Text accessibilityRole="alert" style={styles.text}>
        {text}
      </Text>
      <Button
        label={buttonLabel}
        onPress={() => router.dismissTo({ pathname: '/settings', params: userId ? { userId } : {} })}
      />
      {children}
    </Screen>
  );
}
