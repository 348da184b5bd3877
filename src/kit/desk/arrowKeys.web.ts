import type { KeyboardEvent } from 'react';

const STEPS: Record<string, number> = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 };

/**
 * For a group: the arrow keys move the focus between its rows. They don't choose, as a browser's own radios would:
 * on a certificate, passing over "Male" would delete the pregnancy answers.
 */
export const arrowKeys = (role: 'radio' | 'menuitem'): object => ({
  onKeyDown(event: KeyboardEvent<HTMLElement>) {
    const step = STEPS[event.key];
    if (!step) return;
    event.preventDefault();
    const rows = [...event.currentTarget.querySelectorAll<HTMLElement>(`[role="${role}"]`)];
    const at = rows.indexOf(event.target as HTMLElement);
    const chosen = at === -1 && rows.find(({ ariaCurrent }) => ariaCurrent === 'true');
    (chosen || rows.at(at === -1 ? 0 : (at + step) % rows.length))?.focus();
  },
});

/** For a row: only one row of a group is reached with the tab key. */
export const tabStop = (isStop: boolean): object => ({ tabIndex: isStop ? 0 : -1 });

/** For a search: the up and down keys move the focus between its field and its results, which carry `resultStop`. */
export const resultKeys: object = {
  // A text field lets no key event bubble.
  onKeyDownCapture(event: KeyboardEvent<HTMLElement>) {
    const step = (event.key === 'ArrowDown' || event.key === 'ArrowUp') && STEPS[event.key];
    if (!step) return;
    const stops = [...event.currentTarget.querySelectorAll<HTMLElement>('[data-result-stop]')];
    const at = stops.indexOf(event.target as HTMLElement);
    const next = at !== -1 && stops[at + step];
    if (!next) return;
    event.preventDefault();
    next.focus();
  },
};

export const resultStop: object = { dataSet: { resultStop: true } };
