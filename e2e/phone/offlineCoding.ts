// Steps of somebody who interviews and then codes on the phone itself, with or without a server.
import type { Locator, Page } from '@playwright/test';
import type { EngineFault } from '../../packages/practice-engines/src/nativeModules';
import { addCondition, openCauseOfDeath, processAndAgree } from './coding';
import { agree, answerUntil, completeInterview } from './interviewing';
import { expect, field, press } from './phone';

/** From the standalone home into a new interview. */
export async function beginStandaloneInterview(page: Page): Promise<void> {
  await press(page, 'New interview');
  await agree(page);
  await field(page, /Identification code/).fill('AN7');
}

/** From the standalone home and back to it. The deceased is Ramesh Misal, 61. */
export async function holdStandaloneInterview(page: Page): Promise<void> {
  await beginStandaloneInterview(page);
  await completeInterview(page);
}

/** A second of silence that a browser can play. */
function holdSound(page: Page): Promise<void> {
  return page.evaluate(() => {
    const rate = 8000;
    const format = Uint32Array.of(16, 0x1_0001, rate, rate, 0x8_0001);
    const samples = new Uint8Array(rate).fill(128);
    const parts = ['RIFF', Uint32Array.of(36 + rate), 'WAVEfmt ', format, 'data', Uint32Array.of(rate), samples];
    window.phone.hold({ sound: new Blob(parts, { type: 'audio/wav' }) });
  });
}

/** Once per phone and device: it grants the permission on the way. */
async function capture(page: Page, begin: string, end: string): Promise<void> {
  for (const button of [begin, 'Continue', 'While using the app', end]) await press(page, button);
}

/** Answers up to the narrative and records it. */
export async function recordNarrative(page: Page): Promise<void> {
  await holdSound(page);
  await answerUntil(page, page.getByRole('button', { name: 'Record audio' }));
  await capture(page, 'Record audio', 'Stop and save recording');
  await expect(page.getByRole('button', { name: 'Replace audio' })).toBeVisible();
}

/** On the narrative's page; the standalone questionnaire has no photo there. */
export async function photographNarrative(page: Page): Promise<void> {
  await capture(page, 'Camera', 'Take photo');
  await expect(page.getByRole('button', { name: 'Remove image' })).toBeVisible();
}

/** From the standalone home to its only interview that waits for a coding. */
export async function openPendingCase(page: Page): Promise<void> {
  await page.getByRole('tab', { name: 'Pending coding (1)' }).click();
  await press(page, 'Code');
}

/** Of a server account, from any screen with tabs. */
export async function openLocalCases(page: Page): Promise<void> {
  await page.getByRole('tab', { name: 'Code', exact: true }).click();
  await press(page, 'Local cases');
}

export const localCase = (page: Page, status: 'Coded' | 'Not coded'): Locator =>
  page.getByRole('button', { name: new RegExp(` · ${status}$`) });

/** Saves the chosen cause, which leads to the list of local cases. */
export async function saveLocalCoding(page: Page): Promise<void> {
  // It may come a moment after the choice, and moves the buttons below it: a script would press where they were.
  await expect(page.getByTestId('va-definition-note')).toBeVisible();
  await press(page, /^Save (Step 1|cause of death)$/);
  await expect(localCase(page, 'Coded')).toBeVisible();
}

/** Codes the open case with a certificate of one condition. */
export async function codeOnPhone(page: Page, code = 'CA40.Z'): Promise<void> {
  await openCauseOfDeath(page);
  await addCondition(page, 'Part I line 1', code, code);
  await processAndAgree(page, code);
  await saveLocalCoding(page);
}

export const leaveScreen = (page: Page): Promise<void> => page.getByTestId('header-back').click();

export const setEngines = (
  page: Page,
  faults: { icd11Engine?: EngineFault; smartvaEngine?: EngineFault },
): Promise<void> => page.evaluate((change) => window.phone.set(change), faults);
