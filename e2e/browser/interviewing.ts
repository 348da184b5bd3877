// Registering a death and holding its interview in the browser. The questions are answered as on the phone.
import type { Locator, Page } from '@playwright/test';
import { PRACTICE } from '../../practice-server/accounts';
import { agree } from '../phone/interviewing';
import type { Practice } from '../phone/phone';
import { expect, field, press, signIn } from './browser';

export { agree, answerSection, answerUntil, completeInterview } from '../phone/interviewing';

export const question = (page: Page, name: string): Locator => page.getByTestId(`question-card-${name}`);
export const questionnaire = (page: Page): Locator => page.getByText(/^Section \d+ of/);

/** On the registration page: everything but the press on a save button. */
export async function fillRegistration(page: Page, name = 'Ramesh Misal'): Promise<void> {
  await field(page, 'Name of the deceased').fill(name);
  await page.getByLabel('Date of death', { exact: true }).fill('2026-01-05');
  await press(page, 'Not known');
  // The message about the missing age, which this press brings up, must not take the press away.
  await page.getByRole('button', { name: 'Male', exact: true }).click({ position: { x: 20, y: 5 }, delay: 50 });
  await expect(page.getByRole('button', { name: 'Male', exact: true })).toHaveAttribute('aria-pressed', 'true');
  await field(page, /^Estimated age/).fill('61');
  await agree(page);
  await field(page, 'Informant name').fill('Sunita Misal');
}

/** From the sign-in page to the first questions of an interview without a registered death. */
export async function startDirectInterview(
  page: Page,
  person: { email: string } = PRACTICE.interviewer,
): Promise<void> {
  const { projectId, siteId } = PRACTICE.projects.flat;
  await signIn(page, person, `/interview?projectId=${projectId}&siteId=${siteId}`);
  await agree(page);
  await questionnaire(page).waitFor();
}

export async function chooseFile(
  page: Page,
  button: Locator,
  file: { name: string; mimeType: string; buffer: Buffer },
) {
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), button.click()]);
  await chooser.setFiles(file);
}

export const photoOf = async (page: Page) => ({
  name: 'Ramesh Misal.png',
  mimeType: 'image/png',
  buffer: await page.screenshot({ clip: { x: 0, y: 0, width: 320, height: 240 } }),
});

export const PDF = {
  name: 'Ramesh Misal.pdf',
  mimeType: 'application/pdf',
  buffer: Buffer.from('%PDF-1.4\n% The certificate of Ramesh Misal\n%%EOF\n'),
};

/** Gives the pages a microphone that hums; the recorder is the browser's own. */
export const connectMicrophone = (page: Page) =>
  page.addInitScript(() => {
    navigator.mediaDevices.getUserMedia = async () => {
      const audio = new AudioContext();
      const hum = new OscillatorNode(audio);
      const microphone = audio.createMediaStreamDestination();
      hum.connect(microphone);
      hum.start();
      return microphone.stream;
    };
  });

export async function record(page: Page): Promise<void> {
  await press(page, 'Record audio');
  await expect(page.getByRole('timer')).toContainText('0:01');
  await press(page, 'Stop and save recording');
}

/** What the server holds of the draft that the page has open. */
export async function answersOnServer(page: Page, practice: Practice): Promise<Record<string, unknown>> {
  const draftId = new URL(page.url()).searchParams.get('draftId');
  const draft = (await practice.records('drafts')).find(({ draft_id }) => draft_id === draftId);
  return JSON.parse(String(draft?.answers_json));
}
