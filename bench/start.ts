/** What a start costs: the script that has to be loaded, and the wait for the first screen on a slow machine. */
import { execFileSync } from 'node:child_process';
import { existsSync, globSync, readFileSync } from 'node:fs';
import { performance } from 'node:perf_hooks';
import { gzipSync } from 'node:zlib';
import { type Browser, chromium, type Request } from '@playwright/test';
import playwrightConfig from '../playwright.config';
import { PRACTICE } from '../practice-server/accounts';
import { createPracticeServer } from '../practice-server/server';
import { type Figure, middle } from './figure';

const ROUNDS = 7;
/**
 * The factor by which the browser's processor is slowed down for the first screens. The loads and
 * script sizes are not affected by it.
 */
const SLOWDOWN = 4;
const FIRST_LOAD_LIMIT_KB = 600;
/** A tenth more than the app needed when it could only interview. */
const FIRST_SCREEN_LIMIT_KB = 2972;
/**
 * Another build can be measured by naming its folder in the environment.
 */
const { PHONE_DIR = 'dist-preview', APP_DIR = 'dist-web', ANDROID_DIR = 'dist-phone' } = process.env;

/** As they were built last; what is missing is built now. */
function scriptOf(build: 'phone' | 'browser' | 'preview', folder: string) {
  // A folder that exists is taken as it is, even if the source has changed since. Remove it to
  // have it built again.
  if (!existsSync(folder)) execFileSync('node', ['scripts/bundle.mjs', build], { stdio: 'ignore' });
  const [file] = globSync(`${folder}/_expo/static/js/*/{entry,main}-*.{js,hbc}`);
  if (!file) throw new Error(`${folder} has no script: npm run bundle ${build}`);
  const script = readFileSync(file);
  // The limit applies to the unpacked size, in units of 1000 bytes: a script of 2,972,000 bytes
  // counts as 2972 kB. The packed size only appears in the text.
  return { kB: script.length / 1000, packed: `${Math.round(gzipSync(script).length / 1000)} kB packed` };
}

/** Milliseconds from the address to the first text on screen, each time in a browser that has seen nothing yet. */
async function firstScreen(browser: Browser, address: string): Promise<ReturnType<typeof middle>> {
  const taken: number[] = [];
  while (taken.length < ROUNDS) {
    // A new context has no cache, cookies or storage, so no round profits from the one before.
    const context = await browser.newContext({ viewport: { width: 411, height: 891 } });
    const page = await context.newPage();
    // Set before the address is opened, so that the loading itself is slowed down too.
    await (await context.newCDPSession(page)).send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN });
    const begun = performance.now();
    // Goes on as soon as the answer begins to arrive. Waiting for the load event could let the
    // first text appear unnoticed and make the time too long.
    await page.goto(address, { waitUntil: 'commit' });
    // Matches any text that is not blank. `first` is needed because a locator that finds several
    // elements would be refused.
    await page.getByText(/\S/).first().waitFor();
    taken.push(performance.now() - begun);
    await context.close();
  }
  return middle(taken);
}

/** Every script that comes over the wire, as compressed by the server, until a signed-in user's first page is at rest. */
async function firstLoad(browser: Browser, origin: string, name: string, person: { email: string }): Promise<Figure> {
  const context = await browser.newContext({ baseURL: origin });
  // The request shares its cookies with the pages of this context, so the page below is signed in.
  // The redirect is not followed, as only the sign-in is wanted here.
  await context.request.post('/vaauth/valogin', {
    form: { identifier: person.email, password: PRACTICE.password },
    maxRedirects: 0,
  });
  const page = await context.newPage();
  const scripts: Request[] = [];
  // Has to listen before the page is opened, or the first scripts would be missed.
  page.on('request', (request) => void (request.resourceType() === 'script' && scripts.push(request)));
  await page.goto('/app/');
  await page.getByRole('navigation').waitFor();
  // The navigation can be there while parts of the page are still being fetched, so the network
  // has to fall quiet as well.
  await page.waitForLoadState('networkidle');
  // Asked for while the context is still open, since the sizes come from its browser.
  const sizes = await Promise.all(scripts.map((request) => request.sizes()));
  const size = `${scripts.length} files for ${new URL(page.url()).pathname}, compressed`;
  await context.close();
  // A sum and not a median, put in the field that every figure has. Scripts of 250,000 and 120,000
  // bytes give 370 kB.
  const median = sizes.reduce((sum, { responseBodySize }) => sum + responseBodySize, 0) / 1000;
  return { name: `Browser: first load of ${name}`, size, median, unit: 'kB', limit: FIRST_LOAD_LIMIT_KB };
}

export async function run(): Promise<Figure[]> {
  const phone = scriptOf('phone', ANDROID_DIR);
  const office = scriptOf('browser', APP_DIR);
  const preview = scriptOf('preview', PHONE_DIR);
  // The server hands out the folders that `scriptOf` has built by now if they were missing.
  const { origin } = await createPracticeServer({ staticDirs: { phone: PHONE_DIR, app: APP_DIR } }).listen(0);
  const browser = await chromium.launch(playwrightConfig.use?.launchOptions ?? {});
  const size = `a processor ${SLOWDOWN} times slower`;
  try {
    // The entries are awaited one after the other, so no two measurements compete for the
    // processor.
    return [
      { name: 'Script of the phone', size: phone.packed, median: phone.kB, unit: 'kB' },
      {
        name: "Script of the phone preview's first screen",
        size: preview.packed,
        median: preview.kB,
        unit: 'kB',
        limit: FIRST_SCREEN_LIMIT_KB,
      },
      { name: "Script of the browser's frame", size: office.packed, median: office.kB, unit: 'kB' },
      await firstLoad(browser, origin, 'an interviewer', PRACTICE.interviewer),
      await firstLoad(browser, origin, 'a coder', PRACTICE.coder),
      await firstLoad(browser, origin, 'a supervisor', PRACTICE.supervisor),
      await firstLoad(browser, origin, 'an administrator', PRACTICE.administrator),
      {
        name: 'Phone preview: first screen',
        size,
        ...(await firstScreen(browser, `${origin}/phone/app/`)),
        unit: 'ms',
      },
      { name: 'Browser: first page', size, ...(await firstScreen(browser, `${origin}/app/`)), unit: 'ms' },
    ];
  } finally {
    await browser.close();
  }
}
