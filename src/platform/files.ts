// The app's private folders. Every address is a URI; folder addresses end in "/".
import { Directory, File, Paths } from 'expo-file-system';

const folderUri = (directory: Directory) => (directory.uri.endsWith('/') ? directory.uri : `${directory.uri}/`);

/** Emptied by the system when storage runs short. */
export const cacheFolder = (): string => folderUri(Paths.cache);
export const documentFolder = (): string => folderUri(Paths.document);

/** Bytes that the phone's storage still takes. */
export const freeSpace = async (): Promise<number> => Paths.availableDiskSpace;

export async function fileExists(uri: string): Promise<boolean> {
  return Paths.info(uri).exists;
}

/** Bytes of a file; 0 when it does not exist. */
export async function fileSize(uri: string): Promise<number> {
  const file = new File(uri);
  return file.exists ? file.size : 0;
}

export const readFileBytes = (uri: string): Promise<Uint8Array> => new File(uri).bytes();
export const readFileText = (uri: string): Promise<string> => new File(uri).text();

/** Writes the whole file, with the folders above it when they are missing. */
export async function writeFile(uri: string, content: string | Uint8Array): Promise<void> {
  const file = new File(uri);
  file.create({ intermediates: true, overwrite: true });
  await file.write(content);
}

/** Deletes a file or a folder with all it holds; one that does not exist is no error. */
export async function deleteFile(uri: string): Promise<void> {
  const { exists, isDirectory } = Paths.info(uri);
  if (exists) (isDirectory ? new Directory(uri) : new File(uri)).delete();
}

/** Names of what lies directly in a folder; empty when there is no such folder. */
export async function listFolder(uri: string): Promise<string[]> {
  const folder = new Directory(uri);
  return folder.exists ? folder.list().map((entry) => entry.name) : [];
}

export async function copyFile(from: string, to: string): Promise<void> {
  await writeFile(to, await readFileBytes(from));
}
