// A walk through the app by somebody who presses whatever there is, on a phone that loses its network, its clock and its
// patience. `npm run walk [seed] [steps]` takes a long one; the log names every step, and a seed gives the same choices.
import type { Page } from '@playwright/test';
import { PRACTICE } from '../../practice-server/accounts';
import { choosePin, expect, press, setUpStandalone, startPhone, test } from './phone';

const SEED = Number(process.env.WALK_SEED ?? 3);
const STEPS = Number(process.env.WALK_STEPS ?? 60);
/** The account without a server has the interviewer's name: only a colleague signs in beside it. */
const WITHOUT_SERVER = SEED % 2 === 0;
const { interviewer, colleague, password } = PRACTICE;
const PIN = '246810';
const MINUTE = 60_000;
/** A screen may be busy for so long; after that it has left its user alone. */
const PATIENCE_MS = 20_000;

function randomFrom(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

interface Control {
  name: string;
  isField: boolean;
  x: number;
  y: number;
}

/** What leads to the work and on with it, in this order: without a little purpose no walk would get far. */
const WAYS_IN = [
  ...['Unlock', 'Set PIN', 'Log in and enroll', 'Sign in', 'PIN 1 / 6', 'Confirm PIN 1 / 6', 'Email', 'Password'],
  ...['Not now', interviewer.name],
];
const WAYS_ON = ['Respondent agrees', 'Select all', 'Resume', 'Next', 'New interview', 'Start an interview', 'Start'];

/** Chooses one of the controls that a finger could reach now, after scrolling; null when there is none. */
const findControl = (page: Page, chance: number, wanted: string[]): Promise<Control | null> =>
  page.evaluate(
    async ({ chance, wanted }) => {
      // What the last step has changed is drawn by then.
      await new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn, 30)));
      const layers = document.querySelectorAll('.phone-sheet, [role="dialog"][aria-modal="true"]');
      const layer = layers[layers.length - 1] ?? document.body;
      const roles = ['button', 'radio', 'checkbox', 'tab', 'switch', 'option', 'menuitem', 'link'];
      const controls = [
        ...layer.querySelectorAll(`button, a, input, textarea, ${roles.map((role) => `[role=${role}]`)}`),
      ];
      const usable = controls.filter(
        (control) =>
          control.checkVisibility({ visibilityProperty: true }) &&
          !control.closest('[aria-hidden="true"], [inert], [aria-disabled="true"], :disabled, [readonly]') &&
          (control as HTMLInputElement).type !== 'file' &&
          // A PIN is typed from its first box on.
          !control.matches('[data-testid^="pin-box-"]:not([data-testid$="-0"])') &&
          // Help, language and account stand above every screen and lead no further in it.
          !(control.closest('[data-testid="shell-header"]') && !control.matches('[data-testid="header-back"]')),
      );
      const label = (control: Element) => control.getAttribute('aria-label') ?? control.textContent ?? '';
      const leadsOn = (control: Element) =>
        control instanceof HTMLInputElement ? control.value === '' : control.getAttribute('role') !== 'radio';
      const first = wanted
        .map((name) => usable.findIndex((control) => label(control).startsWith(name) && leadsOn(control)))
        .find((at) => at >= 0);
      let next = first ?? Math.floor(chance * usable.length);
      while (usable.length > 0) {
        const [control] = usable.splice(next, 1);
        next = Math.floor(chance * usable.length);
        if (!control) break;
        control.scrollIntoView({ block: 'center', behavior: 'instant' });
        const { left, top, width, height } = control.getBoundingClientRect();
        const [x, y] = [left + width / 2, top + height / 2];
        if (!control.contains(document.elementFromPoint(x, y))) continue;
        return {
          name: label(control).slice(0, 80),
          isField: control.matches('input:not([type="checkbox"]), textarea'),
          x,
          y,
        };
      }
      return null;
    },
    { chance, wanted },
  );

/** What is answered in the section of the questionnaire that is open, by question. */
const readAnswers = (page: Page) =>
  page.evaluate(() => {
    const answers: Record<string, string> = {};
    for (const card of document.querySelectorAll('[data-testid^="question-card-"]')) {
      const name = card.getAttribute('data-testid')?.slice('question-card-'.length) ?? '';
      if (!card.querySelector(`[data-testid="question-status-${name}"]`)) continue;
      const typed = [...card.querySelectorAll<HTMLInputElement>('input:not([role="combobox"]), textarea')].map(
        ({ value }) => value,
      );
      const chosen = [...card.querySelectorAll('[aria-checked="true"]')].map(({ textContent }) => textContent);
      answers[name] = [...typed, ...chosen].join(' | ');
    }
    return answers;
  });

const TEXTS = [
  'Sunita',
  'fever for three weeks',
  'O\'Neill & "sons" <b>',
  'राम प्रसाद 🙂',
  '7',
  '61',
  '1980',
  '  ',
  '-3',
];

function textFor(field: string, chance: number): string {
  if (/^(Email|Username)/.test(field)) return (chance < 0.5 && !WITHOUT_SERVER ? interviewer : colleague).email;
  if (/password/i.test(field)) return password;
  if (/^PIN|Confirm PIN/.test(field)) return PIN;
  return TEXTS[Math.floor(chance * TEXTS.length)] ?? '';
}

test('a walk without a plan finds no crash, no dead end and no lost answer', async ({ page }) => {
  test.setTimeout(120_000 + STEPS * 3_000);
  const random = randomFrom(SEED);
  const problems: string[] = [];
  page.on('pageerror', (error) => problems.push(`error in the page: ${error.stack}`));
  const log = (step: number, what: string) => process.env.WALK_SEED && console.log(`${step} ${what}`);

  /** Does something to the phone, whose page may just be on its way to the next document. */
  const onPhone = <Value>(work: (value: Value) => void, value?: Value) =>
    expect(() => page.evaluate(work as (value: unknown) => void, value)).toPass({ timeout: PATIENCE_MS });
  const set = (change: object) => onPhone((wanted) => window.phone.set(wanted ?? {}), change);
  const isInForm = () => /\/form\?/.test(page.url());

  /** Through the lock and back into the interview that was open. */
  async function returnToInterview({ searchParams }: URL): Promise<void> {
    const { name } = searchParams.get('userId') === colleague.userId ? colleague : interviewer;
    const profile = page.getByRole('button', { name: new RegExp(`^${name}`) });
    const pin = page.getByRole('textbox', { name: 'PIN 1 / 6', exact: true });
    const skip = page.getByRole('button', { name: 'Not now', exact: true });
    /** The phone's own question for a finger or its screen lock. */
    const prompt = page.locator('.phone-sheet button.strong');
    const interviews = page.getByRole('tab', { name: 'Interviews', exact: true });
    // Each of these screens can give way to the next while it is being used.
    await expect(async () => {
      const soon = { timeout: 2_000 };
      await profile.or(pin).or(skip).or(prompt).or(interviews).first().waitFor();
      if (await prompt.isVisible()) await prompt.click(soon);
      else if (await skip.isVisible()) await skip.click(soon);
      else if (await pin.isVisible()) {
        await pin.focus(soon);
        await page.keyboard.type(PIN);
        await page.getByRole('button', { name: 'Unlock', exact: true }).click(soon);
      } else if (await profile.isVisible()) await profile.click(soon);
      await expect(interviews).toBeVisible(soon);
    }).toPass({ timeout: 3 * PATIENCE_MS });
    await interviews.click();
    await page.getByRole('tab', { name: /^(In progress|Drafts)/ }).click();
    const draftId = searchParams.get('draftId');
    const card = page
      .getByTestId(`interview-draft-${draftId}`)
      .or(page.getByTestId(`interview-case-${searchParams.get('deathId')}`))
      .or(page.locator(`//*[text()="${draftId}"]/ancestor::*[.//*[@role="button"]][1]`));
    await card.getByRole('button', { name: 'Resume' }).click();
  }

  /** The app ends or locks in the middle of an interview; every answer must be there again. */
  async function interrupt(kind: 'killed' | 'locked'): Promise<void> {
    const interview = new URL(page.url());
    const section = page.getByTestId('section-drawer-toggle');
    if (!(await section.isVisible()) || (await page.locator('[aria-modal="true"]').count()) > 0) return;
    const shown = async () => ({ section: await section.getAttribute('aria-label'), ...(await readAnswers(page)) });
    const before = await shown();
    await onPhone(() => window.phone.background());
    if (kind === 'killed') {
      await page.waitForTimeout(500);
      await onPhone(() => window.phone.restart());
    } else {
      await set({ clockOffset: 2 * MINUTE });
      await onPhone(() => window.phone.foreground());
      await set({ clockOffset: 0 });
    }
    await page.waitForURL((url) => !url.pathname.endsWith('/form'));
    await returnToInterview(interview);
    // What was marked as wrong before counts as answered until it is checked again.
    await expect.poll(shown, { timeout: PATIENCE_MS }).toMatchObject(before);
  }

  page.setDefaultTimeout(PATIENCE_MS);
  if (WITHOUT_SERVER) await setUpStandalone(page);
  else {
    await startPhone(page);
    await press(page, /^Sign in with email or mobile/);
    await page.getByRole('textbox', { name: 'Email', exact: true }).fill(interviewer.email);
    await page.getByRole('textbox', { name: 'Password', exact: true }).fill(password);
    await press(page, 'Log in and enroll this device');
    await choosePin(page);
  }

  let isOnline = true;
  let clockOffset = 0;
  for (let step = 1; step <= STEPS; step++) {
    const [event, choice] = [random(), random()];
    if (event < 0.03) {
      isOnline = !isOnline;
      log(step, isOnline ? 'online' : 'offline');
      await set({ network: isOnline ? 'online' : 'offline' });
    } else if (event < (clockOffset === 0 ? 0.04 : 0.1)) {
      clockOffset = clockOffset === 0 ? ([10, 300, -300][Math.floor(choice * 3)] ?? 0) * MINUTE : 0;
      log(step, `clock off by ${clockOffset / MINUTE} min`);
      await set({ clockOffset });
    } else if (event < 0.06) {
      log(step, 'away and back');
      await onPhone(() => window.phone.background());
      await onPhone(() => window.phone.foreground());
    } else if (event < 0.1) {
      log(step, 'back');
      await onPhone(() => window.phone.back());
      // The key may have led out of the app.
      await onPhone(() => window.phone.foreground());
    } else if (event < 0.12) {
      log(step, 'reload');
      await onPhone(() => void setTimeout(() => location.reload()));
    } else if (event < 0.16 && isInForm() && clockOffset === 0) {
      const kind = choice < 0.5 ? 'killed' : 'locked';
      log(step, `${kind} in the interview`);
      await interrupt(kind);
    } else {
      const wanted = [...(random() < 0.7 ? WAYS_IN : []), ...(random() < 0.4 ? WAYS_ON : [])];
      let control: Control | null = null;
      for (const start = Date.now(); !control; await page.waitForTimeout(100)) {
        if (Date.now() - start > PATIENCE_MS)
          throw new Error(`Step ${step}: no way on or back\n${problems.join('\n')}`);
        // The page may be on its way to another.
        control = await findControl(page, choice, wanted).catch(() => null);
      }
      const { name, x, y, isField } = control;
      log(step, `${isField ? 'type into' : 'press'} "${name}"`);
      await page.touchscreen.tap(x, y);
      if (isField) {
        await page.keyboard.press('ControlOrMeta+a');
        await page.keyboard.type(textFor(name, random()));
      }
    }
    expect(problems, `after step ${step}`).toEqual([]);
  }
});
