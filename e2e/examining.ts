// How a screen is examined for people who do not see it or see it badly, on the phone and in the browser.
import AxeBuilder from '@axe-core/playwright';
import type { Page } from '@playwright/test';

/** By then what slides in or fades has arrived, and new colours are drawn. */
export const ARRIVED_MS = 300;
export const REDRAWN_MS = 150;

/** Where the page breaks axe's rules. */
export async function breaches(page: Page, rules: { only?: string[]; without?: string[] } = {}): Promise<string[]> {
  const builder = new AxeBuilder({ page }).setLegacyMode().disableRules(rules.without ?? []);
  const { violations } = await (rules.only ? builder.withRules(rules.only) : builder).analyze();
  return violations.flatMap(({ id, nodes }) =>
    nodes.map(({ html, any }) => `${id}: ${html.slice(0, 200)} ${any[0]?.message ?? ''}`),
  );
}

/** What the rules cannot see: controls without a role, a focus that was left behind, letters that do not fit. */
export const flaws = (page: Page): Promise<string[]> =>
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
