import table from '../../data/practice-terms.generated.json';
import type { CodingSettings } from './caseWork';

// The practice terms as the two classifications of the plain search. ICD-10 has only the counterparts that they name.

export type Classification = CodingSettings['icd_classification'];
export interface Term {
  code: string;
  icd11: string;
  title: string;
  uri: string;
  synonyms: string[];
  isFinal: boolean;
}

const MMS = 'http://id.who.int/icd/release/11/2026-01/mms';
const categories = table.terms.filter(({ kind }) => kind === 'category');

const termsBy = (codeOf: (row: (typeof categories)[number]) => string): Map<string, Term> => {
  const terms = new Map<string, Term>();
  for (const row of categories) {
    const [code, { id, title, synonyms, leaf, entity }] = [codeOf(row), row];
    if (!code || terms.get(code)?.isFinal) continue;
    terms.set(code, { code, icd11: id, title, synonyms, uri: `${MMS}/${entity}`, isFinal: leaf });
  }
  return terms;
};

export const TERMS: Record<Classification, ReadonlyMap<string, Term>> = {
  icd10: termsBy(({ icd10 }) => icd10),
  icd11: termsBy(({ id }) => id),
};

export const icd10Of = (icd11: string): string | undefined => categories.find(({ id }) => id === icd11)?.icd10;

/** An ICD-11 expression has the titles of its parts. */
export const titleOf = (classification: Classification, code: string): string =>
  code
    .split(/[&/]/)
    .flatMap((part) => TERMS[classification].get(part)?.title ?? [])
    .join(' / ');

export const withTitle = (classification: Classification, code: string): string =>
  `${code} ${titleOf(classification, code)}`.trim();

/** Best first. A focused match is the code itself, or a title or synonym that begins with the query. */
export function searchTerms(classification: Classification, query: string): { term: Term; isFocused: boolean }[] {
  const wanted = query.trim().toLowerCase();
  const words = wanted.split(/\s+/);
  return [...TERMS[classification].values()]
    .flatMap((term) => {
      const texts = [term.code, term.title, ...term.synonyms].map((text) => text.toLowerCase());
      const isFound = texts.some((text) => words.every((word) => text.includes(word)));
      return isFound ? { term, isFocused: texts.some((text) => text.startsWith(wanted)) } : [];
    })
    .sort((a, b) => Number(b.isFocused) - Number(a.isFocused));
}
