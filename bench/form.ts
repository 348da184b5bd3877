/**
 * The questionnaire's longest page in the phone preview, as on a slow processor: the real interview screen at a phone's
 * width, with its layout events and its encrypted store. Set PHONE_DIR to measure another build than dist-preview.
 */
import { execFileSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { chromium, type Page } from '@playwright/test';
import { agree, answerSection, answerUntil } from '../e2e/phone/interviewing';
import { field, press, setUpStandalone } from '../e2e/phone/phone';
import playwrightConfig from '../playwright.config';
import { createPracticeServer } from '../practice-server/server';
import { type Figure, middle, onPhone, PHONE_PROCESSOR, UNPACED } from './figure';

const ROUNDS = 7;
const CARDS = '[data-testid^="question-card-"]';
const FEVER = 'Id10147';
/** A question far down the page on which no other depends. */
const TAPPED = 'question-Id10268-choice';
const TYPED = 'question-Id10234';

/** Says "Yes" to every complaint and "Days" to its duration, and returns how many questions the page has then. */
async function fillLongestPage(page: Page): Promise<number> {
  await setUpStandalone(page);
  await press(page, 'New interview');
  await agree(page);
  await field(page, /Identification code/).fill('AN7');
  await answerUntil(page, page.getByTestId(`question-card-${FEVER}`));
  await page.getByTestId(`${TAPPED}-no`).waitFor();
  await page.getByTestId('questions-to-come').waitFor({ state: 'detached' });
  const unanswered = page.locator(
    ':is([data-testid$="-choice-yes"], [data-testid$="-choice-days"])[aria-checked="false"]',
  );
  while ((await unanswered.count()) > 0) {
    await unanswered.evaluateAll((choices) => {
      for (const choice of choices) (choice as HTMLElement).click();
    });
  }
  await answerSection(page);
  return page.locator(CARDS).count();
}

/** Presses "Next" and times the frames until all cards are there. A frame that takes long is a tap that has to wait. */
const openPage = (page: Page, questions: number) =>
  page.getByRole('button', { name: 'Next', exact: true }).evaluate(
    async (next: HTMLElement, { cards, first, questions }) => {
      const painted = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
      const begun = performance.now();
      next.click();
      do await painted();
      while (!document.querySelector(`[data-testid="question-card-${first}"]`));
      const firstCards = performance.now() - begun;
      let [last, whole, longest] = [performance.now(), 0, 0];
      // Layout events follow the last card, and may render it again.
      for (let framesAfter = 0; framesAfter < 10; ) {
        await painted();
        longest = Math.max(longest, performance.now() - last);
        last = performance.now();
        if (document.querySelectorAll(cards).length < questions) continue;
        if (++framesAfter <= 2) whole = last - begun;
      }
      return { firstCards, longest, whole };
    },
    { cards: CARDS, first: FEVER, questions },
  );

/** Milliseconds from a tap, or a keystroke in a field, to the frame that shows it. */
const answer = (page: Page, testId: string, text?: string) =>
  page.getByTestId(testId).evaluate(async (control: HTMLElement, text) => {
    const begun = performance.now();
    if (text === undefined) control.click();
    else {
      Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(control, text);
      control.dispatchEvent(new Event('input', { bubbles: true }));
    }
    const shows = () =>
      text === undefined ? control.ariaChecked === 'true' : (control as HTMLInputElement).value === text;
    do await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    while (!shows());
    return performance.now() - begun;
  }, text);

export async function run(): Promise<Figure[]> {
  const phone = process.env.PHONE_DIR ?? 'dist-preview';
  if (!existsSync(phone)) execFileSync('node', ['scripts/bundle.mjs', 'preview'], { stdio: 'ignore' });
  const { origin } = await createPracticeServer({ staticDirs: { phone, app: 'dist-web' } }).listen(0);
  const browser = await chromium.launch({ ...playwrightConfig.use?.launchOptions, args: UNPACED });
  try {
    const viewport = { width: 411, height: 891 };
    const context = await browser.newContext({ baseURL: origin, viewport, isMobile: true, hasTouch: true });
    const page = await context.newPage();
    const questions = await fillLongestPage(page);

    const opened = [];
    const [tapped, typed]: [number[], number[]] = [[], []];
    for (let round = 0; round < ROUNDS; round++) {
      await page.getByTestId('form-footer').getByRole('button', { name: 'Back' }).click();
      await page.getByTestId(`question-card-${FEVER}`).waitFor({ state: 'detached' });
      await page.waitForTimeout(500);
      opened.push(await openPage(page, questions));
      for (const choice of ['no', 'yes']) tapped.push(await answer(page, `${TAPPED}-${choice}`));
      for (const text of ['1', '12']) typed.push(await answer(page, TYPED, text));
    }
    const size = `${questions} questions, ${PHONE_PROCESSOR}`;
    const figure = (name: string, taken: number[], limit: number): Figure => ({
      name,
      size,
      ...middle(onPhone(taken)),
      unit: 'ms',
      limit,
    });
    return [
      figure(
        'Form: from "Next" to the first cards',
        opened.map(({ firstCards }) => firstCards),
        200,
      ),
      figure(
        'Form: the longest frame after them',
        opened.map(({ longest }) => longest),
        150,
      ),
      figure(
        'Form: from "Next" to the last card',
        opened.map(({ whole }) => whole),
        3000,
      ),
      figure('Form: a tap on a choice', tapped, 150),
      figure('Form: a keystroke', typed, 150),
    ];
  } finally {
    await browser.close();
  }
}
