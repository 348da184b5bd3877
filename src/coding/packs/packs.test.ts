/*
 * Runs the lookups against the real generated packs, so a regenerated pack that changes one of
 * these answers fails here. The cause lookups go through the lazily loaded index, while the digest
 * cases build their own index from altered copies of the same pack.
 */
import { checkAllowability, createAllowabilityIndex } from '../icd11/allowability';
import { allowabilityPack } from './allowabilityPack';
import { getBundledVaDefinition } from './bundledVaDefinitions';
import { createVaDefinitionIndex, definitionPlainText } from './vaDefinitions';
import pack from './vaDefinitions.generated.json';

// The first word is put in capitals and the title after it ignored. CB41.0Z/5A11 is judged by
// CB41.0Z unless a stem is passed, which then decides alone.
test.each([
  ['ca40.z Pneumonia', undefined, { icd_code: 'CA40.Z', va_code: 'VAs-01.02', has_definition: true }],
  ['1A00&XN8P1', undefined, { title: 'Diarrhoeal diseases', bucket_label: 'Diarrheal diseases' }],
  ['CB41.0Z/5A11', undefined, { va_code: 'VAs-98', has_definition: false, definition_html: '' }],
  ['CB41.0Z/5A11', '5A11', { va_code: 'VAs-03.03' }],
  ['DD51', undefined, { va_code: 'other_gastrointestinal_diseases', bucket_section: 'Gastrointestinal disorders' }],
])('the VA cause of %s (stem %s)', async (expression, stem, found) => {
  expect(await getBundledVaDefinition(expression, stem)).toMatchObject(found);
});

// ZZ9Z has the form of a stem, so it gives null. The stem "fever" has no code and throws, because
// a given stem is never replaced by the expression beside it.
test('a code that is not mapped is an answer; a text without a code is none', async () => {
  expect(await getBundledVaDefinition('ZZ9Z')).toBeNull();
  await expect(getBundledVaDefinition('fever')).rejects.toThrow('va_definition_unavailable');
  await expect(getBundledVaDefinition('1A00', 'fever')).rejects.toThrow('va_definition_unavailable');
});

test('a pack is used only when its content is what its digest says', async () => {
  // The revision lies outside the digested content, so another text leaves the pack valid; leaving
  // it out breaks the shape.
  await createVaDefinitionIndex({ ...pack, db_revision: 'another' });
  const changes = [
    { db_revision: undefined },
    { count: pack.count + 1 },
    { codes: { ...pack.codes, '1A00': 'vas_99' } },
  ];
  for (const change of changes)
    await expect(createVaDefinitionIndex({ ...pack, ...change })).rejects.toThrow('va_definitions_pack_invalid');
  const misnamed = { ...pack, codes: { ...pack.codes, '1A00': 'toString' } };
  // The digest is made to match, so that only the own-property check can refuse "toString", a name
  // that every plain object inherits.
  await expect(createVaDefinitionIndex(misnamed, () => pack.content_sha256)).rejects.toThrow();
});

test('the built-in list knows who can die of what', () => {
  const index = createAllowabilityIndex(allowabilityPack);
  const forMan = (code: string) => checkAllowability(index, code, { sex: 'male', ageGroup: 'adult' }).status;
  expect(['1A00', 'JA01.Z', 'KA60', 'XT5R'].map(forMan)).toEqual(['ok', 'blocked', 'age_confirm', 'blocked']);
});

test('a definition loses its tags, and keeps an encoded one as text', () => {
  // Entities are decoded in one pass: &amp;lt; becomes &lt; and stops there, and the unlisted
  // &copy; stays as written.
  expect(definitionPlainText('<ul><li>A &lt;b&gt;</li><li>&amp;lt; &copy;</li></ul>')).toBe('A <b> &lt; &copy;');
});
