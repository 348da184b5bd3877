/**
 * Keeps tasks in memory in two maps, the work by name and the interval of those registered.
 * Running a task looks only at the defined work, so it needs no registration, and an unknown name
 * does nothing.
 */
const tasks = new Map<string, () => Promise<void>>();

/** Registered tasks with their interval in minutes. */
export const backgroundTasks = new Map<string, number>();

export function defineBackgroundTask(name: string, work: () => Promise<void>): void {
  tasks.set(name, work);
}
export const isBackgroundTaskRegistered = async (name: string): Promise<boolean> => backgroundTasks.has(name);
export async function registerBackgroundTask(name: string, minimumIntervalMinutes: number): Promise<void> {
  backgroundTasks.set(name, minimumIntervalMinutes);
}
export async function unregisterBackgroundTask(name: string): Promise<void> {
  backgroundTasks.delete(name);
}
export const runBackgroundTask = async (name: string): Promise<void> => tasks.get(name)?.();
