import { jpeg, png } from '../testing/images';
import {
  AttachmentProcessingError,
  inspectRasterImage,
  isProcessedImageAttachment,
  isRetainedPdfAttachment,
  type JpegTarget,
  processImageAttachment,
  processInspectedImageAttachment,
  WHO_VA_ATTACHMENT_POLICY,
} from './attachments';

const codeOf = async (work: () => unknown) => {
  try {
    await work();
  } catch (failure) {
    return failure instanceof AttachmentProcessingError ? failure.code : failure;
  }
  return undefined;
};

test('an image is known by its bytes', () => {
  expect(inspectRasterImage(png(640, 480))).toEqual({ mimeType: 'image/png', width: 640, height: 480 });
  expect(inspectRasterImage(jpeg(640, 480))).toEqual({ mimeType: 'image/jpeg', width: 640, height: 480 });
});

test.each<[string, Uint8Array, string]>([
  ['a GIF', new TextEncoder().encode('GIF89a and some more bytes'), 'image-type-not-allowed'],
  ['a PNG cut short', png(5, 5).slice(0, 20), 'image-type-not-allowed'],
  ['a JPEG without a frame before its scan', jpeg(5, 5, 40, 218), 'image-type-not-allowed'],
  ['a JPEG that ends inside a segment', jpeg(5, 5).slice(0, 20), 'image-type-not-allowed'],
  ['a PNG without height', png(5, 0), 'image-dimensions-invalid'],
])('%s is refused', async (_, bytes, code) => {
  expect(await codeOf(() => inspectRasterImage(bytes))).toBe(code);
});

describe('processing', () => {
  const { image } = WHO_VA_ATTACHMENT_POLICY;

  /** Gives an output of each size in turn. */
  const encoder = (...sizes: number[]) => {
    const targets: JpegTarget[] = [];
    return {
      targets,
      encodeJpeg: async (_: unknown, target: JpegTarget) => {
        targets.push(target);
        return jpeg(target.width, target.height, sizes[targets.length - 1] ?? 0);
      },
    };
  };

  test('scales down and lowers the quality until the picture fits', async () => {
    const shrinking = encoder(image.maxOutputBytes + 1, image.maxOutputBytes);
    const result = await processImageAttachment({ name: 'IMG_1.png', bytes: png(4000, 3000) }, shrinking, {
      createId: () => 'photo-1',
    });
    expect(shrinking.targets).toEqual([
      { width: 2048, height: 1536, quality: 0.82, background: '#ffffff' },
      { width: 2048, height: 1536, quality: 0.72, background: '#ffffff' },
    ]);
    expect({ ...result, bytes: undefined }).toEqual({
      id: 'photo-1',
      name: 'photo-1.jpg',
      originalName: 'IMG_1.png',
      mimeType: 'image/jpeg',
      width: 2048,
      height: 1536,
      size: image.maxOutputBytes,
      bytes: undefined,
    });
  });

  test.each([
    [1000, 800, 1000, 800],
    [8192, 1, 2048, 1],
  ])('a picture of %d × %d becomes %d × %d', async (width, height, outputWidth, outputHeight) => {
    const result = await processInspectedImageAttachment('a', { mimeType: 'image/png', width, height }, encoder(40));
    expect([result.width, result.height]).toEqual([outputWidth, outputHeight]);
  });

  test('refuses what is too large, before and after encoding', async () => {
    const run = (bytes: Uint8Array, ...sizes: number[]) =>
      codeOf(() => processImageAttachment({ name: 'a', bytes }, encoder(...sizes)));
    const tooLarge = image.maxOutputBytes + 1;
    expect(await run(jpeg(5, 5, image.maxInputBytes), 40)).toBeUndefined();
    expect(await run(jpeg(5, 5, image.maxInputBytes + 1), 40)).toBe('image-input-too-large');
    expect(await run(png(4000, 4000), 40)).toBeUndefined();
    expect(await run(png(4096, 4096), 40)).toBe('image-dimensions-too-large');
    expect(await run(png(8193, 1), 40)).toBe('image-dimensions-too-large');
    expect(await run(png(5, 5), tooLarge, tooLarge, tooLarge, tooLarge)).toBe('image-output-too-large');
  });

  test('tells an encoder that fails from one that gives something else than a JPEG', async () => {
    const run = (encodeJpeg: () => Promise<Uint8Array>) =>
      processImageAttachment({ name: 'a', bytes: png(5, 5) }, { encodeJpeg });
    const crash = new Error('out of memory');
    await expect(run(() => Promise.reject(crash))).rejects.toMatchObject({ code: 'image-decode-failed', cause: crash });
    const own = new AttachmentProcessingError('image-processing-unavailable');
    await expect(run(() => Promise.reject(own))).rejects.toBe(own);
    await expect(run(async () => png(5, 5))).rejects.toMatchObject({ code: 'image-output-invalid' });
    await expect(run(async () => new Uint8Array())).rejects.toMatchObject({ code: 'image-output-invalid' });
  });
});

test('an answer counts as an attachment only when it is complete and within the limits', () => {
  const file = { id: 'a', uri: 'a', originalName: 'IMG 1', size: 10 };
  const image = { ...file, name: 'a.JPG', mimeType: 'image/jpeg', width: 5, height: 5, processed: true };
  const pdf = {
    ...file,
    name: 'a.pdf',
    mimeType: 'application/pdf',
    processed: false,
    originalRetained: true,
    serverSideValidationRequired: true,
  };
  expect(isProcessedImageAttachment(image)).toBe(true);
  expect(isRetainedPdfAttachment(pdf)).toBe(true);
  for (const value of [
    null,
    [image],
    pdf,
    { ...image, processed: 'true' },
    { ...image, name: 'a.jpeg' },
    { ...image, size: 2097153 },
    { ...image, width: 0 },
  ]) {
    expect(isProcessedImageAttachment(value)).toBe(false);
  }
  for (const value of [
    undefined,
    image,
    { ...pdf, id: '' },
    { ...pdf, size: 5242881 },
    { ...pdf, serverSideValidationRequired: undefined },
  ]) {
    expect(isRetainedPdfAttachment(value)).toBe(false);
  }
});
