/**
 * The questionnaire in other languages, in the form in which project servers send their translations. The texts are
 * loaded when somebody asks for them.
 */

export interface TranslationPack {
  instrument_code: string;
  locale: string;
  version: number;
  /** By the name of a question or section. */
  questions: Record<string, { label?: string; hint?: string; guidance_hint?: string; constraint_message?: string }>;
  /** By the name of the choice list and the choice's value, joined by "/". */
  choices: Record<string, { label?: string }>;
}

export interface BuiltInTranslation {
  /** The language's name in its own script. */
  label: string;
  version: number;
  /** Nothing that a form shows by default stays in English. */
  complete: boolean;
  load: () => Promise<TranslationPack>;
}

export const WHO_VA_2022_TRANSLATIONS = {
  instrument_code: 'WHO_2022_VA',
  locales: {
    hi: {
      label: 'हिन्दी',
      version: 7,
      complete: true,
      load: async () => (await import('./hindi.json')).default as TranslationPack,
    },
  } satisfies Record<string, BuiltInTranslation>,
};
