import {
  AccountStoreCollisionError,
  AlreadyEnrolledError,
  NetworkError,
  NotInSlotError,
  OfflineError,
  SessionRevokedError,
  SignInRequiredError,
} from './errors';

test('account errors never count as a network failure, and network errors always do', () => {
  const account = [
    new SessionRevokedError(),
    new SignInRequiredError(),
    new NotInSlotError(),
    new AlreadyEnrolledError(),
    new AccountStoreCollisionError(),
  ];
  expect(account.filter((error) => error instanceof TypeError)).toEqual([]);
  expect([new OfflineError(), new NetworkError('x')].every((error) => error instanceof TypeError)).toBe(true);
});
