// An interviewer who also codes opens an interview that has not been sent, with its photo, and backs it up.
import { PRACTICE } from '../../../practice-server/accounts';
import { back, find, isPressable, press, pressId, see, until, withId } from '../device/finger';
import { phone } from '../device/phone';
import { answerSection, answerUntil, backUp, openCategory, openSettings, registerDeath, signIn } from '../steps';

export const extra = { appVariant: 'orvo' };

export async function play(): Promise<void> {
  await signIn(PRACTICE.interviewerAndCoder);
  await until('the home screen', () => withId('home-counts'));
  if (find(isPressable, 'Not now')) await press('Not now');
  await press(/^Interviews/);
  await see('RIVER-0001');
  // Signing in and listing the interviews come first, while there is a connection. The phone is
  // not put back online afterwards, so the registration, the interview, the coding and the backup
  // all have to work offline.
  phone.offline = true;
  await registerDeath();
  await see(/Section \d+ of/);
  await answerUntil('Scan document');
  await press('Scan document');
  // The photo must be attached before the answers go on, because the coder's part opens it later
  // as an attachment.
  await until('the photo', () => find(isPressable, 'Remove image'));
  await answerUntil('Complete');
  // The section that holds Complete is found but not answered by answerUntil.
  await answerSection();
  await press('Complete');

  await press('Code');
  await press('Local cases');
  await press(/Not coded/);
  await openCategory('Narration');
  await press('Open attachment');
  await press('Open image full screen');
  await until('the photo', () => withId('image-viewer-image'));
  await back();
  await pressId(/^header-back$/);

  await openSettings();
  await backUp();
}
