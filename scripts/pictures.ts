// `npm run pictures [chapter…]` photographs every main screen of the phone preview, in both languages, light and dark,
// into tmp/pictures/. With --readme it takes the few small ones that stand in README.md. Needs `npm run bundle preview`.
import { mkdirSync } from 'node:fs';
import { chromium, type Page } from '@playwright/test';
import { practiceAt, startServer } from '../e2e/phone/phone';
import { chapters } from '../e2e/phone/tour';
import config from '../playwright.config';

/** Each stop of the tour that README shows, with the name of its picture. */
const README: Readonly<Record<string, string>> = {
  'worklist-home': 'home',
  'worklist-interviews': 'interviews',
  'standalone-consent': 'consent',
  'standalone-form-respondent': 'questionnaire',
  'coder-workspace': 'workspace',
  'coder-certificate': 'certificate',
};

/** By then what slides in or fades has arrived, and new colours are drawn. */
const ARRIVED_MS = 400;
const REDRAWN_MS = 250;

const forReadme = process.argv.includes('--readme');
const wanted = process.argv.slice(2).filter((name) => !name.startsWith('--'));
const folder = forReadme ? 'docs/pictures' : 'tmp/pictures';

async function photograph(page: Page, stop: string, locale: string): Promise<void> {
  if (forReadme) {
    if (!README[stop]) return;
    // A message about the step before would cover the screen.
    await page.getByRole('alert').waitFor({ state: 'detached' });
    await page.screenshot({ path: `${folder}/${README[stop]}.png`, animations: 'disabled' });
    return;
  }
  for (const colorScheme of ['light', 'dark'] as const) {
    await page.emulateMedia({ colorScheme });
    await page.waitForTimeout(REDRAWN_MS);
    await page.screenshot({ path: `${folder}/${stop}-${locale}-${colorScheme}.png`, animations: 'disabled' });
  }
  await page.emulateMedia({ colorScheme: 'light' });
}

async function main(): Promise<void> {
  mkdirSync(folder, { recursive: true });
  const { origin, stop: stopServer } = await startServer();
  const browser = await chromium.launch(config.use?.launchOptions);
  for (const locale of forReadme ? (['en'] as const) : (['en', 'hi'] as const)) {
    for (const [chapter, lead] of Object.entries(chapters)) {
      if (wanted.length > 0 && !wanted.includes(chapter)) continue;
      const practice = practiceAt(origin);
      await practice.reset();
      const context = await browser.newContext({
        baseURL: origin,
        viewport: { width: 411, height: 891 },
        isMobile: true,
        hasTouch: true,
        colorScheme: 'light',
        locale: `${locale}-IN`,
      });
      const page = await context.newPage();
      page.setDefaultTimeout(15_000);
      let last = 'its start';
      try {
        await lead({
          page,
          locale,
          practice,
          async see(name) {
            last = name;
            await page.waitForTimeout(ARRIVED_MS);
            await photograph(page, `${chapter}-${name}`, locale);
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
