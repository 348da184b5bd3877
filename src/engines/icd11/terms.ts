// WHO's search hits and code records as the items that the picker shows, and whether a code may stand on a certificate.
import type { DorisCodeItem, DorisTerm } from '../../coding/contracts/doris';
import { isFilledText, isRecord, isText, type JsonObject } from '../../lib/guards';
import { expectedExpressionUri } from './certificateCodes';
import {
  isWhoUri,
  type SearchLimits,
  WHO_RELEASE,
  WHO_URI_PREFIX,
  type WhoEngineApi,
  WhoUnavailableError,
} from './whoEngineApi';
import { codePointLength, firstCodePoints, isRequiredAxis, or, plain, titleOf, truthy } from './whoText';

export const MAX_TERMS = 20;
const MAX_SUBTREES = 40;
const MAX_SUBTREE_URI = 200;
const MAX_TERM_TEXT = 2000;
const MAX_CLUSTER_TITLE = 500;

/**
 * After the common prefix there must be "icd/" and at least one more character, without any white
 * space.
 */
const isSubtreeUri = (uri: unknown) =>
  isWhoUri(uri) && uri.length <= MAX_SUBTREE_URI && /^icd\/\S+$/.test(uri.slice(WHO_URI_PREFIX.length));

/**
 * Undefined and null both mean that there is no filter. An empty list is refused, and one bad URI
 * refuses the whole list.
 */
export const validSubtreeUris = (value: unknown): value is string[] | null | undefined =>
  value === undefined ||
  value === null ||
  (Array.isArray(value) && value.length >= 1 && value.length <= MAX_SUBTREES && value.every(isSubtreeUri));

/** 0: none, 1: possible, 2: required. */
export function postcoordinationAvailability(value: unknown): { available: boolean; availability: 0 | 1 | 2 | null } {
  // Only the numbers themselves count: the text "2" gives null and so isn't available. 0 is kept
  // as a known "none", which `available` alone can't tell from null.
  const availability = value === 0 || value === 1 || value === 2 ? value : null;
  return { available: Boolean(availability), availability };
}

export function searchContextFromEntity(entity: JsonObject) {
  const scale = or(entity.postcoordinationScale, []);
  if (!Array.isArray(scale)) throw new WhoUnavailableError('scale_malformed');
  // One required axis is enough for 2. Otherwise the count is capped at 1: three optional axes
  // give 1, an empty scale gives 0.
  return {
    postcoordination: scale.length > 0,
    postcoordination_availability: scale.some(isRequiredAxis) ? 2 : Math.min(scale.length, 1),
    related_maternal: truthy(entity.relatedEntitiesInMaternalChapter),
    related_perinatal: truthy(entity.relatedEntitiesInPerinatalChapter),
    has_coding_note: truthy(entity.codingNote),
  };
}

/**
 * Returns a list of one or none, so that `flatMap` in `searchTerms` drops the unusable hits. A hit
 * needs a code, a URI and a title that isn't empty as plain text.
 */
function termOf(hit: JsonObject): DorisTerm[] {
  const code = or(hit.theCode, hit.code);
  const uri = or(hit.id, or(hit.uri, hit['@id']));
  const title = plain(or(hit.title, hit.titleWithoutCodes), MAX_TERM_TEXT);
  if (!isFilledText(code) || !isFilledText(uri) || !title) return [];
  // Either one text or a list of them. A list is joined after dropping what isn't text, and the
  // title stands in when nothing is left.
  const matching = or(hit.matchingPVs, hit.matchingText);
  const { available, availability } = postcoordinationAvailability(hit.postcoordinationAvailability);
  // The flags of a hit count only when they are exactly true. `extension` trusts the chapter if
  // there is one and falls back to the first letter of the code. `leaf` is left out when the
  // engine doesn't give it, so unknown differs from false.
  return [
    {
      code,
      title,
      uri,
      release: WHO_RELEASE,
      matching_text:
        plain(Array.isArray(matching) ? matching.filter(isText).join(' ') : matching, MAX_TERM_TEXT) || title,
      postcoordination: available,
      postcoordination_availability: availability,
      related_maternal: hit.hasMaternalChapterLink === true,
      related_perinatal: hit.hasPerinatalChapterLink === true,
      has_coding_note: hit.hasCodingNote === true,
      extension: isFilledText(hit.chapter) ? hit.chapter === 'X' : code.startsWith('X'),
      ...(typeof hit.isLeaf === 'boolean' && { leaf: hit.isLeaf }),
    },
  ];
}

export async function searchTerms(
  engine: WhoEngineApi,
  query: string,
  { limit = MAX_TERMS, subtreeUris }: SearchLimits = {},
): Promise<{ items: DorisTerm[]; truncated: boolean }> {
  // Always the full page: unusable hits are skipped, and a shorter page couldn't tell whether there are more.
  const { entities, chopped } = await engine.search(query, { limit: MAX_TERMS, subtreeUris });
  // The limit applies after the unusable hits are gone, so they don't use up places.
  const items = entities.filter(isRecord).flatMap(termOf).slice(0, limit);
  // Compares with the hits received, not with the limit: 20 hits cut to 5 items are truncated, and
  // so are 3 hits of which one was unusable.
  return { items, truncated: truthy(chopped) || entities.length > items.length };
}

/**
 * All or nothing: the joined title is used only if each piece has one, because a partly titled
 * cluster would mislead. Otherwise `fallback` stays.
 */
async function clusterTitle(engine: WhoEngineApi, code: string, fallback: string): Promise<string> {
  let title = fallback;
  try {
    const titles: string[] = [];
    for (const piece of code.split(/\s*[&/]\s*/).filter(Boolean)) titles.push(await engine.title(piece));
    if (titles.every(Boolean)) title = titles.join(' + ');
  } catch (error) {
    // An unavailable engine costs only the better title; other errors are passed on.
    if (!(error instanceof WhoUnavailableError)) throw error;
  }
  if (codePointLength(title) <= MAX_CLUSTER_TITLE) return title;
  // One place is kept for the ellipsis: 499 code points and the sign make 500 at most. Counting
  // code points keeps a surrogate pair from being cut in half.
  return `${firstCodePoints(title, MAX_CLUSTER_TITLE - 1).trimEnd()}…`;
}

/** Null for a code that the engine doesn't know exactly as written. */
export async function codeinfoItem(engine: WhoEngineApi, code: string): Promise<DorisCodeItem | null> {
  const info = await engine.codeinfo(code);
  // The engine look-up trims its input, so a code with spaces around it can find a record; this
  // comparison still turns it down.
  if (info?.code !== code) return null;
  const uri = await expectedExpressionUri(engine, code);
  if (!uri || !isWhoUri(info.stemId)) return null;
  const stem = await engine.entity(info.stemId);
  if (stem.kind !== 'ok') return null;
  // The record of the code itself comes first; the title of its stem is used only if that one is
  // empty.
  const title = titleOf(info) || titleOf(stem.entity);
  if (!title) return null;
  const isSingle = !/[&/]/.test(code);
  // The search context is spread last, so for a single code it replaces `postcoordination: false`.
  // A cluster keeps false and gets no context fields. `leaf` speaks of the stem's entity, also for
  // a cluster.
  return {
    code,
    title: isSingle ? title : await clusterTitle(engine, code, title),
    uri,
    release: WHO_RELEASE,
    postcoordination: false,
    leaf: !truthy(stem.entity.child),
    extension: code.startsWith('X'),
    ...(isSingle && searchContextFromEntity(stem.entity)),
  };
}

/**
 * Unlike `codeinfoItem`, this throws when the code or its stem can't be read: the caller has to
 * know whether it is final, and false would wrongly call it a category.
 */
async function isFinalCode(engine: WhoEngineApi, code: string): Promise<boolean> {
  const info = await engine.codeinfo(code);
  if (info?.code !== code || !isText(info.stemId)) throw new WhoUnavailableError('stem_not_found');
  const stem = await engine.entity(info.stemId);
  if (stem.kind !== 'ok' || stem.entity.code !== code) throw new WhoUnavailableError('stem_unusable');
  return !truthy(stem.entity.child);
}

/** Null when the item may stand on a certificate. The picker recognises both refusals by their wording. */
export async function selectionRefusal(engine: WhoEngineApi, item: DorisCodeItem): Promise<string | null> {
  // Judges the stem of each segment and stops at the first refusal. For "A&B/C" these are A and C;
  // B, behind the ampersand, isn't judged.
  for (const [index, segment] of item.code.split('/').entries()) {
    const [stem = ''] = segment.split('&');
    if (stem.startsWith('X')) {
      return `${stem} is an extension code. It cannot be used alone: add it to a stem through + Build.`;
    }
    // The item already carries `leaf` for its first stem, so only later stems cost a look-up. A
    // missing `leaf` counts as not final.
    const isFinal = index === 0 ? item.leaf === true : await isFinalCode(engine, stem);
    if (!isFinal) return `${stem} is a category, not a final code. Choose a more specific code under it.`;
  }
  return null;
}
