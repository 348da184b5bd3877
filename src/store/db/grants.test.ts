/*
 * Pins down two kinds of permission with fixed user ids and clock values: the leases that keep
 * coding and sending of one draft apart, and the timed grants for a PIN reset or a profile
 * deletion.
 */
import { acquireDraftUpload, acquireLocalCodingEditor } from '../drafts/localCodingLeases';
import * as grants from './grants';

test('an interview is coded or sent, never both, until the holder gives it back', () => {
  const release = acquireDraftUpload('u1', 'd1');
  expect(acquireLocalCodingEditor('u1', 'd1')).toBeNull();
  const other = acquireLocalCodingEditor('u2', 'd1');
  expect(other).not.toBeNull();
  other?.();

  release?.();
  const again = acquireDraftUpload('u1', 'd1');
  release?.(); // used up: it must not free the new lease
  expect(acquireDraftUpload('u1', 'd1')).toBeNull();
  again?.();
});

test('a grant lasts to its very end, and taking it uses it up', () => {
  grants.allowPinReset('u1', 1000);
  const end = 1000 + grants.PIN_RESET_WINDOW_MS;
  expect(grants.hasPinResetGrant('u1', end)).toBe(true);
  expect(grants.takePinResetGrant('u1', end)).toBe(true);
  expect(grants.takePinResetGrant('u1', end)).toBe(false);
  grants.allowProfileDelete('u1', 1000);
  grants.allowProfileDelete('u2', 1000);
  // Granted at 1000 for 120000 ms, it still holds at 121000; 121001 is the first millisecond past
  // the end.
  expect(grants.hasProfileDeleteGrant('u1', 1001 + grants.PROFILE_DELETE_WINDOW_MS)).toBe(false);
  grants.clearProfileDeleteGrant();
  expect(grants.hasProfileDeleteGrant('u2', 1000)).toBe(false);
});
