import { cacheFolder, readFileBytes, writeFile } from './files.preview';

const bitmapOf = async (uri: string) => createImageBitmap(new Blob([new Uint8Array(await readFileBytes(uri))]));

export async function encodeJpeg(
  uri: string,
  { width, height, quality }: { width: number; height?: number | undefined; quality: number },
): Promise<string> {
  const bitmap = await bitmapOf(uri);
  const canvas = new OffscreenCanvas(width, height ?? Math.max(1, Math.round((bitmap.height * width) / bitmap.width)));
  canvas.getContext('2d')?.drawImage(bitmap, 0, 0, canvas.width, canvas.height);
  bitmap.close();
  const jpeg = await canvas.convertToBlob({ type: 'image/jpeg', quality });
  const target = `${cacheFolder()}ImageManipulator/${crypto.randomUUID()}.jpg`;
  await writeFile(target, new Uint8Array(await jpeg.arrayBuffer()));
  return target;
}

export async function imageSize(uri: string): Promise<{ width: number; height: number }> {
  const bitmap = await bitmapOf(uri);
  const { width, height } = bitmap;
  bitmap.close();
  return { width, height };
}
