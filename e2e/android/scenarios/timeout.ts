// A server that never answers reads as a missing connection, not as an unknown failure.
import { PRACTICE } from '../../../practice-server/accounts';
import { errorTexts } from '../../../src/language/en/errors';
import { press, see } from '../device/finger';
import { globals, phone } from '../device/phone';
import { fillSignInForm } from '../steps';

const LONGEST_WAIT_MS = 200;

export async function play(): Promise<void> {
  await fillSignInForm(PRACTICE.interviewer);
  phone.serverSilent = true;
  const { setTimeout } = globals;
  globals.setTimeout = (work: () => void, ms = 0) => setTimeout(work, Math.min(ms, LONGEST_WAIT_MS));
  await press('Log in and enroll this device');
  await see(errorTexts.errNetwork);
}
