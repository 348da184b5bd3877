import type { Context } from 'hono';
import { codingContextFromInterview, createAllowabilityIndex } from '../../src/coding/icd11/allowability';
import { allowabilityPack } from '../../src/coding/packs/allowabilityPack';
import {
  createVaDefinitionIndex,
  definitionPlainText,
  findBundledVaDefinition,
  type VaDefinitionIndex,
} from '../../src/coding/packs/vaDefinitions';
import definitionsPack from '../../src/coding/packs/vaDefinitions.generated.json';
import { ApiError } from '../../src/model/errors';
import { anyText, oneOf, optional, text } from '../checks';
import { atWork, queryOf, Refused, type Routes, sha256 } from '../practice';
import { answersOfCase } from './casePages';
import { practiceDoris } from './doris';
import { heldCase } from './rights';
import { type Classification, searchTerms, TERMS } from './terms';

// What a coder looks up: the plain ICD searches and the causes of the verbal autopsy list.

const MOST_RESULTS = 30;
const { codes: rules } = createAllowabilityIndex(allowabilityPack);

let definitions: Promise<VaDefinitionIndex> | undefined;
function definitionIndex(): Promise<VaDefinitionIndex> {
  definitions ??= createVaDefinitionIndex(definitionsPack, sha256);
  return definitions;
}

async function stemOf(classification: Classification, code: string): Promise<string | undefined> {
  if (classification === 'icd10') return TERMS.icd10.get(code.toUpperCase())?.icd11;
  try {
    return await (await practiceDoris()).primaryStem(code);
  } catch (error) {
    if (error instanceof ApiError) return undefined;
    throw error;
  }
}

export const addCodingReference: Routes = (app, practice) => {
  const search = (classification: Classification) => (c: Context) => {
    const { q } = queryOf(c, { q: anyText, explain: optional(oneOf('1')), search_id: optional(text()) });
    const { sex } = codingContextFromInterview(answersOfCase(heldCase(c, practice).interview));
    const found = searchTerms(classification, q).filter(({ term }) => !term.icd11.startsWith('X'));
    const fitting = found.filter(({ term }) => !sex || [undefined, 'both', sex].includes(rules.get(term.icd11)?.sex));
    const results = fitting
      .filter(({ term }) => term.isFinal || classification === 'icd10')
      .slice(0, MOST_RESULTS)
      .map(({ term, isFocused }) => ({
        icd_code: term.code,
        icd_to_display: `${term.code} ${term.title}`,
        title: term.title,
        ...(classification === 'icd11' && { linearization_uri: term.uri }),
        tier: isFocused ? 'focused' : 'term',
      }));
    const excluded = { message: `Codes that do not apply to a ${sex} were left out.` };
    return c.json({ results, ...(fitting.length < found.length && { excluded }) });
  };
  app.get('/api/v1/icd10/2019-2/coding-search/:sid', search('icd10'));
  app.get('/api/v1/icd11/coding-search/:sid', search('icd11'));

  app.get('/api/v1/va-definitions/for-icd', async (c) => {
    atWork(c, practice);
    const { classification, code } = queryOf(c, { classification: oneOf('icd10', 'icd11'), code: text() });
    const found = findBundledVaDefinition(await definitionIndex(), await stemOf(classification, code));
    if (!found) throw new Refused(404, 'not_found');
    return c.json({ ...found, classification, ...(classification === 'icd10' && { icd_code: code }) });
  });

  app.get('/api/v1/va-definitions', async (c) => {
    atWork(c, practice);
    const listed = Object.entries((await definitionIndex()).definitions).map(([va_code, entry]) => ({
      va_code,
      title: entry.title,
      definition_text: definitionPlainText(entry.definition_html),
    }));
    return c.json({ definitions: listed });
  });
};
