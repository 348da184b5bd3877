/** Puts the form's own texts together for a locale and fills their placeholders. */
import { ENGLISH_UI_MESSAGE_TEMPLATES, type UiMessageKey, type UiTranslations } from './messageTexts';
import { localeCandidates, localeForm } from './translations';

export {
  ENGLISH_UI_MESSAGE_TEMPLATES,
  type UiMessageTemplates,
  type UiTranslations,
  WHO_VA_BUILT_IN_UI_TRANSLATIONS,
} from './messageTexts';

/** The texts that take values, each with its placeholders in the order in which it takes them. */
const PARAMETERS = {
  sectionProgress: ['current', 'total'],
  sectionsDone: ['count'],
  sectionsRemaining: ['count'],
  answeredQuestions: ['count'],
  problemsCount: ['count'],
  draftSaved: ['id'],
  draftId: ['id'],
  required: ['label'],
  invalidType: ['name', 'dataType'],
  invalidChoice: ['name'],
  invalidConstraint: ['name'],
  invalidDate: ['format', 'example'],
  replaceAttachment: ['kind'],
  openAttachment: ['kind'],
  chooseAttachment: ['kind'],
  removeAttachment: ['kind'],
  confirmRemoveAttachment: ['kind'],
  keepAttachment: ['kind'],
  problemHiddenBy: ['question'],
  assistMismatch: ['suggested', 'entered'],
  assistRange: ['from', 'to'],
  assistAbout: ['value'],
  fixToNeonate: ['days'],
  fixToChild: ['days'],
  fixToAdult: ['years'],
} as const satisfies Partial<Record<UiMessageKey, readonly string[]>>;

type Parametric = typeof PARAMETERS;
type Values<Names extends readonly string[]> = { [Index in keyof Names]: string | number };

/** A text for every key, or a function that fills it where the text takes values. */
export type UiMessages = { [Key in Exclude<UiMessageKey, keyof Parametric>]: string } & {
  [Key in keyof Parametric]: (...values: Values<Parametric[Key]>) => string;
};

const formatter =
  (template: string, parameters: readonly string[]) =>
  (...values: unknown[]): string =>
    template.replace(/\{([^}]+)\}/g, (placeholder, name: string) => {
      const index = parameters.indexOf(name);
      return index < 0 ? placeholder : String(values[index]);
    });

/** The texts of the locale, else of its primary language, else of "en" in the translations, else English. */
export const resolveUiMessages = (locale: string, translations: UiTranslations = {}): UiMessages => {
  const templates: Record<string, string> = { ...ENGLISH_UI_MESSAGE_TEMPLATES };
  for (const candidate of [...localeCandidates(locale)].reverse()) {
    const code = Object.keys(translations).find((key) => localeForm(key) === candidate);
    if (code === undefined) continue;
    for (const [key, text] of Object.entries(translations[code] ?? {})) {
      if (typeof text === 'string') templates[key] = text;
    }
  }
  const formatters = Object.entries(PARAMETERS).map(([key, parameters]) => [
    key,
    formatter(templates[key] ?? '', parameters),
  ]);
  return { ...templates, ...Object.fromEntries(formatters) } as UiMessages;
};

export const ENGLISH_UI_MESSAGES: UiMessages = resolveUiMessages('en');
