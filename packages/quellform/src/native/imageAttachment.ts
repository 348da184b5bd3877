/** Turns an image file on the phone into a stored JPEG within the policy. */
import {
  AttachmentProcessingError,
  type ImageInspection,
  type JpegEncoder,
  type JpegTarget,
  type ProcessedImageValue,
  type ProcessingOptions,
  processImageAttachment,
  processInspectedImageAttachment,
  WHO_VA_ATTACHMENT_POLICY,
} from '../engine/attachments';

/** The file operations of the phone. */
export interface NativeImageAdapter {
  getSize(uri: string): number | Promise<number>;
  read(uri: string): Promise<Uint8Array>;
  /** Type and size of the image as it will be drawn; without it they are read from the file's header. */
  inspect?: ((uri: string) => Promise<ImageInspection>) | undefined;
  /** Answers a new temporary file. */
  encodeJpeg(uri: string, target: JpegTarget): Promise<string>;
  /** Called again when the user tries once more after a failure; the file is gone by then. */
  persist(file: string, name: string): Promise<{ uri: string }>;
  remove(uri: string): void | Promise<void>;
}

export async function processNativeImageAttachment(
  selection: { uri: string; name: string },
  adapter: NativeImageAdapter,
  options: ProcessingOptions = {},
): Promise<ProcessedImageValue> {
  const { policy = WHO_VA_ATTACHMENT_POLICY.image, createId } = options;
  const { uri, name } = selection;
  if ((await adapter.getSize(uri)) > policy.maxInputBytes) {
    throw new AttachmentProcessingError('image-input-too-large');
  }
  let temporary: string | undefined;
  const discard = async () => {
    const file = temporary;
    temporary = undefined;
    if (file === undefined) return;
    try {
      await adapter.remove(file);
    } catch {
      // It lies among the temporary files, which the phone clears.
    }
  };
  const encoder: JpegEncoder = {
    async encodeJpeg(_source, target) {
      await discard();
      temporary = await adapter.encodeJpeg(uri, target);
      return adapter.read(temporary);
    },
  };
  try {
    const { bytes: _, ...image } = adapter.inspect
      ? await processInspectedImageAttachment(name, await adapter.inspect(uri), encoder, { policy, createId })
      : await processImageAttachment({ name, bytes: await adapter.read(uri) }, encoder, { policy, createId });
    const file = temporary;
    if (file === undefined) throw new AttachmentProcessingError('image-output-invalid');
    const store = async (): Promise<ProcessedImageValue> => {
      try {
        const stored = await adapter.persist(file, image.name);
        return { ...image, uri: stored.uri, processed: true };
      } catch (failure) {
        throw new AttachmentProcessingError('attachment-storage-failed', failure, store);
      }
    };
    return await store();
  } finally {
    await discard();
  }
}
