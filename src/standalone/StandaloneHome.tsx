/** The home of a standalone account: its interviews on this phone, and what they depend on. */
import { Redirect, useLocalSearchParams } from 'expo-router';
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { useAppState } from '../app-state/appState';
import { RedirectHome } from '../app-state/goHome';
import { useAccount } from '../app-state/useAccount';
import { Button } from '../kit/phone/phoneControls';
import { Card, Notice } from '../kit/phone/phoneLists';
import { Row, Screen, useUiStyles } from '../kit/phone/ui';
import { spacing, useTheme } from '../kit/theme/theme';
import { usePush } from '../kit/usePush';
import { formatWhen } from '../language/dateText';
import { t } from '../language/i18n';
import { randomUUID } from '../platform/crypto';
import { routeParam } from '../shell/navigation';
import { isUnlocked } from '../store/db/interviewerDb';
import { backupReminder } from './backupReminder';
import { standaloneProfileMissingText } from './offlineProfile';
import { STANDALONE_SITE_ID, standaloneProjectId } from './project';
import { RecordCard } from './RecordCard';
import { type RecordStatus, recordStatus, type StandaloneRecord } from './records';
import { useStandaloneHome } from './useStandaloneHome';

/**
 * Each entry ties a status to two text keys: `label` for the tab button, and `none` for the line
 * shown when that tab is empty while other tabs have records. The array order is the order of the
 * buttons. A status without an entry here would get no button, so its records could not be picked.
 */
const TABS: { status: RecordStatus; label: string; none: string }[] = [
  { status: 'progress', label: 'standaloneDraft', none: 'standaloneNoInProgress' },
  { status: 'pending', label: 'standaloneTabPending', none: 'standaloneNoPending' },
  { status: 'coded', label: 'standaloneCoded', none: 'standaloneNoCoded' },
];

/**
 * The checks run from the outside in: state loaded, account is standalone, account unlocked.
 * `Records` is a separate component so that its hooks, which work on the account's records, do not
 * run until all three have passed.
 */
export function StandaloneHome() {
  const params = useLocalSearchParams();
  const { ready } = useAppState();
  const account = useAccount(routeParam(params, 'userId'));
  // This stands before the account check because an account can be absent merely while the state
  // is still loading. Without it, such a start could send the user away from their own home.
  if (!ready) return null;
  if (!account?.standalone) return <RedirectHome />;
  // A locked account goes to the PIN screen with its own id, and `Records` is not mounted in the
  // meantime.
  if (!isUnlocked(account.user_id)) {
    return <Redirect href={{ pathname: '/unlock', params: { userId: account.user_id } }} />;
  }
  // With `view=interviews` the same component shows only the tabs and the cards. Any other value,
  // or none, gives the full home with clock, backup reminder, start button and the bottom row.
  return (
    <Records userId={account.user_id} name={account.name} listOnly={routeParam(params, 'view') === 'interviews'} />
  );
}

/** Times are compared as text, as they were stored. */
const oldestStart = (records: readonly StandaloneRecord[]): string | null =>
  records
    .map(({ started_at }) => started_at)
    .filter((time) => time !== null)
    .sort()[0] ?? null;

function Records({ userId, name, listOnly }: { userId: string; name: string; listOnly: boolean }) {
  const { lockNow } = useAppState();
  const push = usePush();
  const styles = useUiStyles();
  const { ui } = useTheme();
  const home = useStandaloneHome(userId);
  // One `now` feeds the clock, the backup reminder and the record cards, so the times shown in one
  // render agree with each other.
  const { records, tab, error, missing, now } = home;
  const title = t(listOnly ? 'tabInterviews' : 'standaloneHomeTitle');

  // New and existing interviews take the same route. The start button passes a fresh UUID as
  // `draftId`, while a card passes the id of its record, which reopens that interview.
  const openInterview = (draftId: string) =>
    push({
      pathname: '/form',
      params: { userId, draftId, projectId: standaloneProjectId(userId), siteId: STANDALONE_SITE_ID },
    });
  const openSettings = () => push({ pathname: '/settings', params: { userId } });

  // Until the records are there, an error replaces the spinner. Once they are loaded, an error
  // appears below the list instead, and the records stay usable.
  if (!records) {
    return (
      <Screen title={title}>
        {error ? <Notice tone="error">{error}</Notice> : <ActivityIndicator accessibilityLabel={t('loading')} />}
      </Screen>
    );
  }
  // `days` is null when no backup time can be read. The age of the oldest record then decides
  // whether a reminder is due, and the card says "never" instead of giving a number. A backup made
  // three and a half days ago counts as 3 days.
  const backup = backupReminder(
    { lastBackupAt: home.lastBackup, oldestRecordAt: oldestStart(records), recordCount: records.length },
    now,
  );
  const shown = records.filter((record) => recordStatus(record) === tab);
  // The key is chosen even if the tab has records; the check on `shown.length` below decides
  // whether it is used. With two coded records and the progress tab open, the text is
  // `standaloneNoInProgress`; with no records at all it is `standaloneNoRecords`, whichever tab is
  // open.
  const noneKey = records.length === 0 ? 'standaloneNoRecords' : TABS.find(({ status }) => status === tab)?.none;

  // The start button needs `missing` to be an empty list. While `missing` is not known yet,
  // `missing?.length` is undefined and the button stays disabled, but the card naming the missing
  // fields is not shown. A completed record opens its coding, and one still in progress opens the
  // form.
  return (
    <Screen title={title}>
      {!listOnly && (
        <>
          <Text style={styles.muted}>{name}</Text>
          <Notice>
            <Text style={[styles.muted, { color: ui.foreground }]}>{t('standaloneClockNotice')}</Text>
            <Text style={styles.headline}>{formatWhen(new Date(now).toISOString())}</Text>
          </Notice>
          {backup.due && (
            <Card>
              <Text style={styles.text}>
                {backup.days === null
                  ? t('standaloneBackupNever')
                  : t('standaloneBackupReminder', { days: backup.days })}
              </Text>
              <Button kind="secondary" label={t('standaloneBackupOpenSettings')} onPress={openSettings} />
            </Card>
          )}
          <Button
            label={t('standaloneNewInterview')}
            disabled={missing?.length !== 0}
            onPress={() => openInterview(randomUUID())}
          />
          {missing && missing.length > 0 && (
            <Card>
              <Notice tone="error">{standaloneProfileMissingText(missing)}</Notice>
              <Button
                label={t('standaloneProfileComplete')}
                onPress={() => push({ pathname: '/offline-profile', params: { userId } })}
              />
            </Card>
          )}
        </>
      )}
      <View accessibilityRole="tablist" style={!listOnly && sheet.group}>
        <Row>
          {TABS.map(({ status, label }) => (
            <Button
              key={status}
              size="sm"
              kind={status === tab ? 'primary' : 'secondary'}
              selected={status === tab}
              label={t('standaloneTabCount', {
                label: t(label),
                count: records.filter((record) => recordStatus(record) === status).length,
              })}
              onPress={() => home.setTab(status)}
            />
          ))}
        </Row>
      </View>
      {shown.length === 0 && noneKey ? <Text style={styles.muted}>{t(noneKey)}</Text> : null}
      {shown.map((record) => (
        <RecordCard
          key={record.id}
          record={record}
          now={now}
          onOpen={() =>
            record.completed
              ? push({ pathname: '/offline-coding', params: { userId, caseId: record.id } })
              : openInterview(record.id)
          }
          onSendAgain={() => void home.sendAgain(record.id).catch(() => {})}
        />
      ))}
      {error ? <Notice tone="error">{error}</Notice> : null}
      {!listOnly && (
        <View style={[sheet.group, sheet.sideBySide]}>
          <Button kind="secondary" label={t('settings')} onPress={openSettings} style={sheet.share} />
          <Button kind="secondary" label={t('lockNow')} onPress={() => void lockNow()} style={sheet.share} />
        </View>
      )}
    </Screen>
  );
}

/**
 * `group` is left off the tabs in the list-only view, where nothing stands above them. `share`
 * gives the two buttons of the bottom row equal widths.
 */
const sheet = StyleSheet.create({
  /** Sets what belongs together apart from what stands above it. */
  group: { marginTop: spacing.sm },
  sideBySide: { flexDirection: 'row', gap: spacing.xs },
  share: { flex: 1 },
});
