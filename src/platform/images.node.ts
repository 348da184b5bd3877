// No image library in tests: the file is copied, and the size is what the test says.
import { cacheFolder, copyFile } from './files.node';

export const image = { width: 1200, height: 1600 };
/** What pictures were scaled to, the latest last. */
export const scaledTo: { width: number; height?: number | undefined; quality: number }[] = [];
let made = 0;

export async function encodeJpeg(
  uri: string,
  size: { width: number; height?: number | undefined; quality: number },
): Promise<string> {
  scaledTo.push(size);
  const target = `${cacheFolder()}ImageManipulator/${++made}.jpg`;
  await copyFile(uri, target);
  return target;
}

export const imageSize = async (_uri: string): Promise<{ width: number; height: number }> => ({ ...image });
