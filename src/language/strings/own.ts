import type { Texts } from './types';

/**
 * Sentences that a screen needs beside the shared keys, which the server's language packs translate too.
 * Add a line here, in both languages, instead of writing a text into a screen.
 */
export const ownTexts = {
  screenComingLater: ['This screen is not part of the app yet.', 'यह स्क्रीन अभी ऐप में नहीं है।'],
  datePickerDay: ['Day', 'दिन'],
  datePickerMonth: ['Month', 'महीना'],
} as const satisfies Texts;
