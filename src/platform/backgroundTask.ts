// Work that the system starts now and then while the app is in the background.
import { BackgroundTaskResult, registerTaskAsync, unregisterTaskAsync } from 'expo-background-task';
import { defineTask, isTaskRegisteredAsync } from 'expo-task-manager';

/** Must run while the app's script loads, so that the system finds the task when it starts the script by itself. */
export function defineBackgroundTask(name: string, work: () => Promise<void>): void {
  defineTask(name, async () => {
    try {
      await work();
      return BackgroundTaskResult.Success;
    } catch {
      return BackgroundTaskResult.Failed;
    }
  });
}

export const isBackgroundTaskRegistered = (name: string): Promise<boolean> => isTaskRegisteredAsync(name);
export const registerBackgroundTask = (name: string, minimumIntervalMinutes: number): Promise<void> =>
  registerTaskAsync(name, { minimumInterval: minimumIntervalMinutes });
export const unregisterBackgroundTask = (name: string): Promise<void> => unregisterTaskAsync(name);
