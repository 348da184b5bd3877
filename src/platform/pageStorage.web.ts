// A browser whose user has switched storage off throws on the mere look at it.
function reach(name: 'sessionStorage' | 'localStorage'): Storage | undefined {
  try {
    return window[name] ?? undefined;
  } catch {
    return undefined;
  }
}

export const browserSessionStore = (): Storage | undefined => reach('sessionStorage');
export const browserLocalStore = (): Storage | undefined => reach('localStorage');
