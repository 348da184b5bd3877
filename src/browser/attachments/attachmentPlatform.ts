// What the questionnaire form gets of the browser's camera, file chooser and microphone. Every file goes into the
// upload buffer.
import type { PlatformServices, RetainedPdfValue, WebAttachmentStore } from '@corvelle/quellform/browser';
import { isRecord, isText } from '../../lib/guards';
import { getLocalStationLaunchToken } from '../../server/api';
import type { WhoRuntime } from '../whoRuntimeLoader';
import { MAX_BYTES, TOO_LARGE, type UploadBuffer } from './uploadBuffer';
import type { Fetch, Uploader } from './uploader';

const IMAGE_TYPES = 'image/jpeg,image/png';
const PDF = 'application/pdf';

interface PlatformOptions {
  WhoVa: WhoRuntime;
  buffer: UploadBuffer;
  uploader: Pick<Uploader, 'flush'>;
  attachmentUrl(id: string): string;
  pick?(accept: string, capture: boolean): Promise<File | undefined>;
  fetchImpl?: Fetch;
}

/** A file's own name may name the deceased, so it is neither stored nor sent. */
export const withoutFileName = <Value extends { id: string; name?: string }>(value: Value): Value => ({
  ...value,
  originalName: value.name ?? value.id,
});

const attachmentFetch: Fetch = (url, init) => {
  const token = getLocalStationLaunchToken();
  return fetch(url, { ...init, cache: 'no-store', ...(token && { headers: { 'X-Tamsel-Launch-Token': token } }) });
};

export const attachmentIdOf = (value: unknown): string | undefined =>
  isRecord(value) && isText(value.id) ? value.id : undefined;

const isImage = (file: File) => /^image\/(jpeg|png)$/.test(file.type) || /\.(jpe?g|png)$/i.test(file.name);

export function createAttachmentPlatform({
  WhoVa,
  buffer,
  uploader,
  attachmentUrl,
  pick = WhoVa.selectWebFile,
  fetchImpl = attachmentFetch,
}: PlatformOptions) {
  const { AttachmentProcessingError, WHO_VA_ATTACHMENT_POLICY: limits } = WhoVa;
  const store: WebAttachmentStore = {
    async save(id, blob) {
      await buffer.save(id, blob);
      uploader.flush().catch(() => {});
    },
    load: buffer.load,
    remove: buffer.remove,
    listIds: buffer.listIds,
  };

  async function processImage(file: File) {
    if (file.size > MAX_BYTES) throw new Error(TOO_LARGE);
    const policy = { ...limits.image, maxInputBytes: MAX_BYTES };
    return withoutFileName(await WhoVa.processWebImageAttachment(file, { store, policy }));
  }

  async function pickImage(capture: boolean) {
    const file = await pick(IMAGE_TYPES, capture);
    return file && processImage(file);
  }

  async function storePdf(file: File): Promise<RetainedPdfValue> {
    // The form would refuse the answer, and the file would be uploaded for nothing.
    if (file.size > limits.pdf.maxInputBytes) throw new AttachmentProcessingError('pdf-input-too-large');
    if ((await file.slice(0, 4).text()) !== '%PDF') {
      // The code is what lets the form say this in the interview's language.
      throw Object.assign(new AttachmentProcessingError('pdf-type-not-allowed'), {
        message: 'This file is not a PDF.',
      });
    }
    const id = WhoVa.createDraftId();
    await store.save(id, new Blob([await file.arrayBuffer()], { type: PDF }));
    const name = `${id}.pdf`;
    return {
      id,
      uri: `vir-ur-attachment:${id}`,
      name,
      originalName: name,
      mimeType: PDF,
      size: file.size,
      originalRetained: true,
      processed: false,
      serverSideValidationRequired: true,
    };
  }

  async function readFromServer(id: string): Promise<string | undefined> {
    const url = attachmentUrl(id);
    const reply = await fetchImpl(url, { credentials: 'same-origin', redirect: 'manual' });
    // The file lies elsewhere, where only the page's own elements may follow.
    if (reply.type === 'opaqueredirect') return url;
    return reply.ok ? URL.createObjectURL(await reply.blob()) : undefined;
  }

  return {
    async startAudioRecording() {
      const recording = await WhoVa.startWebAudioRecording({ store });
      return {
        ...recording,
        async stop() {
          const value = await recording.stop();
          return value && withoutFileName(value);
        },
      };
    },
    captureImage: () => pickImage(true),
    selectImage: () => pickImage(false),
    async selectFile(_question: unknown, _answers: unknown, accepted: readonly string[]) {
      const file = await pick(accepted.join(','), false);
      if (file && accepted.includes('image/jpeg') && isImage(file)) return processImage(file);
      return file && accepted.includes(PDF) ? storePdf(file) : undefined;
    },
    async resolveAttachmentUri(value: unknown) {
      const id = attachmentIdOf(value);
      if (!id) return undefined;
      const file = await buffer.load(id).catch(() => undefined);
      return file ? URL.createObjectURL(file) : readFromServer(id).catch(() => undefined);
    },
    releaseAttachmentUri(uri: string) {
      if (uri.startsWith('blob:')) URL.revokeObjectURL(uri);
    },
    async removeAttachment(value: unknown) {
      const id = attachmentIdOf(value);
      if (id) await buffer.remove(id);
    },
  } satisfies PlatformServices;
}
