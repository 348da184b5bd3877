// Tells a blurred photograph from a sharp one by how much its brightness changes from pixel to pixel, on a small sample.
import type { SharpnessResult } from '@corvelle/quellform/native';
import { decode } from 'jpeg-js';
import { encodeJpeg } from '../platform/images';
import { readBytes, removeFile } from '../store/media/mediaFiles';

export const SHARPNESS_SAMPLE_WIDTH = 512;
export const BLUR_THRESHOLD = 100;

/**
 * Kept high, since compression smooths away the fine changes that the score is built from.
 */
const SAMPLE_QUALITY = 0.9;
/**
 * decode throws above this size. At a width of 512 the sample may be about 3900 pixels high.
 */
const MAX_MEGAPIXELS = 2;

/** Brightness of each pixel, 0 to 255. */
export function toGray(rgb: Uint8Array, width: number, height: number): Uint8Array {
  const gray = new Uint8Array(width * height);
  for (let pixel = 0, at = 0; pixel < gray.length; pixel += 1, at += 3) {
    // The weights add up to 1000, so the result stays within 255. Storing it drops the fraction:
    // pure green gives 149.685, kept as 149.
    gray[pixel] = (299 * (rgb[at] ?? 0) + 587 * (rgb[at + 1] ?? 0) + 114 * (rgb[at + 2] ?? 0)) / 1000;
  }
  return gray;
}

export function laplacianVariance(gray: Uint8Array, width: number, height: number): number {
  // Without an inner pixel the count below would be zero and the result NaN.
  if (width < 3 || height < 3) return 0;
  let sum = 0;
  let squares = 0;
  for (let y = 1; y < height - 1; y += 1) {
    // Leaves out the outer edge, where a pixel lacks one of its four neighbours.
    for (let at = y * width + 1; at < (y + 1) * width - 1; at += 1) {
      const around = (gray[at - width] ?? 0) + (gray[at + width] ?? 0) + (gray[at - 1] ?? 0) + (gray[at + 1] ?? 0);
      // Zero on an even area; a single white pixel on black gives -1020.
      const change = around - 4 * (gray[at] ?? 0);
      sum += change;
      squares += change * change;
    }
  }
  const count = (width - 2) * (height - 2);
  // The mean of the squares less the square of the mean.
  return squares / count - (sum / count) ** 2;
}

export function jpegSharpness(bytes: Uint8Array): SharpnessResult {
  const { data, width, height } = decode(bytes, {
    useTArray: true,
    formatAsRGBA: false,
    maxResolutionInMP: MAX_MEGAPIXELS,
  });
  const score = laplacianVariance(toGray(data, width, height), width, height);
  return { score, blurry: score < BLUR_THRESHOLD };
}

export async function checkSharpness(uri: string): Promise<SharpnessResult> {
  const sample = await encodeJpeg(uri, { width: SHARPNESS_SAMPLE_WIDTH, quality: SAMPLE_QUALITY });
  try {
    const bytes = await readBytes(sample);
    // The screen first gets to show that something is going on.
    await new Promise((resolve) => setTimeout(resolve, 0));
    return jpegSharpness(bytes);
  } finally {
    // Runs also when reading or decoding throws, so no sample is left behind.
    await removeFile(sample);
  }
}
