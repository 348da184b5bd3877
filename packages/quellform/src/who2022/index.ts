/** The built-in WHO 2022 questionnaire. */
export { type BuiltInTranslation, type TranslationPack, WHO_VA_2022_TRANSLATIONS } from './hindi';
export {
  createWhoVa2022Instrument,
  NARRATIVE_VOICE_HINT,
  PLACE_ADDRESS_HINTS,
  whoVa2022Instrument,
} from './instrument';
