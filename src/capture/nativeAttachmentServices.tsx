/** What the phone offers the question controls of one interview: camera, gallery, scanner, files and microphone. */
import type { ImageViewerProps, PlatformServices } from '@corvelle/quellform/native';
import { lazy, Suspense, useEffect, useMemo, useState } from 'react';
import { t } from '../language/i18n';
import type { StoreHandle } from '../model/storeHandle';
import { pickDocument } from '../platform/documents';
import { getServerAttachments, referenceId } from '../store/media/attachmentStore';
import { removeFile } from '../store/media/mediaFiles';
import { AttachmentAudioPlayer } from './AttachmentAudioPlayer';
import {
  type AskingQuestion,
  type DraftAttachmentContext,
  removeStored,
  resolveStored,
  storeImage,
  storePdf,
} from './attachmentStorage';
import { startAudioRecording } from './audioRecording';
import { captureImage, preScale, scanDocument, selectImage, selectionOf } from './pictures';

const PDF = 'application/pdf';

// Only this window needs the libraries for gestures and animations, a quarter of all script: they come with it.
const Viewer = lazy(async () => ({ default: (await import('./ImageViewer')).AttachmentImageViewer }));
const ImageViewer = (props: ImageViewerProps) => (
  <Suspense>
    <Viewer {...props} />
  </Suspense>
);

async function selectFile(
  context: DraftAttachmentContext,
  question: AskingQuestion,
  acceptedMimeTypes: readonly string[],
) {
  const file = await pickDocument([...acceptedMimeTypes]);
  if (!file) return undefined;
  if (file.mimeType === PDF || /\.pdf$/i.test(file.name)) return storePdf(context, question, file);
  return preScale({ ...selectionOf(file), size: file.size });
}

const attachmentServices = (context: DraftAttachmentContext, onServer: ReadonlySet<string>): PlatformServices => ({
  AudioPlayer: AttachmentAudioPlayer,
  ImageViewer,
  captureImage,
  selectImage,
  scanDocument,
  // With its JPEG decoder, which nothing else needs.
  checkSharpness: async (uri) => (await import('./sharpness')).checkSharpness(uri),
  processImage: (selection, policy, question) => storeImage(context, question, selection, policy),
  selectFile: (question, _data, acceptedMimeTypes) => selectFile(context, question, acceptedMimeTypes),
  startAudioRecording: (question) => startAudioRecording(context, question),
  resolveAttachmentUri: (attachment) => resolveStored(context, attachment),
  releaseAttachmentUri: removeFile,
  removeAttachment: (attachment) => removeStored(context, attachment),
  isAttachmentOnServer: (attachment) => onServer.has(referenceId(attachment) ?? ''),
  savedOnServerLabel: t('attachmentSavedOnServer'),
});

const NONE: PlatformServices = {};
const NO_IDS: ReadonlySet<string> = new Set();

interface AttachmentServicesInput {
  db?: StoreHandle | null | undefined;
  draftId?: string | null | undefined;
  projectId?: string | null | undefined;
}

/** Without an open store and a draft nothing is offered, and the controls say so. */
export function useAttachmentServices({ db, draftId, projectId = null }: AttachmentServicesInput): PlatformServices {
  const [onServer, setOnServer] = useState(NO_IDS);
  useEffect(() => {
    if (!db || !draftId) return;
    let current = true;
    getServerAttachments(db, draftId).then(
      (ids) => current && setOnServer(new Set(ids)),
      // Without the list, a picture that only the server has is called missing.
      () => {},
    );
    return () => {
      current = false;
    };
  }, [db, draftId]);
  return useMemo(
    () => (db && draftId ? attachmentServices({ db, draftId, projectId }, onServer) : NONE),
    [db, draftId, projectId, onServer],
  );
}
