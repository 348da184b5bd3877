/** Picks a questionnaire text for a locale, and lays the texts of further languages over a questionnaire. */
import type { UiMessageTemplates, UiTranslations } from './messageTexts';
import type { ChoiceRecord, InstrumentDefinition, LocalizedText, QuestionRecord, SectionRecord } from './types';

interface QuestionTranslation {
  label?: string;
  hint?: string;
  guidance?: string;
  constraintMessage?: string;
  /** Choice value to its label. */
  choices?: Record<string, string>;
}

/** One locale's questionnaire texts, by section and question name. */
export interface InstrumentTranslation {
  sections?: Record<string, string>;
  questions?: Record<string, QuestionTranslation>;
}

export interface LanguageFile {
  locale: string;
  instrument: InstrumentTranslation;
  ui?: Partial<UiMessageTemplates>;
}

export type LanguageModule = LanguageFile | { default: LanguageFile };

export interface LoadedLanguage {
  locale: string;
  instrument: InstrumentDefinition;
  uiTranslations: UiTranslations;
}

/** The languages of the built-in questionnaire. */
export const WHO_VA_2022_LANGUAGES: readonly { locale: string; label: string }[] = [{ locale: 'en', label: 'English' }];

const DEFAULT_CACHED_LANGUAGES = 2;

/** The form in which locale codes are compared. */
export const localeForm = (code: string): string => code.replaceAll('_', '-').toLowerCase();

/** The language of a locale code without its region: "en" of "en_GB". */
export const primaryLanguage = (locale: string): string => localeForm(locale.trim()).split('-')[0] ?? '';

const candidateLists = new Map<string, readonly string[]>();

/** The codes to try for a locale, best first: "hi_IN" gives "hi-in", "hi", "en". */
export const localeCandidates = (locale: string): readonly string[] => {
  const code = localeForm(locale.trim());
  let candidates = candidateLists.get(code);
  if (!candidates) {
    candidates = [...new Set([code, primaryLanguage(code), 'en'])].filter((entry) => entry !== '');
    candidateLists.set(code, candidates);
  }
  return candidates;
};

/** The locale code that ends a language name: "English (en)" gives "en". */
export const localeFromLanguageName = (name: string): string | undefined => {
  const code = /\(([A-Za-z0-9_-]+)\)\s*$/.exec(name)?.[1];
  return code === undefined ? undefined : localeForm(code);
};

export const localizeText = (texts: LocalizedText | undefined, locale: string, fallback = ''): string => {
  if (!texts) return fallback;
  for (const candidate of localeCandidates(locale)) {
    const text = own(texts, candidate);
    if (text) return text;
  }
  return Object.values(texts).find((text) => text) ?? fallback;
};

/** The English wording of a translated text; empty where the text is English itself or has no translation. */
export const englishBeside = (texts: LocalizedText | undefined, locale: string): string => {
  const english = texts?.en ?? '';
  return primaryLanguage(locale) === 'en' || english === localizeText(texts, locale) ? '' : english;
};

/** Adds one locale's texts to a copy of the definition; records that get no text are shared with the original. */
export const withInstrumentTranslation = (
  definition: InstrumentDefinition,
  locale: string,
  translation: InstrumentTranslation,
): InstrumentDefinition => withInstrumentTranslations(definition, { [locale]: translation });

export const withInstrumentTranslations = (
  definition: InstrumentDefinition,
  translations: Record<string, InstrumentTranslation>,
): InstrumentDefinition => {
  const byLocale = Object.entries(translations).map(([locale, texts]) => [localeForm(locale), texts] as const);
  return {
    ...definition,
    sections: definition.sections.map((section) =>
      byLocale.reduce((record, [locale, { sections }]) => translatedSection(record, locale, sections), section),
    ),
    questions: definition.questions.map((question) =>
      byLocale.reduce((record, [locale, { questions }]) => translatedQuestion(record, locale, questions), question),
    ),
  };
};

const translatedSection = (
  section: SectionRecord,
  locale: string,
  titles: InstrumentTranslation['sections'],
): SectionRecord => {
  const title = own(titles, section.name);
  return title ? { ...section, label: { ...section.label, [locale]: title } } : section;
};

const translatedQuestion = (
  question: QuestionRecord,
  locale: string,
  translations: InstrumentTranslation['questions'],
): QuestionRecord => {
  const translation = own(translations, question.name);
  if (!translation) return question;
  const changes: Partial<QuestionRecord> = {};
  for (const member of ['label', 'hint', 'guidance', 'constraintMessage'] as const) {
    const text = translation[member];
    if (text) changes[member] = { ...question[member], [locale]: text };
  }
  if (translation.constraintMessage && question.validation) {
    // The metadata repeats the question's message, and compiling compares the two.
    const constraintMessage = { ...question.validation.constraintMessage, [locale]: translation.constraintMessage };
    changes.validation = { ...question.validation, constraintMessage };
  }
  const choices = question.choices?.map((choice) => translatedChoice(choice, locale, translation.choices));
  if (choices?.some((choice, index) => choice !== question.choices?.[index])) changes.choices = choices;
  return Object.keys(changes).length > 0 ? { ...question, ...changes } : question;
};

const translatedChoice = (choice: ChoiceRecord, locale: string, labels: QuestionTranslation['choices']) => {
  const label = own(labels, choice.value);
  return label ? { ...choice, label: { ...choice.label, [locale]: label } } : choice;
};

/** Names come from questionnaires and files, so what a record merely inherits does not count. */
function own<Value>(record: Record<string, Value> | undefined, name: string): Value | undefined {
  return record && Object.hasOwn(record, name) ? record[name] : undefined;
}

/**
 * Loads languages on demand and keeps the most recently used ones. Loads of one language at the same time share one
 * result; a failed load is forgotten, so that the next one tries again.
 */
export const createWhoVaLanguageLoader = (
  definition: InstrumentDefinition,
  loaders: Record<string, () => Promise<LanguageModule>>,
  options: { maxCachedLanguages?: number } = {},
): ((locale: string) => Promise<LoadedLanguage>) => {
  const size = Math.max(1, Math.trunc(options.maxCachedLanguages ?? DEFAULT_CACHED_LANGUAGES));
  const cache = new Map<string, Promise<LoadedLanguage>>();

  const load = async (locale: string): Promise<LoadedLanguage> => {
    for (const candidate of localeCandidates(locale)) {
      const loader = Object.entries(loaders).find(([key]) => localeForm(key) === candidate)?.[1];
      if (!loader) continue;
      const file = checkedLanguageFile(await loader());
      const code = localeForm(file.locale.trim());
      return {
        locale: code,
        instrument: withInstrumentTranslation(definition, code, file.instrument),
        uiTranslations: file.ui ? { [code]: file.ui } : {},
      };
    }
    return { locale: 'en', instrument: definition, uiTranslations: {} };
  };

  return (locale) => {
    const key = localeCandidates(locale)[0] ?? 'en';
    const cached = cache.get(key);
    if (cached !== undefined) {
      cache.delete(key);
      cache.set(key, cached);
      return cached;
    }
    const loading = load(locale).catch((failure: unknown) => {
      if (cache.get(key) === loading) cache.delete(key);
      throw failure;
    });
    cache.set(key, loading);
    for (const oldest of cache.keys()) {
      if (cache.size <= size) break;
      cache.delete(oldest);
    }
    return loading;
  };
};

const checkedLanguageFile = (module: LanguageModule): LanguageFile => {
  const file = 'default' in module ? module.default : module;
  if (typeof file?.locale !== 'string' || typeof file.instrument !== 'object' || !file.instrument) {
    throw new Error('The language file needs a locale and the questionnaire texts.');
  }
  return file;
};
