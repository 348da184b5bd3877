// Files that the app writes into its cache folder to hand them to another app.
import { shareFile, viewFile } from '../../platform/dialogs';
import { cacheFolder, listFolder } from '../../platform/files';
import { ATTACHMENT_COPY_PREFIX, cacheFile, removeFile } from './mediaFiles';

export const PDF_TYPE = 'application/pdf';

/** A PDF goes to a viewer or, where there is none, to the share sheet like any other file. Deletes it afterwards. */
export async function shareAndDelete(uri: string, mimeType: string): Promise<void> {
  const share = () => shareFile(uri, mimeType);
  try {
    await (mimeType === PDF_TYPE ? viewFile(uri, mimeType).catch(share) : share());
  } finally {
    await removeFile(uri);
  }
}

/** Made or shared right now. */
const inUse = new Set<string>();

/** Keeps a file from being swept while the work on it goes on: it may outlast the screen that began it. */
export async function whileInUse(uri: string, work: () => Promise<void>): Promise<void> {
  inUse.add(uri);
  await work().finally(() => inUse.delete(uri));
}

/** Record exports, attachments and encrypted backups. */
const isLeftover = (name: string) =>
  name.startsWith('tamsel-records-') || name.startsWith(ATTACHMENT_COPY_PREFIX) || name.endsWith('.tsbak');

/** Deletes what stayed behind when the app was stopped while another app had the file. Never fails. */
export async function sweepExportLeftovers(): Promise<void> {
  const names = await listFolder(cacheFolder()).catch(() => []);
  const leftovers = names.filter(isLeftover).map(cacheFile);
  await Promise.all(leftovers.filter((uri) => !inUse.has(uri)).map(removeFile));
}
