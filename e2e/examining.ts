// How a screen is examined for people who do not see it or see it badly, on the phone and in the browser.
import AxeBuilder from '@axe-core/playwright';
import type { Page } from '@playwright/test';

/** By then what slides in or fades has arrived, and new colours are drawn. */
export const ARRIVED_MS = 300;
export const REDRAWN_MS = 150;

interface Rules {
  only?: string[];
  without?: string[];
  /** The names of the controls that tell a screen reader something else than is written on them. */
  ownWords?: RegExp[];
}

/** Where the page breaks axe's rules. */
export async function breaches(page: Page, { only, without = [], ownWords = [] }: Rules = {}): Promise<string[]> {
  const builder = new AxeBuilder({ page }).setLegacyMode().disableRules(without);
  const { violations } = await (only ? builder.withRules(only) : builder).analyze();
  const found: string[] = [];
  for (const { id, nodes } of violations) {
    for (const { html, any, target } of nodes) {
      const name = id === 'label-content-name-mismatch' && (await page.getAttribute(String(target), 'aria-label'));
      if (name && ownWords.some((known) => known.test(name))) continue;
      found.push(`${id}: ${name || html.slice(0, 200)} ${any[0]?.message ?? ''}`);
    }
  }
  return found;
}

/**
 * What the rules cannot see: controls without a role, a focus that was left behind, letters that do not fit. With
 * `wideContent`, a table or strip may scroll sideways, and a line may end in an ellipsis.
 */
export const flaws = (page: Page, { wideContent = false } = {}): Promise<string[]> =>
  page.evaluate((mayBeWider) => {
    const found: string[] = [];
    /** The blank at the end of a line may hang over. */
    const BLANK = 7;
    const hidden = (element: Element) => element.closest('[aria-hidden="true"], [inert]') !== null;
    for (const element of document.querySelectorAll(
      '[tabindex="0"]:not([role], button, input, textarea, a, section[aria-label])',
    )) {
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
      let seen = text;
      for (let box: Element | null = holder; box && box !== document.body; box = box.parentElement) {
        const { overflowX, overflowY, textOverflow } = getComputedStyle(box);
        const holdsMore = mayBeWider && (overflowX === 'auto' || textOverflow === 'ellipsis');
        if (!holdsMore && overflowX !== 'hidden' && overflowX !== 'clip') continue;
        const frame = box.getBoundingClientRect();
        const isForScreenReaders = frame.width === 1 || frame.height === 1;
        if (holdsMore || isForScreenReaders) {
          seen = isForScreenReaders ? new DOMRect() : frame;
          break;
        }
        const cut = text.right > frame.right + BLANK || (overflowY !== 'auto' && text.height > frame.height + 1);
        if (cut) found.push(`cut off: ${node.textContent}`);
        break;
      }
      if (seen.right > innerWidth + 1 || seen.left < -1) found.push(`off the screen: ${node.textContent}`);
    }
    return found;
  }, wideContent);
