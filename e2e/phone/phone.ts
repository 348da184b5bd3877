// A phone fresh from the box for each test, with a practice server that nobody else uses: tests may run side by
// side, and each may change what the server knows.
import { spawn } from 'node:child_process';
import { test as base, expect, type Locator, type Page } from '@playwright/test';
import { PRACTICE } from '../../practice-server/accounts';
import type { Misbehaviour } from '../../practice-server/misbehave';

const send = (url: string, method: string, body: object): Promise<Response> =>
  fetch(url, { method, headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(body) });

export function startServer(): Promise<{ origin: string; stop: () => void }> {
  const server = spawn(process.execPath, ['--import', 'tsx', 'practice-server/main.ts'], {
    env: { ...process.env, PORT: '0', DEATHS: '3' },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  return new Promise((resolve, reject) => {
    server.once('exit', (code) => reject(new Error(`The practice server ended with ${code}`)));
    server.stdout.on('data', (text) => {
      const [origin] = /http:\/\/localhost:\d+/.exec(String(text)) ?? [];
      if (origin) resolve({ origin, stop: () => server.kill() });
    });
  });
}

export interface Practice {
  records(table: string): Promise<Record<string, unknown>[]>;
  /** Changes a record of the server, such as a user. */
  change(table: string, id: string, change: object): Promise<void>;
  /** What happens to the next requests to a path; see the server's own page for it. */
  misbehave(rule: Misbehaviour): Promise<void>;
  /** As it was at its start, with few deaths unless more are asked for. */
  reset(deaths?: number): Promise<void>;
}

export const practiceAt = (origin: string): Practice => ({
  records: async (table) => (await (await fetch(`${origin}/practice/state/${table}`)).json()).records,
  async change(table, id, change) {
    await send(`${origin}/practice/state/${table}/${id}`, 'PATCH', change);
  },
  async misbehave(rule) {
    await send(`${origin}/practice/misbehaviour`, 'POST', rule);
  },
  async reset(deaths = 3) {
    await send(`${origin}/practice/reset`, 'POST', { deaths });
  },
});

/** The deaths that a phone has registered, without the seeded ones. */
export const registeredDeaths = async (practice: Practice) =>
  (await practice.records('deaths')).filter(({ client_death_id }) => client_death_id);

export const test = base.extend<{ practice: Practice }, { serverOrigin: string }>({
  serverOrigin: [
    // biome-ignore lint/correctness/noEmptyPattern: the runner reads the names from a pattern
    async ({}, use) => {
      const { origin, stop } = await startServer();
      await use(origin);
      stop();
    },
    { scope: 'worker' },
  ],
  baseURL: async ({ serverOrigin }, use) => {
    await practiceAt(serverOrigin).reset();
    await use(serverOrigin);
  },
  practice: ({ serverOrigin }, use) => use(practiceAt(serverOrigin)),
});

export { expect };

/** Switches the phone on for the first time and answers its first question; another comes with the next start. */
export async function startPhone(page: Page): Promise<void> {
  const usage = page.getByRole('dialog', { name: 'Help improve the app?' });
  await page.addLocatorHandler(usage, () => usage.getByRole('button', { name: 'Not now' }).click(), { times: 1 });
  await page.goto('/phone/app/');
  await page.getByRole('radio', { name: 'English' }).click();
}

/** The PIN of every account, unless a test chooses another. */
export const PIN = '246810';

export const press = (page: Page, name: string | RegExp): Promise<void> =>
  page.getByRole('button', { name, exact: true }).click();
export const choose = (page: Page, name: string): Promise<void> =>
  page.getByRole('radio', { name, exact: true }).click();
export const field = (page: Page, name: string | RegExp): Locator => page.getByRole('textbox', { name, exact: true });

export const back = (page: Page): Promise<void> => page.evaluate(() => window.phone.back());
export const restart = (page: Page): Promise<void> => page.evaluate(() => window.phone.restart());
export const setNetwork = (page: Page, network: 'online' | 'offline'): Promise<void> =>
  page.evaluate((wanted) => window.phone.set({ network: wanted }), network);

/** From the first screen: lets the phone scan a QR code with this text. */
export async function showToCamera(page: Page, code: string): Promise<void> {
  await press(page, /^Scan your enrolment QR/);
  await press(page, 'Allow camera to scan the QR code');
  await press(page, 'While using the app');
  await expect(page.getByLabel('Camera')).toBeVisible();
  await page.evaluate((shown) => window.phone.scan(shown), code);
}

/** Types a PIN into the six boxes under that label, as a keyboard would. */
export async function typePin(page: Page, pin: string, label = 'PIN'): Promise<void> {
  await page.getByRole('textbox', { name: `${label} 1 / 6`, exact: true }).focus();
  await page.keyboard.type(pin);
}

/** Chooses the first PIN of an account and turns the quicker ways to unlock down. */
export async function choosePin(page: Page, pin = PIN): Promise<void> {
  await expect(page.getByRole('heading', { name: /^Set a (new )?PIN$/ })).toBeVisible();
  await typePin(page, pin);
  await typePin(page, pin, 'Confirm PIN');
  await press(page, 'Set PIN');
  await press(page, 'Not now');
}

/** From the first start to the account's first screen. Who works in several projects names the phone's. */
export async function signIn(page: Page, { email }: { email: string }, project?: { name: string }): Promise<void> {
  await startPhone(page);
  await press(page, /^Sign in with email or mobile/);
  await field(page, 'Email').fill(email);
  await field(page, 'Password').fill(PRACTICE.password);
  await press(page, 'Log in and enroll this device');
  if (project) await press(page, new RegExp(`^${project.name}`));
  await choosePin(page);
}

/** From the first start to an account without a server. */
export async function setUpStandalone(page: Page): Promise<void> {
  await startPhone(page);
  await press(page, /^Use on this phone only/);
  await field(page, 'Name').fill('Asha Namuna');
  await field(page, 'Country').fill('India');
  await field(page, 'Age (years)').fill('34');
  await choose(page, 'Female');
  for (const level of await page.getByRole('radio', { name: 'Low' }).all()) await level.click();
  await press(page, 'Create standalone account');
  await choosePin(page);
}
