// Every main screen for people who do not see it, see it badly, or need large letters.
import type { Page } from '@playwright/test';
import { ARRIVED_MS, breaches, flaws, REDRAWN_MS } from '../examining';
import { expect, test } from './phone';
import { chapters } from './tour';

const NOT_ASKED = [
  // A control may say more to a screen reader than is written on it, such as a count with its meaning.
  'label-content-name-mismatch',
  // A phone knows no landmarks.
  'region',
];

/** The only texts that may be wider than their place. */
const SHORTENED = [
  // A tap shows the whole: a folded question, the coder's cause, the id of the phone.
  /^\(Id10023_b\) /,
  /^Coder's cause of death: /,
  /^[\da-f-]{36}$/,
  // The supervisor's states lie in a strip that scrolls sideways.
  /^((In progress|Paused|Submitted) \(\d+\)|Visit notes)$/,
  // The header's title and a row's value have one line each.
  /^(Profile and project access|Open-source licences|Interviewer · Death reporter)$/,
];

function isShortenedOnPurpose(flaw: string): boolean {
  const [, text] = /^(?:cut off|off the screen): (.*)$/.exec(flaw) ?? [];
  return text !== undefined && SHORTENED.some((known) => known.test(text));
}

/** Stops for their picture alone: the same page, scrolled elsewhere, is another stop. */
const ONLY_SCROLLED = ['certificate', 'media', 'withdrawn'];

/** Beside the usual one, in which every stop is examined in full. */
const PALETTES = [
  { colorScheme: 'dark', highContrast: false },
  { colorScheme: 'dark', highContrast: true },
  { colorScheme: 'light', highContrast: true },
] as const;

async function examine(page: Page, { colorScheme, highContrast }: (typeof PALETTES)[number]): Promise<string[]> {
  const found = await breaches(page, { without: NOT_ASKED });
  found.push(...(await flaws(page)).filter((flaw) => !isShortenedOnPurpose(flaw)));
  if ((await page.getAttribute('html', 'lang')) !== 'en') found.push('the page says another language');
  if ((await page.title()) !== 'Tamsel') found.push(`the page is called "${await page.title()}"`);
  await page.emulateMedia({ colorScheme });
  await page.evaluate((on) => window.phone.set({ highContrast: on }), highContrast);
  await page.waitForTimeout(REDRAWN_MS);
  const pale = await breaches(page, { only: ['color-contrast'] });
  found.push(...pale.map((breach) => `${colorScheme}${highContrast ? ', high contrast' : ''}: ${breach}`));
  await page.emulateMedia({ colorScheme: 'light' });
  await page.evaluate(() => window.phone.set({ highContrast: false }));
  return found;
}

for (const [chapter, lead] of Object.entries(chapters)) {
  test(`everybody can use the screens of: ${chapter}`, async ({ page, practice }) => {
    test.slow();
    let stops = 0;
    await page.goto('/phone/app/?gallery=kit');
    await page.getByRole('radio', { name: 'Large' }).click();
    await lead({
      page,
      practice,
      locale: 'en',
      see: async (name) => {
        if (ONLY_SCROLLED.includes(name)) return;
        await page.waitForTimeout(ARRIVED_MS);
        expect.soft(await examine(page, PALETTES[stops++ % 3] ?? PALETTES[0]), name).toEqual([]);
      },
    });
  });
}
