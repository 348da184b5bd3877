// A page can neither block screenshots nor hold the orientation, and it has no splash picture.
const nothing = async (): Promise<void> => {};

export const blockScreenCapture = nothing;
export const allowScreenCapture = nothing;
export const keepScreenOn: (on: boolean, tag?: string) => Promise<void> = nothing;
export const lockPortrait = nothing;
export const keepSplash = nothing;
export const hideSplash = nothing;

export function showLanguage(code: string): void {
  document.documentElement.lang = code;
}

const moreContrast = () => window.matchMedia('(prefers-contrast: more)');

export const highTextContrast = async (): Promise<boolean> => moreContrast().matches;

export function onHighTextContrast(listener: (enabled: boolean) => void): () => void {
  const query = moreContrast();
  const report = () => listener(query.matches);
  query.addEventListener('change', report);
  return () => query.removeEventListener('change', report);
}
