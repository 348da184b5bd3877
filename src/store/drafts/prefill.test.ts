import { whoVa2022Instrument } from '@corvelle/quellform';
import { createWhoVaSession } from '@corvelle/quellform/surface';
import type { Answers, InterviewPrefill } from '../../model/draft';
import { hasGivenAnswers, initialDataFromPrefill, lockedNames, missingPrefill } from './prefill';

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

const prefill = {
  interviewer: { name: 'Asha' },
  deceased: { givenNames: 'Natha', surname: 'Drishtant' },
  answers: { Id10055: 'Hill Road' },
  lockedQuestionNames: ['Id10010'],
};
const LOCKED = { Id10010: 'Asha' };
const ALL = { ...LOCKED, Id10017: 'Natha', Id10018: 'Drishtant', Id10055: 'Hill Road' };

test.each<[string, Answers, Answers]>([
  ['a new interview', {}, ALL],
  ['a refusal', { Id10013: 'no', refusal_age_group: '65_plus', refusal_sex: 'male' }, ALL],
  ['a refusal as the server gives it', { Id10013: 'no', interview_outcome: 'refused' }, ALL],
  ['an interview whose address was cleared', { Id10013: 'yes', Id10017: 'Natha' }, LOCKED],
  ['one that nobody could answer', { Id10013: 'yes', interview_outcome: 'respondent_unavailable' }, LOCKED],
])('%s takes what is missing of its prefill', (_, answers, expected) => {
  expect(missingPrefill(prefill, answers)).toEqual(expected);
});

test('an interviewer whose name the questionnaire does not take enters it, and may correct it later', () => {
  const inHindi = { ...prefill, interviewer: { name: 'आशा' }, lockedQuestionNames: ['Id10010', 'Id10002'] };
  expect(missingPrefill(inHindi, { Id10013: 'yes', Id10017: 'Natha' })).toEqual({});
  expect([lockedNames(prefill), lockedNames(inHindi)]).toEqual([['Id10010'], ['Id10002']]);
});
