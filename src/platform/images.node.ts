// No image library in tests: the file is copied, and the size is what the test says.
import { cacheFolder, copyFile } from './files.node';

export const image = { width: 1200, height: 1600 };
let made = 0;

export async function encodeJpeg(
  uri: string,
  _size: { width: number; height?: number | undefined; quality: number },
): Promise<string> {
  const target = `${cacheFolder()}ImageManipulator/${++made}.jpg`;
  await copyFile(uri, target);
  return target;
}

export const imageSize = async (_uri: string): Promise<{ width: number; height: number }> => ({ ...image });
