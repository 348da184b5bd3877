import { t } from '../../language/i18n';
import { AlreadyEnrolledError, ApiError } from '../../model/errors';
import { demoErrorText, isDemoLimit, progressText, validateSignUp } from './demoRules';

const GOOD = 'long enough 1';

test('a sign-up is checked rule by rule', () => {
  const cases: [username: string, password: string, confirm: string, problem: string | undefined][] = [
    [' Field.Tester ', GOOD, GOOD, undefined],
    ['9lives', GOOD, GOOD, 'demoErrUsernameRule'],
    ['ab', GOOD, GOOD, 'demoErrUsernameRule'],
    ['a'.repeat(31), GOOD, GOOD, 'demoErrUsernameRule'],
    ['Ad.min', GOOD, GOOD, 'demoErrUsernameReserved'],
    ['whoever', GOOD, GOOD, 'demoErrUsernameReserved'],
    ['root-user', GOOD, GOOD, 'demoErrUsernameReserved'],
    ['demonstrator', GOOD, GOOD, undefined],
    ['tester', 'elevenchars', 'elevenchars', 'demoErrPasswordShort'],
    ['field-tester-15', 'FIELD-tester-15 ', '', 'demoErrPasswordIsUsername'],
    ['tester', GOOD, `${GOOD} `, 'demoErrPasswordMatch'],
  ];
  for (const [username, password, confirm, problem] of cases) {
    expect(validateSignUp(username, password, confirm), username).toBe(problem);
  }
});

test('refusals of the demo server have their own words', () => {
  const text = (status: number, code?: string) => demoErrorText(new ApiError(status, code));
  expect(text(429, 'demo_limit')).toBe(t('demoLimit'));
  expect(text(429, 'cap_reached')).toBe(t('demoRateLimited'));
  expect(text(409, 'username_taken')).toBe(t('demoErrUsernameTaken'));
  expect(text(404)).toBe(t('demoNotAvailable'));
  expect(demoErrorText(new AlreadyEnrolledError())).toBe(t('errAlreadyEnrolled'));
  expect(isDemoLimit(new ApiError(429, 'demo_limit'))).toBe(true);
  expect(progressText({ stage: 'solving', fraction: 0.126 })).toContain('13%');
});
