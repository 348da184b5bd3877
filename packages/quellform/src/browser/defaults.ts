/** Drafts and attachments for a page without a server of its own: everything stays in this browser, unencrypted. */
import { createLocalStorageDraftStore } from '../engine/drafts';
import type { AttachmentRecord, PlatformServices } from '../platformServices';
import {
  cleanupOrphanedWebAttachments,
  createIndexedDbWebAttachmentStore,
  loadWebAttachmentBlob,
  resolveWebAttachmentUri,
} from './attachmentStore';
import { processWebImageAttachment, storeWebPdfAttachment } from './attachments';
import { startWebAudioRecording } from './recording';

const store = createIndexedDbWebAttachmentStore();

export const loadWhoVaWebAttachmentBlob = (reference: { id: string }) => loadWebAttachmentBlob(reference, store);
export const cleanupWhoVaWebAttachments = (values: Iterable<unknown>) => cleanupOrphanedWebAttachments(values, store);

/** Some browsers say nothing when the dialog is dismissed; then the page only gets the focus back. */
const DISMISSED_AFTER_MS = 1000;

export const selectWebFile = (accept: string, capture = false): Promise<File | undefined> =>
  new Promise((resolve) => {
    const input = Object.assign(document.createElement('input'), { type: 'file', accept });
    if (capture) input.capture = 'environment';
    const finish = () => {
      window.removeEventListener('focus', onFocus);
      resolve(input.files?.[0]);
    };
    const onFocus = () => setTimeout(finish, DISMISSED_AFTER_MS);
    input.addEventListener('change', finish);
    input.addEventListener('cancel', finish);
    window.addEventListener('focus', onFocus, { once: true });
    input.click();
  });

export async function selectAndProcessWebImage(capture: boolean) {
  const file = await selectWebFile('image/jpeg,image/png', capture);
  return file && processWebImageAttachment(file, { store });
}

const isImage = (file: File) => /^image\/(jpeg|png)$/.test(file.type) || /\.(jpe?g|png)$/i.test(file.name);

const idOf = (value: AttachmentRecord): { id: string } | undefined =>
  typeof value.id === 'string' ? { id: value.id } : undefined;

const platform: PlatformServices = {
  startAudioRecording: () => startWebAudioRecording({ store }),
  captureImage: () => selectAndProcessWebImage(true),
  selectImage: () => selectAndProcessWebImage(false),
  async selectFile(_question, _data, types) {
    const file = await selectWebFile(types.join(','));
    if (file && types.includes('image/jpeg') && isImage(file)) return processWebImageAttachment(file, { store });
    return file && types.includes('application/pdf') ? storeWebPdfAttachment(file, { store }) : undefined;
  },
  async resolveAttachmentUri(value) {
    const reference = idOf(value);
    return reference && resolveWebAttachmentUri(reference, store);
  },
  releaseAttachmentUri(address) {
    if (address.startsWith('blob:')) URL.revokeObjectURL(address);
  },
  async removeAttachment(value) {
    const reference = idOf(value);
    if (reference) await store.remove(reference.id);
  },
};

export const createInsecureWhoVaBrowserDefaults = () => ({ draftStore: createLocalStorageDraftStore(), platform });
