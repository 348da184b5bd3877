/** The page of an account that cannot work here now: what has not been sent, and what can still be done. */
import { useRouter } from 'expo-router';
import { useCallback, useEffect, useState } from 'react';
import { Text } from 'react-native';
import { useAppState } from '../../app-state/appState';
import { useAccount } from '../../app-state/useAccount';
import { errorText } from '../../kit/errorText';
import { Button, ErrorText } from '../../kit/phone/phoneControls';
import { Screen, useUiStyles } from '../../kit/phone/ui';
import { useShell } from '../../kit/shellContext';
import { useAction } from '../../kit/useAction';
import { t } from '../../language/i18n';
import type { AccountRecord } from '../../model/account';
import { canUseOfflineCoding, canUseOnlineCoding, isOrvoVariant } from '../../server/variant';
import { isUnlocked, openInterviewerDb, sendableWorkCount } from '../../store/db/interviewerDb';
import { uploadQueuedWork } from '../../sync/upload/uploadQueue';
import { CodingCaseChips, ReviewEntry, SupervisionEntry, TrainingCodingEntry } from '../entryCards';
import { isPending } from './accessGate';

/** Why an account's cases cannot be coded here now. */
function codingStatus(account: AccountRecord, unlocked: boolean): string {
  if (account.coding_access === true) {
    if (account.needs_sign_in) return t('codingBlockedSignIn');
    if (account.terms_required) return t('termsRequired');
    if (account.access_blocked) return t('codingBlockedAccess');
    if (!unlocked) return t('codingBlockedLocked');
  }
  return t(account.coding_access || account.reviewing_access ? 'codingOnWeb' : 'codingReviewPending');
}

function useUnsentWork(userId: string) {
  const { lockVersion, reload } = useAppState();
  const { recount } = useShell();
  const [count, setCount] = useState<number>();
  const { busy, run } = useAction();
  const [outcome, setOutcome] = useState('');
  const read = useCallback(async () => {
    const found = await sendableWorkCount(userId).catch(() => undefined);
    setCount(found);
    return found;
  }, [userId]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only an open store can be counted
  useEffect(() => void read(), [read, lockVersion]);

  async function send(): Promise<void> {
    setOutcome('');
    try {
      const { sent, failed } = await uploadQueuedWork(userId, await openInterviewerDb(userId));
      setOutcome(t('syncResult', { sent, failed, remaining: (await read()) ?? 0 }));
    } catch (error) {
      setOutcome(errorText(error));
      await reload().catch(() => {});
    }
    void recount();
  }
  return { count, busy, outcome, send: () => run(send) };
}

function UnsentLine({ removed, count }: { removed: boolean; count: number | undefined }) {
  const styles = useUiStyles();
  if (removed) {
    const text = count === undefined ? t('accessRemovedLocked') : t('accessRemovedUnsent', { count });
    return <Text style={styles.error}>{text}</Text>;
  }
  return count ? <Text style={styles.text}>{t('unsentWaiting', { count })}</Text> : null;
}

export function NativePendingWorkspace({ userId }: { userId: string }) {
  const account = useAccount(userId);
  return account ? <PendingWorkspace account={account} /> : null;
}

function PendingWorkspace({ account }: { account: AccountRecord }) {
  const router = useRouter();
  const styles = useUiStyles();
  const { offline } = useAppState();
  const userId = account.user_id;
  const { count, busy, outcome, send } = useUnsentWork(userId);
  const unlocked = isUnlocked(userId);
  const working = unlocked && !isPending(account);
  const open = (pathname: string) => router.push({ pathname, params: { userId } });
  const training = working && account.training_coding_access === true;
  const reviews = working && account.reviewing_access === true;
  return (
    <Screen title={account.name || t('accountsTitle')}>
      <UnsentLine removed={account.access_removed === true} count={count} />
      {account.needs_sign_in ? (
        <Button label={t('signInAgainAction')} onPress={() => open('/sign-in')} />
      ) : !unlocked ? (
        <Button label={t('unlock')} onPress={() => open('/unlock')} />
      ) : count ? (
        <Button label={t('sendUnsent')} loading={busy} disabled={busy} onPress={() => void send()} />
      ) : null}
      {training && <TrainingCodingEntry userId={userId} />}
      {working && account.supervision_access === true && <SupervisionEntry userId={userId} />}
      {working && canUseOnlineCoding(account) ? (
        <CodingCaseChips userId={userId} canLocal={isOrvoVariant() && canUseOfflineCoding(account)} offline={offline} />
      ) : (
        // Who doesn't code has only to sign in.
        !training &&
        !reviews &&
        (account.coding_access || !account.needs_sign_in) && (
          <Text style={styles.text}>{codingStatus(account, unlocked)}</Text>
        )
      )}
      {reviews && <ReviewEntry userId={userId} />}
      <ErrorText text={outcome} />
    </Screen>
  );
}
