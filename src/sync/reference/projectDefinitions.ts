/** Fetches the current questionnaire of every project ahead of time, so that interviews can start without the network. */
import { authedRawRequest } from '../../accounts/authedRequest';
import { createNativeDefinitionCache, type DefinitionCache } from '../../definitions/definitionCache';
import { FormDefinitionError, INSTRUMENT_CODE } from '../../definitions/definitionIdentity';
import { FormDefinitionHistoryError, readDefinitionExtensions } from '../../definitions/formDefinitionHistory';
import { extensionsAccepted } from '../../definitions/formDefinitionRuntime';
import { downloadCurrentDefinition } from '../../definitions/formDefinitions';
import { ApiError } from '../../model/errors';
import type { ReferencePack, ReferenceProject } from '../../model/referenceData';
import type { StoreHandle } from '../../model/storeHandle';
import { isOutOfReach } from '../../server/network';
import { getMeta, setMeta } from '../../store/db/meta';
import { getCachedReferenceData, instrumentCodeOf } from './referencePack';

export interface DefinitionRefreshEntry {
  projectId: string;
  available: boolean;
  /** A code, when it is not available. */
  error?: string | undefined;
}

const SERVED = 'servedDefinition';
/** Statuses with which a server says that it cannot serve the definition now, or has none. */
const UNAVAILABLE = [404, 408, 429];

const withTable = new WeakSet<StoreHandle>();
const running = new WeakMap<StoreHandle, Map<string, Promise<DefinitionRefreshEntry[]>>>();

function assertIds(...ids: unknown[]): void {
  if (!ids.every((id) => typeof id === 'string' && id.trim())) throw new Error('invalid_definition_identity');
}

/** From now on the built-in questionnaire no longer stands in for the project's own. */
export async function markProjectDefinitionServed(
  accountId: string,
  db: StoreHandle,
  projectId: string,
): Promise<void> {
  assertIds(accountId, projectId);
  await setMeta(db, SERVED, true, projectId);
}

export async function canUseBundledFallbackForProject(
  accountId: string,
  db: StoreHandle,
  projectId: string,
): Promise<boolean> {
  assertIds(accountId, projectId);
  const served = await getMeta(db, SERVED, projectId);
  if (served !== undefined && typeof served !== 'boolean') throw new Error('invalid_definition_served_state');
  return !served;
}

async function provideDefinition(
  accountId: string,
  db: StoreHandle,
  cache: DefinitionCache,
  { project_id: projectId, form_options }: ReferenceProject,
): Promise<void> {
  const { instrument_version, definition_sha256, enabled_extensions = [] } = form_options;
  const identity = {
    accountId,
    projectId,
    instrumentCode: INSTRUMENT_CODE,
    composedVersion: instrument_version ?? '',
    sha256: definition_sha256 ?? '',
  };
  const cached = await cache.get(identity);
  const definition =
    cached ??
    (
      await downloadCurrentDefinition({
        identity,
        request: (path, options) => authedRawRequest(accountId, path, { ...options, acceptGzip: true, projectId }),
      })
    ).value;
  // The same rule by which a new interview accepts it.
  if (!extensionsAccepted(readDefinitionExtensions(definition), enabled_extensions)) {
    throw new FormDefinitionError('invalid_definition');
  }
  if (!cached) await cache.put(definition);
  if ((await getMeta(db, SERVED, projectId)) !== true) await markProjectDefinitionServed(accountId, db, projectId);
}

/** The code to report for a failure that concerns this definition only; undefined for one that ends the check. */
function problemOf(error: unknown): string | undefined {
  if (error instanceof FormDefinitionError || error instanceof FormDefinitionHistoryError) return error.code;
  if (!(error instanceof ApiError)) return isOutOfReach(error) ? 'network_error' : undefined;
  const passing = UNAVAILABLE.includes(error.status) || error.status >= 500;
  return passing ? (error.code ?? 'definition_unavailable') : undefined;
}

async function checkDefinitions(
  accountId: string,
  db: StoreHandle,
  pack: ReferencePack | null | undefined,
): Promise<DefinitionRefreshEntry[]> {
  const reference = pack ?? (await getCachedReferenceData(db));
  if (!reference) throw new Error('reference_data_required');
  const cache = createNativeDefinitionCache(db, accountId);
  if (!withTable.has(db)) {
    await cache.initialize();
    withTable.add(db);
  }
  const entries: DefinitionRefreshEntry[] = [];
  for (const { project } of reference.projects) {
    if (instrumentCodeOf(project) !== INSTRUMENT_CODE) continue;
    const { project_id: projectId, form_options } = project;
    if (!form_options.instrument_version || !form_options.definition_sha256) {
      entries.push({ projectId, available: false, error: 'current_definition_unavailable' });
      continue;
    }
    try {
      await provideDefinition(accountId, db, cache, project);
      entries.push({ projectId, available: true });
    } catch (error) {
      const problem = problemOf(error);
      if (problem === undefined) throw error;
      entries.push({ projectId, available: false, error: problem });
    }
  }
  return entries;
}

/** One check at a time for each store and account; who calls meanwhile joins it. */
export function refreshAuthorizedProjectDefinitions(
  accountId: string,
  db: StoreHandle,
  pack?: ReferencePack | null,
): Promise<DefinitionRefreshEntry[]> {
  const checks = running.get(db) ?? new Map<string, Promise<DefinitionRefreshEntry[]>>();
  running.set(db, checks);
  const known = checks.get(accountId);
  if (known !== undefined) return known;
  const check = checkDefinitions(accountId, db, pack).finally(() => checks.delete(accountId));
  checks.set(accountId, check);
  return check;
}
