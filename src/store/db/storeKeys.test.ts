import { deviceLock } from '../../platform/biometrics.node';
import { resetSecureStore, secureItems, setSecureItem } from '../../platform/secureStore.node';
import * as keys from './storeKeys';
import * as aids from './unlockAids';

const SECRET = 'ab'.repeat(32);
const DATA_KEY = '0123456789abcdef'.repeat(4);

beforeEach(resetSecureStore);
afterEach(() => {
  Object.assign(deviceLock, { level: 'none', passes: true });
});

test('a data key comes back with its own PIN only', async () => {
  const wrap = await keys.wrapDataKey(SECRET, '123456', DATA_KEY);
  expect(wrap).toMatch(/^[0-9a-f]{32}\.[0-9a-f]{128}$/);
  expect(await keys.unwrapDataKey(SECRET, '123456', wrap)).toBe(DATA_KEY);
  const others: [string, string][] = [
    ['123457', wrap],
    ['12345x', wrap],
    ['123456', wrap.toUpperCase()],
    ['123456', wrap.slice(0, -1)],
    ['123456', wrap.replace('.', '')],
  ];
  for (const [pin, text] of others) expect(await keys.unwrapDataKey(SECRET, pin, text)).toBeNull();
  const oldKey = keys.buildPassphrase(SECRET, '1234567');
  expect(await keys.unwrapDataKey(SECRET, '1234567', await keys.wrapDataKey(SECRET, '1234567', oldKey))).toBe(oldKey);
});

test('a wrap made by an earlier build still opens', async () => {
  const wrap = `${'0f'.repeat(16)}.be2db02359ad0fae0f54929c39b88afe2d0fa35dd798f26cd47bc39e8b1611fe8f0d84c3856fd6f8eb739f2eac1aa04ad1e484c5321857c7144637fc051bfe2d`;
  expect(await keys.unwrapDataKey(SECRET, '123456', wrap)).toBe(DATA_KEY);
});

test.each([
  ['12345', '12345', 'pinTooShort'],
  ['1234x', '1234x', 'pinTooShort'],
  ['12345x', '12345x', 'pinDigitsOnly'],
  ['1'.repeat(17), '1'.repeat(17), 'pinDigitsOnly'],
  ['123456', '123457', 'pinMismatch'],
  ['123456', '123456', undefined],
])('the PIN %s with %s: %s', (pin, confirmation, problem) => {
  expect(keys.pinProblem(pin, confirmation)).toBe(problem);
});

test('a clock that was set back starts the lockout anew', async () => {
  for (let attempt = 0; attempt < keys.FREE_PIN_ATTEMPTS; attempt++) await keys.recordFailedAttempt('asha', 1_000_000);
  expect(await keys.pinLockRemainingMs('asha', 1_020_000)).toBe(40_000);
  expect(await keys.pinLockRemainingMs('asha', 500_000)).toBe(60_000);
  expect(await keys.pinLockRemainingMs('asha', 530_000)).toBe(30_000);
});

test('the screen lock opens only for who passes it, and goes off when the phone has none any more', async () => {
  deviceLock.level = 'screenLock';
  deviceLock.passes = false;
  await expect(aids.enableScreenLock('asha', '123456', 'Prove it')).rejects.toThrow('screen_lock_refused');
  deviceLock.passes = true;
  await aids.enableScreenLock('asha', '123456', 'Prove it');
  expect(await aids.readScreenLockPin('asha', 'Prove it')).toBe('123456');
  deviceLock.level = 'none';
  expect(await aids.readScreenLockPin('asha', 'Prove it')).toBeNull();
  expect(secureItems()).toEqual({});
});

test('forgetting a store leaves nothing of it in the secure store', async () => {
  await keys.createStoreSecret('asha');
  await keys.savePinWrap('asha', 'wrap');
  await keys.saveResetCopy('asha', DATA_KEY);
  await keys.recordFailedAttempt('asha');
  await aids.enableBiometric('asha', '123456', 'Touch');
  await aids.noteUnlockOffer('asha');
  await aids.recordPinLength('asha', 6);
  expect([await aids.unlockOfferCount('asha'), await aids.storedPinLength('asha')]).toEqual([1, 6]);
  await setSecureItem('accounts', '[]');
  await aids.forgetStoreKeys('asha');
  expect(secureItems()).toEqual({ accounts: '[]' });
});
