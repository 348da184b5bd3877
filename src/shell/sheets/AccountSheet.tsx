/** The selected account: what it may do, its settings, and the ways out of it. */
import { useRouter } from 'expo-router';
import { Text, View } from 'react-native';
import { useAppState } from '../../app-state/appState';
import { goHome } from '../../app-state/goHome';
import { useAccount } from '../../app-state/useAccount';
import { icons } from '../../kit/icons';
import { BottomSheet } from '../../kit/phone/BottomSheet';
import { Card, ListRow, SeparatedRows } from '../../kit/phone/phoneLists';
import { useUiStyles } from '../../kit/phone/ui';
import { displayProjectName } from '../../kit/projectName';
import { type SyncSummary, syncedText, useShell } from '../../kit/shellContext';
import { spacing } from '../../kit/theme/theme';
import { useToast } from '../../kit/toasts';
import { t } from '../../language/i18n';
import type { AccountRecord } from '../../model/account';
import { APP_VERSION } from '../../platform/appVersion';
import { isOrvoVariant } from '../../server/variant';
import { isUnlocked } from '../../store/db/interviewerDb';
import { RoleChip, RoleChips } from '../RoleChip';
import { useSignOut } from '../useSignOut';
import { UiLanguageRow } from './LanguageSheet';

/**
 * Zero still gives a sentence, so the reader can tell that nothing is waiting.
 */
export const unsentText = (count: number): string =>
  count > 0 ? t('syncUnsentScoped', { count }) : t('syncNothingToSend');

/**
 * The unsent part depends on whether `work` is there, not on its count. Without it only the sync
 * time is shown; with 0 unsent the line still gets its second half, after the dot.
 */
export const syncSummary = ({ lastAt, work }: SyncSummary): string =>
  [syncedText(lastAt), ...(work ? [unsentText(work.unsent)] : [])].join(' · ');

interface RoleLineProps {
  account: Pick<AccountRecord, 'collection_access' | 'registration_access'>;
  project?: string | undefined;
}

/**
 * Shows what the account record itself permits, as chips under the project's name. An account with
 * neither right gets no chip row, and without a project the name is left out too.
 */
export function RoleLine({ account, project }: RoleLineProps) {
  const styles = useUiStyles();
  // Only a strict true adds a role, so a right that is missing or not yet known shows no chip.
  // Both rights together give interviewer first, then death_reporter.
  const roles = [
    ...(account.collection_access === true ? ['interviewer'] : []),
    ...(account.registration_access === true ? ['death_reporter'] : []),
  ];
  return (
    <>
      {project ? <Text style={styles.muted}>{displayProjectName(project)}</Text> : null}
      {roles.length > 0 && (
        <RoleChips>
          {roles.map((role) => (
            <RoleChip key={role} plain role={role} />
          ))}
        </RoleChips>
      )}
    </>
  );
}

/** Lock, switch and sign out, each after the sheet has gone. */
function useAccountActions() {
  const router = useRouter();
  const { show } = useToast();
  const { lockNow } = useAppState();
  const { userId, closeSheet } = useShell();
  const signOut = useSignOut();

  // Going home depends on the lock having succeeded: lockNow must resolve to a truthy value first.
  // Otherwise the user stays on the current screen and sees an error toast.
  async function switchProfile(): Promise<void> {
    if (await lockNow()) goHome(router);
    else show({ kind: 'error', text: t('errGeneric') });
  }

  // Wraps an action into a press handler that asks the sheet to close before the action starts.
  // The order matters for actions that navigate or show something of their own, which would
  // otherwise begin with this sheet still open. The handler does not wait for asynchronous work.
  const afterClosing = (action: () => void) => () => {
    closeSheet();
    action();
  };
  // Without a selected user, settings open with no userId parameter at all, rather than with an
  // empty one.
  return {
    openSettings: afterClosing(() => router.push({ pathname: '/settings', params: userId ? { userId } : {} })),
    lock: afterClosing(() => void lockNow()),
    switchProfile: afterClosing(() => void switchProfile()),
    signOut: afterClosing(() => {
      // The row is disabled without a user as well; this check also gives signOut a definite id.
      if (userId) signOut(userId);
    }),
  };
}

/**
 * Stays mounted while hidden, with visibility following the shell's `sheet` value. The rows for
 * settings, lock, profile switch and sign-out use the closing handlers from useAccountActions,
 * whereas help is opened directly through the shell.
 */
export function AccountSheet() {
  const { sheet, userId, server, sync, openSheet, closeSheet } = useShell();
  const { device } = useAppState();
  const styles = useUiStyles();
  const actions = useAccountActions();
  // May be missing, so the title falls back to a general one and the role line is skipped. The
  // sign-out row is hidden only for an account known to be standalone; with no account it is still
  // drawn, and disabled if there is no user id either.
  const account = useAccount(userId);
  const version = isOrvoVariant()
    ? t('appVersionVariant', { version: APP_VERSION, variant: 'Orvo' })
    : t('appVersionLabel', { version: APP_VERSION });
  // The project name is passed on only when a server is set. Locking is offered only while the
  // selected user's store is unlocked, so the row is disabled both without a user and when it is
  // already locked.
  return (
    <BottomSheet cards visible={sheet === 'account'} title={account?.name || t('accountsTitle')} onClose={closeSheet}>
      <View style={{ gap: spacing.sm }}>
        {account && <RoleLine account={account} project={server && device?.project_name} />}
        <Text style={styles.muted}>{syncSummary(sync)}</Text>
        <Card grouped>
          <SeparatedRows icon>
            <ListRow icon={icons.settings} label={t('settings')} onPress={actions.openSettings} />
            <ListRow icon={icons.help} label={t('formHelp')} onPress={() => openSheet('help')} />
            <UiLanguageRow icon={icons.language} label={t('languageLabel')} />
          </SeparatedRows>
        </Card>
        <Card grouped>
          <SeparatedRows icon>
            <ListRow
              icon={icons.lock}
              label={t('lockNow')}
              chevron={false}
              disabled={!userId || !isUnlocked(userId)}
              onPress={actions.lock}
              testID="account-lock-now"
            />
            <ListRow
              icon={icons.switchUser}
              label={t('switchInterviewer')}
              chevron={false}
              onPress={actions.switchProfile}
              testID="account-switch-profile"
            />
            {!account?.standalone && (
              <ListRow
                icon={icons.signOut}
                label={t('signOut')}
                chevron={false}
                disabled={!userId}
                onPress={actions.signOut}
              />
            )}
          </SeparatedRows>
        </Card>
        <Text style={styles.muted}>{version}</Text>
      </View>
    </BottomSheet>
  );
}
