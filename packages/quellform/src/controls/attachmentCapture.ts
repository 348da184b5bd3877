/** The road of a picture or document from the device to an answer. */
import {
  type AttachmentErrorCode,
  AttachmentProcessingError,
  isProcessedImageAttachment,
  isRetainedPdfAttachment,
  WHO_VA_ATTACHMENT_POLICY,
} from '../engine/attachments';
import type { UiMessages } from '../engine/messages';
import type { AnswerMap, QuestionRecord } from '../engine/types';
import type {
  AttachmentSelection,
  DrawingMode,
  PickedImage,
  PlatformServices,
  ProcessedImageValue,
  RetainedPdfValue,
} from '../platformServices';

export type ImageSource = 'camera' | 'library' | 'scan' | 'draw';
export type ImagePicker = (question: QuestionRecord, data: AnswerMap) => Promise<PickedImage>;

/** A scanner that fails leaves the work to the camera; one that was cancelled does not. */
export const scanOrCamera = ({ scanDocument, captureImage }: PlatformServices): ImagePicker | undefined => {
  if (!scanDocument) return captureImage;
  return async (question, data) => {
    try {
      return await scanDocument(question, data);
    } catch (failure) {
      if (!captureImage) throw failure;
      return captureImage(question, data);
    }
  };
};

export const imagePickerFor = (
  source: ImageSource,
  services: PlatformServices,
  drawMode: DrawingMode = 'draw',
): ImagePicker | undefined => {
  const { captureDrawing } = services;
  switch (source) {
    case 'camera':
      return services.captureImage;
    case 'library':
      return services.selectImage;
    case 'scan':
      return scanOrCamera(services);
    case 'draw':
      return captureDrawing && ((question, data) => captureDrawing(question, data, drawMode));
  }
};

/** A check that fails says nothing against the picture. */
const looksBlurry = async ({ checkSharpness }: PlatformServices, uri: string): Promise<boolean> => {
  try {
    return (await checkSharpness?.(uri))?.blurry ?? false;
  } catch {
    return false;
  }
};

export interface Taken<Value> {
  /** Nothing when the user gave up. */
  attachment?: Value;
  blurry: boolean;
}

export interface Request {
  services: PlatformServices;
  question: QuestionRecord;
  data: AnswerMap;
}

const processed = async (
  selection: AttachmentSelection,
  { services, question, data }: Request,
  checkBlur: boolean,
): Promise<Taken<ProcessedImageValue>> => {
  const { processImage } = services;
  if (!processImage) throw new AttachmentProcessingError('image-processing-unavailable');
  // The file is gone once it is processed.
  const blurry = checkBlur && (await looksBlurry(services, selection.uri));
  const attachment = await processImage(selection, WHO_VA_ATTACHMENT_POLICY.image, question, data);
  if (!isProcessedImageAttachment(attachment)) throw new AttachmentProcessingError('image-output-invalid');
  return { attachment, blurry };
};

export const acquireProcessedImage = async (
  pick: ImagePicker,
  request: Request,
  checkBlur: boolean,
): Promise<Taken<ProcessedImageValue>> => {
  const picked = await pick(request.question, request.data);
  if (!picked) return { blurry: false };
  if (isProcessedImageAttachment(picked)) return { attachment: picked, blurry: false };
  return processed(picked as AttachmentSelection, request, checkBlur);
};

const { image, pdf } = WHO_VA_ATTACHMENT_POLICY;

/** A PDF, or where images are wanted too an image, out of the device's files. */
export const acquireFile = async (
  selectFile: NonNullable<PlatformServices['selectFile']>,
  request: Request,
  imagesToo: boolean,
): Promise<Taken<ProcessedImageValue | RetainedPdfValue>> => {
  const accepted = imagesToo ? [...image.acceptedMimeTypes, ...pdf.acceptedMimeTypes] : pdf.acceptedMimeTypes;
  const picked = await selectFile(request.question, request.data, accepted);
  if (!picked) return { blurry: false };
  if (isRetainedPdfAttachment(picked) || (imagesToo && isProcessedImageAttachment(picked))) {
    return { attachment: picked, blurry: false };
  }
  if (!imagesToo || !image.acceptedMimeTypes.includes(picked.mimeType)) {
    throw new AttachmentProcessingError('pdf-processing-unavailable');
  }
  return processed(picked as AttachmentSelection, request, true);
};

const ERROR_MESSAGES = {
  'image-input-too-large': 'imageInputTooLarge',
  'image-type-not-allowed': 'imageTypeNotAllowed',
  'image-dimensions-invalid': 'imageDimensionsInvalid',
  'image-dimensions-too-large': 'imageDimensionsTooLarge',
  'image-decode-failed': 'imageDecodeFailed',
  'image-output-invalid': 'imageOutputInvalid',
  'image-output-too-large': 'imageOutputTooLarge',
  'image-processing-unavailable': 'imageProcessingUnavailable',
  'attachment-storage-failed': 'attachmentStorageFailed',
  'device-full': 'deviceFull',
  'pdf-input-too-large': 'pdfInputTooLarge',
  'pdf-type-not-allowed': 'pdfTypeNotAllowed',
  'pdf-render-failed': 'pdfRenderFailed',
  'pdf-too-many-pages': 'pdfTooManyPages',
  'pdf-output-too-large': 'pdfOutputTooLarge',
  'pdf-processing-unavailable': 'pdfProcessingUnavailable',
} as const satisfies Record<AttachmentErrorCode, keyof UiMessages>;

export const attachmentErrorMessage = (error: unknown, messages: UiMessages): string =>
  error instanceof AttachmentProcessingError
    ? messages[ERROR_MESSAGES[error.code]]
    : messages.attachmentProcessingFailed;
