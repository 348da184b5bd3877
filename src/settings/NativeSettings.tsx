import { useRef } from 'react';
import type { ScrollViewInstance } from 'react-native';
import { Button } from '../kit/phone/phoneControls';
import { Card, ListRow } from '../kit/phone/phoneLists';
import { Screen } from '../kit/phone/ui';
import { ScrollContext } from '../kit/scrollIntoView';
import { t } from '../language/i18n';
import { canUseOfflineCoding, isOrvoVariant } from '../server/variant';
import { DataActions } from './backup/DataActions';
import { useBackup } from './backup/useBackup';
import { RowsCard } from './rows';
import { AboutSection } from './sections/AboutSection';
import { AccountSection } from './sections/AccountSection';
import { CodingSection } from './sections/CodingSection';
import { DevicesSection } from './sections/DevicesSection';
import { DiagnosticsSection } from './sections/DiagnosticsSection';
import { DisplaySection } from './sections/DisplaySection';
import { PermissionsSection } from './sections/PermissionsSection';
import { PhoneSection } from './sections/PhoneSection';
import { ReEnrolSection } from './sections/ReEnrolSection';
import { SecuritySection } from './sections/SecuritySection';
import { StandaloneConsentNoticeSettings } from './sections/StandaloneConsentNoticeSettings';
import { type SectionProps, useSettings } from './useSettings';

function DataSection({ settings: { app, account, unlocked } }: SectionProps) {
  const { backupDb, backupUserId, standaloneData } = useBackup(account, unlocked);
  if (!backupDb || !backupUserId) return null;
  return (
    <Card
      grouped
      label={t(standaloneData ? 'standaloneDataSection' : 'settingsBackup')}
      footer={standaloneData ? undefined : `${t('dataBackupUnsentNote')} ${t('dataBackupLeavesOut')}`}
    >
      <DataActions
        db={backupDb}
        userId={backupUserId}
        // Whoever has gone home meanwhile has the lists open.
        onChanged={app.dataChanged}
        exportAllowed={standaloneData}
      />
    </Card>
  );
}

const OrvoSection = ({ settings: { account, open } }: SectionProps) => (
  <RowsCard label={t('collectOrvoSection')}>
    {account?.reviewing_access && <ListRow label={t('reviewCases')} onPress={() => open('/reviewing')} />}
    {account && canUseOfflineCoding(account) && (
      <ListRow label={t('offlineEngineCheck')} onPress={() => open('/engine-check')} />
    )}
    <ListRow label={t('offlineProfileTitle')} onPress={() => open('/offline-profile')} />
  </RowsCard>
);

export function NativeSettings() {
  const settings = useSettings();
  const { account, unlocked, shell, mayManage, open } = settings;
  const scroll = useRef<ScrollViewInstance>(null);
  return (
    <Screen title={t('settings')} scrollRef={scroll}>
      <AccountSection settings={settings} />
      {account?.standalone && (
        <Card label={t('standaloneConsentNoticeTitle')}>
          {unlocked ? (
            <StandaloneConsentNoticeSettings />
          ) : (
            <Button kind="secondary" label={t('unlock')} onPress={() => open('/unlock')} />
          )}
        </Card>
      )}
      {mayManage && <DevicesSection settings={settings} />}
      <PhoneSection settings={settings} />
      <DisplaySection />
      <SecuritySection settings={settings} />
      <CodingSection settings={settings} />
      <PermissionsSection settings={settings} />
      <DiagnosticsSection />
      <ScrollContext value={scroll}>
        <DataSection settings={settings} />
      </ScrollContext>
      {isOrvoVariant() && <OrvoSection settings={settings} />}
      <RowsCard label={t('settingsHelp')}>
        <ListRow label={t('helpGuide')} onPress={() => shell.openSheet('help')} />
        <ListRow label={t('faqOpenList')} onPress={() => shell.openSheet('help')} />
      </RowsCard>
      {/* What was found out about one server says nothing of another. */}
      <AboutSection key={shell.server} settings={settings} />
      {shell.server !== undefined && <ReEnrolSection settings={settings} />}
    </Screen>
  );
}
