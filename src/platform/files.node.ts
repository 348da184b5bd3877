// A temporary folder, for tests.
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';

const root = mkdtempSync(join(tmpdir(), 'tamsel-files-'));
process.on('exit', () => rmSync(root, { recursive: true, force: true }));

export const cacheFolder = (): string => `${pathToFileURL(join(root, 'cache')).href}/`;
export const documentFolder = (): string => `${pathToFileURL(join(root, 'documents')).href}/`;

/** What the test says is left. */
export const storage = { free: Number.POSITIVE_INFINITY };
export const freeSpace = async (): Promise<number> => storage.free;

export const fileExists = async (uri: string): Promise<boolean> => existsSync(fileURLToPath(uri));

export async function fileSize(uri: string): Promise<number> {
  return statSync(fileURLToPath(uri), { throwIfNoEntry: false })?.size ?? 0;
}

export const readFileBytes = async (uri: string): Promise<Uint8Array> =>
  new Uint8Array(readFileSync(fileURLToPath(uri)));
export const readFileText = async (uri: string): Promise<string> => readFileSync(fileURLToPath(uri), 'utf8');

export async function writeFile(uri: string, content: string | Uint8Array): Promise<void> {
  const path = fileURLToPath(uri);
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, content);
}

export async function deleteFile(uri: string): Promise<void> {
  rmSync(fileURLToPath(uri), { recursive: true, force: true });
}

export async function listFolder(uri: string): Promise<string[]> {
  const path = fileURLToPath(uri);
  return existsSync(path) ? readdirSync(path) : [];
}

export async function copyFile(from: string, to: string): Promise<void> {
  mkdirSync(dirname(fileURLToPath(to)), { recursive: true });
  cpSync(fileURLToPath(from), fileURLToPath(to));
}
