/** The stored copy of an account's projects: what makes it complete and fresh, and reading it without the network. */
import { INSTRUMENT_CODE } from '../../definitions/definitionIdentity';
import { questionnaireLocales } from '../../language/i18n';
import { isFilledText, isRecord, isText } from '../../lib/guards';
import type { WebIntakeMode } from '../../model/access';
import type { FormOptions, ReferenceEntry, ReferencePack, ReferenceProject } from '../../model/referenceData';
import type { StoreHandle } from '../../model/storeHandle';
import { isSmartVaTarget } from '../../server/accessSummary';
import { setMeta } from '../../store/db/meta';

/** A questionnaire's translation into one language, as the server sends it. */
export type TranslationPack = Record<string, unknown>;

export interface StoredEntry extends ReferenceEntry {
  /** By locale; null where the server has none. Stored apart, but for packs of earlier versions. */
  translations?: Record<string, TranslationPack | null> | undefined;
}

export interface StoredReferencePack extends ReferencePack {
  projects: StoredEntry[];
  /** Which build's packs these are; another value, and the pack is downloaded again. */
  bundledInstrumentVersion: string;
  /** When it was last brought up to date, in milliseconds. */
  readyAt: number;
  translationsStored?: boolean | undefined;
}

export const PACK_VERSION = '2026081401';
/** Of a pack from which a withdrawn project was taken, until the next download. */
export const PARTIAL_PACK = 'partial';
export const REFERENCE_MAX_AGE_MS = 24 * 60 * 60_000;

const PACK = 'referenceData';
const INTAKE_MODES: readonly unknown[] = ['off', 'direct', 'death_register', 'both'] satisfies WebIntakeMode[];

export const isIntakeMode = (value: unknown): value is WebIntakeMode => INTAKE_MODES.includes(value);

/** The questionnaire that a project uses unless told otherwise. */
export function instrumentCodeOf({ form_options }: { form_options: FormOptions }): string {
  const types = Array.isArray(form_options.form_types) ? form_options.form_types : [];
  return types.find((type) => type?.is_default === true)?.instrument_code ?? INSTRUMENT_CODE;
}

/** English is part of the questionnaire itself. */
export const translatedLocales = ({ form_options }: { form_options: FormOptions }): string[] =>
  questionnaireLocales(form_options.available_locales)
    .map(({ code }) => code)
    .filter((code) => code !== 'en')
    .sort();

function isReferenceProject(value: unknown): value is ReferenceProject {
  if (!isRecord(value)) return false;
  const { project_id, project_name, web_intake_mode, sites, form_options, prefill_policy, smartva_targets } = value;
  const isSite = (site: unknown) =>
    isRecord(site) &&
    site.project_id === project_id &&
    isFilledText(site.site_id) &&
    (site.web_intake_mode === undefined || isIntakeMode(site.web_intake_mode));
  return (
    isFilledText(project_id) &&
    isText(project_name) &&
    isIntakeMode(web_intake_mode) &&
    Array.isArray(sites) &&
    sites.every(isSite) &&
    isRecord(form_options) &&
    isRecord(prefill_policy) &&
    [prefill_policy.direct, prefill_policy.units, prefill_policy.answer_fields].every(isRecord) &&
    Array.isArray(prefill_policy.locked_fields) &&
    (smartva_targets === undefined || (Array.isArray(smartva_targets) && smartva_targets.every(isSmartVaTarget)))
  );
}

export function validBootstrapShape(value: unknown): value is ReferencePack['bootstrap'] {
  if (!isRecord(value)) return false;
  const { user, instrument_version, projects } = value;
  return (
    isRecord(user) &&
    isText(user.user_id) &&
    isText(user.name) &&
    isText(instrument_version) &&
    Array.isArray(projects) &&
    projects.every(isReferenceProject) &&
    new Set(projects.map((project) => project.project_id)).size === projects.length
  );
}

/** Can this phone interview in every one of its projects? */
export const isCompatibleBootstrap = (value: unknown): value is ReferencePack['bootstrap'] =>
  validBootstrapShape(value) &&
  value.projects.length > 0 &&
  value.projects.every((project) => instrumentCodeOf(project) === INSTRUMENT_CODE);

export function isCompletePack(pack: StoredReferencePack | undefined): pack is StoredReferencePack {
  if (pack?.bundledInstrumentVersion !== PACK_VERSION || !Number.isFinite(pack.readyAt)) return false;
  if (!isCompatibleBootstrap(pack.bootstrap)) return false;
  return (
    pack.translationsStored === true ||
    pack.projects.every(({ project, translations = {} }) =>
      translatedLocales(project).every((locale) => Object.hasOwn(translations, locale)),
    )
  );
}

export const isFreshPack = ({ readyAt }: StoredReferencePack, now = Date.now()): boolean =>
  now >= readyAt && now < readyAt + REFERENCE_MAX_AGE_MS;

/** Screens ask for the pack at every turn, and parsing it takes longer than reading it. */
const parsedPacks = new WeakMap<StoreHandle, { text: string; pack: StoredReferencePack | undefined }>();

function parsePack(text: string): StoredReferencePack | undefined {
  try {
    const value: unknown = JSON.parse(text);
    const sound =
      isRecord(value) &&
      isRecord(value.bootstrap) &&
      Array.isArray(value.bootstrap.projects) &&
      Array.isArray(value.projects);
    return sound ? (value as unknown as StoredReferencePack) : undefined;
  } catch {
    return undefined;
  }
}

/** Complete or not. */
export async function readStoredPack(db: StoreHandle): Promise<StoredReferencePack | undefined> {
  const row = await db.getFirstAsync<{ value: string }>('SELECT value FROM meta WHERE key = ?', [PACK]);
  if (!row) return undefined;
  const known = parsedPacks.get(db);
  if (known?.text === row.value) return known.pack;
  const pack = parsePack(row.value);
  parsedPacks.set(db, { text: row.value, pack });
  return pack;
}

export const storePack = (db: StoreHandle, pack: StoredReferencePack): Promise<void> => setMeta(db, PACK, pack);

/** What callers get to see. */
export const exposedPack = ({ bootstrap, projects }: StoredReferencePack): ReferencePack => ({
  bootstrap,
  projects: projects.map(({ project, units }) => ({ project, units })),
});

/** The account's projects as last downloaded, however old; undefined until there is a complete copy. */
export async function getCachedReferenceData(db: StoreHandle): Promise<ReferencePack | undefined> {
  const pack = await readStoredPack(db);
  return isCompletePack(pack) ? exposedPack(pack) : undefined;
}
