import * as consent from './consentAnswers';

test('a refused interview keeps three answers, and only listed values', () => {
  const answers = { Id10013: 'no', refusal_age_group: 'child', refusal_sex: 'x', Id10017: 'Meera' };
  expect(consent.refusalAnswers(answers)).toEqual({ Id10013: 'no', refusal_age_group: 'child' });
  expect([consent.isRefused(answers), consent.isRefused({}, 'refused'), consent.isRefused({}, 'granted')]).toEqual([
    true,
    true,
    false,
  ]);
  expect(consent.holdsMoreThanRefusal(answers)).toBe(true);
  expect(consent.holdsMoreThanRefusal(consent.refusalAnswers(answers))).toBe(false);
});

test('consent given on its screen answers the open question, never an answered one', () => {
  expect(consent.withConsentAgreed({ Id10013: ' ' }, 'granted')).toEqual({ Id10013: 'yes' });
  const refused = { Id10013: 'no' };
  expect(consent.withConsentAgreed(refused, 'granted')).toBe(refused);
  expect(consent.withConsentAgreed({}, 'refused')).toEqual({});
  const set: string[][] = [];
  const form = (name: string) => ({
    getSnapshot: () => ({ data: {}, questions: [{ name }] }),
    setAnswer: (...answer: string[]) => set.push(answer),
  });
  consent.agreeConsentOnPage(form('Id10012'), 'granted');
  consent.agreeConsentOnPage(form('Id10013'), 'refused');
  consent.agreeConsentOnPage(form('Id10013'), 'granted');
  expect(set).toEqual([['Id10013', 'yes']]);
});
