import type { Texts } from './types';

/** The browser's screens: statistics, data management, organisation, users, training. */
export const officeTexts = {} as const satisfies Texts;
