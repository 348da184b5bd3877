// A radio group is one tab stop, and the arrow keys move within it. They don't choose: passing over "Male" on the way
// would delete the pregnancy answers.
import type { KeyboardEvent } from 'react';

const STEPS: Record<string, number> = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 };

export const radioGroupKeys: object = {
  onKeyDown(event: KeyboardEvent<HTMLElement>) {
    const step = STEPS[event.key];
    if (!step) return;
    event.preventDefault();
    const radios = [...event.currentTarget.querySelectorAll<HTMLElement>('[role="radio"]')];
    radios.at((radios.indexOf(event.target as HTMLElement) + step) % radios.length)?.focus();
  },
};

export const radioTabStop = (isStop: boolean): object => ({ tabIndex: isStop ? 0 : -1 });
