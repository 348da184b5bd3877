// Search by the beginnings of words: every word of the query must begin a word of one title or synonym.
import { childrenOf, codingNoteOf, counterpartsOf, lineageOf, TERMS, type Term, uriOf } from './terms';

export interface SearchRequest {
  q: string;
  /** Entity URIs joined by commas. */
  subtreesFilter?: string;
  limit?: number;
}

const DEFAULT_LIMIT = 50;

/** Folds British and American spelling together: "haemorrhage" and "hemorrhage", "diarrhoea" and "diarrhea". */
const wordsOf = (text: string): string[] =>
  text
    .toLowerCase()
    .replace(/[ao]e/g, 'e')
    .match(/[a-z0-9]+/g) ?? [];

const ENTRIES = TERMS.filter(({ kind }) => kind === 'category').map((term) => ({
  term,
  isLeaf: childrenOf(term).length === 0,
  lineage: lineageOf(term),
  names: [term.title, ...term.synonyms].map((label) => ({ label, words: wordsOf(label) })),
}));

/** From 0 (no match) to 1 (the whole name): whole words, a short name and the same first word each count. */
function closeness(query: string[], words: string[]): number {
  if (!query.every((asked) => words.some((word) => word.startsWith(asked)))) return 0;
  const whole = query.filter((asked) => words.includes(asked)).length;
  const leads = words[0] === query[0] ? 1 : 0;
  return (whole / query.length + Math.min(1, query.length / words.length) + leads) / 3;
}

const availabilityOf = ({ axes }: Term) => (axes.some(({ required }) => required) ? 2 : Math.min(axes.length, 1));

export function search({ q, subtreesFilter, limit = DEFAULT_LIMIT }: SearchRequest) {
  const query = wordsOf(q);
  const code = q.replace(/%$/, '').trim().toUpperCase();
  const subtrees = subtreesFilter?.split(',');
  const hits = ENTRIES.filter(({ lineage }) => !subtrees || lineage.some((term) => subtrees.includes(uriOf(term))))
    .flatMap(({ term, isLeaf, lineage, names }) => {
      const [best] = names
        .map(({ label, words }) => ({ label, score: query.length > 0 ? closeness(query, words) : 0 }))
        .sort((one, other) => other.score - one.score);
      const score = /\d/.test(code) && term.id.startsWith(code) ? 1 : (best?.score ?? 0);
      const chapter = lineage.at(-1)?.id;
      // What can stand on a certificate comes before categories and extension codes that match about as well.
      const rank = score + (isLeaf ? 0.15 : 0) - (chapter === 'X' ? 0.4 : 0);
      return score > 0 ? [{ term, isLeaf, chapter, rank, matchingText: best?.label }] : [];
    })
    .sort((one, other) => other.rank - one.rank);
  return {
    resultChopped: hits.length > limit,
    destinationEntities: hits.slice(0, limit).map(({ term, isLeaf, chapter, matchingText }) => ({
      id: uriOf(term),
      theCode: term.id,
      title: term.title,
      matchingText,
      chapter,
      isLeaf,
      postcoordinationAvailability: availabilityOf(term),
      hasCodingNote: codingNoteOf(term) !== '',
      hasMaternalChapterLink: counterpartsOf(term, 'maternal').length > 0,
      hasPerinatalChapterLink: counterpartsOf(term, 'perinatal').length > 0,
    })),
  };
}
