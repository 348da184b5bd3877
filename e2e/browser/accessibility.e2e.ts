// Every page of the browser front end for people who do not see it, see it badly, or use no mouse.
import type { Page } from '@playwright/test';
import { ARRIVED_MS, breaches, flaws, REDRAWN_MS } from '../examining';
import { expect, test } from './browser';
import { chapters, DEATHS, MIDDLE, NARROW, WIDE } from './tour';

const WINDOWS = [WIDE, NARROW, MIDDLE];
/**
 * These names don't hold the control's visible words as they stand, so whoever steers by voice can't just read them out.
 * Any other control that does so fails the test.
 */
const OWN_WORDS = [
  /^(How this screen works|Hide guide|Use the selected code|Postcoordination available|en|hi)$/,
  /^(Open details of|Show the status of|Sections:) /,
  /^Open .+ Guide$/,
  // The organisation's tree.
  /^(Show|Hide) .+ · [A-Z]+$| · (State|District|Block)$|^(Open|Close) \w+ (state|district)$/,
  /^(Coding|Death reporting): \d/,
  /(, \d+ (responses|attachments)|(interval|age) unit)$/,
  /\. (Show these cases|Remove this filter|Filter the list by this|Open this unit|Open its overview)\.$/,
];

/** The next Tab must lead to something that is seen and shows that it has the focus. */
async function focusFlaws(page: Page): Promise<string[]> {
  await page.keyboard.press('Tab');
  return page.evaluate(async () => {
    const drawn = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
    await drawn();
    const focus = document.activeElement as HTMLElement;
    // After the last control it goes to the browser's own.
    if (focus === document.body) return [];
    const edges = () =>
      [focus, focus.parentElement ?? focus]
        .map((element) => getComputedStyle(element))
        .map(({ outline, outlineStyle, outlineWidth, boxShadow, border }) => [
          outlineStyle !== 'none' && outlineWidth !== '0px' && outline,
          boxShadow,
          border,
        ])
        .join();
    const { left, right, top, bottom } = focus.getBoundingClientRect();
    const isInWindow = right > 0 && bottom > 0 && left < innerWidth && top < innerHeight;
    const focused = edges();
    focus.blur();
    await drawn();
    const isMarked = edges() !== focused;
    focus.focus();
    return isMarked && isInWindow ? [] : [`the focus is not seen on: ${focus.outerHTML.slice(0, 200)}`];
  });
}

async function examine(page: Page): Promise<string[]> {
  const found = [
    ...(await breaches(page, { ownWords: OWN_WORDS })),
    ...(await flaws(page, { wideContent: true })),
    ...(await focusFlaws(page)),
  ];
  await page.emulateMedia({ colorScheme: 'dark' });
  await page.waitForTimeout(REDRAWN_MS);
  found.push(...(await breaches(page, { only: ['color-contrast'] })).map((breach) => `dark: ${breach}`));
  await page.emulateMedia({ colorScheme: 'light' });
  return found;
}

test.use({ viewport: WIDE });

for (const [at, [chapter, lead]] of Object.entries(chapters).entries()) {
  test(`everybody can use the pages of: ${chapter}`, async ({ page, practice }, { repeatEachIndex }) => {
    test.slow();
    // Each stop gets one of the widths; with --repeat-each=3 it gets them all.
    let stops = at + repeatEachIndex;
    await practice.reset(DEATHS);
    await lead({
      page,
      practice,
      locale: 'en',
      see: async (name) => {
        const before = page.viewportSize() ?? WIDE;
        const size = before.width === WIDE.width ? (WINDOWS[stops++ % WINDOWS.length] ?? WIDE) : before;
        await page.setViewportSize(size);
        await page.waitForTimeout(ARRIVED_MS);
        expect.soft(await examine(page), `${name} at ${size.width}`).toEqual([]);
        await page.setViewportSize(before);
      },
    });
  });
}
