// The questions that the server would put to the WHO ICD-11 API, put to the engine. "There is no such thing" is an
// answer and is cached; "the engine can't tell" is a `WhoUnavailableError` and never is.
import { isRecord, isText, type JsonObject } from '../../lib/guards';
import type { OfflineEngine } from './engineWrapper';
import { codePointLength, titleOf } from './whoText';

export const WHO_RELEASE = '2026-01';
export const WHO_URI_PREFIX = 'http://id.who.int/';

/** The versions that results computed on the phone are bound to. */
export const ENGINE_PROVENANCE = {
  icd11_engine: '2026.10.29.1',
  doris_engine: '1.1.176',
  doris_rules: '1.2.0',
  icd_release: WHO_RELEASE,
} as const;

export const MAX_CODE_LENGTH = 256;
const CACHE_SIZE = 128;
const FOUNDATION_PATH = /^icd\/entity\/(\d+)$/;
/**
 * The release part may be left out, but another release doesn't match. The groups give the entity
 * id and, for a residual category, which of the two it is.
 */
const MMS_PATH = new RegExp(`^icd/release/11/(?:${WHO_RELEASE}/)?mms/(\\d+)(?:/(unspecified|other))?$`);

/**
 * Means that no answer could be had, as opposed to the answer that a thing doesn't exist. Callers
 * tell the two apart by this class.
 */
export class WhoUnavailableError extends Error {
  constructor(code: string) {
    super(code);
    this.name = 'WhoUnavailableError';
  }
}

export type WhoEngine = Pick<
  OfflineEngine,
  'search' | 'codeinfo' | 'entity' | 'foundationEntity' | 'doris' | 'codedit'
>;
export type ProcessorKind = 'doris' | 'codedit';

export interface SearchLimits {
  limit?: number | undefined;
  subtreeUris?: readonly string[] | null | undefined;
}

/**
 * An absent entity keeps its status, because `readTitle` treats some of them as "no title" and
 * others as a failure.
 */
type EntityAnswer = { kind: 'ok'; entity: JsonObject } | { kind: 'absent'; status: number | undefined };

export interface WhoEngineApi {
  search(query: string, limits?: SearchLimits): Promise<{ entities: unknown[]; chopped: unknown }>;
  codeinfo(code: string): Promise<JsonObject | null>;
  entity(uri: string): Promise<EntityAnswer>;
  /** Empty when the code has none. */
  title(code: string): Promise<string>;
  /** Never rejects. */
  runProcessor(
    kind: ProcessorKind,
    certificate: unknown,
  ): Promise<{ kind: 'ok'; data: unknown } | { kind: 'malformed' | 'unavailable' }>;
}

/** The key stored first goes first, however recently it was read. */
function remember<Value>(cache: Map<string, Value>, key: string, value: Value): Value {
  // A Map lists its keys in the order of insertion, so the first is the oldest. Setting a key
  // again doesn't move it.
  const [oldest = ''] = cache.keys();
  // Nothing is dropped when the key is already there, since replacing it doesn't make the cache
  // grow.
  if (!cache.has(key) && cache.size >= CACHE_SIZE) cache.delete(oldest);
  cache.set(key, value);
  return value;
}

export const isWhoUri = (value: unknown): value is string => isText(value) && value.startsWith(WHO_URI_PREFIX);

export function createWhoEngineApi(engine: WhoEngine): WhoEngineApi {
  // Null is stored for a code that the engine doesn't know, so the look-up below tests for
  // undefined and not for a falsy value.
  const codes = new Map<string, JsonObject | null>();
  const entities = new Map<string, JsonObject>();
  const titles = new Map<string, string>();

  async function codeinfo(given: string): Promise<JsonObject | null> {
    const code = given.trim();
    // Blank and overlong codes are answered without asking the engine or taking a place in the
    // cache.
    if (!code || codePointLength(code) > MAX_CODE_LENGTH) return null;
    const cached = codes.get(code);
    if (cached !== undefined) return cached;
    const reply = await engine.codeinfo(code);
    // Only status 404 means that there is no such code. Other failures throw before anything is
    // stored, so the next call asks again.
    if (!reply.ok && reply.status === 404) return remember(codes, code, null);
    if (!reply.ok) throw new WhoUnavailableError('codeinfo_failed');
    if (!isRecord(reply.data)) throw new WhoUnavailableError('codeinfo_malformed');
    return remember(codes, code, reply.data);
  }

  // Foundation entities and those of the linearization have separate engine calls, so the path
  // decides which one is used. A throw here reaches callers as a rejection, because `entity` is
  // async.
  function readEntity(uri: string) {
    const path = isWhoUri(uri) ? uri.slice(WHO_URI_PREFIX.length) : '';
    const [, foundationId] = FOUNDATION_PATH.exec(path) ?? [];
    if (foundationId) return engine.foundationEntity(foundationId);
    const [, id, residual] = MMS_PATH.exec(path) ?? [];
    if (!id) throw new WhoUnavailableError('entity_uri_invalid');
    return engine.entity(id, residual ? { residual } : undefined);
  }

  async function entity(uri: string): Promise<EntityAnswer> {
    const cached = entities.get(uri);
    // Stored under the URI as written, so the same entity with and without its release part takes
    // two places. Only records are stored; absent entities are asked for again.
    if (cached) return { kind: 'ok', entity: cached };
    const reply = await readEntity(uri);
    const { status } = reply;
    if (reply.ok && isRecord(reply.data)) return { kind: 'ok', entity: remember(entities, uri, reply.data) };
    // A successful reply without a usable record counts as absent, as does a status from 400 to
    // 499. What remains, such as a 500 or a failure without a status, throws.
    if (reply.ok || (status !== undefined && status >= 400 && status <= 499)) return { kind: 'absent', status };
    throw new WhoUnavailableError('entity_failed');
  }

  async function readTitle(code: string): Promise<string> {
    const info = await codeinfo(code);
    // The record must have the code exactly as given; a null record ends here too.
    if (info?.code !== code) return '';
    const own = titleOf(info);
    // The stem's entity is read only when the record has no title of its own and names a usable
    // stem.
    if (own || !isWhoUri(info.stemId)) return own;
    const stem = await entity(info.stemId);
    if (stem.kind === 'ok') return titleOf(stem.entity);
    // 404 and a 200 without a record mean that there is no title. Other absent answers, such as
    // 403, throw, so `title` doesn't cache an empty text for them.
    if (stem.status === 404 || stem.status === 200) return '';
    throw new WhoUnavailableError('entity_failed');
  }

  return {
    codeinfo,
    entity,
    // An empty title is cached as well, since `??` lets it through. If `readTitle` rejects,
    // `remember` isn't reached.
    title: async (code) => titles.get(code) ?? remember(titles, code, await readTitle(code)),
    async search(query, { limit, subtreeUris } = {}) {
      // The percent sign is added after trimming, so it follows the last word directly. An empty
      // list of subtrees sends no filter. Searches aren't cached.
      const reply = await engine.search(`${query.trim()}%`, {
        includePostcoordination: true,
        flatResults: true,
        highlightingEnabled: true,
        medicalCodingMode: true,
        ...(subtreeUris?.length ? { subtreesFilter: subtreeUris.join(',') } : {}),
        ...(limit !== undefined && { limit }),
      });
      if (!reply.ok) throw new WhoUnavailableError('search_failed');
      // Data that isn't a record becomes an empty one, so the check below reports it as malformed
      // instead of the destructuring failing on null.
      const { destinationEntities, resultChopped } = isRecord(reply.data) ? reply.data : ({} as JsonObject);
      if (!Array.isArray(destinationEntities)) throw new WhoUnavailableError('search_malformed');
      return { entities: destinationEntities, chopped: resultChopped };
    },
    async runProcessor(kind, certificate) {
      const reply = await (kind === 'doris' ? engine.doris(certificate) : engine.codedit(certificate));
      if (reply.ok) return { kind: 'ok', data: reply.data };
      // Only "bad_json" says that the processor answered unreadably. `runEngine` turns the two
      // kinds into separate statuses.
      return { kind: reply.error === 'bad_json' ? 'malformed' : 'unavailable' };
    },
  };
}
