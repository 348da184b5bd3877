import { t } from '../language/i18n';
import { showAlert } from '../platform/dialogs';
import { unsentWorkKinds } from '../store/db/interviewerDb';

const SIGN_OUT_KINDS = [
  ['interviews', 'unsentKindInterviews'],
  ['registrations', 'unsentKindRegistrations'],
  ['actions', 'unsentKindActions'],
  ['revisions', 'unsentKindRevisions'],
] as const;

/** Asks before a sign-out and names what has not been sent yet, as far as the open store can tell. */
export async function confirmSignOut(userId: string, onConfirm: () => void): Promise<void> {
  const counts = await unsentWorkKinds(userId);
  const list = SIGN_OUT_KINDS.flatMap(([kind, key]) => {
    const count = counts?.[kind] ?? 0;
    return count > 0 ? [t(key, { count })] : [];
  }).join('\n');
  const message = [t('signOutKeepsData'), ...(list ? [t('signOutKeptUnsent', { list })] : [])].join('\n\n');
  showAlert(t('signOut'), message, [
    { text: t('cancel'), style: 'cancel' },
    { text: t('signOutConfirm'), onPress: onConfirm },
  ]);
}
