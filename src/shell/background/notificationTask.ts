/**
 * Work that the system runs now and then while nobody looks at the app: it learns what each online account may do and
 * whether its server has news. It opens no store and sends nothing; the app does that once it is back in front.
 */
import { refreshAccessSummary } from '../../accounts/accessRefresh';
import { canGoOnline, loadAccounts } from '../../accounts/accounts';
import { createTaskChain } from '../../lib/taskChain';
import { NotInSlotError } from '../../model/errors';
import {
  defineBackgroundTask,
  isBackgroundTaskRegistered,
  registerBackgroundTask,
  unregisterBackgroundTask,
} from '../../platform/backgroundTask';
import { pollAccountNotifications } from '../../sync/nativeNotificationSync';

export const NATIVE_NOTIFICATION_TASK = 'tamsel-notification-poll';
const MINIMUM_INTERVAL_MINUTES = 15;

export async function runNativeNotificationTask(): Promise<void> {
  for (const { user_id } of (await loadAccounts()).filter(canGoOnline)) {
    try {
      await refreshAccessSummary(user_id);
      await pollAccountNotifications(user_id);
    } catch (error) {
      // The account left the slot meanwhile; the others are asked all the same.
      if (!(error instanceof NotInSlotError)) throw error;
    }
  }
}

const inTurn = createTaskChain();

/** Makes the system's list of tasks match; calls are carried out one after another. */
export const syncNotificationTaskRegistration = (enabled: boolean): Promise<void> =>
  inTurn(async () => {
    if ((await isBackgroundTaskRegistered(NATIVE_NOTIFICATION_TASK)) === enabled) return;
    if (enabled) await registerBackgroundTask(NATIVE_NOTIFICATION_TASK, MINIMUM_INTERVAL_MINUTES);
    else await unregisterBackgroundTask(NATIVE_NOTIFICATION_TASK);
  });

defineBackgroundTask(NATIVE_NOTIFICATION_TASK, runNativeNotificationTask);
