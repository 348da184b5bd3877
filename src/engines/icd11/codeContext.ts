// What helps to judge a code: its place in the classification, its counterparts in other chapters, its notes.
import { isFilledText, isRecord, isText, type JsonObject } from '../../lib/guards';
import {
  codeOf,
  isExpression,
  listOf,
  MAX_LIST,
  MMS_ROOT,
  PostcoordinationError,
  type Reader,
  readEach,
  readExpression,
  readOption,
  readStem,
  resource,
  summaryOf,
} from './guidanceReader';
import { WhoUnavailableError } from './whoEngineApi';
import { isRequiredAxis, plain } from './whoText';

/**
 * Lists longer than this are cut, and codeDetails then reports itself as truncated.
 */
const MAX_INCLUSIONS = 20;
const MAX_NOTE = 2000;

/**
 * Cuts before it filters, so malformed or blank entries use up places and the result can be
 * shorter than the limit even when more entries follow.
 */
const labelsOf = (entries: unknown[], max: number): string[] =>
  entries
    .slice(0, max)
    .filter(isRecord)
    .map(({ label }) => plain(label))
    .filter(Boolean);

/**
 * The stem stands for the whole expression, so notes and related terms are those of the stem
 * alone.
 */
const readStemOf = async (reader: Reader, code: unknown) =>
  readStem(reader, isExpression(code) ? (await readExpression(reader, code))?.stemCode : code);

/**
 * The engine must give back exactly the code that was asked for. An unknown code is the caller's
 * error; a known one without a stem is a failure of the engine, hence the different error class.
 */
async function selectedExpression(reader: Reader, code: string) {
  const info = await readExpression(reader, code);
  if (info?.code !== code) throw new PostcoordinationError('CODE_NOT_FOUND', 'ICD-11 expression was not found.');
  if (!isFilledText(info.stemCode)) throw new WhoUnavailableError('expression_stem_missing');
  return { code, stem_code: info.stemCode };
}

/** The top-most first. */
async function readAncestors(reader: Reader, start: JsonObject, startUri: string) {
  const ancestors: ReturnType<typeof summaryOf>[] = [];
  let entity = start;
  // Follows the first parent only, one read at a time, since each parent is known only from the
  // entity below it. The walk ends at the root, which is left out, and at an entity already met,
  // as a loop in the data would otherwise be read up to the limit.
  while (ancestors.length < MAX_LIST) {
    const [uri] = listOf(entity.parent);
    if (uri === undefined || uri === MMS_ROOT || uri === startUri || ancestors.some((met) => met.uri === uri)) break;
    entity = await reader.entity(uri);
    // Each step goes one level up, so it is put in front; hierarchy relies on the nearest parent
    // being last.
    ancestors.unshift(summaryOf(entity, uri));
  }
  return ancestors;
}

/**
 * An ancestor list of exactly MAX_LIST counts as truncated, because the walk stops there without
 * looking for a further parent. The other lists are truncated only when they are longer than that.
 */
export async function hierarchy(reader: Reader, code: unknown) {
  const expression = isExpression(code) ? await selectedExpression(reader, code) : null;
  const { stem, entity } = await readStem(reader, expression?.stem_code ?? code);
  const ancestors = await readAncestors(reader, entity, stem.uri);
  const nearest = ancestors.at(-1);
  // Siblings are the children of the nearest ancestor without the stem itself. A stem directly
  // below the root has no ancestor here and so gets none.
  const family = nearest ? listOf((await reader.entity(nearest.uri)).child, 'hierarchy_malformed') : [];
  const siblings = family.filter((uri) => uri !== stem.uri);
  const children = listOf(entity.child, 'hierarchy_malformed');
  const indexTerms = listOf(entity.indexTerm);
  const maternal = listOf(entity.relatedEntitiesInMaternalChapter);
  const perinatal = listOf(entity.relatedEntitiesInPerinatalChapter);

  const readRelated = async (uri: unknown) => summaryOf(await reader.entity(uri, true), uri);
  const relatedMaternal = await readEach(maternal, readRelated);
  const relatedPerinatal = await readEach(perinatal, readRelated);
  return {
    selected: stem,
    selected_expression: expression,
    ancestors,
    siblings: await readEach(siblings, (uri) => readOption(reader, uri)),
    children: await readEach(children, (uri) => readOption(reader, uri)),
    matching_terms: labelsOf(indexTerms, MAX_LIST),
    related_maternal: relatedMaternal,
    related_perinatal: relatedPerinatal,
    truncated:
      ancestors.length === MAX_LIST ||
      [siblings, children, indexTerms, maternal, perinatal].some(({ length }) => length > MAX_LIST),
  };
}

/** Null for a Foundation entity that has no place in this release. */
async function readInRelease(reader: Reader, foundationUri: unknown): Promise<JsonObject | null> {
  // The last part of the Foundation URI is the entity's id, which is then looked up below the
  // release's root.
  const id = resource(foundationUri, true).split('/').pop();
  // Only "not found" means that the entity has no place here. Other errors go on to the caller, or
  // a failing engine would look like a code without related terms.
  return reader.entity(`${MMS_ROOT}/${id}`).catch((error) => {
    if (error instanceof PostcoordinationError && error.code === 'CODE_NOT_FOUND') return null;
    throw error;
  });
}

/**
 * Entities without a code or title cannot be chosen, so they are left out of the terms.
 */
const isCoded = (entity: JsonObject) => Boolean(codeOf(entity) && plain(entity.title));

/**
 * One required axis is enough to set the flag.
 */
const relatedTerm = (entity: JsonObject) => ({
  ...summaryOf(entity, entity['@id'] ?? ''),
  requires_postcoordination: listOf(entity.postcoordinationScale).some(isRequiredAxis),
});

/**
 * The chapter is checked before anything is read from the engine.
 */
export async function relatedTerms(reader: Reader, code: unknown, chapter: unknown) {
  if (chapter !== 'maternal' && chapter !== 'perinatal') {
    throw new PostcoordinationError('INVALID_INPUT', 'Choose a valid related chapter.');
  }
  const { stem, entity } = await readStemOf(reader, code);
  const links =
    chapter === 'maternal' ? entity.relatedEntitiesInMaternalChapter : entity.relatedEntitiesInPerinatalChapter;
  const uris = listOf(links, 'related_malformed');
  const terms: ReturnType<typeof relatedTerm>[] = [];
  let composite: { code: string; title: string; uri: '' } | null = null;
  let truncated = uris.length > MAX_LIST;

  // Works through the links one by one, so that no further entities are read once enough terms are
  // found.
  for (const uri of uris.slice(0, MAX_LIST)) {
    const related = await readInRelease(reader, uri);
    if (!related) continue;
    if (isCoded(related)) {
      // Only the first coded entity gives the composite, never one of its children, and its code
      // goes before the stem's: JA43.Z for the stem 5A11 gives "JA43.Z/5A11".
      composite ??= { code: `${related.code}/${stem.code}`, title: `${plain(related.title)} / ${stem.title}`, uri: '' };
    }
    const children = listOf(related.child, 'related_children_malformed');
    // The entity comes before its children. It may have no code of its own while they do, so they
    // are read either way.
    const family = [related, ...(await readEach(children, (child) => reader.entity(child)))];
    terms.push(...family.filter(isCoded).map(relatedTerm));
    // Reaching the limit exactly also counts as truncated, since the loop ends without looking at
    // the remaining links.
    truncated ||= children.length > MAX_LIST || terms.length >= MAX_LIST;
    if (terms.length >= MAX_LIST) break;
  }
  // A whole family is added at a time and can overshoot the limit, so the surplus is cut here.
  return { selected: stem, chapter, composite, terms: terms.slice(0, MAX_LIST), truncated };
}

export async function codeDetails(reader: Reader, code: unknown) {
  const { stem, entity } = await readStemOf(reader, code);
  const exclusions = listOf(entity.exclusion, 'details_malformed');
  const inclusions = listOf(entity.inclusion, 'details_malformed');
  return {
    selected: stem,
    definition: plain(entity.definition, MAX_NOTE),
    coding_note: plain(entity.codingNote, MAX_NOTE),
    fully_specified_name: plain(entity.fullySpecifiedName),
    inclusions: labelsOf(inclusions, MAX_INCLUSIONS),
    exclusions: await readEach(exclusions, async (entry) => {
      if (!isRecord(entry) || !isText(entry.linearizationReference)) return null;
      // The entry itself has no code to show, so the excluded entity is read for it. The entry's
      // own label is preferred to that entity's title.
      const excluded = await reader.entity(entry.linearizationReference);
      return { code: codeOf(excluded), title: plain(entry.label) || plain(excluded.title) };
    }),
    truncated: exclusions.length > MAX_LIST || inclusions.length > MAX_INCLUSIONS,
  };
}
