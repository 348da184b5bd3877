// The reads of one guidance request, within its budget, and what all five kinds of guidance read alike.
import { isText, type JsonObject } from '../../lib/guards';
import type { EngineClock } from '../nativeEngine';
import { WHO_RELEASE, WHO_URI_PREFIX, type WhoEngineApi, WhoUnavailableError } from './whoEngineApi';
import { codePointLength, or, plain } from './whoText';

export class PostcoordinationError extends Error {
  readonly code: string;
  readonly status: number;
  constructor(code: string, message: string, status = 422) {
    super(message);
    this.name = 'PostcoordinationError';
    this.code = code;
    this.status = status;
  }
}

export interface GuidanceOption {
  /** Empty for a grouping. */
  code: string;
  title: string;
  uri: string;
  has_children: boolean;
  block_uri?: string;
}

export interface Reader {
  codeinfo(code: string): Promise<JsonObject | null>;
  entity(uri: unknown, foundation?: boolean): Promise<JsonObject>;
}

/** Where every list is cut. */
export const MAX_LIST = 12;
export const MMS_ROOT = `${WHO_URI_PREFIX}icd/release/11/${WHO_RELEASE}/mms`;

const MAX_READS = 48;
const DEADLINE_MS = 10_000;
const MAX_URI = 400;
const CODE = /^[A-Z0-9][A-Z0-9./&+-]{0,127}$/;
const ENTITY_URI = /^[Hh][Tt][Tt][Pp]:\/\/id\.who\.int\/+((.+?)\/\d+(?:\/(?:unspecified|other))?)$/;

/** The path of an accepted entity URI; only this path, never the text that came in, is passed to the engine. */
export function resource(uri: unknown, foundation = false): string {
  const [, path, folder] = (isText(uri) && codePointLength(uri) <= MAX_URI && ENTITY_URI.exec(uri)) || [];
  if (path && WHO_URI_PREFIX + folder === (foundation ? `${WHO_URI_PREFIX}icd/entity` : MMS_ROOT)) return path;
  throw new PostcoordinationError('INVALID_URI', 'Invalid WHO entity URI.');
}

export function createReader(api: WhoEngineApi, now: EngineClock): Reader {
  const deadline = now() + DEADLINE_MS;
  let reads = 0;
  // Cached reads count too, so that a request's outcome doesn't depend on what was asked before it.
  function count(): void {
    if (++reads > MAX_READS || now() > deadline) {
      throw new PostcoordinationError('GUIDANCE_LIMIT', 'WHO guidance exceeded its request limit.', 503);
    }
  }
  return {
    async codeinfo(code) {
      count();
      return api.codeinfo(code);
    },
    async entity(uri, foundation) {
      count();
      const answer = await api.entity(WHO_URI_PREFIX + resource(uri, foundation));
      if (answer.kind === 'ok') return answer.entity;
      if (answer.status === 404) throw new PostcoordinationError('CODE_NOT_FOUND', 'WHO entity was not found.');
      throw new WhoUnavailableError('entity_unusable');
    },
  };
}

/** Empty when missing. Anything else that is no list fails with `malformed`, or without one counts as empty. */
export function listOf(value: unknown, malformed?: string): unknown[] {
  const list = or(value, []);
  if (Array.isArray(list)) return list;
  if (malformed) throw new WhoUnavailableError(malformed);
  return [];
}

export const codeOf = (entity: JsonObject): string => (isText(entity.code) ? entity.code : '');

export const summaryOf = (entity: JsonObject, uri: unknown) => ({
  code: codeOf(entity),
  title: plain(entity.title),
  uri: String(uri),
});

/** Reads the first entries of a list one after another; an entry that gives nothing is left out. */
export async function readEach<Item>(list: unknown[], read: (entry: unknown) => Promise<Item | null>): Promise<Item[]> {
  const items: Item[] = [];
  for (const entry of list.slice(0, MAX_LIST)) {
    const item = await read(entry);
    if (item) items.push(item);
  }
  return items;
}

export async function readStem(reader: Reader, code: unknown) {
  if (!isText(code) || !CODE.test(code)) {
    throw new PostcoordinationError('INVALID_INPUT', 'Select one valid ICD-11 stem code.');
  }
  const info = await reader.codeinfo(code);
  if (info?.code !== code) throw new PostcoordinationError('CODE_NOT_FOUND', 'ICD-11 stem code was not found.');
  const entity = await reader.entity(info.stemId);
  if (entity.code !== code) throw new PostcoordinationError('CODE_NOT_FOUND', 'ICD-11 stem metadata did not match.');
  return { stem: summaryOf(entity, info.stemId), entity };
}

export const isExpression = (code: unknown): code is string => isText(code) && /[&/]/.test(code);

export async function readExpression(reader: Reader, code: string): Promise<JsonObject | null> {
  if (!CODE.test(code)) throw new PostcoordinationError('INVALID_INPUT', 'Select a valid ICD-11 expression.');
  return reader.codeinfo(code);
}

/** With a `blockUri` it is an axis option, and one that has neither a code nor children is left out. */
export async function readOption(reader: Reader, uri: unknown, blockUri?: unknown): Promise<GuidanceOption | null> {
  const entity = await reader.entity(uri);
  const option = { ...summaryOf(entity, uri), has_children: listOf(entity.child).length > 0 };
  const isEmpty = entity.code === '' && !option.has_children;
  if (blockUri !== undefined && isEmpty && option.title) return null;
  if (!isText(entity.code) || !option.title || isEmpty) throw new WhoUnavailableError('option_incomplete');
  return blockUri === undefined ? option : { ...option, block_uri: String(blockUri) };
}
