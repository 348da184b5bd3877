/**
 * Limits of attachments, the checks of an attachment answer, and the way of a picked photo to a bounded JPEG.
 * Pixels are decoded and encoded by the encoder that the capture side hands in.
 */
import { createDraftId } from './drafts';
import type { AnswerRecord } from './types';
import { isRecord } from './values';

/** Begins the address of an attachment that the host stores, before its id. */
export const ATTACHMENT_URI_PREFIX = 'vir-ur-attachment:';

export interface ImagePolicy {
  acceptedMimeTypes: readonly string[];
  maxInputBytes: number;
  maxOutputBytes: number;
  maxPixels: number;
  maxInputWidthOrHeight: number;
  maxOutputWidthOrHeight: number;
  /** Tried in this order until the output is small enough. */
  jpegQualities: readonly number[];
}

interface PdfPolicy {
  acceptedMimeTypes: readonly string[];
  maxInputBytes: number;
  maxPages: number;
  maxOutputBytes: number;
  maxPageWidthOrHeight: number;
}

const MIB = 1024 * 1024;

export const WHO_VA_ATTACHMENT_POLICY: { readonly image: ImagePolicy; readonly pdf: PdfPolicy } = {
  image: {
    acceptedMimeTypes: ['image/jpeg', 'image/png'],
    maxInputBytes: 10 * MIB,
    maxOutputBytes: 2 * MIB,
    maxPixels: 16_000_000,
    maxInputWidthOrHeight: 8192,
    maxOutputWidthOrHeight: 2048,
    jpegQualities: [0.82, 0.72, 0.62, 0.52],
  },
  pdf: {
    acceptedMimeTypes: ['application/pdf'],
    maxInputBytes: 5 * MIB,
    maxPages: 10,
    maxOutputBytes: 10 * MIB,
    maxPageWidthOrHeight: 1600,
  },
};

const ERROR_TEXTS = {
  'image-input-too-large': 'Choose an image smaller than 10 MB.',
  'image-type-not-allowed': 'Choose a valid JPEG or PNG image. Renamed and unsupported files are not accepted.',
  'image-dimensions-invalid': 'This image has invalid dimensions and cannot be used.',
  'image-dimensions-too-large': 'This image has too many pixels. Choose a smaller image or retake the photograph.',
  'image-decode-failed': 'This file could not be decoded as a safe image.',
  'image-output-invalid': 'The processed image could not be verified as a JPEG.',
  'image-output-too-large': 'This image could not be reduced below 2 MB. Retake it at a lower resolution.',
  'image-processing-unavailable': 'Image processing is unavailable. The original image was not saved.',
  'attachment-storage-failed': 'The processed attachment could not be saved on this device.',
  'device-full': 'There is too little room on this phone for a recording.',
  'pdf-input-too-large': 'Choose a PDF smaller than 5 MB.',
  'pdf-type-not-allowed': 'Choose a valid PDF. Renamed and unsupported files are not accepted.',
  'pdf-render-failed': 'This PDF could not be safely converted to page images and was discarded.',
  'pdf-too-many-pages': 'This PDF has too many pages. Select a document with no more than 10 pages.',
  'pdf-output-too-large': 'The converted PDF pages are too large and were discarded.',
  'pdf-processing-unavailable': 'PDF conversion is unavailable. The original PDF was not saved.',
} as const;

export type AttachmentErrorCode = keyof typeof ERROR_TEXTS;

export class AttachmentProcessingError extends Error {
  override readonly name = 'AttachmentProcessingError';
  readonly code: AttachmentErrorCode;
  /** English; the form shows the message of the same name in its own language. */
  readonly userMessage: string;
  /** Tries to store the attachment again, which is kept in memory for it; absent where nothing is left to store. */
  readonly storeAgain: (() => Promise<AttachmentValue>) | undefined;

  constructor(code: AttachmentErrorCode, cause?: unknown, storeAgain?: () => Promise<AttachmentValue>) {
    super(ERROR_TEXTS[code], cause === undefined ? undefined : { cause });
    this.code = code;
    this.userMessage = ERROR_TEXTS[code];
    this.storeAgain = storeAgain;
  }
}

export interface ImageInspection {
  mimeType: 'image/png' | 'image/jpeg';
  width: number;
  height: number;
}

interface JpegSource extends ImageInspection {
  name: string;
  /** Empty when the encoder works from its own handle on the picked image. */
  bytes: Uint8Array;
}

export interface JpegTarget {
  width: number;
  height: number;
  quality: number;
  background: '#ffffff';
}

export interface JpegEncoder {
  encodeJpeg(source: JpegSource, target: JpegTarget): Promise<Uint8Array>;
}

export interface ProcessedImage {
  id: string;
  name: string;
  originalName: string;
  mimeType: 'image/jpeg';
  width: number;
  height: number;
  size: number;
  bytes: Uint8Array;
}

export interface ProcessingOptions {
  policy?: ImagePolicy | undefined;
  createId?: (() => string) | undefined;
}

export interface ProcessedImageValue extends AnswerRecord {
  id: string;
  uri: string;
  name: string;
  originalName: string;
  mimeType: 'image/jpeg';
  size: number;
  width: number;
  height: number;
  processed: true;
}

export interface RetainedPdfValue extends AnswerRecord {
  id: string;
  uri: string;
  name: string;
  originalName: string;
  mimeType: 'application/pdf';
  size: number;
  originalRetained: true;
  processed: false;
  serverSideValidationRequired: true;
}

export interface AudioRecordingValue extends AnswerRecord {
  id: string;
  uri: string;
  name: string;
  originalName: string;
  mimeType: string;
  size: number;
  durationMs: number;
  processed: true;
}

export type AttachmentValue = ProcessedImageValue | RetainedPdfValue | AudioRecordingValue;

/** Type and size of an image as its own bytes state them; file names are not trusted. */
export const inspectRasterImage = (bytes: Uint8Array): ImageInspection => {
  const image = inspectPng(bytes) ?? inspectJpeg(bytes);
  if (!image) throw new AttachmentProcessingError('image-type-not-allowed');
  if (image.width === 0 || image.height === 0) throw new AttachmentProcessingError('image-dimensions-invalid');
  return image;
};

const PNG_SIGNATURE = [137, 80, 78, 71, 13, 10, 26, 10];
const PNG_HEADER_NAME = [73, 72, 68, 82]; // "IHDR"

const startsWith = (bytes: Uint8Array, expected: readonly number[], at = 0) =>
  expected.every((byte, index) => bytes[at + index] === byte);

const inspectPng = (bytes: Uint8Array): ImageInspection | undefined => {
  if (bytes.length < 24 || !startsWith(bytes, PNG_SIGNATURE) || !startsWith(bytes, PNG_HEADER_NAME, 12)) return;
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  return { mimeType: 'image/png', width: view.getUint32(16), height: view.getUint32(20) };
};

const JPEG_START = [255, 216, 255];
const END_OF_IMAGE = 217;
const START_OF_SCAN = 218;
const START_OF_FRAME = new Set([192, 193, 194, 195, 197, 198, 199, 201, 202, 203, 205, 206, 207]);

/** Walks the segments up to the frame header, which holds the size. */
const inspectJpeg = (bytes: Uint8Array): ImageInspection | undefined => {
  if (bytes.length <= 10 || !startsWith(bytes, JPEG_START)) return;
  const uint16 = (at: number) => ((bytes[at] ?? 0) << 8) | (bytes[at + 1] ?? 0);
  let position = 2;
  while (position + 8 < bytes.length) {
    const marker = bytes[position + 1];
    if (bytes[position] !== 255 || marker === 255 || marker === 0) {
      position += 1;
      continue;
    }
    if (marker === undefined || marker === END_OF_IMAGE || marker === START_OF_SCAN) return;
    const length = uint16(position + 2);
    if (length < 2 || position + length + 2 > bytes.length) return;
    if (START_OF_FRAME.has(marker)) {
      return { mimeType: 'image/jpeg', width: uint16(position + 7), height: uint16(position + 5) };
    }
    position += length + 2;
  }
  return;
};

export const validateImageDimensions = (
  { width, height }: Pick<ImageInspection, 'width' | 'height'>,
  policy: ImagePolicy = WHO_VA_ATTACHMENT_POLICY.image,
): void => {
  if (Math.max(width, height) > policy.maxInputWidthOrHeight || width * height > policy.maxPixels) {
    throw new AttachmentProcessingError('image-dimensions-too-large');
  }
};

/** Turns a picked JPEG or PNG into a JPEG within the limits. */
export const processImageAttachment = async (
  input: { name: string; bytes: Uint8Array },
  encoder: JpegEncoder,
  options: ProcessingOptions = {},
): Promise<ProcessedImage> => {
  const policy = options.policy ?? WHO_VA_ATTACHMENT_POLICY.image;
  if (input.bytes.length > policy.maxInputBytes) throw new AttachmentProcessingError('image-input-too-large');
  return toBoundedJpeg({ ...inspectRasterImage(input.bytes), ...input }, encoder, options);
};

/** The same for an image whose size and type the caller has checked already; its bytes stay with the encoder. */
export const processInspectedImageAttachment = async (
  name: string,
  inspection: ImageInspection,
  encoder: JpegEncoder,
  options: ProcessingOptions = {},
): Promise<ProcessedImage> => toBoundedJpeg({ ...inspection, name, bytes: new Uint8Array() }, encoder, options);

const toBoundedJpeg = async (
  source: JpegSource,
  encoder: JpegEncoder,
  { policy = WHO_VA_ATTACHMENT_POLICY.image, createId = createDraftId }: ProcessingOptions,
): Promise<ProcessedImage> => {
  validateImageDimensions(source, policy);
  const bytes = await encodeWithinLimit(source, encoder, policy);
  const { width, height } = inspectOutput(bytes);
  const id = createId();
  return {
    id,
    name: `${id}.jpg`,
    originalName: source.name,
    mimeType: 'image/jpeg',
    width,
    height,
    size: bytes.length,
    bytes,
  };
};

const encodeWithinLimit = async (source: JpegSource, encoder: JpegEncoder, policy: ImagePolicy) => {
  const size = outputSize(source, policy.maxOutputWidthOrHeight);
  for (const quality of policy.jpegQualities) {
    const bytes = await encodeOnce(source, { ...size, quality, background: '#ffffff' }, encoder);
    if (bytes.length <= policy.maxOutputBytes) return bytes;
  }
  throw new AttachmentProcessingError('image-output-too-large');
};

const encodeOnce = async (source: JpegSource, target: JpegTarget, encoder: JpegEncoder) => {
  try {
    return await encoder.encodeJpeg(source, target);
  } catch (failure) {
    if (failure instanceof AttachmentProcessingError) throw failure;
    throw new AttachmentProcessingError('image-decode-failed', failure);
  }
};

const outputSize = ({ width, height }: ImageInspection, longestSide: number) => {
  const scale = Math.min(1, longestSide / Math.max(width, height));
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) };
};

const inspectOutput = (bytes: Uint8Array): ImageInspection => {
  let output: ImageInspection;
  try {
    output = inspectRasterImage(bytes);
  } catch (failure) {
    throw new AttachmentProcessingError('image-output-invalid', failure);
  }
  if (output.mimeType !== 'image/jpeg') throw new AttachmentProcessingError('image-output-invalid');
  return output;
};

const isStoredFile = (value: Record<string, unknown>, extension: string, maxBytes: number) =>
  typeof value.id === 'string' &&
  value.id !== '' &&
  typeof value.uri === 'string' &&
  typeof value.name === 'string' &&
  value.name.toLowerCase().endsWith(extension) &&
  typeof value.originalName === 'string' &&
  isPositive(value.size) &&
  value.size <= maxBytes;

const isPositive = (value: unknown): value is number => typeof value === 'number' && value > 0;

export const isProcessedImageAttachment = (
  value: unknown,
  policy: ImagePolicy = WHO_VA_ATTACHMENT_POLICY.image,
): value is ProcessedImageValue =>
  isRecord(value) &&
  value.processed === true &&
  value.mimeType === 'image/jpeg' &&
  isStoredFile(value, '.jpg', policy.maxOutputBytes) &&
  isPositive(value.width) &&
  isPositive(value.height);

export const isRetainedPdfAttachment = (
  value: unknown,
  policy: PdfPolicy = WHO_VA_ATTACHMENT_POLICY.pdf,
): value is RetainedPdfValue =>
  isRecord(value) &&
  value.processed === false &&
  value.originalRetained === true &&
  value.serverSideValidationRequired === true &&
  value.mimeType === 'application/pdf' &&
  isStoredFile(value, '.pdf', policy.maxInputBytes);
