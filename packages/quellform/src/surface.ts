/** What every entry of the package offers: the questionnaire engine without the built-in questionnaire itself. */
export { halfEntries } from './controls/pendingAnswers';
export {
  AttachmentProcessingError,
  type AttachmentValue,
  inspectRasterImage,
  isProcessedImageAttachment,
  isRetainedPdfAttachment,
  processImageAttachment,
  processInspectedImageAttachment,
  WHO_VA_ATTACHMENT_POLICY,
} from './engine/attachments';
export { type CompiledInstrument, compileInstrumentDefinition, ENGINE_VERSION } from './engine/definition';
export {
  createDraftId,
  createLocalStorageDraftStore,
  createWhoVaInitialDataFromPrefill,
  decodeWhoVaDraft,
  WHO_VA_DRAFT_KEY_PREFIX,
  WHO_VA_DRAFT_SCHEMA_VERSION,
  type WhoVaDraft,
  type WhoVaDraftStore,
  type WhoVaPrefill,
} from './engine/drafts';
export { evaluateExpression, parseExpression } from './engine/expression';
export {
  ENGLISH_UI_MESSAGE_TEMPLATES,
  ENGLISH_UI_MESSAGES,
  resolveUiMessages,
  type UiMessages,
  type UiMessageTemplates,
  type UiTranslations,
  WHO_VA_BUILT_IN_UI_TRANSLATIONS,
} from './engine/messages';
export {
  NATIONAL_ID_FIELD,
  reduceNationalId,
  reduceNationalIdAnswer,
  reduceNationalIdData,
} from './engine/nationalId';
export {
  applyCalculations,
  defaultAnswer,
  getQuestion,
  isQuestionRelevant,
  validateAnswer,
  validateSubmission,
  WHO_VA_FORM_VERSION,
  withoutRefusedAnswers,
} from './engine/rules';
export {
  createWhoVaSession,
  type GoToQuestionResult,
  type NextResult,
  type SessionOptions,
  type SessionSnapshot,
  type UniversalWhoVaSession,
} from './engine/session';
export {
  createWhoVaLanguageLoader,
  type InstrumentTranslation,
  type LoadedLanguage,
  localeCandidates,
  localeFromLanguageName,
  localizeText,
  WHO_VA_2022_LANGUAGES,
  withInstrumentTranslation,
  withInstrumentTranslations,
} from './engine/translations';
export type * from './engine/types';
export { narrativeLanguage } from './form/assists/assistRules';
export { loadWhoVa2022Instrument, loadWhoVa2022Language } from './loadInstrument';
export { defaultFormTheme, type FormTheme, FormThemeContext } from './theme/theme';
