/** Finds the translation of a project's questionnaire: in memory, in the store, on the server, in this order. */
import { authedRequest } from '../../accounts/authedRequest';
import { isRecord } from '../../lib/guards';
import { isMissing } from '../../model/errors';
import type { ReferencePack } from '../../model/referenceData';
import type { StoreHandle } from '../../model/storeHandle';
import { isOutOfReach } from '../../server/network';
import { getMeta, projectMetaKey, setMeta } from '../../store/db/meta';
import { instrumentCodeOf, isCompletePack, readStoredPack, type TranslationPack } from './referencePack';

type Version = number | null | undefined;

/** The translations of the language that forms are opened in; null for one that the server does not have. */
interface Memory {
  locale: string;
  entries: Map<string, TranslationPack | null>;
}

const LAST_LOCALE = 'last-form-locale';
const memories = new WeakMap<StoreHandle, Memory>();

/** The current version of a project's translation. */
export const versionOf = (
  { form_options }: ReferencePack['projects'][number]['project'],
  locale: string,
): number | undefined => form_options.translation_versions?.[locale];

export const translationKey = (instrumentCode: string, locale: string, version: Version): string =>
  `translations:${instrumentCode}:${locale}:${version ?? '?'}`;

const memoryKey = (projectId: string, key: string) => `${projectId}:${key}`;

function remember(db: StoreHandle, locale: string, key: string, pack: TranslationPack | null): void {
  let memory = memories.get(db);
  if (memory?.locale !== locale) {
    memory = { locale, entries: new Map() };
    memories.set(db, memory);
  }
  memory.entries.set(key, pack);
}

const storedTranslation = (db: StoreHandle, projectId: string, key: string): Promise<TranslationPack | undefined> =>
  getMeta(db, key, projectId);

/** The stored translation, else the server's. Null when the server has none, undefined when it could not be asked. */
export async function fetchTranslation(
  accountId: string,
  db: StoreHandle,
  projectId: string,
  instrumentCode: string,
  locale: string,
  version: Version,
): Promise<TranslationPack | null | undefined> {
  const stored = await storedTranslation(db, projectId, translationKey(instrumentCode, locale, version));
  if (stored) return stored;
  const [code, language, project] = [instrumentCode, locale, projectId].map(encodeURIComponent);
  const path = `/api/v1/instruments/${code}/translations/${language}?project_id=${project}`;
  try {
    const { body } = await authedRequest(accountId, path, { projectId });
    return isRecord(body) && Object.keys(body).length > 0 ? body : null;
  } catch (error) {
    if (isMissing(error)) return null;
    // Nobody waits at a family's door, or for a project, until the server has restarted or the connection is better.
    if (isOutOfReach(error)) return undefined;
    throw error;
  }
}

/** For want of the current version: an earlier wording is better than English. */
async function newestStored(
  db: StoreHandle,
  projectId: string,
  instrumentCode: string,
  locale: string,
): Promise<TranslationPack | null> {
  const prefix = projectMetaKey(projectId, `translations:${instrumentCode}:${locale}:`);
  const row = await db.getFirstAsync<{ value: string }>(
    'SELECT value FROM meta WHERE substr(key, 1, length(?)) = ? ORDER BY length(key) DESC, key DESC',
    [prefix, prefix],
  );
  return row && (JSON.parse(row.value) as TranslationPack);
}

/** What packs of earlier versions carry in themselves. */
async function translationInPack(
  db: StoreHandle,
  projectId: string,
  instrumentCode: string,
  locale: string,
  version: Version,
): Promise<TranslationPack | null | undefined> {
  const pack = await readStoredPack(db);
  if (!isCompletePack(pack)) return undefined;
  const entry = pack.projects.find(({ project }) => project.project_id === projectId);
  if (!entry?.translations || !Object.hasOwn(entry.translations, locale)) return undefined;
  const current = translationKey(instrumentCodeOf(entry.project), locale, versionOf(entry.project, locale));
  return current === translationKey(instrumentCode, locale, version) ? entry.translations[locale] : undefined;
}

/** Null when there is no translation, or none can be had now. */
export async function translationsFor(
  accountId: string,
  db: StoreHandle,
  projectId: string,
  instrumentCode: string,
  locale: string,
  version: Version,
): Promise<TranslationPack | null> {
  if (locale === 'en') return null;
  const key = translationKey(instrumentCode, locale, version);
  const inMemory = memoryKey(projectId, key);
  const memory = memories.get(db);
  const known = memory?.locale === locale ? memory.entries.get(inMemory) : undefined;
  if (known !== undefined) return known;

  let pack: TranslationPack | null | undefined =
    (await storedTranslation(db, projectId, key)) ??
    (await translationInPack(db, projectId, instrumentCode, locale, version));
  if (!pack) {
    pack = await fetchTranslation(accountId, db, projectId, instrumentCode, locale, version);
    if (pack) await setMeta(db, key, pack, projectId);
  }
  // A lost connection says nothing about the translation: the next form asks again.
  if (pack === undefined) return newestStored(db, projectId, instrumentCode, locale);
  remember(db, locale, inMemory, pack);
  return pack;
}

async function rememberFormLocale(db: StoreHandle, locale: string): Promise<void> {
  if (memories.get(db)?.locale === locale || (await getMeta(db, LAST_LOCALE)) === locale) return;
  await setMeta(db, LAST_LOCALE, locale);
}

/** For one interview, which keeps the version that it was begun with as long as the phone has it. */
export async function translationsForDraft(
  accountId: string,
  db: StoreHandle,
  projectId: string,
  instrumentCode: string,
  locale: string,
  draftVersion: Version,
  currentVersion: Version,
): Promise<TranslationPack | null> {
  await rememberFormLocale(db, locale).catch(() => {});
  if (locale === 'en') return null;
  if (typeof draftVersion === 'number' && draftVersion !== currentVersion) {
    const own = await storedTranslation(db, projectId, translationKey(instrumentCode, locale, draftVersion));
    if (own) return own;
  }
  return translationsFor(accountId, db, projectId, instrumentCode, locale, currentVersion);
}

/** Reads the translations of the last form's language ahead of the next form. */
export async function preloadLastFormLocale(db: StoreHandle, pack: ReferencePack | null | undefined): Promise<void> {
  const locale = await getMeta(db, LAST_LOCALE);
  if (typeof locale !== 'string' || locale === 'en') return;
  for (const { project } of pack?.projects ?? []) {
    const key = translationKey(instrumentCodeOf(project), locale, versionOf(project, locale));
    const stored = await storedTranslation(db, project.project_id, key);
    if (stored) remember(db, locale, memoryKey(project.project_id, key), stored);
  }
}
