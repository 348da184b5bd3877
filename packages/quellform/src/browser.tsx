/** The questionnaire in a browser page: the engine with its built-in questionnaire, the form, and attachments. */
import { createWhoVaWebForm } from './browser/formHost';
import type { LoadedLanguage } from './engine/translations';
import { whoVa2022Instrument } from './who2022';

export {
  cleanupOrphanedWebAttachments,
  createIndexedDbWebAttachmentStore,
  loadWebAttachmentBlob,
  resolveWebAttachmentUri,
  type WebAttachmentStore,
} from './browser/attachmentStore';
export { createBrowserImageTranscoder, processWebImageAttachment, storeWebPdfAttachment } from './browser/attachments';
export {
  cleanupWhoVaWebAttachments,
  createInsecureWhoVaBrowserDefaults,
  loadWhoVaWebAttachmentBlob,
  selectWebFile,
} from './browser/defaults';
export { WebAudioPlayer } from './browser/fields';
export { createWhoVaWebForm, WhoVaQuestionControls } from './browser/formHost';
export { startWebAudioRecording } from './browser/recording';
export { finishAttachments, finishRecordings, hasUnfinishedAttachments } from './controls/pendingAnswers';
export type * from './controls/types';
export type * from './form/types';
export type * from './platformServices';
export * from './surface';
export * from './who2022';

// A page that has this entry has the questionnaire with it.
const loaded = Promise.resolve(whoVa2022Instrument);

export const loadWhoVa2022Instrument = () => loaded;

export const loadWhoVa2022Language = async (_locale: string): Promise<LoadedLanguage> => ({
  locale: 'en',
  instrument: whoVa2022Instrument,
  uiTranslations: {},
});

export const WhoVaForm = createWhoVaWebForm(loadWhoVa2022Instrument);
