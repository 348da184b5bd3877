import { StyleSheet, Text, View } from 'react-native';
import { Button } from '../../kit/phone/phoneControls';
import { Screen, useUiStyles } from '../../kit/phone/ui';
import { spacing } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { useAppState } from '../session/appState';
import { loginRecoveryUrl } from '../session/loginRecovery';
import { ErrorLine, Headline, Note, Paragraph } from './pageParts';
import { UiLanguageSwitcher } from './UiLanguageSwitcher';

export function LoginLanding() {
  const { loginUrl, actionCode, error, reload } = useAppState();
  const styles = useUiStyles();
  return (
    <Screen title={t('loginTitle')} headerAction={<UiLanguageSwitcher />}>
      <View style={[styles.card, sheet.card]}>
        <Headline>{t('appName')}</Headline>
        <Paragraph>{t('loginSubtitle')}</Paragraph>
        {actionCode && (
          <Text role="alert" style={styles.text}>
            {t('loginRequiredAction')}
          </Text>
        )}
        {error && !actionCode ? (
          <>
            <ErrorLine>{t('serverUnavailable')}</ErrorLine>
            <Button kind="secondary" label={t('retry')} onPress={reload} />
          </>
        ) : (
          <Button
            label={t('continueSignIn')}
            onPress={() => window.location.assign(loginRecoveryUrl(loginUrl, actionCode))}
          />
        )}
        <Note>{t('loginHelp')}</Note>
      </View>
    </Screen>
  );
}

const sheet = StyleSheet.create({ card: { padding: spacing.lg, gap: spacing.md } });
