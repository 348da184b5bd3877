/**
 * Further UI languages, and newer texts for the built-in ones, that a project server offers as packs. Only the pack of
 * the requested language is fetched; list and packs are kept on disk per server and asked for again by their version.
 */
import { useSyncExternalStore } from 'react';
import {
  dropUiPack,
  normalizeLocale,
  setServerUiLanguages,
  setUiPack,
  subscribeUiLanguages,
  type UiLanguage,
  uiLanguages,
  validPackStrings,
} from '../language/i18n';
import type { TextTable } from '../language/strings';
import { isRecord, type JsonObject } from '../lib/guards';
import { requestRaw } from './api';
import { readStoredPack, writeStoredPack } from './uiPackStore';

export const UI_STRINGS_API = '/api/v1/ui-strings';

const REQUEST_TIMEOUT_MS = 15_000;
const VERSION = /^[0-9a-f]{64}$/;
const LANGUAGE_CODE = /^[a-z]{2,3}$/;
const LANGUAGE_TAG = /^[a-z]{2,3}(-[A-Za-z0-9]{2,8}){0,3}$/;
const MAX_NATIVE_NAME = 64;

/** The texts are checked when they are applied, not here. */
export interface UiPack {
  /** 64 lower-case hex digits, also in the list of languages: what has another version is left out. */
  version: string;
  strings: unknown;
  /** For the questionnaire screens, by the form engine's own keys. */
  form: unknown;
}

type FormTables = Readonly<Record<string, TextTable>>;

/** By language code, in the order in which they were first applied. */
const applied = new Map<string, Pick<UiPack, 'version' | 'form'>>();
let revision = 0;
let lastMerge: { base: FormTables; reference: TextTable; revision: number; result: FormTables } | undefined;

const asObject = (value: unknown): JsonObject => (isRecord(value) ? value : {});
const matches = (value: unknown, pattern: RegExp): value is string => typeof value === 'string' && pattern.test(value);

/** A tag of the right form, such as "ta-IND", can still be none: then no screen with a date could be rendered. */
function dateTag(tag: string, code: string): string {
  try {
    Intl.getCanonicalLocales(tag);
    return tag;
  } catch {
    return code;
  }
}

function parseUiLanguage(value: unknown): UiLanguage[] {
  const { locale, native_name: label, bcp47_tag: language, direction, version, reviewed } = asObject(value);
  const named =
    typeof label === 'string' && label.trim() !== '' && label.length <= MAX_NATIVE_NAME && !/[<>]/.test(label);
  if (!named || !matches(locale, LANGUAGE_CODE) || locale === 'en') return [];
  if (!matches(language, LANGUAGE_TAG) || !matches(version, VERSION)) return [];
  if (direction !== 'ltr' && direction !== 'rtl') return [];
  const level = typeof reviewed === 'number' && reviewed >= 0 && reviewed <= 1 ? reviewed : 0;
  const tag = dateTag(language, locale);
  return [{ code: locale, label, language: tag, direction, reviewed: level, bundled: false, version }];
}

/** The languages of a server's list; entries that break a rule are left out. */
export function parseUiLanguageList(body: unknown): UiLanguage[] {
  const { languages } = asObject(body);
  return Array.isArray(languages) ? languages.flatMap(parseUiLanguage) : [];
}

function parseUiPack(body: unknown): UiPack | undefined {
  const { version, strings, form } = asObject(body);
  return matches(version, VERSION) ? { version, strings: asObject(strings), form: asObject(form) } : undefined;
}

export function applyUiPack(code: string, { version, strings, form }: UiPack): void {
  if (applied.get(code)?.version === version) return;
  applied.set(code, { version, form });
  revision += 1;
  setUiPack(code, strings);
}

function withdrawUiPack(code: string): void {
  applied.delete(code);
  revision += 1;
  dropUiPack(code);
}

async function getJson(
  server: string,
  path: string,
  knownVersion: unknown,
): Promise<{ status: number; body: JsonObject }> {
  const reply = await requestRaw(server, path, {
    background: true,
    timeoutMs: REQUEST_TIMEOUT_MS,
    ifNoneMatch: matches(knownVersion, VERSION) ? `"${knownVersion}"` : undefined,
  });
  return { status: reply.status, body: asObject(reply.body ? JSON.parse(reply.body) : undefined) };
}

const packFile = (server: string, name: string) =>
  `${server.toLowerCase().replace(/[^a-z0-9]+/g, '_') || 'same_origin'}-${name}`;
const storedPack = async (server: string, code: string) => parseUiPack(await readStoredPack(packFile(server, code)));

/** The version of the pack that the server now offers for a language. */
const offeredVersion = (code: string) => uiLanguages().find((language) => language.code === code)?.version;

/** Puts in force what the server gave last time: its languages and the requested one's pack. Nothing to read is no failure. */
export async function applyStoredUiPack(server: string, requested: string) {
  const list = await readStoredPack(packFile(server, 'list'));
  setServerUiLanguages(true, parseUiLanguageList(list));
  const code = normalizeLocale(requested);
  const pack = offeredVersion(code) ? await storedPack(server, code) : undefined;
  if (pack) applyUiPack(code, pack);
  return { listVersion: asObject(list).version, code, pack };
}

/** Brings language list and requested pack up to date. A failure leaves in force what was reached before it. */
export async function syncUiPacks(server: string, requested: string): Promise<void> {
  const stored = await applyStoredUiPack(server, requested);

  const list = await getJson(server, UI_STRINGS_API, stored.listVersion);
  if (list.status !== 304 && Array.isArray(list.body.languages)) {
    setServerUiLanguages(true, parseUiLanguageList(list.body));
    await writeStoredPack(packFile(server, 'list'), list.body);
    const named = new Set(list.body.languages.map((language) => asObject(language).locale));
    for (const code of [...applied.keys()].filter((code) => !named.has(code))) {
      withdrawUiPack(code);
      await writeStoredPack(packFile(server, code), {});
    }
  }

  const now = normalizeLocale(requested);
  const wanted = offeredVersion(now);
  if (!wanted) return;
  const known = now === stored.code ? stored.pack : await storedPack(server, now);
  if (known?.version === wanted) return applyUiPack(now, known);
  const path = `${UI_STRINGS_API}/${encodeURIComponent(now)}`;
  const reply = await getJson(server, path, known?.version);
  const pack = reply.status === 304 ? known : parseUiPack(reply.body);
  if (!pack) return;
  applyUiPack(now, pack);
  if (reply.status !== 304) await writeStoredPack(packFile(server, now), pack);
}

export function offerBundledUiLanguagesOnly(): void {
  setServerUiLanguages(false, []);
}

export const useUiLanguages = (): readonly UiLanguage[] =>
  useSyncExternalStore(subscribeUiLanguages, uiLanguages, uiLanguages);

const formPackRevision = () => revision;

/** Changes whenever `formUiTranslations` may give something new. */
export const useFormPackRevision = (): number =>
  useSyncExternalStore(subscribeUiLanguages, formPackRevision, formPackRevision);

/**
 * The form engine's texts with those of the applied packs laid over them. The same object comes back while nothing
 * changed, because the questionnaire screens cache by it.
 */
export function formUiTranslations(base: FormTables, reference: TextTable): FormTables {
  if (lastMerge?.base === base && lastMerge.reference === reference && lastMerge.revision === revision) {
    return lastMerge.result;
  }
  const result: Record<string, TextTable> = { ...base };
  for (const [code, { form }] of applied) {
    const accepted = validPackStrings(form, reference);
    if (Object.keys(accepted).length > 0) result[code] = { ...base[code], ...accepted };
  }
  lastMerge = { base, reference, revision, result };
  return result;
}
