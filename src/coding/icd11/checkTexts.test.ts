/*
 * Runs raw DORIS and CoDEdit records through `summaryChecks` and compares the lines a coder would
 * read. The cases cover known and unknown warnings, findings with missing parts, and a check that
 * did not complete.
 */
import { collapseBlankLines, dorisWarningCodes, summaryChecks } from './checkTexts';

const clean = { status: 'completed', result: { issueIds: '', report: '' } };
/**
 * The title holds "$&" on purpose: a plain replacement string would expand it to the matched text.
 */
const texts = (doris: object, codedit: object) =>
  summaryChecks({ result: doris }, codedit, (code) => ({ PA78: 'Stung $& bitten' })[code]).map(({ text }) => text);

test('a known warning is explained with the title of its code; any other is joined with its rule', () => {
  const injury = 'No injury found to postcoordinate with the TUC - PA78.';
  const manner =
    'The selected underlying cause of death - PA78 - is inconsistent with the reported manner of death - Disease.';
  const warning = `${injury}\n${manner}\n\n M4 may have been applied.\nM1: see the UCOD`;
  expect(dorisWarningCodes(warning)).toEqual(['PA78']);
  // "M41:" must not be taken for rule M4, and a line that already explains itself ("M1: ...") gets
  // nothing added from the report.
  expect(texts({ warning, report: 'M1: no\nM41: no\nM4: the TUC is an injury' }, clean)).toEqual([
    expect.stringContaining('DORIS picked PA78 (Stung $& bitten), an external cause. ICD-11 also needs'),
    expect.stringContaining('on the certificate, Disease. Check'),
    'M4 may have been applied: the tentative underlying cause is an injury',
    'M1: see the underlying cause of death',
  ]);
});

// An empty or absent parameter must leave no stray dashes or brackets, and an unknown id still
// shows its key.
test.each([
  [{ report: 'k', tabularReport: '1,k,BER-CE-10;1A03' }, '1A03 is not a terminal code'],
  [{ report: 'k', tabularReport: '1,k,BER-CE-22;' }, 'the condition exceeds the duration'],
  [{ report: 'k', tabularReport: '1,k,BER-CE-1' }, 'has been reported without'],
  [{ report: 'k', tabularReport: '1,k,NEW-1' }, 'reported k (NEW-1).'],
  [{ report: 'k' }, 'reported k.'],
  [{ report: 'Already in words' }, 'Already in words'],
  [{ issueIds: ['A', 'B'] }, 'reported: A,B'],
])('the finding %j reads "%s"', (result, words) => {
  expect(texts({}, { status: 'completed', result })).toEqual([expect.stringContaining(words)]);
});

test('a check that did not run is never taken for one that found nothing', () => {
  expect(texts({}, clean)).toEqual([]);
  // A timeout yields a line of its own, unlike the empty list above.
  expect(texts({}, { status: 'timeout' })).toEqual(['The certificate check (CoDEdit) did not run.']);
});

test('a report keeps one blank line at most', () => {
  expect(collapseBlankLines(' a\t\r\n\r\n \r\n\rb \n')).toBe('a\n\nb');
});
