/**
 * Further UI languages, and newer texts for the built-in ones, that a project server offers as packs. Only the pack of
 * the requested language is fetched; list and packs are kept on disk per server and asked for again by their version.
 */
import { useSyncExternalStore } from 'react';
import { requestRaw } from '../server/api';
import {
  dropUiPack,
  normalizeLocale,
  setServerUiLanguages,
  setUiPack,
  subscribeUiLanguages,
  type UiLanguage,
  uiLanguages,
  validPackStrings,
} from './i18n';
import type { TextTable } from './strings';
import { readStoredPack, writeStoredPack } from './uiPackStore';

export const UI_STRINGS_API = '/api/v1/ui-strings';

const REQUEST_TIMEOUT_MS = 15_000;
const VERSION = /^[0-9a-f]{64}$/;
const LANGUAGE_CODE = /^[a-z]{2,3}$/;
const LANGUAGE_TAG = /^[a-z]{2,3}(-[A-Za-z0-9]{2,8}){0,3}$/;
const MAX_NATIVE_NAME = 64;

/** The texts are checked when they are applied, not here. */
export interface UiPack {
  version: string;
  strings: unknown;
  /** For the questionnaire screens, by the form engine's own keys. */
  form: unknown;
}

type Json = Record<string, unknown>;
type FormTables = Readonly<Record<string, TextTable>>;

const appliedVersions = new Map<string, string>();
const formStrings = new Map<string, unknown>();
let revision = 0;
let lastMerge: { base: FormTables; reference: TextTable; revision: number; result: FormTables } | undefined;

const asObject = (value: unknown): Json =>
  typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as Json) : {};
const matches = (value: unknown, pattern: RegExp): value is string => typeof value === 'string' && pattern.test(value);

function parseUiLanguage(value: unknown): UiLanguage[] {
  const { locale, native_name: label, bcp47_tag: language, direction, version, reviewed } = asObject(value);
  const named =
    typeof label === 'string' && label.trim() !== '' && label.length <= MAX_NATIVE_NAME && !/[<>]/.test(label);
  if (!named || !matches(locale, LANGUAGE_CODE) || locale === 'en') return [];
  if (!matches(language, LANGUAGE_TAG) || !matches(version, VERSION)) return [];
  if (direction !== 'ltr' && direction !== 'rtl') return [];
  const level = typeof reviewed === 'number' && reviewed >= 0 && reviewed <= 1 ? reviewed : 0;
  return [{ code: locale, label, language, direction, reviewed: level, bundled: false, version }];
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

export function applyUiPack(code: string, pack: Partial<UiPack>): void {
  const version: unknown = pack.version;
  if (typeof version === 'string') {
    if (appliedVersions.get(code) === version) return;
    appliedVersions.set(code, version);
  } else {
    appliedVersions.delete(code);
  }
  formStrings.set(code, pack.form);
  revision += 1;
  setUiPack(code, pack.strings);
}

function withdrawUiPack(code: string): void {
  formStrings.delete(code);
  appliedVersions.delete(code);
  revision += 1;
  dropUiPack(code);
}

async function getJson(server: string, path: string, knownVersion: unknown): Promise<{ status: number; body: Json }> {
  const reply = await requestRaw(server, path, {
    background: true,
    timeoutMs: REQUEST_TIMEOUT_MS,
    ifNoneMatch: matches(knownVersion, VERSION) ? `"${knownVersion}"` : undefined,
  });
  return { status: reply.status, body: asObject(reply.body ? JSON.parse(reply.body) : undefined) };
}

export const serverSlug = (server: string) => server.toLowerCase().replace(/[^a-z0-9]+/g, '_') || 'same_origin';
/** The version of the pack that the server now offers for a language. */
const offeredVersion = (code: string) => uiLanguages().find((language) => language.code === code)?.version;

/** Brings language list and requested pack up to date. A failure leaves in force what was reached before it. */
export async function syncUiPacks(server: string, requested: string): Promise<void> {
  const slug = serverSlug(server);
  const packFile = (code: string) => `${slug}-${code}`;
  const storedPack = async (code: string) => parseUiPack(await readStoredPack(packFile(code)));

  const storedList = await readStoredPack(packFile('list'));
  setServerUiLanguages(true, parseUiLanguageList(storedList));
  const first = normalizeLocale(requested);
  const firstPack = offeredVersion(first) ? await storedPack(first) : undefined;
  if (firstPack) applyUiPack(first, firstPack);

  const list = await getJson(server, UI_STRINGS_API, asObject(storedList).version);
  if (list.status !== 304 && Array.isArray(list.body.languages)) {
    setServerUiLanguages(true, parseUiLanguageList(list.body));
    await writeStoredPack(packFile('list'), list.body);
    const named = new Set(list.body.languages.map((language) => asObject(language).locale));
    for (const code of [...formStrings.keys()].filter((code) => !named.has(code))) {
      withdrawUiPack(code);
      await writeStoredPack(packFile(code), {});
    }
  }

  const now = normalizeLocale(requested);
  const wanted = offeredVersion(now);
  if (!wanted) return;
  const known = now === first ? firstPack : await storedPack(now);
  if (known?.version === wanted) return applyUiPack(now, known);
  const path = `${UI_STRINGS_API}/${encodeURIComponent(now)}`;
  const reply = await getJson(server, path, known?.version);
  const pack = reply.status === 304 ? known : parseUiPack(reply.body);
  if (!pack) return;
  applyUiPack(now, pack);
  if (reply.status !== 304) await writeStoredPack(packFile(now), pack);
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
  for (const [code, strings] of formStrings) {
    const accepted = validPackStrings(strings, reference);
    if (Object.keys(accepted).length > 0) result[code] = { ...base[code], ...accepted };
  }
  lastMerge = { base, reference, revision, result };
  return result;
}
