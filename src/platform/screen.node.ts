/** State of the test phone's screen. */
export const screen = {
  captureBlocked: false,
  keptOn: false,
  portrait: false,
  splash: true,
  highContrast: false,
  language: 'en',
};
const contrastListeners = new Set<(enabled: boolean) => void>();

export async function blockScreenCapture(): Promise<void> {
  screen.captureBlocked = true;
}
export async function allowScreenCapture(): Promise<void> {
  screen.captureBlocked = false;
}
export async function keepScreenOn(on: boolean, _tag?: string): Promise<void> {
  screen.keptOn = on;
}
export function showLanguage(code: string): void {
  screen.language = code;
}
export async function lockPortrait(): Promise<void> {
  screen.portrait = true;
}
export async function keepSplash(): Promise<void> {
  screen.splash = true;
}
export async function hideSplash(): Promise<void> {
  screen.splash = false;
}
export const highTextContrast = async (): Promise<boolean> => screen.highContrast;
export function onHighTextContrast(listener: (enabled: boolean) => void): () => void {
  contrastListeners.add(listener);
  return () => contrastListeners.delete(listener);
}
export function setHighTextContrast(enabled: boolean): void {
  screen.highContrast = enabled;
  for (const listener of [...contrastListeners]) listener(enabled);
}
