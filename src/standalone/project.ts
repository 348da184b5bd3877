// Standalone work has no server that describes its project and serves its questionnaire: the app itself does both here.
import { WHO_VA_2022_TRANSLATIONS } from '@corvelle/quellform/who2022/translations';
import { builtInQuestionnaire } from '../definitions/builtInQuestionnaire';
import type { ResolvedDefinition } from '../definitions/formDefinitionRuntime';
import { addInterviewLanguages, type InterviewLanguage } from '../definitions/projectInstrument';
import { type DefinitionPin, PinnedDefinitionError, readDefinitionPin } from '../model/draft';
import type { ReferenceProject } from '../model/referenceData';
import { sha256Hex } from '../platform/crypto';

export const STANDALONE_ID_PREFIX = 'standalone-';
export const STANDALONE_SITE_ID = 'standalone';
export const STANDALONE_INSTRUMENT_CODE = WHO_VA_2022_TRANSLATIONS.instrument_code;
/** An older record is marked as one that needs a backup. */
export const STANDALONE_AGE_WARNING_DAYS = 30;
export const BACKUP_REMINDER_DAYS = 7;
export const STANDALONE_DEFAULT_EXTENSIONS: readonly string[] = ['medical_records', 'death_summary'];
export const STANDALONE_SMARTVA_DEFAULTS = { hce: true, freetext: true } as const;

export const STANDALONE_QUESTIONNAIRE_LOCALES: readonly { code: string; label: string }[] = [
  { code: 'en', label: 'English' },
  ...Object.entries(WHO_VA_2022_TRANSLATIONS.locales).map(([code, { label }]) => ({ code, label })),
];

export const standaloneUserId = (deviceUuid: string): string => STANDALONE_ID_PREFIX + deviceUuid;

/** A standalone account has one project, named like the account. */
export const standaloneProjectId = (userId: string): string => userId;

export const isStandaloneId = (value: unknown): value is string =>
  typeof value === 'string' && value.startsWith(STANDALONE_ID_PREFIX);

/** The project as a server would describe it. */
export const standaloneProject = (projectId: string): ReferenceProject => ({
  project_id: projectId,
  project_name: 'Standalone',
  web_intake_mode: 'direct',
  sites: [{ project_id: projectId, site_id: STANDALONE_SITE_ID }],
  form_options: {
    enabled_extensions: [...STANDALONE_DEFAULT_EXTENSIONS],
    form_types: [{ instrument_code: STANDALONE_INSTRUMENT_CODE, is_default: true }],
    available_locales: [...STANDALONE_QUESTIONNAIRE_LOCALES],
    default_locale: 'en',
    translation_versions: Object.fromEntries(
      Object.entries(WHO_VA_2022_TRANSLATIONS.locales).map(([code, { version }]) => [code, version]),
    ),
  },
  prefill_policy: {},
});

type StandaloneDefinition = ResolvedDefinition & { pin: DefinitionPin };

/** By the names of the extensions. The text of the whole questionnaire is hashed, so once per run is enough. */
const pins = new Map<string, Promise<DefinitionPin>>();

async function makePin(instrument: ResolvedDefinition['instrument'], extensions: string[]): Promise<DefinitionPin> {
  return Object.freeze({
    instrumentVersion: instrument.version,
    definitionSha256: await sha256Hex(JSON.stringify(instrument)),
    definitionExtensions: Object.freeze(extensions),
  });
}

/** The built-in questionnaire, which is loaded when it is first asked for. */
export async function standaloneDefinition(extensions: Iterable<string>): Promise<StandaloneDefinition> {
  const names = [...new Set(extensions)].sort();
  const instrument = await builtInQuestionnaire(names);
  const key = names.join();
  let pin = pins.get(key);
  if (!pin) {
    pin = makePin(instrument, names);
    pins.set(key, pin);
    pin.catch(() => pins.delete(key));
  }
  return { instrument, provenance: 'bundled-original', pin: await pin };
}

/** Besides English; no server lists those in which families are interviewed here. */
const INTERVIEW_LANGUAGES: readonly InterviewLanguage[] = [{ code: 'hindi', label: 'Hindi' }];

/** The questionnaire as it is asked: an interview held in Hindi can be recorded as one. */
export function withInterviewLanguages(definition: StandaloneDefinition): StandaloneDefinition {
  const questions = definition.instrument.questions.map((question) =>
    question.name === 'language' ? { ...question } : question,
  );
  const instrument = { ...definition.instrument, questions };
  addInterviewLanguages(instrument, INTERVIEW_LANGUAGES);
  return { ...definition, instrument };
}

/** What a stored interview says of its questionnaire. */
type SavedVersion = { instrumentVersion?: unknown } | null | undefined;

/** The interview was begun on another version of the questionnaire and can only be read. */
export function standaloneDraftMismatch(
  envelope: SavedVersion,
  { instrument }: Pick<ResolvedDefinition, 'instrument'>,
): boolean {
  try {
    const version = readDefinitionPin(envelope)?.instrumentVersion ?? envelope?.instrumentVersion;
    return typeof version === 'string' && version !== instrument.version;
  } catch (error) {
    if (error instanceof PinnedDefinitionError) return true;
    throw error;
  }
}

/**
 * The pin under which an interview is saved: its own once it has one. The built-in questionnaire of a newer app may read
 * differently under the same version, and the store refuses to save under any other pin.
 */
export const standaloneDraftPin = (envelope: SavedVersion, { pin }: StandaloneDefinition): DefinitionPin =>
  readDefinitionPin(envelope) ?? pin;
