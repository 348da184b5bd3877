// One interview, from the first start to the server.
import { PRACTICE } from '../../../practice-server/accounts';
import { allViews, find, isPressable, press, see, until } from '../device/finger';
import { host, phone, sleep } from '../device/phone';
import { answerSection, answerUntil, registerDeath, signIn } from '../steps';

export async function play(): Promise<void> {
  const { interviews, attachments } = host.server.state;
  // The practice server may already hold interviews, so the end of the scenario compares with
  // these counts: with 3 interviews now, it waits for 4.
  const before = { interviews: interviews.size, attachments: attachments.size };
  await signIn(PRACTICE.interviewer);
  await until('the home screen', () => allViews().some(({ props }) => props.testID === 'home-counts'));
  // The offer may be missing, so it is only declined when its button is on the screen.
  if (find(isPressable, 'Not now')) await press('Not now');
  await press(/^Interviews/);
  await sleep(200);
  await registerDeath();
  await see(/Section \d+ of/);

  await answerUntil('Record audio');
  await press('Record audio');
  await press('Stop and save recording');
  await press(/^Play/);
  // The playback must have begun before the page is left, or the later check that it stopped would
  // prove nothing.
  await until('the recording play', () => phone.playing.size > 0);
  // This phone has no scanner: the camera takes over.
  await press('Scan document');
  await until('the photo', () => find(isPressable, 'Remove image'));

  await answerUntil('Complete');
  if (phone.playing.size > 0) host.fault('the recording plays on after its page was left');
  // answerUntil stops as soon as it finds the button, so the section with Complete is still
  // unanswered.
  await answerSection();
  await press('Complete');
  await press(/^Sync/);
  await press('Send now');
  await until('the interview on the server', () => interviews.size === before.interviews + 1);
  // This is checked once, without waiting, so both attachments must be there by the time the
  // interview is counted.
  if (attachments.size !== before.attachments + 2) host.fault('the recording and the photo did not both arrive');
}
