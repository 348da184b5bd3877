/**
 * What a host may offer the question controls of its device: camera, gallery, scanner, files, microphone, the store
 * of attachments, dates, barcodes and positions. Types only. Every member may be missing; a control then disables
 * what needs it and says so.
 */
import type { ComponentType } from 'react';
import type { AttachmentValue, ImagePolicy, ProcessedImageValue, RetainedPdfValue } from './engine/attachments';
import type { AnswerMap, AnswerRecord, QuestionRecord } from './engine/types';

export type {
  AttachmentValue,
  AudioRecordingValue,
  ImageInspection,
  ImagePolicy,
  ProcessedImageValue,
  RetainedPdfValue,
} from './engine/attachments';

type Nothing = null | undefined;

/** An image that was taken, picked or scanned, but is not yet processed. Its file belongs to the host. */
export interface AttachmentSelection {
  uri: string;
  name: string;
  mimeType: string;
  width?: number | undefined;
  height?: number | undefined;
  size?: number | undefined;
}

/** A stored attachment as an answer refers to it: the answer's own record, or `uri` and `id` of a text answer. */
export interface AttachmentRecord extends AnswerRecord {
  uri: string;
}

export interface RecordingState {
  /** Without the pauses, and never above the limit. */
  elapsedMs: number;
  paused: boolean;
  limitMs?: number | undefined;
}

export interface RecordingSession {
  /** Answers the same value again when the session has already finished by itself. */
  stop(): Promise<AttachmentValue | Nothing>;
  /** After a failed `stop`: whether the recording is still there, so that another `stop` may store it. */
  isHeld?: (() => boolean) | undefined;
  cancel(): Promise<void>;
  pause?: (() => Promise<void>) | undefined;
  resume?: (() => Promise<void>) | undefined;
  getState?: (() => RecordingState) | undefined;
}

export interface SharpnessResult {
  /** Variance of the Laplacian of a small sample of the image. */
  score: number;
  blurry: boolean;
}

export interface AudioPlayerProps {
  uri: string;
  accessibilityLabel: string;
  onError: () => void;
}

export interface ImageViewerProps {
  uri: string;
  accessibilityLabel: string;
  rotateLabel: string;
  closeLabel: string;
  onClose: () => void;
}

export type DrawingMode = 'signature' | 'draw';

/** Nothing means that the user gave up; a refused permission counts as that too. */
export type PickedImage = ProcessedImageValue | AttachmentSelection | Nothing;
export type PickedFile = RetainedPdfValue | PickedImage;

export interface PlatformServices {
  captureImage?: ((question: QuestionRecord, data: AnswerMap) => Promise<PickedImage>) | undefined;
  selectImage?: ((question: QuestionRecord, data: AnswerMap) => Promise<PickedImage>) | undefined;
  /** When it fails, the camera is used instead. */
  scanDocument?: ((question: QuestionRecord, data: AnswerMap) => Promise<PickedImage>) | undefined;
  captureDrawing?: ((question: QuestionRecord, data: AnswerMap, mode: DrawingMode) => Promise<PickedImage>) | undefined;
  /** Stores the image within the policy and disposes of the selection's file, whatever the outcome. */
  processImage?:
    | ((
        selection: AttachmentSelection,
        policy: ImagePolicy,
        question: QuestionRecord,
        data: AnswerMap,
      ) => Promise<ProcessedImageValue>)
    | undefined;
  checkSharpness?: ((uri: string) => Promise<SharpnessResult>) | undefined;
  selectFile?:
    | ((question: QuestionRecord, data: AnswerMap, acceptedMimeTypes: readonly string[]) => Promise<PickedFile>)
    | undefined;
  /** Fails with an error named "NotAllowedError" when the microphone is refused. */
  startAudioRecording?: ((question: QuestionRecord, data: AnswerMap) => Promise<RecordingSession>) | undefined;
  /** Records in one step; used where there is no `startAudioRecording`. */
  captureAudio?: ((question: QuestionRecord, data: AnswerMap) => Promise<AttachmentValue | Nothing>) | undefined;
  /** An address that the device can show or play; it lives until it is released. */
  resolveAttachmentUri?: ((attachment: AttachmentRecord) => Promise<string | Nothing>) | undefined;
  releaseAttachmentUri?: ((uri: string) => void | Promise<void>) | undefined;
  removeAttachment?: ((attachment: AttachmentRecord) => Promise<void>) | undefined;
  isAttachmentOnServer?: ((attachment: AttachmentRecord) => boolean) | undefined;
  savedOnServerLabel?: string | undefined;
  AudioPlayer?: ComponentType<AudioPlayerProps> | undefined;
  ImageViewer?: ComponentType<ImageViewerProps> | undefined;
  /** Dates are "YYYY-MM-DD". */
  pickDate?:
    | ((question: QuestionRecord, data: AnswerMap, current: string | undefined) => Promise<string | Nothing>)
    | undefined;
  scanBarcode?: ((question: QuestionRecord, data: AnswerMap) => Promise<string | Nothing>) | undefined;
  /** "latitude longitude", perhaps followed by altitude and accuracy. */
  captureLocation?: ((question: QuestionRecord, data: AnswerMap) => Promise<string | Nothing>) | undefined;
}
