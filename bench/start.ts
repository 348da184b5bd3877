/** What a start costs: the script that has to be loaded, and the wait for the first screen on a slow machine. */
import { execFileSync } from 'node:child_process';
import { existsSync, globSync, readFileSync } from 'node:fs';
import { performance } from 'node:perf_hooks';
import { gzipSync } from 'node:zlib';
import { type Browser, chromium } from '@playwright/test';
import playwrightConfig from '../playwright.config';
import { createPracticeServer } from '../practice-server/server';
import { type Figure, middle } from './figure';

const ROUNDS = 7;
const SLOWDOWN = 4;

/** As they were built last; what is missing is built now. */
function scriptOf(build: 'phone' | 'browser' | 'preview', folder: string) {
  if (!existsSync(folder)) execFileSync('node', ['scripts/bundle.mjs', build], { stdio: 'ignore' });
  const [file] = globSync(`${folder}/_expo/static/js/*/entry-*.{js,hbc}`);
  if (!file) throw new Error(`${folder} has no script: npm run bundle ${build}`);
  const script = readFileSync(file);
  return { kB: script.length / 1000, packed: `${Math.round(gzipSync(script).length / 1000)} kB packed` };
}

/** Milliseconds from the address to the first text on screen, each time in a browser that has seen nothing yet. */
async function firstScreen(browser: Browser, address: string): Promise<ReturnType<typeof middle>> {
  const taken: number[] = [];
  while (taken.length < ROUNDS) {
    const context = await browser.newContext({ viewport: { width: 411, height: 891 } });
    const page = await context.newPage();
    await (await context.newCDPSession(page)).send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN });
    const begun = performance.now();
    await page.goto(address, { waitUntil: 'commit' });
    await page.getByText(/\S/).first().waitFor();
    taken.push(performance.now() - begun);
    await context.close();
  }
  return middle(taken);
}

export async function run(): Promise<Figure[]> {
  const phone = scriptOf('phone', 'dist-phone');
  const office = scriptOf('browser', 'dist-web');
  const preview = scriptOf('preview', 'dist-preview');
  const { origin } = await createPracticeServer({ staticDirs: { phone: 'dist-preview', app: 'dist-web' } }).listen(0);
  const browser = await chromium.launch(playwrightConfig.use?.launchOptions ?? {});
  const size = `a processor ${SLOWDOWN} times slower`;
  try {
    return [
      { name: 'Script of the phone', size: phone.packed, median: phone.kB, unit: 'kB' },
      { name: "Script of the phone preview's first screen", size: preview.packed, median: preview.kB, unit: 'kB' },
      { name: "Script of the browser's first page", size: office.packed, median: office.kB, unit: 'kB' },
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
