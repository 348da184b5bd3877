// The browser's origin-private file system. The page's service worker serves these files under the same addresses, so
// that an image or an audio player can show them as it would show a file on the phone.
import { previewBase } from './preview/base';

const folder = (name: string) => `${location.origin}${previewBase}/files/${name}/`;

export const cacheFolder = (): string => folder('cache');
export const documentFolder = (): string => folder('documents');

export async function freeSpace(): Promise<number> {
  const { quota = 0, usage = 0 } = await navigator.storage.estimate();
  return quota - usage;
}

/** Folder names and file name of an address below the two folders. */
function pathOf(uri: string): string[] {
  const root = `${location.origin}${previewBase}/files/`;
  if (!uri.startsWith(root)) throw new Error(`not a private file: ${uri}`);
  return decodeURIComponent(uri.slice(root.length)).split('/').filter(Boolean);
}

async function parentOf(path: string[], create: boolean): Promise<FileSystemDirectoryHandle> {
  let handle = await (await navigator.storage.getDirectory()).getDirectoryHandle('files', { create: true });
  for (const name of path.slice(0, -1)) handle = await handle.getDirectoryHandle(name, { create });
  return handle;
}

async function fileAt(uri: string): Promise<File> {
  const path = pathOf(uri);
  return (await (await parentOf(path, false)).getFileHandle(path.at(-1) ?? '')).getFile();
}

const succeeds = (work: Promise<unknown>): Promise<boolean> =>
  work.then(
    () => true,
    () => false,
  );

/** As a file or as a folder. */
export const fileExists = async (uri: string): Promise<boolean> =>
  (await succeeds(fileAt(uri))) || succeeds(parentOf([...pathOf(uri), ''], false));

export const fileSize = (uri: string): Promise<number> =>
  fileAt(uri).then(
    (file) => file.size,
    () => 0,
  );

export async function readFileBytes(uri: string): Promise<Uint8Array> {
  // What a picker or the camera hands over is an address of the page itself.
  const file = uri.startsWith('blob:') || uri.startsWith('data:') ? await (await fetch(uri)).blob() : await fileAt(uri);
  return new Uint8Array(await file.arrayBuffer());
}

export const readFileText = async (uri: string): Promise<string> => new TextDecoder().decode(await readFileBytes(uri));

export async function writeFile(uri: string, content: string | Uint8Array): Promise<void> {
  const path = pathOf(uri);
  const file = await (await parentOf(path, true)).getFileHandle(path.at(-1) ?? '', { create: true });
  const stream = await file.createWritable();
  await stream.write(typeof content === 'string' ? content : new Uint8Array(content));
  await stream.close();
}

export async function deleteFile(uri: string): Promise<void> {
  if (uri.startsWith('blob:')) return URL.revokeObjectURL(uri);
  const path = pathOf(uri);
  try {
    await (await parentOf(path, false)).removeEntry(path.at(-1) ?? '', { recursive: true });
  } catch (error) {
    if (!(error instanceof DOMException && error.name === 'NotFoundError')) throw error;
  }
}

export async function listFolder(uri: string): Promise<string[]> {
  const names: string[] = [];
  try {
    const handle = await parentOf([...pathOf(uri), ''], false);
    for await (const name of (handle as unknown as { keys(): AsyncIterable<string> }).keys()) names.push(name);
  } catch (error) {
    if (!(error instanceof DOMException && error.name === 'NotFoundError')) throw error;
  }
  return names;
}

export async function copyFile(from: string, to: string): Promise<void> {
  await writeFile(to, await readFileBytes(from));
}
