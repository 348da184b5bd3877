// The phone's date dialog for the questionnaire's date questions.
import type { PlatformServices } from '@corvelle/quellform/native';
import { hasDateDialog, pickNativeDate } from '../../platform/datePicker';
import { dateFromIso, isoFromDate, requestIosDate } from './iosDate';

/** The chosen day as "YYYY-MM-DD", or null when the dialog was dismissed. */
export async function pickDate(current: string | undefined): Promise<string | null> {
  if (!hasDateDialog()) return requestIosDate(current);
  const chosen = await pickNativeDate(dateFromIso(current));
  return chosen && isoFromDate(chosen);
}

export const platformServices = {
  pickDate: (_question, _answers, current) => pickDate(typeof current === 'string' ? current : undefined),
} satisfies PlatformServices;
