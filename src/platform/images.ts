import { ImageManipulator, SaveFormat } from 'expo-image-manipulator';
import { Image } from 'react-native';

/** Writes the image as a JPEG of this size into a new cache file. Without a height it follows the width. */
export async function encodeJpeg(
  uri: string,
  { width, height, quality }: { width: number; height?: number | undefined; quality: number },
): Promise<string> {
  const context = ImageManipulator.manipulate(uri);
  try {
    const image = await context.resize({ width, height: height ?? null }).renderAsync();
    try {
      return (await image.saveAsync({ format: SaveFormat.JPEG, compress: quality })).uri;
    } finally {
      image.release();
    }
  } finally {
    context.release();
  }
}

export const imageSize = (uri: string): Promise<{ width: number; height: number }> => Image.getSize(uri);
