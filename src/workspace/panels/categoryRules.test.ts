import type { JsonValue } from '../../lib/check';
import { testCategory, testNavEntry, testSubcategory } from '../../testing/testWorkspace';
import { answerText, answerTone, humanizeKey, isMediaReference, keyLabel, splitFieldId } from './answerText';
import { categoryCards, groupDiseaseHistory } from './categoryLayout';
import { gradeNarrative, withExclusiveNone } from './qualityRules';

const HISTORY = 'health_history_summary';

describe('the cards of a category', () => {
  const nav = [testNavEntry('past', HISTORY), testNavEntry('papers', 'attachments')];
  const own = (code: string) => testSubcategory(code, { render_mode: HISTORY });
  const from = (source_category: string, code: string) => testSubcategory(code, { source_category });

  test.each([
    ['table_sections', [testSubcategory('a'), own('b'), own('c')], 'a, untitled(b), c'],
    [HISTORY, [testSubcategory('a'), testSubcategory('b')], 'untitled(a), b'],
    [HISTORY, [testSubcategory('a'), own('b')], 'a, untitled(b)'],
    ['workflow_panel', [own('a'), testSubcategory('b'), own('c'), from('papers', 'd')], 'd, titled(a c), b'],
    ['workflow_panel', [from('past', 'a'), from('past', 'b')], 'titled(a), b'],
    ['workflow_panel', [{ ...own('a'), items: [] }], ''],
  ])('%s (%#)', (render_mode, subcategories, expected) => {
    const cards = categoryCards(testCategory('x', { render_mode, subcategories }), nav).map((card) =>
      'history' in card ? `${card.history}(${card.items.map(({ label }) => label.at(-1)).join(' ')})` : card.code,
    );
    expect(cards.join(', ')).toBe(expected);
  });

  test('a category without a mode takes that of its navigation entry', () => {
    expect(categoryCards(testCategory('past', { render_mode: '' }), nav)).toMatchObject([{ history: 'untitled' }]);
  });
});

test('of the disease history only diagnoses are listed as such', () => {
  const item = (label: string, value: JsonValue, flip = false) => ({ label, value, flip, info: false });
  const grewWell = item('Was the baby growing well?', 'Yes', true);
  const groups = { positive: ['Asthma'], negative: ['Measles'], remaining: [grewWell] };
  expect(groupDiseaseHistory([item('Asthma', 'Yes'), grewWell, item('Measles', 'no')])).toEqual(groups);
});

test.each<[JsonValue, boolean, boolean, string | undefined]>([
  [' YES ', false, false, 'red'],
  ['No', false, false, 'green'],
  ['Yes', true, false, 'green'],
  [['no'], true, false, 'red'],
  ["Doesn't know", false, false, undefined],
  [null, false, true, 'info'],
])('the answer %j with flip %s and info %s is %s', (value, flip, info, tone) => {
  expect(answerTone(value, flip, info)).toBe(tone);
});

test('answers, labels and keys are worded', () => {
  expect(answerText({ key_symptoms: ['a', [], 0], at: { ward: null } })).toBe('key symptoms: a, 0 · at: ward: —');
  expect(splitFieldId('(Id10147) Fever?\nHigh?')).toEqual({ id: 'Id10147', text: 'Fever?\nHigh?' });
  for (const label of ['(Id10147)', '(1) Fever?']) expect(splitFieldId(label)).toEqual({ id: undefined, text: label });
  expect(['smartva_pending', 'vacoder', 'constructor', 'a__b'].map(humanizeKey)).toEqual([
    'SmartVA pending',
    'Coder',
    'Constructor',
    'a__b',
  ]);
  expect(['key_symptoms', 'place_of_death'].map(keyLabel)).toEqual(['Key symptoms', 'Place Of Death']);
  const paths = ['a.jpg', 'legacy/b/a.jpg', 'b/a.jpg', 'a.jpg?x'].map((end) => `/api/v1/attachments/${end}`);
  expect(paths.map(isMediaReference)).toEqual([true, true, false, false]);
});

test('a narrative is graded once every field is answered', () => {
  const fields = ['a', 'b'].map((key) => ({ key, label: key, options: [] }));
  const grade = (values: Record<string, number>) => gradeNarrative(fields, { values, cannot_grade: false }).grade;
  expect([{ a: 9 }, { a: 0, b: 4, old: 9 }, { a: 1, b: 4 }, { a: 3, b: 4 }].map(grade)).toEqual([
    'Not Assessed',
    'Poor',
    'Fair',
    'Good',
  ]);
});

test('"none" excludes the other delays', () => {
  expect(withExclusiveNone(['far'], ['far', 'none'])).toEqual(['none']);
  expect(withExclusiveNone(['none'], ['none', 'far'])).toEqual(['far']);
});
