// An administrator's steps on the users page, and what a phone does with the codes shown there.
import type { Browser, Locator, Page } from '@playwright/test';
import jsQR from 'jsqr';
import { choosePin, showToCamera, startPhone } from '../phone/phone';
import { expect, field, press } from './browser';

interface Person {
  name: string;
}

const showView = (page: Page, view: 'Users' | 'Grant access' | 'Upload accounts') => press(page, `View: ${view}`);

/** Chooses a CSV file with these lines under the template's header, and waits for its preview. */
async function previewAccounts(page: Page, lines: string[]): Promise<void> {
  await showView(page, 'Upload accounts');
  const chooser = page.waitForEvent('filechooser');
  await press(page, 'Choose file');
  const buffer = Buffer.from(['name,email,phone', ...lines].join('\n'));
  await (await chooser).setFiles({ name: 'accounts.csv', mimeType: 'text/csv', buffer });
  await expect(page.getByTestId('upload-row')).toHaveCount(lines.length);
}

export async function createAccount(page: Page, { name, email }: Person & { email: string }): Promise<void> {
  await previewAccounts(page, [`${name},${email},`]);
  await press(page, 'Create 1 account(s)');
  await expect(page.getByText('1 account(s) created.')).toBeVisible();
}

/** Ticks roles, by their labels in the grid, for the whole project or one of its places. */
export async function grant(page: Page, { name }: Person, project: Person, roles: string[], place?: string) {
  await showView(page, 'Grant access');
  await press(page, `Filter: ${project.name}`);
  await field(page, 'Search accounts').fill(name);
  await expect(page.getByText('1 of 1 users')).toBeVisible();
  await press(page, `Edit access for ${name}`);
  if (place) await press(page, `Filter: ${place}`);
  for (const role of roles) await page.getByRole('checkbox', { name: `${role} for ${name}` }).check();
  await press(page, `Save changes for ${name}`);
  await expect(page.getByTestId('grid-editor')).toBeHidden();
}

/** The user's card, freshly loaded: the list shows what it last asked for, not what the grid saved. */
async function findUser(page: Page, { name }: Person): Promise<Locator> {
  await showView(page, 'Users');
  await field(page, 'Search users').fill(name);
  await expect(page.getByText('1 of 1 users')).toBeVisible();
  return page.getByTestId('user-card').filter({ hasText: name });
}

/** Reads a QR code from the screen's pixels, as a camera would. */
async function readQr(page: Page, label: string): Promise<string> {
  const png = (await page.getByRole('img', { name: label }).first().screenshot()).toString('base64');
  const { pixels, width, height } = await page.evaluate(async (base64) => {
    const bitmap = await createImageBitmap(new Blob([Uint8Array.from(atob(base64), (one) => one.charCodeAt(0))]));
    const { width, height } = bitmap;
    const canvas = new OffscreenCanvas(width, height).getContext('2d');
    canvas?.drawImage(bitmap, 0, 0);
    return { pixels: canvas?.getImageData(0, 0, width, height).data.join() ?? '', width, height };
  }, png);
  const code = jsQR(Uint8ClampedArray.from(pixels.split(','), Number), width, height);
  if (!code) throw new Error(`"${label}" shows no readable QR code`);
  return code.data;
}

async function closeDialog(page: Page): Promise<void> {
  await page.getByRole('dialog').getByText('Close', { exact: true }).click();
}

/** Shows the user's sign-in QR code and returns what a camera reads in it. */
export async function showSignInQr(page: Page, person: Person): Promise<string> {
  await findUser(page, person);
  await press(page, `Create a sign-in QR for ${person.name}`);
  await press(page, 'Show on screen');
  const code = await readQr(page, 'Sign-in QR code');
  await closeDialog(page);
  return code;
}

/** A phone beside the browser, on the same server. The caller closes its context. */
export async function newPhone(browser: Browser, baseURL: string | undefined): Promise<Page> {
  const viewport = { width: 411, height: 891 };
  const context = await browser.newContext({ viewport, isMobile: true, hasTouch: true, ...(baseURL && { baseURL }) });
  return context.newPage();
}

/** From a phone's first start to the worklist. An account made by `createAccount` has the terms still to accept. */
export async function signInWithQr(phone: Page, code: string, { acceptTerms = false } = {}): Promise<void> {
  await startPhone(phone);
  await showToCamera(phone, code);
  await press(phone, 'Enrol on this server');
  if (acceptTerms) await press(phone, 'I accept the terms');
  await choosePin(phone);
  await phone.waitForURL('**/worklist*');
}
