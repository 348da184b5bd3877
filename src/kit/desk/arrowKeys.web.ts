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
