import { whoVa2022Instrument } from '@corvelle/quellform';
import { createWhoVaSession } from '@corvelle/quellform/surface';
import type { Answers, InterviewPrefill } from '../../model/draft';
import { hasGivenAnswers, initialDataFromPrefill } from './prefill';

test('an interview that was only opened holds nothing that a refusal could lose', () => {
  const prefill: InterviewPrefill = {
    deceased: { givenNames: 'Asha', sex: 'female', dateOfDeath: '2024-03-01' },
    answers: { Id10055: 'Ward 4', Id10073: '123456789012' },
  };
  const initialData = { ...initialDataFromPrefill(prefill), Id10010: 'Meera', Id10010a: 34, Id10013: 'yes' };
  const { data: opened } = createWhoVaSession(whoVa2022Instrument, { initialData });
  const isLost = (answers: Answers) => hasGivenAnswers(whoVa2022Instrument, { ...opened, ...answers }, prefill);
  expect(isLost({})).toBe(false);
  expect(isLost({ Id10055: '', refusal_sex: 'female' })).toBe(false);
  expect(isLost({ Id10055: 'Ward 5' })).toBe(true);
  expect(isLost({ Id10477: ['Fever'] })).toBe(true);
});
