/*
 * Drives the deletion of an account for a screen that shows the returned state. `ask` is the entry
 * point: it looks at the slot and the password and either opens the password field, sets a message
 * or asks for confirmation. Outside the demo slot a confirmed request ends in `requested`; in the
 * demo slot the account is deleted and the settings are left.
 */
import { useState } from 'react';
import { deleteDemoAccount, requestAccountDeletion } from '../../accounts/profileDeletion';
import { errorText } from '../../kit/errorText';
import { useToast } from '../../kit/toasts';
import { t } from '../../language/i18n';
import { ApiError } from '../../model/errors';
import { ErrorCode } from '../../server/errorCodes';
import { genericFailure, type SectionProps, useSectionAction } from '../useSettings';

/**
 * The payload's reason is read only for a refused deletion. "not_demo_project" gives the "outside"
 * text, and an unknown or absent reason ends in "unavailable".
 */
function deleteErrorText(error: unknown): string {
  if (error instanceof Error && error.message === 'lock_failed') return genericFailure();
  if (!(error instanceof ApiError)) return errorText(error);
  if (error.code === ErrorCode.WRONG_PASSWORD) return t('deleteAccountWrongPassword');
  if (error.code !== ErrorCode.DELETION_REFUSED) return errorText(error);
  const reason = error.payload?.reason;
  if (reason === 'shared_case') return t('deleteAccountRefusedShared');
  const isOutside = reason === 'grant_outside_demo' || reason === 'not_demo_project';
  return t(isOutside ? 'deleteAccountRefusedOutside' : 'deleteAccountRefusedUnavailable');
}

/** A demo account is deleted at once, with its password; staff can only ask their project for it. */
export function useAccountDeletion(settings: SectionProps['settings']) {
  const { app, account, confirm, lock, goHome } = settings;
  const action = useSectionAction(settings);
  const toast = useToast();
  /** Undefined while its field is hidden. */
  const [password, setPassword] = useState<string>();
  const [requested, setRequested] = useState(false);

  const requestDeletion = (userId: string) =>
    action.attempt(async () => {
      await requestAccountDeletion(userId);
      setRequested(true);
    });

  const deleteDemo = (userId: string, typed: string) =>
    action.attempt(async () => {
      // The lock comes before the deletion, so a lock that rejects leaves the account untouched.
      // The password is cleared only after success; on a failure this hook keeps what was typed.
      await lock();
      await deleteDemoAccount(userId, typed);
      toast.show({ kind: 'success', text: t('deleteAccountDone') });
      setPassword(undefined);
      await app.reload();
      goHome();
    }, deleteErrorText);

  // In the demo slot the steps follow `password`: undefined opens the field, an empty string gives
  // the wrong-password text without a request, and anything else leads to the confirmation.
  function ask(): void {
    if (!account) return;
    // The id, like the password further down, is fixed when the question opens, so confirming acts
    // on the values that were asked about.
    const userId = account.user_id;
    action.setMessage('');
    if (app.slot !== 'demo')
      confirm(t('deleteAccount'), t('deleteAccountStaffConfirm'), {
        text: t('deleteAccountSend'),
        onPress: () => void requestDeletion(userId),
      });
    else if (password === undefined) setPassword('');
    else if (password === '') action.setMessage(t('deleteAccountWrongPassword'));
    else
      confirm(t('deleteAccount'), t('deleteAccountDemoConfirm'), {
        text: t('deleteAccountDelete'),
        style: 'destructive',
        onPress: () => void deleteDemo(userId, password),
      });
  }

  return { password, setPassword, requested, ask, busy: action.busy, error: action.message };
}
