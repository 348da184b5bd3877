// Attachments of an interview between the question that asked for them and the encrypted store. Every file that a picker
// or the camera left behind is deleted here, whatever comes of it.
import {
  AttachmentProcessingError,
  type AttachmentRecord,
  type AttachmentSelection,
  type ImageInspection,
  type ImagePolicy,
  inspectRasterImage,
  type ProcessedImageValue,
  processNativeImageAttachment,
  type QuestionRecord,
  type RetainedPdfValue,
  WHO_VA_ATTACHMENT_POLICY,
} from '@corvelle/quellform/native';
import type { StoreHandle } from '../model/storeHandle';
import { randomUUID } from '../platform/crypto';
import { encodeJpeg, imageSize } from '../platform/images';
import {
  getAttachmentBytes,
  getAttachmentMeta,
  REFERENCE_PREFIX,
  referenceId,
  removeAttachment,
  saveAttachment,
} from '../store/media/attachmentStore';
import { fileSize, readBytes, removeFile, writePlaybackCopy } from '../store/media/mediaFiles';

/** The interview that attachments belong to. */
export interface DraftAttachmentContext {
  db: StoreHandle;
  draftId: string;
  projectId: string | null;
}

/**
 * Only the name is needed, to record which question an attachment answers.
 */
export type AskingQuestion = Pick<QuestionRecord, 'name'>;

const PDF_SIGNATURE = '%PDF-';

/**
 * Supplies the file access, the encoder and the store, while `processNativeImageAttachment`
 * applies the policy and decides which of them to call. The resulting picture is saved as a JPEG,
 * even when a PNG was picked, and its `uri` is a reference into the store rather than a file path.
 */
export async function storeImage(
  { db, draftId, projectId }: DraftAttachmentContext,
  { name: question }: AskingQuestion,
  selection: AttachmentSelection,
  policy: ImagePolicy,
): Promise<ProcessedImageValue> {
  const { uri, name, width, height } = selection;
  // Anything that is not declared as PNG counts as JPEG, a missing type included.
  const mimeType = selection.mimeType === 'image/png' ? 'image/png' : 'image/jpeg';
  // The picker's size is used only if both sides are positive; otherwise `inspect` reads the file
  // and measures the picture.
  const inspected: ImageInspection | undefined =
    width && height && width > 0 && height > 0 ? { mimeType, width, height } : undefined;
  // The header gives the size before the picture is turned: many phones store upright photographs lying on their side.
  const inspect = async () => inspected ?? { ...inspectRasterImage(await readBytes(uri)), ...(await imageSize(uri)) };
  // Outlives a single call of `persist`, so a repeated save uses the bytes read the first time and
  // does not need the file again.
  let bytes: Uint8Array | undefined;
  const persist = async (file: string, fileName: string) => {
    // The id is the file name without its ending, so saving again under the same name keeps the
    // same id.
    const id = fileName.replace(/\.jpg$/i, '');
    bytes ??= await readBytes(file);
    const kind = { kind: 'image', mimeType: 'image/jpeg', ext: 'jpg' } as const;
    await saveAttachment(db, { id, draftId, projectId, question, ...kind, bytes });
    return { uri: REFERENCE_PREFIX + id };
  };
  try {
    // The `await` matters: without it `finally` would delete the picked file while it is still
    // being processed.
    return await processNativeImageAttachment(
      { uri, name: typeof name === 'string' ? name : 'image.jpg' },
      {
        getSize: fileSize,
        read: readBytes,
        inspect,
        encodeJpeg,
        persist,
        remove: removeFile,
      },
      { policy, createId: randomUUID },
    );
  } finally {
    await removeFile(uri);
  }
}

async function readPdf(uri: string): Promise<Uint8Array> {
  const { maxInputBytes } = WHO_VA_ATTACHMENT_POLICY.pdf;
  const tooLarge = () => new AttachmentProcessingError('pdf-input-too-large');
  // Asks for the size first, so that a file over the limit is not read into memory.
  if ((await fileSize(uri)) > maxInputBytes) throw tooLarge();
  const bytes = await readBytes(uri);
  if (bytes.length === 0 || bytes.length > maxInputBytes) throw tooLarge();
  // The signature must stand at the very first byte. A file shorter than five bytes gives a
  // shorter string and is refused as well.
  if (String.fromCharCode(...bytes.subarray(0, PDF_SIGNATURE.length)) !== PDF_SIGNATURE) {
    throw new AttachmentProcessingError('pdf-type-not-allowed');
  }
  return bytes;
}

/** Keeps the PDF as it is; the server checks its pages. */
export async function storePdf(
  { db, draftId, projectId }: DraftAttachmentContext,
  { name: question }: AskingQuestion,
  { uri, name: pickedName }: { uri: string; name?: string | undefined },
): Promise<RetainedPdfValue> {
  try {
    const bytes = await readPdf(uri);
    const id = randomUUID();
    const name = `${id}.pdf`;
    const mimeType = 'application/pdf';
    // Handed to the error as its third argument so that the same save can be run again. It holds
    // the bytes and the id itself, so a later run works after the picked file is gone and makes no
    // second id.
    const store = async (): Promise<RetainedPdfValue> => {
      try {
        await saveAttachment(db, { id, draftId, projectId, question, kind: 'document', mimeType, ext: 'pdf', bytes });
      } catch (error) {
        throw new AttachmentProcessingError('attachment-storage-failed', error, store);
      }
      // The stored name comes from the id, and the picked one is kept beside it; an empty or
      // missing picked name is replaced by the stored one.
      return {
        id,
        uri: REFERENCE_PREFIX + id,
        name,
        originalName: pickedName || name,
        mimeType,
        size: bytes.length,
        originalRetained: true,
        processed: false,
        serverSideValidationRequired: true,
      };
    };
    // Awaited so that the file is deleted only after the first attempt to save has ended.
    return await store();
  } finally {
    await removeFile(uri);
  }
}

/** Writes a copy that the phone can show or play; whoever asked for it deletes it. */
export async function resolveStored(
  { db }: DraftAttachmentContext,
  reference: AttachmentRecord | string,
): Promise<string | undefined> {
  // Each step runs only if the one before found something. Without an id, a row or the bytes the
  // result is undefined and no copy is written.
  const id = referenceId(reference);
  const row = id && (await getAttachmentMeta(db, id));
  const bytes = row && (await getAttachmentBytes(db, row.id));
  return bytes ? writePlaybackCopy(row.id, row.ext, bytes) : undefined;
}

export async function removeStored(
  { db, draftId }: DraftAttachmentContext,
  reference: AttachmentRecord | string,
): Promise<void> {
  // A reference that yields no id is passed over without an error.
  const id = referenceId(reference);
  if (id) await removeAttachment(db, draftId, id);
}
