/**
 * Turns UI text keys into what a screen shows, in the chosen UI language. Texts come from the built-in tables and,
 * laid over them, from language packs of the project server. Nothing is stored here: see uiPacks and the app state.
 */
import { isLocale } from '../lib/guards';
import { hindiTexts, loadHindiTexts } from './hindiTexts';
import { english, type TextTable } from './strings';

export interface UiLanguage {
  code: string;
  /** The language's own name, as pickers show it. */
  label: string;
  /** BCP-47 tag for dates and times. */
  language: string;
  direction: 'ltr' | 'rtl';
  /** 0 to 1, where 1 is fully reviewed; below that the texts are announced as machine-translated. */
  reviewed?: number | undefined;
  bundled: boolean;
  /** Of the server pack now offered for this language. */
  version?: string | undefined;
}

export type TextParams = Readonly<Record<string, unknown>>;

const ENGLISH: UiLanguage = {
  code: 'en',
  label: 'English',
  language: 'en-IN',
  direction: 'ltr',
  reviewed: 1,
  bundled: true,
};
const HINDI: UiLanguage = { code: 'hi', label: 'हिन्दी', language: 'hi-IN', direction: 'ltr', bundled: true };
const BUILT_IN: readonly UiLanguage[] = [ENGLISH, HINDI];

const MAX_PACK_TEXT = 16000;
const PLACEHOLDER = /\{([A-Za-z0-9_]+)\}/g;
// Texts are drawn as plain text; markup, script addresses and control characters in a pack are no translation.
// biome-ignore lint/suspicious/noControlCharactersInRegex: this is where they are kept out.
const UNSAFE_TEXT = /<[a-z!/?]|javascript:|data:|[\u0000-\u0008\u000b\u000c\u000e-\u001f\u007f]/i;

let requested = 'en';
let current = 'en';
let serverEnabled = false;
let serverList: readonly UiLanguage[] = [];
let languages: readonly UiLanguage[] = BUILT_IN;
const packs = new Map<string, TextTable>();
let packChanges = 0;
const observers = new Set<() => void>();

const own = (table: TextTable | undefined, key: string): string | undefined =>
  table && Object.hasOwn(table, key) ? table[key] : undefined;

const builtInTexts = (code: string): TextTable | undefined =>
  code === HINDI.code ? hindiTexts(rebuildLanguages) : undefined;

/** The text for a key in the current UI language; a key that no table has comes back as it is. */
export function t(key: string, params: TextParams = {}): string {
  return translate(current, key, params);
}

export function translate(locale: string | null | undefined, key: string, params: TextParams = {}): string {
  const code = normalizeLocale(locale);
  const text = own(packs.get(code), key) ?? own(builtInTexts(code), key) ?? own(english, key) ?? key;
  return text.replace(PLACEHOLDER, (placeholder, name: string) =>
    Object.hasOwn(params, name) ? String(params[name]) : placeholder,
  );
}

export const uiLocale = (): string => current;

/** For whatever keeps finished texts: another one with each language, and when a server's texts for it come later. */
export const uiTextsKey = (): string => `${current} ${packChanges}`;

/** The locale last asked for, even if no language offers it yet. */
export const requestedUiLocale = (): string => requested;

/** Observers are not told: the caller has the code that is now current. */
export function setUiLocale(locale: string | null | undefined): string {
  requested = locale ?? '';
  current = normalizeLocale(locale);
  return current;
}

/** For a browser, which has only English from the start: whoever waits for this first never shows English instead. */
export async function loadUiTexts(locale: string): Promise<void> {
  if (normalizeLocale(locale) === HINDI.code) await loadHindiTexts();
}

export function normalizeLocale(locale: string | null | undefined): string {
  const wanted = (locale ?? '').trim().toLowerCase().replaceAll('_', '-');
  const base = wanted.split('-', 1)[0];
  const offered = (code: string | undefined) => languages.some((language) => language.code === code);
  if (offered(wanted)) return wanted;
  return base !== undefined && offered(base) ? base : 'en';
}

export const uiLanguages = (): readonly UiLanguage[] => languages;

/** The observer is called whenever the language list, a pack or, through them, the current locale may have changed. */
export function subscribeUiLanguages(observer: () => void): () => void {
  observers.add(observer);
  return () => {
    observers.delete(observer);
  };
}

export function setServerUiLanguages(enabled: boolean, list?: readonly UiLanguage[]): void {
  serverEnabled = enabled;
  if (list) serverList = list;
  rebuildLanguages();
}

function rebuildLanguages(): void {
  const offered = serverEnabled ? serverList.filter((language) => language.direction === 'ltr') : [];
  const builtIn = BUILT_IN.map((language) => {
    const update = offered.find((entry) => entry.code === language.code);
    return update ? { ...language, reviewed: update.reviewed, version: update.version } : language;
  });
  languages = [...builtIn, ...offered.filter(({ code }) => !BUILT_IN.some((language) => language.code === code))];
  current = normalizeLocale(requested);
  for (const observer of [...observers]) observer();
}

const placeholderSet = (text: string): string =>
  [...new Set(Array.from(text.matchAll(PLACEHOLDER), (match) => match[1]))].sort().join(',');

/** The entries of a downloaded table that may stand in for the reference's texts; the others are left out silently. */
export function validPackStrings(candidate: unknown, reference: TextTable): TextTable {
  if (typeof candidate !== 'object' || candidate === null || Array.isArray(candidate)) return {};
  return Object.fromEntries(
    Object.entries(candidate).filter(([key, text]) => {
      const original = own(reference, key);
      return (
        original !== undefined &&
        typeof text === 'string' &&
        text.trim() !== '' &&
        text.length <= MAX_PACK_TEXT &&
        !UNSAFE_TEXT.test(text) &&
        placeholderSet(text) === placeholderSet(original)
      );
    }),
  );
}

export function setUiPack(code: string, strings: unknown): TextTable {
  const accepted = validPackStrings(strings, english);
  packs.set(code, accepted);
  packChanges += 1;
  rebuildLanguages();
  return accepted;
}

export function dropUiPack(code: string): void {
  packs.delete(code);
  packChanges += 1;
  rebuildLanguages();
}

/** The tag for formatting dates and times in a UI language, the current one if none is named. */
export function uiLanguageTag(locale: string = current): string {
  const code = normalizeLocale(locale);
  return languages.find((language) => language.code === code)?.language ?? ENGLISH.language;
}

/** Whether a text is one of the app's own, unfilled: such a text holds nothing private and may be logged. */
export function uiTextKnown(text: string): boolean {
  const holds = (table: TextTable) => Object.values(table).includes(text);
  return holds(english) || holds(hindiTexts()) || [...packs.values()].some(holds);
}

type QuestionnaireLanguages = readonly { code: string }[];

export const questionnaireLocales = <Language extends { code: string }>(
  list: readonly Language[] | null | undefined,
): Language[] => [...(list ?? [])];

/** The wanted language if the questionnaire has it, else English, else its first. */
export function questionnaireDefault(list: QuestionnaireLanguages | null | undefined, preferred?: string): string {
  if (!list) return 'en';
  if (list.length === 0) throw new Error('questionnaire_language_not_enabled');
  const enabled = (code: string | undefined) => list.find((language) => language.code === code)?.code;
  return enabled(preferred) || enabled('en') || list[0]?.code || 'en';
}

/**
 * The questionnaire language an interview starts in. English is what projects have that ask for none: it gives way to
 * the language that the user has chosen.
 */
export function firstInterviewLocale(options: {
  available_locales?: QuestionnaireLanguages | undefined;
  default_locale?: string | undefined;
}): string {
  const { default_locale: wanted = 'en' } = options;
  return questionnaireDefault(options.available_locales, wanted === 'en' ? current : wanted);
}

/** The app follows an open questionnaire's language, unless that is English for want of the user's own. */
export const uiLocaleBeside = (locale: string, list: QuestionnaireLanguages | null | undefined): string =>
  locale === 'en' && !list?.some(({ code }) => code === current) ? current : locale;

export const isLocaleCode = isLocale;
