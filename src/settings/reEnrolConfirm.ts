// Changing the phone's server. It must not strand work that only the old server can take.
import { forgetDevice } from '../accounts/accounts';
import { signOut } from '../accounts/signOut';
import { t } from '../language/i18n';
import type { AccountRecord } from '../model/account';
import { showAlert } from '../platform/dialogs';
import { copiesForCodingCount, sendableWorkCount } from '../store/db/interviewerDb';

/**
 * A locked store can't be counted, so it blocks unless its user has signed out. An account without a server loses nothing,
 * and couldn't even be unlocked while another one is signed in.
 */
async function unsentReasons(all: readonly AccountRecord[]): Promise<{ blocked: string[]; kept: string[] }> {
  const accounts = all.filter(({ standalone }) => !standalone);
  const counts = await Promise.all(
    accounts.map(({ user_id }) => Promise.all([sendableWorkCount(user_id), copiesForCodingCount(user_id)])),
  );
  const blocked: string[] = [];
  const kept: string[] = [];
  for (const [at, { name, signed_out }] of accounts.entries()) {
    const [count, copies] = counts[at] ?? [];
    if (count === undefined && signed_out) kept.push(name);
    else if (count === undefined) blocked.push(t('reEnrolLockedName', { name }));
    else if (count > 0) blocked.push(t('reEnrolUnsentName', { name, count }));
    else if (copies) kept.push(name);
  }
  // Opening a profile locks the others, so no two of them can ever be counted together.
  const signedIn = accounts.filter(({ signed_out }) => !signed_out);
  if (blocked.length > 0 && signedIn.length > 1) blocked.push('', t('reEnrolOneOpen'));
  return { blocked, kept };
}

/** Resolves once the dialog is shown. */
export async function confirmReEnrol(accounts: readonly AccountRecord[], onConfirm: () => void): Promise<void> {
  const { blocked, kept } = await unsentReasons(accounts);
  if (blocked.length > 0) {
    return showAlert(t('reEnrol'), `${t('reEnrolBlocked')}\n\n${blocked.join('\n')}`, [{ text: t('reEnrolClose') }]);
  }
  const keptNote = kept.length > 0 ? `\n\n${t('reEnrolKeptSignedOut', { list: kept.join('\n') })}` : '';
  showAlert(t('reEnrol'), t('reEnrolConfirm') + keptNote, [
    { text: t('cancel'), style: 'cancel' },
    { text: t('reEnrol'), style: 'destructive', onPress: onConfirm },
  ]);
}

/** The encrypted stores stay on the phone. */
export async function reEnrolDevice(
  accounts: readonly AccountRecord[],
  lockNow: () => Promise<boolean>,
): Promise<void> {
  // Work may have been queued while the dialog was open.
  if ((await unsentReasons(accounts)).blocked.length > 0) throw new Error('unsent_work');
  if (!(await lockNow())) throw new Error('lock_failed');
  for (const { user_id } of accounts) await signOut(user_id);
  await forgetDevice();
}
