// A back key that somebody else presses: the preview's panel, or a test.
const listeners: (() => boolean)[] = [];

export function onBackKey(listener: () => boolean): () => void {
  listeners.push(listener);
  return () => {
    const index = listeners.indexOf(listener);
    if (index >= 0) listeners.splice(index, 1);
  };
}

/** True when the app took the key; otherwise the phone goes one screen back. */
export const pressBack = (): boolean => [...listeners].reverse().some((listener) => listener());
