// The monkey test: it presses whatever there is, on a phone that loses its network, its clock and its
// patience. `npm run test:monkey [seed] [steps]` takes a long one; the log names every step, and a seed gives the same choices.
import { PRACTICE } from '../../practice-server/accounts';
import { aimAt, chanceOf, FAILURES, TEXTS } from '../monkeying';
import { answerSection, registerDeath } from './interviewing';
import { createMemory } from './monkeyMemory';
import { type Control, lookAround, type Sight } from './monkeyMoves';
import { expect, PIN, setUpStandalone, signIn, test } from './phone';

const SEED = Number(process.env.MONKEY_SEED ?? 3);
const STEPS = Number(process.env.MONKEY_STEPS ?? 50);
/** The account without a server has the interviewer's name: only a colleague signs in beside it. */
const WITHOUT_SERVER = SEED % 2 === 0;
const { interviewer, colleague, password } = PRACTICE;
const MINUTE = 60_000;
/** A screen may be busy for so long; after that it has left its user alone. */
const PATIENCE_MS = 20_000;
/** As long as it says that it is at work: a first download through a bad network waits for several requests. */
const BUSY_MS = 120_000;
const SETTLING_MS = 5_000;
/** For what may turn out to have gone meanwhile. */
const SOON = { timeout: 2_000 };

/** What leads to the work and on with it: needed again and again, unlike everything else. */
const LEADS_ON =
  /^(Next|Resume|Resume (draft|interview)|Start|New interview|Start (an )?interview|Complete|Select all|Respondent agrees|Save and start interview|OK|Not now|Back to Tamsel|.*, (Unl|L)ocked)$/;
const LEADS_BACK = /^(Back|Cancel|Close|Home|Interviews|Register)$/;
const PASSES_GATE = /^(Set PIN|Unlock|Sign in|Log in and enroll this device)$/;
const isGate = ({ name, type }: Control) => name === 'PIN' || type === 'password';

function textFor({ name, type }: Control, chance: number): string {
  if (type === 'date') return `${1930 + Math.floor(chance * 97)}-0${1 + Math.floor(chance * 9)}-15`;
  if (/^(Email|Username)/.test(name)) return (chance < 0.5 && !WITHOUT_SERVER ? interviewer : colleague).email;
  if (/password/i.test(name)) return password;
  if (name === 'PIN') return PIN;
  if (/\b(age|how (many|long)|number of)\b/i.test(name)) return String(Math.floor(chance * 90));
  return TEXTS[Math.floor(chance * TEXTS.length)] ?? '';
}

test('the monkey finds no crash, no dead end and no lost answer', async ({ page, practice }) => {
  test.setTimeout(120_000 + STEPS * 3_000);
  const problems: string[] = [];
  page.on('pageerror', (error) => problems.push(`error in the page: ${error.stack}`));
  let step = 0;
  const chance = (what: string) => chanceOf(SEED, step, what);
  const log = (what: string) => process.env.MONKEY_SEED && console.log(`${step} ${what}`);

  /** Does something to the phone, whose page may just be on its way to the next document. */
  const onPhone = <Value>(work: (value: Value) => void, value?: Value) =>
    expect(() => page.evaluate(work as (value: unknown) => void, value)).toPass({ timeout: PATIENCE_MS });
  const set = (change: object) => onPhone((wanted) => window.phone.set(wanted ?? {}), change);

  /** How often the monkey has used a control: what is new draws it most. */
  const uses = new Map<string, number>();
  const screens = new Map<string, number>();
  const errors = new Set<string>();
  /** What was pressed last, newest first. */
  const pressed: string[] = [];

  const memory = createMemory(practice);

  /** Looks until there is something to read and a way on or back. */
  async function look(): Promise<Sight> {
    for (const start = Date.now(); ; await page.waitForTimeout(100)) {
      // The page may be on its way to another.
      const sight = await lookAround(page).catch(() => null);
      if (sight && !sight.isBlank && sight.controls.some(({ kind }) => kind === 'action')) return sight;
      if (Date.now() - start > (sight?.isBusy ? BUSY_MS : PATIENCE_MS))
        throw new Error(
          `Step ${step}: ${sight?.isBlank ? 'nothing to see' : 'no way on or back'}\n${problems.join('\n')}`,
        );
    }
  }

  /** Presses or fills a control; false when something lies over it. */
  async function use(control: Control, index: number): Promise<boolean> {
    const place = await aimAt(page, index).catch(() => null);
    if (!place) return false;
    const { name, key, kind, type, question } = control;
    uses.set(key, (uses.get(key) ?? 0) + 1);
    const text = kind === 'field' ? textFor(control, chance(`text ${key}`)) : '';
    log(text ? `"${text}" into "${name}"` : `press "${name}"`);
    pressed.unshift(name);
    memory.touch(question);
    await page.touchscreen.tap(place.x, place.y);
    if (type === 'date')
      await page
        .locator('input[type=date]')
        .last()
        .fill(text, SOON)
        .catch(() => {});
    else if (kind === 'field') {
      await page.keyboard.press('ControlOrMeta+a');
      await page.keyboard.type(text);
    }
    return true;
  }

  /** Passes a lock, a sign-in or a new PIN as somebody does who knows the way. */
  async function passGate({ controls }: Sight): Promise<void> {
    for (const [index, control] of controls.entries()) {
      if (/^(PIN|Email|Password)$/.test(control.name) && control.kind === 'field') await use(control, index);
    }
    const filled = (await look()).controls;
    const enter = filled.findIndex(({ name }) => PASSES_GATE.test(name));
    const control = filled[enter];
    if (!control || !(await use(control, enter))) return;
    // It takes its time, and whoever presses anything else meanwhile stays outside.
    await page
      .getByTestId('pin-box-0')
      .or(page.locator('input[type=password]'))
      .first()
      .waitFor({ state: 'detached', timeout: 5_000 })
      .catch(() => {});
  }

  /** Goes on through so many sections as a careful interviewer does, at most to the end. */
  async function answer(sections: number): Promise<void> {
    for (let count = 0; count < sections; count++) {
      log('answers the section');
      await answerSection(page).catch(() => {});
      const sight = await look();
      memory.keep(sight);
      const { controls } = sight;
      const next = controls.findIndex(({ name }) => /^(Next|Complete)$/.test(name));
      const control = controls[next];
      if (!control || !(await use(control, next)) || control.name === 'Complete') return;
    }
  }

  /** Each control draws its own lot, so that one that shows a moment later seldom changes which is chosen. */
  async function pressAnything({ controls, screen }: Sight): Promise<void> {
    const visits = screens.get(screen) ?? 0;
    const eagerness = ({ name, key, kind, isFilled, isFrame }: Control) => {
      if (LEADS_ON.test(name) || (name === 'Email' && kind === 'choice' && !isFilled)) return 5;
      if (LEADS_BACK.test(name)) return Math.min(2, 0.3 + visits / 10);
      return ((isFrame ? 0.02 : 1) * (isFilled && kind !== 'action' ? 0.1 : 1)) / (1 + (uses.get(key) ?? 0)) ** 1.5;
    };
    const lots = controls
      .map((control, index) => ({ control, index, lot: Math.log(chance(control.key)) / eagerness(control) }))
      .sort((a, b) => b.lot - a.lot);
    for (const { control, index } of lots) if (await use(control, index)) return;
  }

  page.setDefaultTimeout(PATIENCE_MS);
  if (WITHOUT_SERVER) await setUpStandalone(page);
  else await signIn(page, interviewer);

  let isOnline = true;
  let clockOffset = 0;
  for (step = 1; step <= STEPS; step++) {
    let sight = await look();
    let lost = await memory.losses(sight, pressed);
    // A form is drawn before its answers are read, and a step is done in several writes.
    for (const start = Date.now(); lost.length > 0 && Date.now() - start < SETTLING_MS; ) {
      sight = await look();
      lost = await memory.losses(sight, pressed);
    }
    expect([...problems, ...lost], `before step ${step}`).toEqual([]);
    memory.keep(sight);
    screens.set(sight.screen, (screens.get(sight.screen) ?? 0) + 1);
    for (const error of sight.errors) errors.add(error);

    const happens = (event: string, share: number) => chance(event) < share;
    if (happens('network', isOnline ? 0.02 : 0.08)) {
      isOnline = !isOnline;
      log(isOnline ? 'online' : 'offline');
      await set({ network: isOnline ? 'online' : 'offline' });
    } else if (happens('clock', clockOffset === 0 ? 0.005 : 0.1)) {
      clockOffset = clockOffset === 0 ? ([10, 300, -300][Math.floor(chance('offset') * 3)] ?? 0) * MINUTE : 0;
      log(`clock off by ${clockOffset / MINUTE} min`);
      await set({ clockOffset });
    } else if (happens('server', 0.01)) {
      log('the server fails');
      await practice.misbehave({
        path: '/api/*',
        times: 5,
        ...FAILURES[Math.floor(chance('failure') * FAILURES.length)],
      });
    } else if (happens('away', 0.015)) {
      log('away and back');
      await onPhone(() => window.phone.background());
      await onPhone(() => window.phone.runBackgroundTasks());
      await onPhone(() => window.phone.foreground());
    } else if (happens('locked', 0.01)) {
      log('away for two minutes');
      await onPhone(() => window.phone.background());
      await set({ clockOffset: clockOffset + 2 * MINUTE });
      await onPhone(() => window.phone.foreground());
      await set({ clockOffset });
    } else if (happens('back', 0.02)) {
      log('back');
      await onPhone(() => window.phone.back());
      // The key may have led out of the app.
      await onPhone(() => window.phone.foreground());
    } else if (happens('reload', 0.01)) {
      log('reload');
      memory.lookAway();
      await onPhone(() => void setTimeout(() => location.reload()));
    } else if (sight.controls.some(isGate) && happens('gate', 0.7)) await passGate(sight);
    else if (sight.section && happens('diligence', 0.1)) await answer(happens('endurance', 0.2) ? 25 : 1);
    else if (sight.screen.startsWith('/register') && happens('registration', 0.05)) {
      log('registers a death');
      page.setDefaultTimeout(SOON.timeout);
      // Something entered before, or asked by the phone, may stand in the way.
      await registerDeath(page).catch(() => {});
      page.setDefaultTimeout(PATIENCE_MS);
    } else {
      await pressAnything(sight);
      if (happens('killed', 0.01)) {
        log('killed in the middle of it');
        memory.lookAway();
        await onPhone(() => window.phone.restart());
      }
    }
  }
  if (process.env.MONKEY_SEED) {
    console.log(
      [...screens]
        .sort(([, a], [, b]) => b - a)
        .map(([name, count]) => `${count} × ${name}`)
        .join('\n'),
    );
    const counts = await Promise.all(['deaths', 'refusals', 'interviews'].map(practice.records));
    console.log('on the server:', counts.map(({ length }) => length).join(' deaths, '));
    console.log(`${screens.size} screens, ${uses.size} controls`, [...errors]);
  }
});
