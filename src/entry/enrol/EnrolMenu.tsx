import { Text } from 'react-native';
import { useAppState } from '../../app-state/appState';
import { icons } from '../../kit/icons';
import { Card, ErrorNotice, ListRow, Notice, SeparatedRows } from '../../kit/phone/phoneLists';
import { Screen, useUiStyles } from '../../kit/phone/ui';
import { t } from '../../language/i18n';
import { isOrvoPhone } from '../../server/variant';
import type { Enrolment } from './useEnrol';

export function EnrolMenu({ enrol }: { enrol: Enrolment }) {
  const { slot, standaloneAvailable } = useAppState();
  const styles = useUiStyles();
  const { busy, open } = enrol;
  const inDemo = slot === 'demo';
  const offersStandalone = !inDemo && isOrvoPhone();
  return (
    <Screen title={t('enrolTitle')}>
      <Text style={styles.muted}>{t('welcomeTagline')}</Text>
      <Card grouped label={t('welcomeGetStarted')}>
        <SeparatedRows icon>
          <ListRow
            icon={icons.qr}
            label={t('welcomeScanTitle')}
            secondary={t('welcomeScanHint')}
            disabled={busy}
            onPress={() => open('scan')}
          />
          {!inDemo && (
            <ListRow
              icon={icons.atSign}
              label={t('welcomeManualTitle')}
              secondary={t('welcomeManualHint')}
              disabled={busy}
              onPress={() => open('manual')}
            />
          )}
          {!inDemo && (
            <ListRow
              icon={icons.lock}
              label={t('redeemCode')}
              secondary={t('signInCodeHint')}
              disabled={busy}
              onPress={() => open('code')}
            />
          )}
        </SeparatedRows>
      </Card>
      <Card grouped label={t('welcomeOtherWays')}>
        <SeparatedRows icon>
          {offersStandalone && (
            <ListRow
              icon={icons.phoneOnly}
              label={t('welcomeStandaloneTitle')}
              secondary={t('welcomeStandaloneHint')}
              disabled={busy || !standaloneAvailable}
              onPress={enrol.openStandalone}
            />
          )}
          <ListRow
            icon={icons.play}
            label={t('demoTryTitle')}
            secondary={t('welcomeDemoHint')}
            disabled={busy}
            onPress={enrol.openDemo}
          />
        </SeparatedRows>
      </Card>
      {offersStandalone && !standaloneAvailable && <Notice>{t('standaloneLogoutRequired')}</Notice>}
      <ErrorNotice text={enrol.errorAt('demo')} />
      {busy && <Text style={styles.muted}>{t('enrolWorking')}</Text>}
    </Screen>
  );
}
