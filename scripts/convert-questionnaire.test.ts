import { compileInstrumentDefinition } from '../packages/quellform/src/engine/definition';
import { instrumentOf } from '../packages/quellform/src/who2022/survey';
import { questionnaireOf } from './convert-questionnaire';
import { workbook } from './testWorkbook';

const LIVED = "if(${Id10020} = 'yes' and 1 < 2, '1', '0')";

const book = workbook({
  survey: [
    ['type', 'name', 'label::French (fr)', 'label::English (en)', 'required', 'relevant', 'calculation', 'constraint'],
    ['audit', 'audit'],
    ['begin group', 'who', 'Qui', 'Who'],
    ['select_one  YES_NO', 'Id10020', 'Oui ?', '(Id10020) Mother & child?', 'yes'],
    ['begin group', 'more', '', 'More', '', "selected(${Id10020}, 'yes')"],
    ['calculate', 'isChild', '', '', '', '', LIVED],
    ['end group'],
    [],
    ['integer', 'age_adult', '', 'Age', 'true()', '', '', '. > 11'],
    ['end group'],
  ],
  choices: [
    ['list_name', 'name', 'label::en'],
    ['YES_NO', 'yes', 'Yes'],
    ['YES_NO', 'no', 'No'],
    ['language', 'en', 'English'],
    ['language', 'fr', 'French'],
  ],
  settings: [
    ['form_title', 'form_id', 'version'],
    ['A small form', 'small', 2026081401],
  ],
});

test('a workbook becomes sections and questions in the order of its sheet', () => {
  const questionnaire = questionnaireOf(book, 'small.xlsx');
  expect(questionnaire.choices.map(({ value }) => value)).toEqual(['yes', 'no', 'en']);

  const { sections, questions, ...instrument } = instrumentOf(questionnaire);
  expect(instrument).toMatchObject({ id: 'small', version: '2026081401', sourceFile: 'small.xlsx' });
  expect(sections).toMatchObject([
    { name: 'who', order: 1, sourceRow: 3, parent: null, label: { en: 'Who' } },
    { name: 'more', order: 3, parent: 'who', relevant: { source: "selected(${Id10020}, 'yes')" } },
  ]);
  expect(questions).toMatchObject([
    { name: 'audit', control: 'system', sectionPath: [], ageGroup: null },
    {
      name: 'Id10020',
      sourceType: 'select_one  YES_NO',
      listName: 'YES_NO',
      label: { en: '(Id10020) Mother & child?' },
      required: true,
      validation: { required: true, choiceValues: ['yes', 'no'] },
      choices: [{ value: 'yes', sourceRow: 2 }, { value: 'no' }],
    },
    { name: 'isChild', calculation: { source: LIVED }, sectionPath: ['who', 'more'], required: false },
    { name: 'age_adult', order: 7, sourceRow: 9, dataType: 'number', ageGroup: 'A', sectionPath: ['who'] },
  ]);
});

test('a country may add questions of every type that the questionnaire can ask', () => {
  const types = 'decimal range barcode time dateTime geopoint image file acknowledge'.split(' ');
  const survey = [['type', 'name'], ['begin group', 'own'], ...types.map((type) => [type, type]), ['end group']];
  const settings = [
    ['form_id', 'version'],
    ['own', 1],
  ];
  const own = instrumentOf(questionnaireOf(workbook({ survey, choices: [['list_name']], settings }), 'own.xlsx'));
  expect(compileInstrumentDefinition(own).definition.questions).toHaveLength(types.length);
});

test('a workbook without English texts is refused, not converted to questions without words', () => {
  const survey = [
    ['type', 'name', 'label::French (fr)'],
    ['text', 'Id10017', 'Prénom'],
  ];
  expect(() => questionnaireOf(workbook({ survey, choices: [], settings: [] }), 'own.xlsx')).toThrow('label::English');
});

test('a file that is no workbook is refused', () => {
  expect(() => questionnaireOf(Buffer.from('type,name\n'.repeat(9)), 'form.csv')).toThrow('no .xlsx workbook');
});
