import { createWhoVaSession } from '@corvelle/quellform/surface';
import { serverKeptAnswers, serverStripInstrument } from '../../coding/case-view/relevance';

test("the server keeps an adult's answers of an interview that ended early after a corrected date of birth", () => {
  const instrument = serverStripInstrument(undefined);
  const mistaken = { Id10021: '2020-01-01', Id10023_a: '2024-03-01' };
  const corrected = { Id10020: 'no', Id10022: 'yes', Id10023_b: '2024-03-01', age_group: 'adult', age_adult: 60 };
  const session = createWhoVaSession(instrument, {
    initialData: { Id10013: 'yes', Id10019: 'male', ...mistaken, ...corrected, Id10411: 'yes' },
  });
  const kept = () => serverKeptAnswers({ data: session.data }, Date.now());
  expect(kept()).not.toHaveProperty('Id10411');
  session.dropIgnoredAnswers();
  expect(kept()).toMatchObject({ ...corrected, Id10411: 'yes', isAdult: '1', ageInYears2: 60 });
});
