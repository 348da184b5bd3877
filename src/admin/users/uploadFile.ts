/** The browser's side of the account upload: the template goes out, the chosen file comes in unparsed. */
import type { AccountFile } from './userRecords';

export const UPLOAD_TEMPLATE = 'name,email,phone\n';

/** The window gets its focus back before the chooser reports the file. */
const CHOICE_GRACE_MS = 1000;

export function downloadTemplate(): void {
  if (typeof document === 'undefined' || !URL.createObjectURL) return;
  const href = URL.createObjectURL(new Blob([UPLOAD_TEMPLATE], { type: 'text/csv' }));
  Object.assign(document.createElement('a'), { href, download: 'tamsel-accounts.csv' }).click();
  URL.revokeObjectURL(href);
}

/** Null when nothing was chosen or the file cannot be read. */
export async function pickUploadFile(): Promise<AccountFile | null> {
  if (typeof document === 'undefined') return null;
  const input = Object.assign(document.createElement('input'), { type: 'file', accept: '.csv,.xlsx' });
  const listening = new AbortController();
  await new Promise((closed) => {
    const { signal } = listening;
    for (const event of ['change', 'cancel']) input.addEventListener(event, closed, { signal });
    // Not every browser reports a cancelled chooser.
    window.addEventListener('focus', () => setTimeout(closed, CHOICE_GRACE_MS), { signal });
    input.click();
  });
  listening.abort();

  const file = input.files?.[0];
  if (!file) return null;
  const reader = new FileReader();
  await new Promise((ended) => {
    reader.onloadend = ended;
    reader.readAsDataURL(file);
  });
  const url = reader.result;
  return typeof url === 'string' ? { filename: file.name, content: url.slice(url.indexOf(',') + 1) } : null;
}
