import type { ReactNode } from 'react';
import { ActivityIndicator, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { setIcd11DorisEnabled, useIcd11DorisPreference } from '../../app-state/icd11Doris';
import { useAccount } from '../../app-state/useAccount';
import { Button, ErrorText } from '../../kit/phone/phoneControls';
import { Screen, useUiStyles } from '../../kit/phone/ui';
import { useShell } from '../../kit/shellContext';
import { useTheme } from '../../kit/theme/theme';
import { useAction } from '../../kit/useAction';
import { t } from '../../language/i18n';
import { isOrvoVariant } from '../../server/variant';
import { ModeBanner } from '../ModeBanner';

/** In the variant that can code on the phone, the app waits behind this question until it is settled. */
export function NativeIcd11DorisFirstLaunchGate({ children }: { children?: ReactNode }) {
  const { ready, answered } = useIcd11DorisPreference();
  return !isOrvoVariant() || (ready && answered) ? children : <Icd11DorisQuestion ready={ready} />;
}

function Icd11DorisQuestion({ ready }: { ready: boolean }) {
  const { userId, header, tabs } = useShell();
  const { ui } = useTheme();
  const styles = useUiStyles();
  const insets = useSafeAreaInsets();
  const { busy, message: error, attempt } = useAction();
  const standalone = useAccount(userId)?.standalone === true;
  const scope = t(standalone ? 'icd11DorisPreferenceScopeStandalone' : 'icd11DorisPreferenceScope');

  const answer = (enabled: boolean) =>
    attempt(
      () => setIcd11DorisEnabled(enabled),
      () => t('icd11DorisPreferenceSaveError'),
    );
  const button = { loading: busy, disabled: busy || !ready };
  return (
    <View
      accessibilityViewIsModal
      style={{
        flex: 1,
        paddingTop: header ? insets.top : 0,
        paddingBottom: tabs ? insets.bottom : 0,
        backgroundColor: ui.page,
      }}
    >
      <ModeBanner />
      <Screen title={t('icd11DorisPreferenceTitle')}>
        {!ready && <ActivityIndicator accessibilityLabel={t('loading')} color={ui.primary} />}
        <Text style={styles.text}>{t('icd11DorisPreferenceDescription')}</Text>
        <Text style={styles.muted}>
          {scope} {t('icd11DorisPreferenceChangeLater')}
        </Text>
        <ErrorText text={error} />
        <Button {...button} label={t('icd11DorisPreferenceEnable')} onPress={() => void answer(true)} />
        <Button
          {...button}
          kind="secondary"
          label={t('icd11DorisPreferenceNotNow')}
          onPress={() => void answer(false)}
        />
      </Screen>
    </View>
  );
}
