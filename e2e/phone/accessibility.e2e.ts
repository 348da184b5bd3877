// Every main screen for people who do not see it, see it badly, or need large letters.
import AxeBuilder from '@axe-core/playwright';
import type { Page } from '@playwright/test';
import { expect, test } from './phone';
import { chapters } from './tour';

const NOT_ASKED = [
  // A control may say more to a screen reader than is written on it, such as a count with its meaning.
  'label-content-name-mismatch',
  // A phone knows no landmarks.
  'region',
];
/** By then what slides in or fades has arrived, and new colours are drawn. */
const ARRIVED_MS = 300;
const REDRAWN_MS = 150;

/** Beside the usual one, in which every stop is examined in full. */
const PALETTES = [
  { colorScheme: 'dark', highContrast: false },
  { colorScheme: 'dark', highContrast: true },
  { colorScheme: 'light', highContrast: true },
] as const;

async function breaches(page: Page, rules?: string[]): Promise<string[]> {
  const builder = new AxeBuilder({ page }).setLegacyMode().disableRules(NOT_ASKED);
  const { violations } = await (rules ? builder.withRules(rules) : builder).analyze();
  return violations.flatMap(({ id, nodes }) =>
    nodes.map(({ html, any }) => `${id}: ${html.slice(0, 200)} ${any[0]?.message ?? ''}`),
  );
}

/** What the rules cannot see: controls without a role, a focus that was left behind, letters that do not fit. */
const flaws = (page: Page): Promise<string[]> =>
  page.evaluate(() => {
    const found: string[] = [];
    /** The blank at the end of a line may hang over. */
    const BLANK = 7;
    const hidden = (element: Element) => element.closest('[aria-hidden="true"], [inert]') !== null;
    for (const element of document.querySelectorAll('[tabindex="0"]:not([role], button, input, textarea, a)')) {
      if (!hidden(element)) found.push(`no role: ${element.outerHTML.slice(0, 200)}`);
    }
    const layers = document.querySelectorAll('.phone-sheet, [role="dialog"][aria-modal="true"]');
    const layer = layers[layers.length - 1];
    const focus = document.activeElement;
    if (layer && focus !== document.body && !layer.contains(focus)) found.push('the focus stays behind the window');
    const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
    for (let node = walker.nextNode(); node; node = walker.nextNode()) {
      const holder = node.parentElement;
      if (!holder || !node.textContent?.trim() || !holder.checkVisibility() || hidden(holder)) continue;
      const range = document.createRange();
      range.selectNodeContents(node);
      const text = range.getBoundingClientRect();
      if (text.right > innerWidth + 1 || text.left < -1) found.push(`off the screen: ${node.textContent}`);
      for (let box: Element | null = holder; box && box !== document.body; box = box.parentElement) {
        const { overflowX, overflowY } = getComputedStyle(box);
        if (overflowX !== 'hidden' && overflowX !== 'clip') continue;
        const frame = box.getBoundingClientRect();
        const cut = text.right > frame.right + BLANK || (overflowY !== 'auto' && text.height > frame.height + 1);
        if (cut) found.push(`cut off: ${node.textContent}`);
        break;
      }
    }
    return found;
  });

async function examine(page: Page, { colorScheme, highContrast }: (typeof PALETTES)[number]): Promise<string[]> {
  const found = [...(await breaches(page)), ...(await flaws(page))];
  if ((await page.getAttribute('html', 'lang')) !== 'en') found.push('the page says another language');
  if ((await page.title()) !== 'Tamsel') found.push(`the page is called "${await page.title()}"`);
  await page.emulateMedia({ colorScheme });
  await page.evaluate((on) => window.phone.set({ highContrast: on }), highContrast);
  await page.waitForTimeout(REDRAWN_MS);
  const pale = await breaches(page, ['color-contrast']);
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
        await page.waitForTimeout(ARRIVED_MS);
        expect.soft(await examine(page, PALETTES[stops++ % 3] ?? PALETTES[0]), name).toEqual([]);
      },
    });
  });
}
