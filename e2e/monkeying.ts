// What the phone's monkey and the browser's have in common.
import type { Page } from '@playwright/test';

/** From 0 up to 1, the same for the same seed and words. */
export function chanceOf(seed: number, ...words: (string | number)[]): number {
  let mixed = seed;
  for (const letter of words.join(' ')) mixed = Math.imul(mixed ^ letter.charCodeAt(0), 0x5bd1e995) ^ (mixed >>> 13);
  mixed = Math.imul(mixed ^ (mixed >>> 15), 0x2c1b3c6d);
  mixed = Math.imul(mixed ^ (mixed >>> 12), 0x297a2d39);
  return ((mixed ^ (mixed >>> 15)) >>> 0) / 2 ** 32;
}

export const TEXTS = ['Sunita', 'fever for three weeks', 'O\'Neill & "sons" <b>', 'राम प्रसाद 🙂', '  ', '-3', '1980'];

export const FAILURES = [
  { drop: 'before' },
  { drop: 'after' },
  { status: 503 },
  { proxyPage: true },
  { delayMs: 3_000 },
] as const;

declare global {
  interface Window {
    seenControls?: Element[];
  }
}

/** Where a finger meets the control, after scrolling; null when something lies over it. */
export const aimAt = (page: Page, index: number): Promise<{ x: number; y: number } | null> =>
  page.evaluate((at) => {
    const control = window.seenControls?.[at];
    if (!control?.isConnected) return null;
    control.scrollIntoView({ block: 'center', behavior: 'instant' });
    const { left, top, width, height } = control.getBoundingClientRect();
    const [x, y] = [left + width / 2, top + height / 2];
    return control.contains(document.elementFromPoint(x, y)) ? { x, y } : null;
  }, index);
