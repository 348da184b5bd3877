// Files that the app writes into its cache folder to hand them to another app.
import { cacheFolder, deleteFile, listFolder } from '../../platform/files';

/** Record exports, attachments and encrypted backups. */
const isLeftover = (name: string) =>
  name.startsWith('tamsel-records-') || name.startsWith('attachment-') || name.endsWith('.tsbak');

/** Deletes what stayed behind when the app was stopped while another app had the file. Never fails. */
export async function sweepExportLeftovers(): Promise<void> {
  const folder = cacheFolder();
  const names = await listFolder(folder).catch(() => []);
  await Promise.all(names.filter(isLeftover).map((name) => deleteFile(folder + name).catch(() => {})));
}
