import type { Answers } from '../../model/draft';
import { type PreSendOptions, preSendIssues } from './preSendIssues';

const today = new Date(2026, 2, 10, 9, 30);
const known: Answers = { Id10013: 'yes', Id10017: 'Asha', Id10019: 'female', Id10022: 'no', Id10024: '2020' };
const visit = { Id10013: 'No', visit_address: '12 Hill Road' };

const fieldsOf = (answers: Answers, options: Partial<PreSendOptions> = {}) =>
  preSendIssues(answers, { valid: true, direct: true, today, ...options }).map(({ message, fields }) => [
    message,
    ...fields,
  ]);

test('a refused visit only has to say where and when it was, unless the death is registered', () => {
  const note = 'preVisitNoteMissing';
  expect(fieldsOf({ Id10013: ' NO ' })).toEqual([[note, 'visit_address', 'visit_date']]);
  expect(fieldsOf({ Id10013: 'no' }, { direct: false })).toEqual([]);
  expect(fieldsOf({ ...visit, visit_date: '2026-03-10' })).toEqual([]);
  for (const visit_date of ['2026-02-30', '2026-03-11', '2026-03-09T10:00', '9 March']) {
    expect(fieldsOf({ ...visit, visit_date }), visit_date).toEqual([[note, 'visit_date']]);
  }
});

test('consent is answered and agrees with the outcome', () => {
  const refused = { ...known, interview_outcome: 'refused' };
  expect(fieldsOf(refused, { direct: false })).toEqual([
    ['preOutcomeConflictsConsent', 'Id10013', 'interview_outcome'],
  ]);
  expect(fieldsOf({ ...known, Id10013: '' })).toEqual([['preConsentUnanswered', 'Id10013']]);
  expect(fieldsOf({ ...known, Id10013: '' }, { valid: false })).toEqual([]);
});

test('an interview without a registered death says who died, and when', () => {
  const cases: [Answers, ...string[]][] = [
    [{}],
    [{ Id10017: ' ', Id10018: 'Devi' }],
    [{ Id10017: '' }, 'Id10017', 'Id10018'],
    [{ Id10019: 'Male' }, 'Id10019'],
    [{ Id10019: 'undetermined' }],
    [{ Id10024: '1899' }, 'Id10022', 'Id10024'],
    [{ Id10024: '2027' }, 'Id10022', 'Id10024'],
    [{ Id10024: '2020-05-01' }],
    [{ Id10022: 'yes' }, 'Id10022', 'Id10023_a', 'Id10023_b'],
    [{ Id10022: 'yes', Id10020: 'yes', Id10023_a: '2026-03-10' }],
    [{ Id10022: 'yes', Id10020: 'yes', Id10023_b: '2026-03-10' }, 'Id10022', 'Id10023_a', 'Id10023_b'],
    [{ Id10022: 'yes', Id10023_b: '2026-03-11' }, 'Id10022', 'Id10023_a', 'Id10023_b'],
    [{ Id10024: '', Id10023: '2025-12-31' }],
  ];
  for (const [answers, ...fields] of cases) {
    const expected = fields.length > 0 ? [['preIdentityMissing', ...fields]] : [];
    expect(fieldsOf({ ...known, ...answers }), JSON.stringify(answers)).toEqual(expected);
  }
  expect(fieldsOf({ Id10013: 'yes' }, { direct: false })).toEqual([]);
});
