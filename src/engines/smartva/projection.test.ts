/*
 * Pins how one engine answer becomes a record: which codes a cause gets in its module, how fields
 * and symptoms are cleaned, and which counts are refused.
 */
import { projectSmartVaResult } from './projection';

const project = (prediction: object) => projectSmartVaResult({ total_vas: 1, predictions: [prediction] });

// Codes depend on the module as well as the cause: "Pneumonia" has them for a child but not for a
// neonate.
test.each([
  ['child', 'Pneumonia', ['J22', 'CA4Z']],
  ['neonate', 'Pneumonia', [null, null]],
  ['adult', 'Other Non-communicable Diseases', ['UU1', null]],
  ['adult', 'constructor', [null, null]],
  ['constructor', 'name', [null, null]],
])('in the module %s, %s has the codes %j', (module, cause1, codes) => {
  const [first] = project({ module, cause1 }).causes;
  expect([first?.icd10, first?.icd11]).toEqual(codes);
});

test('fields are texts or null, and symptoms keep their repeats', () => {
  expect(project({ age: 62, sex: true, cause34: ' NaN', all_symptoms: 'Fever;; Cough ;Fever' })).toMatchObject({
    age: '62',
    gender: null,
    cause34: null,
    symptoms: ['Fever', 'Cough', 'Fever'],
  });
});

// The text '1' is refused although one prediction is there, because the count is compared without
// conversion.
test.each([
  [0, [{}]],
  [2, [{}, {}]],
  ['1', [{}]],
  [1, []],
])('%j cases with the predictions %j are refused', (total_vas, predictions) => {
  expect(() => projectSmartVaResult({ total_vas, predictions })).toThrow('exactly one prediction');
});
