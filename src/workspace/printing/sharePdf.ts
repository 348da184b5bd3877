import { copyFile } from '../../platform/files';
import { printToFile } from '../../platform/print';
import { removeFile } from '../../store/media/mediaFiles';
import { shareAndDelete } from '../../store/media/sharedFiles';

/** Prints a page and hands the file over. Whatever fails, no file stays; resolves when the user is back. */
export async function sharePdf(html: string, baseName: string): Promise<void> {
  const { uri, extension, mimeType } = await printToFile(html);
  // In the renderer's own folder, which locking and unlocking empty.
  const named = `${uri.slice(0, uri.lastIndexOf('/'))}/${baseName.replace(/[^\w-]+/g, '_')}.${extension}`;
  try {
    await removeFile(named);
    await copyFile(uri, named);
  } catch (error) {
    await removeFile(named);
    throw error;
  } finally {
    await removeFile(uri);
  }
  await shareAndDelete(named, mimeType);
}
