/** Takes chosen images and documents in: images as JPEG within the policy, documents as they are. */
import {
  AttachmentProcessingError,
  type ImagePolicy,
  inspectRasterImage,
  type JpegEncoder,
  type JpegTarget,
  type ProcessedImage,
  type ProcessedImageValue,
  type ProcessingOptions,
  processImageAttachment,
  processInspectedImageAttachment,
  type RetainedPdfValue,
  validateImageDimensions,
  WHO_VA_ATTACHMENT_POLICY,
} from '../engine/attachments';
import { attachmentUri, blobOf, newAttachment, type WebAttachmentStore } from './attachmentStore';

/** Type and size of a picture stand within its first bytes. */
const HEADER_BYTES = 512 * 1024;

const bytesOf = async (blob: Blob) => new Uint8Array(await blob.arrayBuffer());

/**
 * Decoding needs createImageBitmap and drawing needs a canvas element, so both are asked for. A
 * worker, for example, can have the first without a document.
 */
const canDecode = () => typeof createImageBitmap === 'function' && typeof document !== 'undefined';

/**
 * The turn noted in the picture's metadata is applied here, so the bitmap has its sides as a
 * viewer sees them. A failed decode gets its own code and keeps the browser's error as the cause.
 */
const decode = async (blob: Blob): Promise<ImageBitmap> => {
  try {
    return await createImageBitmap(blob, { imageOrientation: 'from-image' });
  } catch (failure) {
    throw new AttachmentProcessingError('image-decode-failed', failure);
  }
};

const drawJpeg = async (bitmap: ImageBitmap, { quality, background, ...target }: JpegTarget) => {
  // Where the size was read from the header, a picture that is stored turned has its sides the other way round.
  const isTurned = bitmap.width > bitmap.height !== target.width > target.height;
  // A bitmap of 3000 × 4000 with a target of 2048 × 1536 gets a canvas of 1536 × 2048; without the
  // swap the picture would be squeezed.
  const [width, height] = isTurned ? [target.height, target.width] : [target.width, target.height];
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const context = canvas.getContext('2d');
  if (!context) throw new Error('Canvas rendering is unavailable');
  // JPEG has no transparency, so see-through parts need a colour beneath them, laid down before
  // the picture is drawn.
  context.fillStyle = background;
  context.fillRect(0, 0, width, height);
  context.drawImage(bitmap, 0, 0, width, height);
  // toBlob answers through a callback, and with null when the browser cannot encode.
  const jpeg = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/jpeg', quality));
  if (!jpeg) throw new Error('The browser could not encode the image');
  return bytesOf(jpeg);
};

/**
 * This encoder starts from raw bytes and decodes them on each call. Its target may come from the
 * header's size, the case for which drawJpeg compares the sides.
 */
export const createBrowserImageTranscoder = (): JpegEncoder => ({
  async encodeJpeg({ bytes, mimeType }, target) {
    if (!canDecode()) throw new AttachmentProcessingError('image-decode-failed');
    const bitmap = await decode(blobOf(bytes, mimeType));
    try {
      return await drawJpeg(bitmap, target);
    } finally {
      bitmap.close();
    }
  },
});

/** Refuses a picture by its header, before anything of it is decoded. */
export async function processBrowserBlobImage(file: File, options: ProcessingOptions): Promise<ProcessedImage> {
  // At most 524,288 bytes are read here, however large the file is; a shorter file is simply read
  // whole.
  const { mimeType, ...size } = inspectRasterImage(await bytesOf(file.slice(0, HEADER_BYTES)));
  validateImageDimensions(size, options.policy);
  const bitmap = await decode(file);
  try {
    // The size is now that of the decoded, upright bitmap, no longer that of the header.
    const inspection = { mimeType, width: bitmap.width, height: bitmap.height };
    // The source bytes are ignored: whatever the engine asks for is drawn from the one bitmap
    // already decoded.
    const encoder: JpegEncoder = { encodeJpeg: (_source, target) => drawJpeg(bitmap, target) };
    // The await matters: without it the finally block would close the bitmap while the engine may
    // still have to draw from it.
    return await processInspectedImageAttachment(file.name, inspection, encoder, options);
  } finally {
    bitmap.close();
  }
}

const saveBlob = async (store: WebAttachmentStore, id: string, blob: Blob) => {
  try {
    await store.save(id, blob);
  } catch (failure) {
    throw new AttachmentProcessingError('attachment-storage-failed', failure);
  }
};

/**
 * The bytes go into the store and stay out of the returned value. Saving comes first, so a value
 * is returned only once its blob has been stored.
 */
export async function storeProcessedWebImage(
  { bytes, ...image }: ProcessedImage,
  store: WebAttachmentStore,
): Promise<ProcessedImageValue> {
  await saveBlob(store, image.id, blobOf(bytes, image.mimeType));
  return { ...image, uri: attachmentUri(image.id), processed: true };
}

interface WebImageOptions {
  store: WebAttachmentStore;
  policy?: ImagePolicy | undefined;
  transcoder?: JpegEncoder | undefined;
  createId?: (() => string) | undefined;
}

export async function processWebImageAttachment(
  file: File,
  { store, policy = WHO_VA_ATTACHMENT_POLICY.image, transcoder, createId }: WebImageOptions,
): Promise<ProcessedImageValue> {
  // The size is known without reading the file, so an oversized one is refused before it takes up
  // memory.
  if (file.size > policy.maxInputBytes) throw new AttachmentProcessingError('image-input-too-large');
  const options = { policy, createId };
  // A transcoder that was passed in goes before the browser's own decoding. Where the browser
  // cannot decode, the last branch still runs, and its default encoder fails with
  // image-decode-failed as soon as it is asked to encode.
  const image =
    !transcoder && file instanceof Blob && canDecode()
      ? await processBrowserBlobImage(file, options)
      : await processImageAttachment(
          { name: file.name, bytes: await bytesOf(file) },
          transcoder ?? createBrowserImageTranscoder(),
          options,
        );
  return storeProcessedWebImage(image, store);
}

const PDF_MARK = [...'%PDF'].map((letter) => letter.charCodeAt(0));

/** The document stays as it is; how many pages it has is looked at by the server. */
export async function storeWebPdfAttachment(
  file: File,
  { store, createId }: Pick<WebImageOptions, 'store' | 'createId'>,
): Promise<RetainedPdfValue> {
  if (file.size > WHO_VA_ATTACHMENT_POLICY.pdf.maxInputBytes)
    throw new AttachmentProcessingError('pdf-input-too-large');
  const bytes = await bytesOf(file);
  const mimeType = 'application/pdf';
  // Browsers may leave the type empty, so the ending of the name counts as well, in capitals or
  // not.
  const isNamedSo = file.type === mimeType || /\.pdf$/i.test(file.name);
  // A file shorter than the mark yields undefined for the lacking bytes and is refused, an empty
  // one too.
  if (!isNamedSo || !PDF_MARK.every((code, index) => bytes[index] === code)) {
    throw new AttachmentProcessingError('pdf-type-not-allowed');
  }
  const attachment = newAttachment('pdf', createId);
  await saveBlob(store, attachment.id, blobOf(bytes, mimeType));
  return {
    ...attachment,
    originalName: file.name,
    mimeType,
    size: file.size,
    processed: false,
    originalRetained: true,
    serverSideValidationRequired: true,
  };
}
