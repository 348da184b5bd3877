/*
 * Checks that the built-in packs match what the tables in data/ yield, and that a mistake in a
 * table or listing throws instead of slipping into a pack. The first test rebuilds the packs from
 * the real tables; the others feed in small samples, or the real tables with one part replaced.
 * The failure cases match a piece of the error message, so rewording an error can break them.
 */
import practiceTerms from '../../data/practice-terms.generated.json';
import { createAllowabilityIndex } from '../../src/coding/icd11/allowability';
import { allowabilityPack as builtInAllowability } from '../../src/coding/packs/allowabilityPack';
import { vaCauseList } from '../../src/coding/packs/vaCauseList';
import builtInDefinitions from '../../src/coding/packs/vaDefinitions.generated.json';
import { allowabilityPack, practiceTermsPack, readTables, vaCauseListPack, vaDefinitionsPack } from './build';
import { readCsv } from './csv';
import { listedCodes } from './listing';
import { assignByRanges } from './ranges';

// By the packs' own codes, so that this holds for a deployment's full packs too.
test('the packs are what `npm run packs` makes of the tables', () => {
  const tables = readTables();
  const stems = Object.keys(builtInDefinitions.codes);
  expect(builtInDefinitions).toEqual(vaDefinitionsPack(tables, stems));
  expect(createAllowabilityIndex(builtInAllowability)).toEqual(
    createAllowabilityIndex(allowabilityPack(tables, stems)),
  );
  expect(vaCauseList).toEqual(vaCauseListPack(tables));
  expect(practiceTerms).toEqual(practiceTermsPack(tables));
});

const assigned = (ranges: string[], codes: string[]) => {
  const rows = assignByRanges(
    ranges.map((icd11) => ({ icd11 })),
    codes,
  );
  return codes.map((code) => rows.get(code)?.icd11);
};

test('a range takes in the subcodes of its end, and the narrowest range wins', () => {
  // 1A07.10 lies under the end 1A07.1, but 1A07.2 is past it and falls back to the wide range.
  // 2A00 is in no range.
  expect(assigned(['1A00-1H0Z', '1B10', '1A00-1A07.1'], ['1A07', '1A07.10', '1A07.2', '1B10.Z', '2A00'])).toEqual([
    '1A00-1A07.1',
    '1A00-1A07.1',
    '1A00-1H0Z',
    '1B10',
    undefined,
  ]);
  expect(assigned(['1A00-1H0Z', '1B10'], ['1B10.Z'])).toEqual(['1B10']);
});

test('a slip in a table stops the build', () => {
  // 1A04 lies in both ranges, which overlap without one containing the other.
  expect(() => assigned(['1A00-1A05', '1A03-1A09'], ['1A04'])).toThrow('neither is narrower');
  expect(() => assigned(['1A09-1A00'], [])).toThrow('no ICD-11 code or range');
  expect(() => readCsv('a,b\n1,2,3', ['a'])).toThrow('row 2');
  expect(() => readCsv('a,b\n1,2"', ['a'])).toThrow('quotation mark');
  const tables = readTables();
  expect(() => vaDefinitionsPack(tables, ['SA00'])).toThrow('gives SA00 no cause');
  // The code passed below needs a cause, since a code without one throws before repeated causes
  // are looked for.
  const causes = tables.causes.map((cause) => (cause.title === 'Measles' ? { ...cause, va_code: 'VAs-01.05' } : cause));
  expect(() => vaDefinitionsPack({ ...tables, causes }, ['1F40'])).toThrow('two causes VAs-01.05');
  // The capital in "Female" is the slip: the words are compared exactly.
  const restrictions = [{ kind: 'limited', icd11: '1A00', sex: 'Female', age: 'all', note: '' }];
  expect(() => allowabilityPack({ ...tables, restrictions }, ['1A00'])).toThrow('unknown kind, sex or age');
  expect(() => listedCodes(Buffer.from('Code,ChapterNo and more text'))).toThrow('not WHO\'s "Simple Tabulation"');
});

test('a table may come back from a spreadsheet program', () => {
  expect(readCsv('\uFEFFa,b\r\n"x, ""y""\nz",\r\n', ['a', 'b'])).toEqual([{ a: 'x, "y"\nz', b: '' }]);
});
