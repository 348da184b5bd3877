/*
 * Shows who is using the phone, which server and device it is tied to, and how to delete the
 * account. The rows follow the state of the settings: an open account shows its roles and the
 * automatic lock, and without one the names of the accounts on the phone are listed. Deletion is
 * driven by the hook, whose password value decides whether the password form is on screen and
 * where its error is placed.
 */
import { Text, View } from 'react-native';
import { IDLE_LOCK_MS } from '../../app-state/autoLock';
import { PasswordInput } from '../../kit/phone/phoneControls';
import { ErrorNotice, ListRow, Notice } from '../../kit/phone/phoneLists';
import { useUiStyles } from '../../kit/phone/ui';
import { t } from '../../language/i18n';
import { MINUTE_MS } from '../../lib/dates';
import type { AccountRecord } from '../../model/account';
import { openAddress, showAlert } from '../../platform/dialogs';
import { roleLabelKey } from '../../shell/roles';
import { RowsCard, rowStyles } from '../rows';
import type { SectionProps } from '../useSettings';
import { useAccountDeletion } from './useAccountDeletion';

/**
 * Access to both gives two translated roles joined by the dot. An access that isn't granted leaves
 * a falsy entry, which flatMap turns into nothing, so no stray separator remains.
 */
const rolesText = ({ collection_access, registration_access }: AccountRecord): string =>
  [collection_access && 'interviewer', registration_access && 'death_reporter']
    .flatMap((role) => (role ? t(roleLabelKey(role)) : []))
    .join(' · ');

function serverRows(server: string, deviceId: string) {
  // Drops one closing slash, as the paths added below start with their own and would otherwise
  // give two.
  const origin = server.replace(/\/$/, '');
  // Serves both a tap and a long press, so the whole id can be read in a dialog when the row is
  // too narrow for it.
  const showId = () => showAlert(t('deviceIdLabel'), deviceId);
  // Returns the press handler instead of opening at once; calling it while rendering does nothing
  // yet. A page that can't be opened is passed over without a message.
  const openPage = (path: string) => () => void openAddress(origin + path).catch(() => {});
  // Returned as an array so the rows join the card directly, and therefore each needs a key.
  return [
    <ListRow key="server" label={t('enrolledServer')} value={origin.replace(/^https?:\/\//, '')} mono />,
    <ListRow
      key="device"
      label={t('deviceIdLabel')}
      value={deviceId}
      mono
      chevron={false}
      onPress={showId}
      onLongPress={showId}
    />,
    <ListRow key="privacy" label={t('privacyPolicy')} onPress={openPage('/privacy')} />,
    <ListRow key="requests" label={t('dataRequests')} onPress={openPage('/data-requests')} />,
  ];
}

export function AccountSection({ settings }: SectionProps) {
  const { app, shell, account, unlocked, mayManage, open, router } = settings;
  const styles = useUiStyles();
  // Called on each render, even where deletion isn't offered, because hooks must run in the same
  // order every time. An undefined password means the form is closed and an empty one that it is
  // open, so the tests below compare with undefined.
  const deletion = useAccountDeletion(settings);
  // Picks the key of the note for the demo slot or for staff; it is translated only if the user
  // may manage the account.
  const footer = app.slot === 'demo' ? 'deleteAccountDemoNote' : 'deleteAccountStaffNote';

  return (
    <>
      <RowsCard label={t('settingsAccount')} footer={mayManage ? t(footer) : undefined}>
        {account ? (
          <ListRow label={account.name} value={rolesText(account)} />
        ) : (
          app.accounts.map(({ user_id, name }) => <ListRow key={user_id} label={name} />)
        )}
        {account?.standalone && <ListRow label={t('standaloneEnrol')} onPress={() => router.push('/enrol')} />}
        {unlocked && <ListRow label={t('profileAccessTitle')} onPress={() => open('/profile-access')} />}
        {shell.server !== undefined && app.device && serverRows(shell.server, app.device.device_id)}
        {account && (
          <ListRow
            label={t('settingsAutoLock')}
            value={t('settingsAutoLockMinutes', { minutes: Math.round(IDLE_LOCK_MS / MINUTE_MS) })}
          />
        )}
        {mayManage && (
          <ListRow
            label={t('deleteAccount')}
            tone="destructive"
            chevron={false}
            disabled={deletion.busy}
            onPress={deletion.ask}
          />
        )}
        {mayManage && deletion.password !== undefined && (
          <View style={rowStyles.form}>
            <ErrorNotice text={deletion.error} />
            <Text style={styles.muted}>{t('deleteAccountPasswordPrompt')}</Text>
            <PasswordInput
              onCard
              accessibilityLabel={t('password')}
              autoComplete="current-password"
              value={deletion.password}
              onChangeText={deletion.setPassword}
            />
          </View>
        )}
      </RowsCard>
      {deletion.password === undefined && <ErrorNotice text={deletion.error} />}
      {deletion.requested && <Notice tone="success">{t('deleteAccountRequestSent')}</Notice>}
    </>
  );
}
