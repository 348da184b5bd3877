// Short-lived media files in the app's private cache: captures on their way into the store, copies for playback.
import { cacheFolder, deleteFile, listFolder, writeFile } from '../../platform/files';

export { fileSize, readFileBytes as readBytes } from '../../platform/files';

const MEDIA_FOLDER = 'va-media';
/** How the copies of a server's attachments are named, which lie directly in the cache folder. */
export const ATTACHMENT_COPY_PREFIX = 'attachment-';

/** Ours, and where camera, gallery, resizing, file picker, recorder, document scanner and printing leave their files. */
const WIPED_FOLDERS = [
  MEDIA_FOLDER,
  'ImagePicker',
  'ImageManipulator',
  'DocumentPicker',
  'Audio',
  'mlkit_docscan_ui_client',
  'DocumentScanner',
  'Print',
  // Earlier versions let Android keep the server's replies here.
  'http-cache',
];

/** The address of a file directly in the private cache folder. */
export const cacheFile = (name: string): string => cacheFolder() + encodeURIComponent(name);

/** Does the address, once decoded and resolved, name something below the private cache folder? */
export function inPrivateCache(uri: string): boolean {
  const root = cacheFolder();
  if (!uri.startsWith(root)) return false;
  let path: string;
  try {
    path = decodeURIComponent(uri.slice(root.length).split(/[?#]/)[0] ?? '');
  } catch {
    return false;
  }
  if (path.includes('\\') || path.includes('\0')) return false;
  const resolved: string[] = [];
  for (const segment of path.split('/')) {
    if (segment === '..' && resolved.pop() === undefined) return false;
    if (!['', '.', '..'].includes(segment)) resolved.push(segment);
  }
  return resolved.length > 0;
}

/** Deletes a file of the private cache; anything outside it is left alone, and no failure matters. */
export async function removeFile(uri: string | null | undefined): Promise<void> {
  if (uri && inPrivateCache(uri)) await deleteFile(uri).catch(() => {});
}

/** Ids and extensions may come from a restored backup, which anybody can have made. */
async function writeMedia(name: string, bytes: Uint8Array): Promise<string> {
  const uri = `${cacheFolder()}${MEDIA_FOLDER}/${name.replace(/[^\w.-]/g, '_')}`;
  await writeFile(uri, bytes);
  return uri;
}

export const writePlaybackCopy = (name: string, extension: string, bytes: Uint8Array): Promise<string> =>
  writeMedia(`${name}-${Date.now()}.${extension}`, bytes);

export const writeCaptureFile = (name: string, bytes: Uint8Array): Promise<string> =>
  writeMedia(`${name}-scan.jpg`, bytes);

export async function wipeMediaCache(): Promise<void> {
  const names = await listFolder(cacheFolder()).catch(() => []);
  const copies = names.filter((name) => name.startsWith(ATTACHMENT_COPY_PREFIX));
  for (const name of [...WIPED_FOLDERS, ...copies]) await removeFile(cacheFile(name));
}
