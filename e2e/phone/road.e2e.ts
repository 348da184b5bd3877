// The road of one interview through the phone and the server, and what may come in its way.
import { createHash } from 'node:crypto';
import type { Page } from '@playwright/test';
import { PRACTICE } from '../../practice-server/accounts';
import { agree, answerSection, answerUntil, completeInterview, registerDeath } from './interviewing';
import {
  back,
  choose,
  expect,
  field,
  PIN,
  type Practice,
  press,
  registeredDeaths,
  restart,
  setNetwork,
  signIn,
  test,
  typePin,
} from './phone';

const { interviewer, password } = PRACTICE;

const tab = (page: Page, name: string | RegExp) => page.getByRole('tab', { name }).click();

/** Until the phone has everything that it needs without the network. */
async function beginWork(page: Page): Promise<void> {
  await signIn(page, interviewer);
  await expect(page.getByTestId('home-counts')).toBeVisible();
}

/**
 * Needs the network, since it waits until the sheet says that nothing is left. It also waits for
 * the sheet to go away after the step back, so that the caller's next click cannot land on it.
 */
async function sendNow(page: Page): Promise<void> {
  const sheet = page.getByRole('dialog', { name: 'Sync' });
  await tab(page, /^Sync/);
  await sheet.getByRole('button', { name: 'Send now' }).click();
  await expect(sheet.getByText('Nothing to send')).toBeVisible();
  await back(page);
  await expect(sheet).toBeHidden();
}

/** The practice data hold other people's interviews from the start. */
const sentByUs = async (practice: Practice, table: string) =>
  (await practice.records(table)).filter(({ user_id }) => user_id === interviewer.userId);

test('a death is registered and its interview held without the network; then everything arrives', async ({
  page,
  practice,
}) => {
  await beginWork(page);
  await setNetwork(page, 'offline');
  await registerDeath(page);

  // A recording made of plain text: RIFF and WAVE stand at bytes 0 and 8, where a WAV file has
  // them, and the sentence follows 40 times, 12 + 40 × 26 = 1052 bytes. As it is all ASCII, the
  // Blob in the page and the string hashed in Node have the same bytes.
  const sound = `RIFF----WAVE${'He had fever and a cough. '.repeat(40)}`;
  // Must come before the recording starts, so that the sound is already held when the app records.
  await page.evaluate((text) => window.phone.hold({ sound: new Blob([text]) }), sound);
  await answerUntil(page, page.getByRole('button', { name: 'Record audio' }));
  await press(page, 'Record audio');
  await press(page, 'Continue');
  await press(page, 'While using the app');
  await press(page, 'Stop and save recording');
  // The camera asks for its own permission; the one given for the microphone does not cover it.
  await press(page, 'Camera');
  await press(page, 'Continue');
  await press(page, 'While using the app');
  await press(page, 'Take photo');
  await expect(page.getByRole('button', { name: 'Remove image' })).toBeVisible();
  await completeInterview(page);
  // The work is finished on the phone while the server still knows no death. Without this check,
  // the arrival below could not be credited to the return of the network.
  await expect(page.getByRole('button', { name: '2 Unsent. View' })).toBeVisible();
  expect(await registeredDeaths(practice)).toHaveLength(0);

  await setNetwork(page, 'online');
  // Once the unsent mark is gone, everything has been handed over, and the single reads of the
  // server below no longer race with the sync.
  await expect(page.getByRole('button', { name: /Unsent/ })).toBeHidden();
  const deaths = await registeredDeaths(practice);
  expect(deaths).toHaveLength(1);
  // The rest pattern catches a second interview: others must be empty, so the one held offline was
  // sent once.
  const [interview, ...others] = await sentByUs(practice, 'interviews');
  expect(others).toEqual([]);
  expect(interview).toMatchObject({ death_id: deaths.at(-1)?.death_id, outcome: 'completed' });
  expect(deaths.at(-1)).toMatchObject({ state: 'submitted', consent: { decision: 'granted' } });
  const answers = JSON.parse(String(interview?.answers_json));
  // Keyed by attachment id, because the answers refer to their files by id. The size of 2 stands
  // for one recording and one photo, with no copies under other ids.
  const files = new Map((await sentByUs(practice, 'attachments')).map((file) => [file.attachment_id, file]));
  expect(files.size).toBe(2);
  // The digest of the text held above must equal the one on the attachment, which ties the audio
  // answer to exactly these bytes.
  expect(files.get(answers.Id10476_audio.id)?.sha256).toBe(createHash('sha256').update(sound).digest('hex'));
  const photo = Buffer.from(String(files.get(answers.imagenarr.id)?.base64), 'base64');
  expect(photo).toHaveLength(answers.imagenarr.size);
  // The browser decodes the JPEG, so width and height come from the picture that arrived and not
  // from what the phone wrote about it. The byte length and both dimensions must agree with the
  // answer.
  const { width, height } = await page.evaluate(async (base64) => {
    const { width, height } = await createImageBitmap(await (await fetch(`data:image/jpeg;base64,${base64}`)).blob());
    return { width, height };
  }, photo.toString('base64'));
  expect([width, height]).toEqual([answers.imagenarr.width, answers.imagenarr.height]);
});

/** The first case of the list is under way: its interviewer may go on with it on any phone. */
async function openCase(page: Page): Promise<void> {
  await tab(page, 'Interviews');
  await page
    .getByTestId(/^interview-case-/)
    .first()
    .getByRole('button')
    .first()
    .click();
  await press(page, 'Resume interview');
  await agree(page);
}
const familyName = (page: Page) => field(page, /What was the family name/);

/** Writes another name and goes back to the case, which sends it when there is a network. */
async function rename(page: Page, name: string): Promise<void> {
  // Starts inside the interview and ends on the case page. Whoever renames again on the same phone
  // must first press "Resume interview".
  await familyName(page).fill(name);
  await back(page);
  await expect(page.getByRole('button', { name: 'Resume interview' })).toBeEnabled();
}
/**
 * Reads the first draft on the server. Without a draft, JSON.parse would throw on the text
 * "undefined", so it is called only after the name "First" has travelled from one phone to the
 * other through the server.
 */
const nameOnServer = async (practice: Practice) =>
  JSON.parse(String((await practice.records('drafts'))[0]?.answers_json)).Id10018;

test('of two phones on one case the newer copy wins, and the other phone says so', async ({
  page,
  browser,
  practice,
}) => {
  // A context of its own has its own storage and session, which makes this page a second phone of
  // the same interviewer.
  const other = await (await browser.newContext()).newPage();
  await Promise.all([beginWork(page), beginWork(other)]);
  await openCase(page);
  await rename(page, 'First');
  await openCase(other);
  await expect(familyName(other)).toHaveValue('First');

  // The other phone stays in the open interview with "First" while the server gets "Second". The
  // poll makes sure that "Second" is there before "Third" is written, so "Third" is surely the
  // newer copy when that phone comes back online.
  await setNetwork(other, 'offline');
  await press(page, 'Resume interview');
  await rename(page, 'Second');
  await expect.poll(() => nameOnServer(practice)).toBe('Second');
  await rename(other, 'Third');
  await setNetwork(other, 'online');
  await expect.poll(() => nameOnServer(practice)).toBe('Third');

  // This phone last wrote "Second" and now finds "Third", so it must say that its copy was
  // replaced. The other phone wrote the winning name and keeps it.
  await press(page, 'Resume interview');
  await expect(familyName(page)).toHaveValue('Third');
  await expect(page.getByText('This interview was also edited on another device')).toBeVisible();
  await press(other, 'Resume interview');
  await expect(familyName(other)).toHaveValue('Third');
});

test('a family refuses: nothing that could name it is sent', async ({ page, practice }) => {
  await beginWork(page);
  await tab(page, 'Interviews');
  await page
    .getByTestId(/^interview-case-/)
    .last()
    .getByRole('button', { name: 'Start' })
    .click();
  // The first refusal comes before any question is answered, so the age group is all there is to
  // send.
  await press(page, 'Start interview');
  await press(page, 'Respondent refuses');
  await choose(page, '65+');
  await press(page, 'Save refusal');
  await expect(page.getByText('Ready to send')).toBeVisible();
  await sendNow(page);

  // This one has told its name before it says no.
  await tab(page, 'Home');
  await press(page, 'Start an interview');
  await press(page, 'Riverside');
  await agree(page);
  // Goes on to the section with the name and answers it, so that there is something to delete when
  // consent is then denied.
  await answerUntil(page, field(page, /Name of the person who answers/));
  await answerSection(page);
  await page
    .getByRole('radiogroup', { name: /Did the respondent give consent/ })
    .getByText('No')
    .click();
  await press(page, 'Yes, delete the interview');
  await press(page, 'Save refusal');
  await sendNow(page);

  const sent = await sentByUs(practice, 'interviews');
  // toEqual allows no further keys, so a name or any other answer left in either interview fails
  // here. The age group chosen as "65+" arrives as 65_plus, and the second interview keeps only
  // its "no". The order is that of sending.
  expect(sent.map(({ outcome, answers_json }) => [outcome, JSON.parse(String(answers_json))])).toEqual([
    ['refused', { refusal_age_group: '65_plus' }],
    ['refused', { Id10013: 'no' }],
  ]);
  expect((await practice.records('deaths')).filter(({ state }) => state === 'refused')).toHaveLength(1);
});

/** How many files the app keeps on this phone, and how many of them show that text to whoever reads them. */
const filesWith = (page: Page, text: string) =>
  page.evaluate(async (wanted) => {
    // Runs in the page, because the app's private file system can be reached only from its own
    // origin. The folders are searched to any depth. Reading an encrypted file as text does not
    // throw: bytes that are not valid UTF-8 turn into replacement characters, and the file is
    // counted but not as readable.
    const found = { files: 0, readable: 0 };
    async function search(folder: FileSystemDirectoryHandle): Promise<void> {
      for await (const entry of folder.values()) {
        if (entry instanceof FileSystemDirectoryHandle) await search(entry);
        else if (entry instanceof FileSystemFileHandle) {
          found.files += 1;
          if ((await (await entry.getFile()).text()).includes(wanted)) found.readable += 1;
        }
      }
    }
    await search(await navigator.storage.getDirectory());
    return found;
  }, text);

test('access is taken away in the middle: unsent work stays, encrypted, until it can be sent', async ({
  page,
  practice,
}) => {
  await beginWork(page);
  await setNetwork(page, 'offline');
  await registerDeath(page);
  await field(page, /Age of the interviewer/).fill('34');
  // Access is withdrawn while the phone is offline, so the phone learns of it only on
  // reconnecting, with unsent work in hand.
  await practice.change('users', interviewer.userId, { revoked: true });
  await setNetwork(page, 'online');
  await expect(
    page.getByRole('main').getByText('Access removed — 2 items not sent. Contact your supervisor.'),
  ).toBeVisible();
  await expect(page.getByRole('alert').getByText(/^Your access was removed/)).toBeVisible();

  // After a restart the notice must still be there, now without an unlocked session behind it.
  await restart(page);
  await expect(
    page.getByText(/Work not yet sent stays on this phone, encrypted\. Contact your supervisor/),
  ).toBeVisible();
  // More than zero files are required first; otherwise an emptied store would also give zero
  // readable ones and pass.
  const { files, readable } = await filesWith(page, 'Misal');
  expect(files).toBeGreaterThan(0);
  expect(readable).toBe(0);

  // With access restored, the person signs in with the password and then unlocks with the PIN
  // chosen earlier. The app does not ask for a new PIN, and the work kept under the old one opens
  // again.
  await practice.change('users', interviewer.userId, { revoked: false });
  await press(page, 'Sign in again');
  await field(page, 'Email').fill(interviewer.email);
  await field(page, 'Password').fill(password);
  await press(page, 'Sign in');
  await typePin(page, PIN);
  await press(page, 'Unlock');
  await press(page, 'Not now');
  // No send button is pressed: the death goes out by itself after the unlock, hence the poll. The
  // age of 34, typed just before access was lost, must be in the draft too.
  await expect.poll(() => registeredDeaths(practice)).toHaveLength(1);
  await press(page, 'Resume draft');
  await expect(field(page, /Age of the interviewer/)).toHaveValue('34');
});
