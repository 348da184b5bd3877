import { useRouter } from 'expo-router';
import { ListRow } from '../../kit/phone/phoneLists';
import { t } from '../../language/i18n';
import { APP_VERSION } from '../../platform/appVersion';
import { LicenceNotices } from '../../settings/licences/OpenSourceLicenses';
import { RowsCard } from '../../settings/rows';
import { DisplaySection } from '../../settings/sections/DisplaySection';
import { UiLanguageRow } from '../../shell/sheets/LanguageSheet';
import { ContextualHelpBanner } from '../../workspace/help/ContextualHelpBanner';
import { useAppState } from '../session/appState';
import { WebShell } from '../shell/WebShell';

export function SettingsScreen() {
  // The texts follow the language, which is part of the app state.
  useAppState();
  const router = useRouter();
  return (
    <WebShell title={t('settings')}>
      <ContextualHelpBanner screen="settings" />
      <DisplaySection />
      <RowsCard>
        <UiLanguageRow label={t('appLanguage')} />
      </RowsCard>
      <RowsCard label={t('settingsAbout')}>
        <ListRow label={t('appVersionRowLabel')} value={APP_VERSION} />
        <ListRow label={t('openSourceLicensesTitle')} onPress={() => router.push('/open-source-licenses')} />
      </RowsCard>
    </WebShell>
  );
}

export function LicencesScreen() {
  useAppState();
  return (
    <WebShell title={t('openSourceLicensesTitle')}>
      <LicenceNotices />
    </WebShell>
  );
}
