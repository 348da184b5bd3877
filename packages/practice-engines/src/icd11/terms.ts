// The practice terms as the WHO ICD-11 API would give them.
import table from '../../../../data/practice-terms.generated.json';
import { COUNTERPARTS, within } from './relations';

export type Term = (typeof table.terms)[number];

const BASE = 'http://id.who.int/';
const MMS = `${BASE}icd/release/11/2026-01/mms`;

export const TERMS: readonly Term[] = table.terms;
const byId = new Map(TERMS.map((term) => [term.id, term]));
const byEntity = new Map(TERMS.map((term) => [term.entity, term]));
const childrenById = new Map<string, Term[]>();
// Terms are filed under the parent id as written, in table order, so a parent without a row of its
// own raises no error here.
for (const term of TERMS) childrenById.set(term.parent, [...(childrenById.get(term.parent) ?? []), term]);

export const uriOf = (term: Term): string => `${MMS}/${term.entity}`;
export const childrenOf = (term: Term): Term[] => childrenById.get(term.id) ?? [];
/**
 * Ids without a row drop out, so a caller can pass a missing parent or an operator such as "&" and
 * gets an empty list.
 */
const termsOf = (ids: readonly string[]): Term[] => ids.flatMap((id) => byId.get(id) ?? []);

function termOfCode(code: string): Term | undefined {
  const term = byId.get(code);
  // The map also holds terms of other kinds, and their ids don't count as codes in an expression.
  return term?.kind === 'category' ? term : undefined;
}

/** The term and its ancestors, the chapter last. */
export const lineageOf = (term: Term): Term[] => [term, ...termsOf([term.parent]).flatMap(lineageOf)];

/**
 * Each row whose ranges match the term's id adds its target, in row order. Terms that aren't
 * categories get an empty list.
 */
export const counterpartsOf = (term: Term, chapter: keyof typeof COUNTERPARTS): Term[] =>
  term.kind === 'category'
    ? termsOf(COUNTERPARTS[chapter].filter(([ranges]) => within(term.id, ranges)).map(([, id]) => id))
    : [];

/**
 * The avoid text wins over the ill-defined one. When both are empty, mmsEntity leaves codingNote
 * out.
 */
export const codingNoteOf = (term: Term): string => term.avoid || term.illDefined;

const text = (value: string) => ({ '@language': 'en', '@value': value });
const foundationUri = (term: Term) => `${BASE}icd/entity/${term.entity}`;

export function mmsEntity(id: string, residual?: string) {
  // A residual is looked up under the same "id/residual" form that uriOf puts at the end of its
  // address.
  const term = byEntity.get(residual ? `${id}/${residual}` : id);
  if (!term) return undefined;
  const [maternal, perinatal] = [counterpartsOf(term, 'maternal'), counterpartsOf(term, 'perinatal')];
  const note = codingNoteOf(term);
  const synonyms = term.synonyms.map((synonym) => ({ label: text(synonym) }));
  return {
    '@id': uriOf(term),
    code: term.kind === 'block' ? '' : term.id,
    title: text(term.title),
    classKind: term.kind,
    definition: text("Practice entry: WHO's definition is not included, and the notes and other names are not WHO's."),
    ...(note && { codingNote: text(note) }),
    parent: [termsOf([term.parent]).map(uriOf)[0] ?? MMS],
    child: childrenOf(term).map(uriOf),
    indexTerm: synonyms,
    inclusion: synonyms,
    exclusion: perinatal.map((other) => ({ label: text(other.title), linearizationReference: uriOf(other) })),
    relatedEntitiesInMaternalChapter: maternal.map(foundationUri),
    relatedEntitiesInPerinatalChapter: perinatal.map(foundationUri),
    postcoordinationScale: term.axes.map(({ name, required, rule, values }) => ({
      axisName: `${BASE}icd/schema/${name}`,
      requiredPostcoordination: String(required),
      allowMultipleValues: rule,
      scaleEntity: termsOf(values).map(uriOf),
    })),
  };
}

/** Foundation entities have no codes. */
export function foundationEntity(id: string) {
  const term = byEntity.get(id);
  return term && { '@id': foundationUri(term), title: text(term.title) };
}

/** Undefined unless every code of the expression exists and every "&" adds an extension code. */
export function termsOfExpression(expression: string): [Term, ...Term[]] | undefined {
  const codes = expression.split(/[&/]/);
  // Unknown codes vanish here, and the count below notices it. In "A/B&XC" with B unknown, one
  // added code is left where two are needed, so the result is undefined. An unknown first code
  // makes the count fall short in the same way.
  const [stem, ...added] = codes.flatMap((code) => termOfCode(code) ?? []);
  return stem && added.length === codes.length - 1 && !/&[^X]/.test(expression) ? [stem, ...added] : undefined;
}

/**
 * The group in the pattern keeps the operators as pieces of their own. They match no id and pass
 * through unchanged.
 */
export const uriOfExpression = (expression: string): string =>
  expression
    .split(/([&/])/)
    .map((piece) => termsOf([piece]).map(uriOf)[0] ?? piece)
    .join(' ');

/** The added codes of an expression stand under the name of the stem's axis that holds them. */
export function codeinfo(given: string) {
  const code = given.toUpperCase().replace(/\s/g, '');
  const [stem, ...added] = termsOfExpression(code) ?? [];
  if (!stem) return undefined;
  const axes: Record<string, string[]> = {};
  for (const term of added) {
    // The ancestors count too, so an axis that lists a block takes the codes below it. The first
    // matching axis wins.
    const axis = stem.axes.find(({ values }) => lineageOf(term).some(({ id }) => values.some((value) => value === id)));
    const name = axis?.name ?? 'otherPostcoordination';
    // Several codes on one axis pile up in the order of the expression.
    axes[name] = [...(axes[name] ?? []), term.id];
  }
  return { code, stemId: uriOf(stem), ...(added.length > 0 && { stemCode: stem.id }), ...axes };
}
