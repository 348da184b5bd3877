// Which questionnaire definition an interview runs on: the project's current one for a new interview, the very text it
// was begun on for a saved one, and the built-in questionnaire while a project has never served its own.
import type { InstrumentDefinition } from '@corvelle/quellform/surface';
import { isRecord, type JsonObject } from '../lib/guards';
import {
  type DefinitionPin,
  isDefinitionHash,
  PinnedDefinitionError,
  readDefinitionPin,
  withDefinitionPin,
} from '../model/draft';
import { ApiError } from '../model/errors';
import { ErrorCode } from '../server/errorCodes';
import type { DefinitionCache } from './definitionCache';
import { type DefinitionIdentity, FormDefinitionError, filled, INSTRUMENT_CODE } from './definitionIdentity';
import {
  downloadHistoricalDefinition,
  FormDefinitionHistoryError,
  readDefinitionExtensions,
  sameNames,
} from './formDefinitionHistory';
import {
  type DefinitionRequest,
  downloadCurrentDefinition,
  loadWhoCoreRuntime,
  type VerifiedDefinition,
} from './formDefinitions';
import { type InterviewLanguage, prepareProjectInstrument } from './projectInstrument';

export { type DefinitionPin, PinnedDefinitionError, readDefinitionPin, withDefinitionPin };

export interface ResolvedDefinition {
  instrument: InstrumentDefinition;
  provenance: 'served' | 'bundled-original';
  /** What drafts on this definition must carry; none for a built-in questionnaire. */
  pin?: DefinitionPin | undefined;
}

interface BundledDefinition {
  instrument: InstrumentDefinition;
  instrumentVersion: string;
  extensions: readonly string[];
}

interface ProjectLanguages {
  narrationLanguageCodes: readonly string[];
  interviewLanguages: readonly InterviewLanguage[];
}

interface Source extends ProjectLanguages {
  accountId: string;
  projectId: string;
  request: DefinitionRequest;
  cache: Pick<DefinitionCache, 'get' | 'put'>;
}

export interface NewInterview extends Source {
  options: {
    instrumentVersion?: string | null | undefined;
    definitionSha256?: string | null | undefined;
    extensions: readonly string[];
  };
  bundledOriginal: BundledDefinition;
  canUseBundledFallback(): Promise<boolean>;
  onServedDefinition(): Promise<void>;
}

interface SavedInterview extends Source {
  envelope: unknown;
  bundledLegacyDefinitions: readonly BundledDefinition[];
  /** Extensions of the draft's stored interview configuration, when that belongs to this project. */
  legacyDefinitionExtensions?: readonly string[] | undefined;
  bundledOriginal?: BundledDefinition | undefined;
  adoptCurrentDefinition?: (() => Promise<ResolvedDefinition>) | undefined;
}

/** Extensions that are never form tags: a server may leave them out of a definition's own list. */
const BUILT_IN_EXTENSIONS = ['tamsel_core', 'doris_support_whova_2022', 'intake_screen', 'geography'];
const INSTRUMENT_IDS = [INSTRUMENT_CODE, 'va_who_2022'];

export const formTagExtensions = (names: readonly string[]): string[] =>
  names.filter((name) => !BUILT_IN_EXTENSIONS.includes(name)).sort();

/** Whether a definition with these extensions is the one meant by a list of all, or only of the form-tag ones. */
export function extensionsAccepted(definition: readonly string[], wanted: readonly string[]): boolean {
  return sameNames(definition, [...wanted].sort()) || sameNames(definition, formTagExtensions(wanted));
}

async function compiled(definition: InstrumentDefinition): Promise<InstrumentDefinition> {
  const { compileInstrumentDefinition } = await loadWhoCoreRuntime();
  try {
    compileInstrumentDefinition(definition);
    return definition;
  } catch {
    throw new FormDefinitionError('invalid_definition');
  }
}

async function bundled({ instrument }: BundledDefinition, languages: ProjectLanguages): Promise<ResolvedDefinition> {
  const prepared = prepareProjectInstrument(
    { definition: instrument, isBuiltIn: true },
    languages.narrationLanguageCodes,
    languages.interviewLanguages,
  );
  return { instrument: await compiled(prepared), provenance: 'bundled-original' };
}

async function served(
  verified: VerifiedDefinition,
  languages: ProjectLanguages,
  pin?: DefinitionPin,
): Promise<ResolvedDefinition> {
  const definitionExtensions = readDefinitionExtensions(verified);
  const prepared = prepareProjectInstrument(verified, languages.narrationLanguageCodes, languages.interviewLanguages);
  const { composedVersion: instrumentVersion, sha256: definitionSha256 } = verified.identity;
  return {
    instrument: await compiled(prepared),
    provenance: 'served',
    pin: pin ?? Object.freeze({ instrumentVersion, definitionSha256, definitionExtensions }),
  };
}

const identityOf = (source: Source, composedVersion: string, sha256: string): DefinitionIdentity => ({
  accountId: source.accountId,
  projectId: source.projectId,
  instrumentCode: INSTRUMENT_CODE,
  composedVersion,
  sha256,
});

/** Offline, too slow or out of service: only then may the built-in questionnaire stand in. */
function isOutage(error: unknown): boolean {
  if (error instanceof ApiError) return error.status === 503 || error.code === ErrorCode.MAINTENANCE;
  return error instanceof TypeError || (error instanceof Error && ['AbortError', 'TimeoutError'].includes(error.name));
}

export async function resolveNewInterviewDefinition(interview: NewInterview): Promise<ResolvedDefinition> {
  const { options, cache } = interview;
  const { instrumentVersion, definitionSha256 } = options;
  const fallback = async () => {
    if (await interview.canUseBundledFallback()) return bundled(interview.bundledOriginal, interview);
    throw new PinnedDefinitionError('current_definition_unavailable');
  };
  if (instrumentVersion == null && definitionSha256 == null) return fallback();
  if (!instrumentVersion || !isDefinitionHash(definitionSha256)) throw new FormDefinitionError('invalid_identity');

  const identity = identityOf(interview, instrumentVersion, definitionSha256);
  const check = (definition: VerifiedDefinition) => {
    if (!extensionsAccepted(readDefinitionExtensions(definition), options.extensions)) {
      throw new FormDefinitionError('invalid_definition');
    }
  };
  const stored = await cache.get(identity);
  if (stored) {
    check(stored);
    await interview.onServedDefinition();
    return served(stored, interview);
  }

  // Whatever else goes wrong with a download speaks against the definition, not against the network.
  let outage = false;
  const request: DefinitionRequest = async (path, requestOptions) => {
    try {
      const reply = await interview.request(path, requestOptions);
      outage = reply.status === 503;
      return reply;
    } catch (error) {
      outage = isOutage(error);
      throw error;
    }
  };
  let value: VerifiedDefinition;
  try {
    ({ value } = await downloadCurrentDefinition({ identity, request }));
  } catch (error) {
    if (outage) return fallback();
    throw error;
  }
  check(value);
  await cache.put(value);
  await interview.onServedDefinition();
  return served(value, interview);
}

/** A begun interview keeps the languages it was answered in, also after the project has dropped them. */
function languagesOf(
  { narrationLanguageCodes, interviewLanguages }: ProjectLanguages,
  { data }: JsonObject,
): ProjectLanguages {
  const { narr_language: narrated, language: conducted } = isRecord(data) ? data : {};
  return {
    narrationLanguageCodes:
      filled(narrated) && narrationLanguageCodes.length > 0 && !narrationLanguageCodes.includes(narrated)
        ? [...narrationLanguageCodes, narrated]
        : narrationLanguageCodes,
    interviewLanguages:
      typeof conducted === 'string'
        ? [...interviewLanguages, { code: conducted, label: conducted }]
        : interviewLanguages,
  };
}

const NOT_THAT_TEXT = [
  'definition_hash_mismatch',
  'definition_version_mismatch',
  'definition_slice_mismatch',
  'invalid_extensions',
];

/** An older server lists only the form-tag extensions of a definition, a newer one may list them all. */
async function downloadPinned(
  source: Source,
  identity: DefinitionIdentity,
  pin: DefinitionPin,
): Promise<VerifiedDefinition> {
  const { request } = source;
  const formTags = formTagExtensions(pin.definitionExtensions);
  try {
    return (await downloadHistoricalDefinition({ identity, extensions: formTags, request })).value;
  } catch (error) {
    const another =
      (error instanceof ApiError && error.status === 404) ||
      ((error instanceof FormDefinitionError || error instanceof FormDefinitionHistoryError) &&
        NOT_THAT_TEXT.includes(error.code));
    if (!another || sameNames(formTags, pin.definitionExtensions)) throw error;
    return (await downloadHistoricalDefinition({ identity, extensions: pin.definitionExtensions, request })).value;
  }
}

const sameSet = (one: readonly string[], other: readonly string[]) => sameNames([...one].sort(), [...other].sort());

const unknownDefinition = () => new PinnedDefinitionError('unknown_saved_definition');

/** An interview without a pin was begun on a built-in questionnaire and needs the very same again. */
async function resolveUnpinned(
  { legacyDefinitionExtensions, bundledLegacyDefinitions, bundledOriginal, adoptCurrentDefinition }: SavedInterview,
  version: unknown,
  languages: ProjectLanguages,
): Promise<ResolvedDefinition> {
  if (!filled(version)) throw unknownDefinition();
  const isMeant = ({ instrumentVersion, extensions }: BundledDefinition, wanted: readonly string[] | undefined) =>
    instrumentVersion === version && wanted !== undefined && sameSet(extensions, wanted);
  const legacy = bundledLegacyDefinitions.find((candidate) => isMeant(candidate, legacyDefinitionExtensions));
  if (legacy) return bundled(legacy, languages);
  if (bundledOriginal && isMeant(bundledOriginal, [])) return bundled(bundledOriginal, languages);
  if (adoptCurrentDefinition) return adoptCurrentDefinition();
  throw unknownDefinition();
}

export async function resolveSavedEnvelopeDefinition(interview: SavedInterview): Promise<ResolvedDefinition> {
  const { envelope, cache } = interview;
  if (!isRecord(envelope)) throw unknownDefinition();
  /** A country may have given its questionnaire an id of its own. */
  const fitting = (resolved: ResolvedDefinition) => {
    if ([...INSTRUMENT_IDS, resolved.instrument.id].includes(envelope.instrumentId as string)) return resolved;
    throw unknownDefinition();
  };
  const languages = languagesOf(interview, envelope);
  const pin = readDefinitionPin(envelope);
  if (!pin) return fitting(await resolveUnpinned(interview, envelope.instrumentVersion, languages));

  const identity = identityOf(interview, pin.instrumentVersion, pin.definitionSha256);
  let definition = await cache.get(identity);
  if (!definition || !extensionsAccepted(readDefinitionExtensions(definition), pin.definitionExtensions)) {
    definition = await downloadPinned(interview, identity, pin);
    await cache.put(definition);
  }
  return fitting(await served(definition, languages, pin));
}
