// `npm run pictures [chapter…]` photographs every main screen of the phone preview (light and dark) and of the browser
// front end (wide and narrow; its chapters begin with "browser-"), in both languages, into tmp/pictures/. With --readme
// it takes the few small ones that stand in README.md. Needs `npm run bundle`.
import { mkdirSync } from 'node:fs';
import { chromium, type Locator, type Page } from '@playwright/test';
import * as desk from '../e2e/browser/tour';
import { practiceAt, startServer } from '../e2e/phone/phone';
import { chapters } from '../e2e/phone/tour';
import type { Visit } from '../e2e/phone/tourUser';
import config from '../playwright.config';

/** Each stop of the tour that README shows, with the name of its picture. */
const README: Readonly<Record<string, string>> = {
  'worklist-home': 'home',
  'standalone-form-respondent': 'questionnaire',
  'coder-workspace': 'workspace',
  'coder-certificate': 'certificate',
  'browser-statistics-overview': 'statistics',
};
/** So many make statistics worth looking at. */
const README_DEATHS = 2000;

/** By then what slides in or fades has arrived, and new colours are drawn. */
const ARRIVED_MS = 400;
const REDRAWN_MS = 250;

const forReadme = process.argv.includes('--readme');
const wanted = process.argv.slice(2).filter((name) => !name.startsWith('--'));
const folder = forReadme ? 'docs/pictures' : 'tmp/pictures';

async function photograph(page: Page, stop: string, locale: string, subject?: Locator): Promise<void> {
  if (forReadme) {
    if (!README[stop]) return;
    // A message about the step before would cover the screen.
    await page.getByRole('alert').waitFor({ state: 'detached' });
    await page.screenshot({ path: `${folder}/${README[stop]}.png`, animations: 'disabled' });
    return;
  }
  if (stop.startsWith('browser-')) {
    const before = page.viewportSize() ?? desk.WIDE;
    for (const size of [desk.WIDE, desk.NARROW].filter(({ width }) => width <= before.width)) {
      await page.setViewportSize(size);
      await page.waitForTimeout(REDRAWN_MS);
      // A narrow page may show it in another form.
      if (await subject?.isVisible()) await subject?.scrollIntoViewIfNeeded();
      await page.screenshot({ path: `${folder}/${stop}-${locale}-${size.width}.png`, animations: 'disabled' });
    }
    return page.setViewportSize(before);
  }
  for (const colorScheme of ['light', 'dark'] as const) {
    await page.emulateMedia({ colorScheme });
    await page.waitForTimeout(REDRAWN_MS);
    await page.screenshot({ path: `${folder}/${stop}-${locale}-${colorScheme}.png`, animations: 'disabled' });
  }
  await page.emulateMedia({ colorScheme: 'light' });
}

const PHONE = { viewport: { width: 411, height: 891 }, isMobile: true, hasTouch: true };
const tours: [chapter: string, lead: (visit: Visit & desk.Visit) => Promise<void>][] = [
  ...Object.entries(chapters),
  ...Object.entries(desk.chapters).map(([chapter, lead]): (typeof tours)[number] => [`browser-${chapter}`, lead]),
];

async function main(): Promise<void> {
  mkdirSync(folder, { recursive: true });
  const { origin, stop: stopServer } = await startServer();
  const browser = await chromium.launch(config.use?.launchOptions);
  for (const locale of forReadme ? (['en'] as const) : (['en', 'hi'] as const)) {
    for (const [chapter, lead] of tours) {
      if (wanted.length > 0 && !wanted.includes(chapter)) continue;
      if (forReadme && !Object.keys(README).some((stop) => stop.startsWith(`${chapter}-`))) continue;
      const isBrowser = chapter.startsWith('browser-');
      const practice = practiceAt(origin);
      await practice.reset(isBrowser ? (forReadme ? README_DEATHS : desk.DEATHS) : undefined);
      const context = await browser.newContext({
        baseURL: origin,
        ...(isBrowser ? { viewport: desk.WIDE } : PHONE),
        colorScheme: 'light',
        locale: `${locale}-IN`,
      });
      // tsx wraps the functions of a script that runs in the page in a call of this helper of its own.
      await context.addInitScript('globalThis.__name = (wrapped) => wrapped');
      const page = await context.newPage();
      page.setDefaultTimeout(15_000);
      let last = 'its start';
      try {
        await lead({
          page,
          locale,
          practice,
          async see(name: string, subject?: Locator) {
            last = name;
            await page.waitForTimeout(ARRIVED_MS);
            await photograph(page, `${chapter}-${name}`, locale, subject);
          },
        });
      } catch (error) {
        process.exitCode = 1;
        console.error(`${chapter} (${locale}) came to an end after "${last}": ${error}`);
        await page.screenshot({ path: `${folder}/${chapter}-stopped-${locale}.png` });
      }
      await context.close();
      console.log(`${chapter} (${locale})`);
    }
  }
  await browser.close();
  stopServer();
}

void main();
