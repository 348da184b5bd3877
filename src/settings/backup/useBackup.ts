import { useLoad } from '../../lib/useLoad';
import type { AccountRecord } from '../../model/account';
import { isOrvoVariant } from '../../server/variant';
import { openInterviewerDb } from '../../store/db/interviewerDb';
import { dataActionsAllowed } from './recordExport';

/** Whose store the data card works on. A lock drops the handle; closing it is the store's business. */
export function useBackup(account: AccountRecord | undefined, unlocked: boolean) {
  const standaloneData = unlocked && dataActionsAllowed(account);
  const backupUserId = unlocked && (standaloneData || isOrvoVariant()) ? account?.user_id : undefined;
  const { data } = useLoad(backupUserId ? [backupUserId] : null, () => openInterviewerDb(backupUserId ?? ''));
  return { backupDb: data, backupUserId, standaloneData };
}
