/*
 * Checks how interview answers become a case page and a certificate on the phone. The page tests
 * build a view from the built-in display pack through `viewOf`, and `rows` reduces one category of
 * it to pairs of label and value. Text rendering, the stripping of irrelevant answers and the
 * certificate seed are tested directly on plain values, without a view. Many expectations are
 * exact lists, so a change in the pack's labels or order shows up here too.
 */
import type { InstrumentDefinition } from '@corvelle/quellform/surface';
import { formatDatetime, pyStr, standardizeDate } from './answerTexts';
import { displayPackIndex } from './builtInDisplayPack';
import { certificateSeedFromInterview } from './certificateSeed';
import { createDisplayPackIndex, LOCAL_ATTACHMENT_PREFIX } from './displayPack';
import pack from './displayPack.generated.json';
import { localCaseHeader, localCaseView } from './localCaseView';
import { serverKeptAnswers, serverStripInstrument, stripIrrelevantAnswers } from './relevance';

/**
 * `displayPackIndex` keeps its promise, so the tests share one index and the pack is checked once.
 */
const viewOf = async (answers: Record<string, unknown>) => localCaseView(await displayPackIndex(), answers);
const rows = async (answers: Record<string, unknown>, code: string) =>
  (await viewOf(answers)).category(code).subcategories.flatMap(({ items }) => items.map((i) => [i.label, i.value]));

test('every file that an interview can hold has a row', async () => {
  // The list of files comes from the instrument, not from the pack, so a new attachment question
  // without a row makes this test fail.
  const files = serverStripInstrument('').questions.filter(({ dataType }) => dataType === 'attachment');
  // With its own name as the id, a file can be told apart in the result: the expected value is the
  // prefix plus that name.
  const answers = Object.fromEntries(files.map(({ name }) => [name, { id: name }]));
  const shown = (await rows(answers, 'vanarrationanddocuments')).map(([, value]) => value);
  // Without this, an instrument that yielded no files would let the comparison of two empty lists
  // pass. Both lists are sorted below because the rows follow the order of the pack.
  expect(files.length).toBeGreaterThan(35);
  expect(shown.sort()).toEqual(files.map(({ name }) => LOCAL_ATTACHMENT_PREFIX + name).sort());
});

test('a display pack is refused when its shape or its content is off', async () => {
  const changes = [
    { db_revision: undefined },
    { content_sha256: pack.content_sha256.toUpperCase() },
    { flip_labels: [] },
    { categories: pack.categories.map((category) => ({ ...category, display_order: 1 })) },
    { render: [] },
  ];
  // The changes are applied one at a time to a good pack, so a refusal can be put down to that
  // change.
  for (const change of changes) {
    await expect(createDisplayPackIndex({ ...pack, ...change })).rejects.toThrow('va_display_pack_invalid');
  }
  // The digest must still match with the top-level keys reversed, another `db_revision` and an
  // unknown key. None of these belongs to the content that is hashed.
  const reordered = Object.fromEntries(Object.entries({ ...pack, db_revision: 'r7', more: 1 }).reverse());
  expect((await createDisplayPackIndex(reordered)).contentSha256).toBe(pack.content_sha256);
});

test.each([
  [pyStr, ['a', 1, null, true, { k: "it's" }, `"it's"`], `['a', 1, None, True, {'k': "it's"}, '"it\\'s"']`],
  [standardizeDate, '2024-2- 5', '05-02-2024'],
  [standardizeDate, '2024-02-29T10:00:00', '29-02-2024'],
  [standardizeDate, '2023-02-29', '2023-02-29'],
  [standardizeDate, 0, ''],
  [formatDatetime, '2024-02-05', '05-02-2024 00:00'],
  [formatDatetime, '2024-02-05T08:07:09.123Z', '05-02-2024 08:07'],
  [formatDatetime, '2024-02-05T08:07+05:30', '05-02-2024 08:07'],
  [formatDatetime, '2024-02-05T24:00', '2024-02-05T24:00'],
  [formatDatetime, '2024-02-05T08:07z', '2024-02-05T08:07z'],
])('answer text %#', (render, value, text) => expect(render(value)).toBe(text));

test('a page shows labels, flags, shared rows and attachments', async () => {
  // The two ages share one row: '45.0' is shown, as 45, and 44 is not. The '0' flag gives no row,
  // while '1' reads True.
  const person = { isAdult: '1', isChild: '0', ageInYears: 44, ageInYears2: '45.0', Id10019: 'female' };
  expect(await rows(person, 'vademographicdetails')).toEqual([
    ['Adult', 'True'],
    ['Age (in years)', '45'],
    ['(Id10019) Sex', 'Female'],
  ]);
  // 'x' has no label and stays as it is. The empty `md_im3` gives no row.
  const told = { Id10477: ['Fever', 'x'], md_im2: { id: 'a' }, md_im3: '', Id10134: 'yes' };
  expect((await rows(told, 'vacodassessment')).map(([, value]) => value)).toEqual([
    'Fever, x',
    'tamsel-local-attachment:md_im2',
    'Yes',
  ]);
  // The assessment shows three rows yet counts none of them: the file is counted under the
  // documents and one answer under the health history.
  expect((await viewOf(told)).categories.map((entry) => [entry.code, entry.count, entry.attachment_count])).toEqual([
    ['vahealthhistorydetails', 1, 0],
    ['vanarrationanddocuments', 0, 1],
    ['vacodassessment', 0, 0],
  ]);
});

test('findings reach the summary, also those where "no" is the finding', async () => {
  // A blank and a capital in ' Yes' do not hide the fever. 'no' is a finding for `Id10104` but not
  // for `Id10153`.
  const view = await viewOf({ Id10120: 12, Id10147: ' Yes', Id10153: 'no', Id10104: 'no' });
  expect(view.summaryItems).toEqual(['Days ill: 12', 'Fever', 'Never cried']);
  expect(view.categories.filter(({ count }) => count > 0).map(({ code }) => code)).toEqual(['vaneonatalperioddetails']);
});

test('the codes for "not known" and "refused" are told as such, other numbers as they are', async () => {
  // 99 and 88 are codes in some questions and plain numbers in others: `ageInDays` must stay 99,
  // and the 9 of `Id10161` is no code either. `Id10183` holds its code as text, which must read
  // the same.
  const answers = { Id10120: 99, Id10148: 88, Id10148_a: 88, Id10161: 9, Id10183: '99', Id10382: 99, ageInDays: 99 };
  expect((await viewOf(answers)).summaryItems).toEqual(["Days ill: Doesn't know"]);
  const shown = async (code: string) => (await rows(answers, code)).map(([, value]) => value);
  expect(await shown('vageneralsymptoms')).toEqual(["Doesn't know", 'Refused to answer', 'Refused to answer']);
  expect(await shown('varespiratorycardiacsymptoms')).toEqual([9]);
  expect(await shown('vaabdominalsymptoms')).toEqual(["Doesn't know"]);
  expect(await shown('vaneonatalperioddetails')).toEqual(["Doesn't know"]);
  expect(await shown('vademographicdetails')).toEqual([99]);
});

test('an empty interview still has its documents and its assessment', async () => {
  const view = await viewOf({});
  expect([view.visibleCategoryCodes, view.defaultCategory]).toEqual([[], 'vanarrationanddocuments']);
  // A category that is not visible is an error with status 404, not an empty page.
  expect(() => view.category('vageneralsymptoms')).toThrow(expect.objectContaining({ status: 404 }));
});

// `finalAgeInYears` goes before `ageInYears`. 'NaN' is passed over for the next age field, whose
// 12.9 is cut to 12, not rounded. A district of blanks becomes null.
test.each([
  [
    { finalAgeInYears: '45', ageInYears: 3, Id10019: 'male' },
    { age: 45, gender: 'male' },
  ],
  [
    { ageInYears: 'NaN', ageInYears2: 12.9 },
    { age: 12, gender: 'unknown' },
  ],
  [
    { ageInYears: true, survey_state: ' Hills ', survey_district: ' ' },
    { age: 0, survey_state: 'Hills', survey_district: null },
  ],
])('case header of %j', async (answers, header) => {
  expect(localCaseHeader(await viewOf(answers), answers)).toMatchObject(header);
});

test('irrelevant answers go pass by pass; what cannot be judged stays', () => {
  // An empty `source` stands for a question without a condition.
  const question = (name: string, source = '', more = {}) => ({ name, sectionPath: [], relevant: { source }, ...more });
  const instrument = {
    sections: [{ name: 's', relevant: { source: `\${B} = 'yes'` } }],
    questions: [
      question('A'),
      question('sum', '', { calculation: { source: '1 + 1' } }),
      question('B', `\${A} = 'yes'`),
      question('C', '', { sectionPath: ['s'] }),
      question('start', '', { sectionPath: ['s'], control: 'system' }),
      question('D', '((('),
      question('E', `\${sum} = 2`),
    ],
  } as unknown as InstrumentDefinition;
  // A is 'no', so B goes first. Section s depends on B, so C can go only in a pass after that. The
  // others stay for different reasons: `start` is a system question although it lies in s, the
  // condition of D cannot be parsed, E holds because `sum` is calculated as 2, and `foreign` is
  // not in the instrument.
  const staying = { A: 'no', start: 't', D: 1, E: 1, foreign: 1 };
  expect(stripIrrelevantAnswers(instrument, { ...staying, B: 'yes', C: 'text' }, 0)).toEqual(staying);
});

test('a fever that was taken back takes its details along', () => {
  // The rest describes an adult, so that the two calls differ in `Id10147` alone and the loss of
  // `Id10149` can be put down to it.
  const adult = { Id10013: 'yes', Id10020: 'no', Id10022: 'no', age_group: 'adult', age_adult: 50, Id10077: 'no' };
  const kept = (Id10147: string) => serverKeptAnswers({ data: { ...adult, Id10147, Id10149: 'yes' } }, Date.now());
  expect([kept('yes').Id10149, kept('no').Id10149]).toEqual(['yes', undefined]);
  // `toBe` compares identity, so this asks for two separate instrument objects.
  expect(serverStripInstrument(' 12-0123456789 ')).not.toBe(serverStripInstrument('12-012345678A'));
});

// In the third row `Id10022` is 'yes', so the impossible day of `Id10023` is dropped without
// falling back on the year in `Id10024`. A day count of 0 gives hours if there are any, otherwise
// P0D.
test.each([
  [{}, undefined],
  [
    { Id10019: 'Female ', Id10022: 'yes', Id10023_b: '2024-02-29' },
    { Sex: 2, DateDeath: '2024-02-29' },
  ],
  [{ Id10019: 'unknown', Id10022: 'yes', Id10023: '2023-02-29', Id10024: '2023' }, undefined],
  [
    { Id10022: 'no', Id10024: '2019-01-01', Id10020: 'ref', dob_precision: 'month_year', dob_month_year: '1980-07-01' },
    { DateDeath: '2019', DateBirth: '1980-07' },
  ],
  [{ age_group: 'neonate', age_neonate_days: '0', age_neonate_hours: 5 }, { EstimatedAge: 'PT5H' }],
  [{ age_group: 'neonate', age_neonate_days: 0 }, { EstimatedAge: 'P0D' }],
  [{ age_group: 'child', age_child_unit: 'months', age_child_months: 18 }, { EstimatedAge: 'P18M' }],
  [{ age_group: 'adult', age_adult: 45.5 }, undefined],
])('administrative data from %j', (answers, data) => {
  // Undefined here means that the section is missing altogether, not that it is empty.
  expect(certificateSeedFromInterview(answers).certificate.AdministrativeData).toEqual(data);
});

// A place of '0' must survive as 0. In the third row the manner is 9, so the fall is left out of
// the section; in the last, the labels follow the order of the injury list, not that of the
// answers.
test.each([
  [{ Id10077: 'no', Id10079: 'yes' }, { MannerOfDeath: 0 }, ['Id10077']],
  [{ doris_injury_place: '0' }, { MannerOfDeath: 6, PlaceOfOccuranceExternalCause: 0 }, ['Id10077']],
  [{ Id10098: 'no', Id10099: 'dk', Id10083: 'yes' }, { MannerOfDeath: 9 }, ['Id10098', 'Id10099']],
  [
    { Id10100: 'yes', Id10094: 'yes', Id10096: 'yes' },
    { MannerOfDeath: 3, DescriptionExternalCause: 'Electrocution; Blunt force' },
    ['Id10100'],
  ],
])('manner of death from %j', (answers, manner, sources) => {
  // The row's answers are spread last, so the first row can turn the default 'yes' into 'no'.
  const { certificate, provenance } = certificateSeedFromInterview({ Id10077: 'yes', ...answers });
  expect([certificate.MannerOfDeath, provenance['MannerOfDeath.MannerOfDeath']]).toEqual([manner, { sources }]);
});
