import { questionnaire } from '../testing/questionnaire';
import { choiceWordsIn, fillAnswerReferences } from './questionTexts';

test.each([
  ['en', 'Asha was ill for 3 days (fever cough)'],
  ['hi', 'Asha was ill for 3 दिन (fever खाँसी)'],
])('a text in %s speaks of chosen answers in that language', (locale, expected) => {
  const interview = questionnaire({
    first: { name: {}, unit: { choices: ['days'] }, signs: { control: 'multipleChoice', choices: ['fever', 'cough'] } },
  });
  const words: Record<string, string> = { days: 'दिन', cough: 'खाँसी' };
  for (const { value, label } of interview.questions.flatMap(({ choices = [] }) => choices)) {
    if (words[value]) label.hi = words[value];
  }
  const data = { name: 'Asha', unit: 'days', signs: ['fever', 'cough'] };
  const text = '${name} was ill for 3 ${unit} (${signs})${unknown}';
  expect(fillAnswerReferences(text, data, choiceWordsIn(interview, locale))).toBe(expected);
});
