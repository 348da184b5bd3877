// Tasks run when the panel says so: a browser page is never started by itself.
const tasks = new Map<string, () => Promise<void>>();
const KEY = 'phone-background-tasks';

const registered = (): string[] => JSON.parse(localStorage.getItem(KEY) ?? '[]');

export function defineBackgroundTask(name: string, work: () => Promise<void>): void {
  tasks.set(name, work);
}
export const isBackgroundTaskRegistered = async (name: string): Promise<boolean> => registered().includes(name);
export async function registerBackgroundTask(name: string, _minimumIntervalMinutes: number): Promise<void> {
  localStorage.setItem(KEY, JSON.stringify([...new Set([...registered(), name])]));
}
export async function unregisterBackgroundTask(name: string): Promise<void> {
  localStorage.setItem(KEY, JSON.stringify(registered().filter((other) => other !== name)));
}

/** Runs every registered task once, as the system does now and then. */
export async function runBackgroundTasks(): Promise<void> {
  for (const name of registered()) await tasks.get(name)?.();
}
