// The questionnaire's built-in translations, for interviews without a server that sends them.
import {
  type BuiltInTranslation,
  type TranslationPack,
  WHO_VA_2022_TRANSLATIONS,
} from '@corvelle/quellform/who2022/translations';
import type { StoreHandle } from '../model/storeHandle';
import { getMeta, setMeta } from '../store/db/meta';
import { translationKey } from '../sync/reference/questionnaireTranslations';

interface StandaloneTranslations {
  translations: TranslationPack | null;
  /** Some texts stay in English. */
  partial: boolean;
}

function builtIn(locale: string): BuiltInTranslation | undefined {
  const locales: Record<string, BuiltInTranslation> = WHO_VA_2022_TRANSLATIONS.locales;
  return Object.hasOwn(locales, locale) ? locales[locale] : undefined;
}

export const standaloneTranslationVersion = (locale: string): number | undefined => builtIn(locale)?.version;

/**
 * The translation of the version that the interview was begun with, or else the current one. The current one is stored, so
 * that the interview still finds it after an update of the app has brought another.
 */
export async function standaloneTranslationsForDraft(
  db: StoreHandle,
  projectId: string,
  instrumentCode: string,
  locale: string,
  version?: number | null,
): Promise<StandaloneTranslations> {
  const pack = instrumentCode === WHO_VA_2022_TRANSLATIONS.instrument_code ? builtIn(locale) : undefined;
  if (!pack) return { translations: null, partial: locale !== 'en' };
  const wanted = version ?? pack.version;
  const key = translationKey(instrumentCode, locale, wanted);
  if (wanted !== pack.version) {
    const stored = (await getMeta<TranslationPack>(db, key, projectId)) ?? null;
    return { translations: stored, partial: !stored || !pack.complete };
  }
  const translations = await pack.load();
  await setMeta(db, key, translations, projectId);
  return { translations, partial: !pack.complete };
}
