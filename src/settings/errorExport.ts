import { shareText } from '../platform/dialogs';
import { buildErrorExport } from '../server/errorLog';
import { allErrors } from '../shell/background/errorLogWriter';

/** Offers the error log to the share sheet; gives the number of entries in the text. */
export async function exportErrors(now: Date = new Date()): Promise<number> {
  const entries = await allErrors();
  if (entries.length === 0) return 0;
  const { name, text, shown } = buildErrorExport(entries, now);
  await shareText(text, name);
  return shown;
}
