/** The server's language lists and packs on disk. They can be fetched again, so a file that fails is no failure. */
import { documentFolder, readFileText, writeFile } from '../platform/files';

const packFile = (stem: string) => `${documentFolder()}ui-packs/${stem}.json`;

export async function readStoredPack(stem: string): Promise<unknown> {
  try {
    return JSON.parse(await readFileText(packFile(stem)));
  } catch {
    return undefined;
  }
}

export async function writeStoredPack(stem: string, value: unknown): Promise<void> {
  try {
    await writeFile(packFile(stem), JSON.stringify(value));
  } catch {
    // The pack is in force all the same, and is fetched again next time.
  }
}
