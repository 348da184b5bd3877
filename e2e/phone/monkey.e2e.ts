// The monkey test: it presses whatever there is, on a phone that loses its network, its clock and its
// patience. `npm run test:monkey [seed] [steps] [role]` takes a long one; steps.log in the test's output
// folder names every step, and a seed gives the same choices.
import { appendFileSync } from 'node:fs';
import type { Page } from '@playwright/test';
import { PRACTICE } from '../../practice-server/accounts';
import { aimAt, chanceOf, FAILURES, TEXTS } from '../monkeying';
import { openCauseOfDeath } from './coding';
import { answerSection, registerDeath } from './interviewing';
import { createMemory } from './monkeyMemory';
import { type Control, lookAround, type Sight } from './monkeyMoves';
import { codeCase, ROLES, type Role } from './monkeyRoles';
import { expect, PIN, type Practice, test } from './phone';
import { backUp, PASSPHRASE, restore } from './settings';

const SEED = Number(process.env.MONKEY_SEED ?? 3);
const { colleague, password } = PRACTICE;
const MINUTE = 60_000;
/** A screen may be busy for so long; after that it has left its user alone. */
const PATIENCE_MS = 20_000;
/** As long as it says that it is at work: a first download through a bad network waits for several requests. */
const BUSY_MS = 120_000;
const SETTLING_MS = 5_000;
/** For what may turn out to have gone meanwhile. */
const SOON = { timeout: 2_000 };
/** For a step of a longer piece of work, which something unforeseen may end. */
const WORK_MS = 5_000;
const LOADING_MS = 200;
const COVERED_MS = 500;

/** What leads to the work and on with it: needed again and again, unlike everything else. */
const LEADS_ON =
  /^(Next|Resume|Resume (draft|interview)|Start|New interview|Start (an )?interview|Complete|Select all|Respondent agrees|Save and start interview|OK|Not now|Back to Tamsel|.*, (Unl|L)ocked)$/;
const LEADS_BACK = /^(Back|Cancel|Close|Home|Interviews|Register)$/;
const LEAVES_WORK = /^(Back|Home|Interviews|Register|Code|Review|Sync)$/;
/** Out of whatever is open, when no control leads to the role's work. */
const WAY_OUT = ['Not now', 'Back to Tamsel', '.*, (Unl|L)ocked', 'Close', 'Cancel', 'Home', 'Back'];
const PASSES_GATE = /^(Set PIN|Unlock|Sign in|Log in and enroll this device)$/;
const isGate = ({ name, type }: Control) => name === 'PIN' || type === 'password';
const CONDITIONS = ['pneumonia', 'sugar coma', '1A03', 'stroke', 'BA41', 'fracture', 'XK8G', 'KB24', 'cholera', '(*'];
const isCodeSearch = (name: string) => /^Search .*(condition|code)|cause( search)?$/.test(name);

function textFor({ name, type }: Control, chance: number, { account }: Role): string {
  if (type === 'date') return `${1930 + Math.floor(chance * 97)}-0${1 + Math.floor(chance * 9)}-15`;
  if (/^(Email|Username)/.test(name)) return (chance < 0.8 && account ? account : colleague).email;
  if (/passphrase/i.test(name)) return PASSPHRASE;
  if (isCodeSearch(name)) return CONDITIONS[Math.floor(chance * CONDITIONS.length)] ?? '';
  if (/password/i.test(name)) return password;
  if (name === 'PIN') return PIN;
  if (/\b(age|how (many|long)|number of|interval)\b/i.test(name)) return String(Math.floor(chance * 90));
  return TEXTS[Math.floor(chance * TEXTS.length)] ?? '';
}

async function runMonkey(page: Page, practice: Practice, role: Role, steps: number): Promise<void> {
  test.setTimeout(120_000 + steps * 3_000);
  const problems: string[] = [];
  page.on('pageerror', (error) => problems.push(`error in the page: ${error.stack}`));
  let step = 0;
  const chance = (what: string) => chanceOf(SEED, test.info().title, step, what);
  const log = (what: string) => appendFileSync(test.info().outputPath('steps.log'), `${step} ${what}\n`);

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

  let coveredLooks = 0;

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
    const text = kind === 'field' ? textFor(control, chance(`text ${key}`), role) : '';
    log(text ? `"${text}" into "${name}"` : `press "${name}"`);
    pressed.unshift(name);
    coveredLooks = 0;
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
      if (isCodeSearch(name)) await page.keyboard.press('Enter');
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
      if (role.work?.screens.test(screen)) {
        if (LEAVES_WORK.test(name)) return 0.1;
        if (role.work.leadsOn?.test(name)) return 2;
      }
      if (LEADS_ON.test(name) || (name === 'Email' && kind === 'choice' && !isFilled)) return 5;
      if (LEADS_BACK.test(name)) return Math.min(2, 0.3 + visits / 10);
      return ((isFrame ? 0.02 : 1) * (isFilled && kind !== 'action' ? 0.1 : 1)) / (1 + (uses.get(key) ?? 0)) ** 1.5;
    };
    const lots = controls
      .map((control, index) => ({ control, index, lot: Math.log(chance(control.key)) / eagerness(control) }))
      .sort((a, b) => b.lot - a.lot);
    for (const { control, index } of lots) if (await use(control, index)) return;
    // A layer on its way in or out covers everything for a moment.
    if (++coveredLooks * COVERED_MS > SETTLING_MS) problems.push(`${screen}: every control is covered`);
    await page.waitForTimeout(COVERED_MS);
  }

  /** One step towards the role's work. */
  async function returnToWork(sight: Sight, way: readonly string[]): Promise<void> {
    for (const pattern of [...way, ...WAY_OUT]) {
      const wanted = new RegExp(`^${pattern}$`);
      const index = sight.controls.findIndex(({ name, isFilled }) => wanted.test(name) && !isFilled);
      const control = sight.controls[index];
      if (!control || !(await use(control, index))) continue;
      // The next screen may have to load before it offers the way on.
      await page.waitForTimeout(LOADING_MS);
      return;
    }
    await pressAnything(sight);
  }

  /** Does what chance alone would never finish. Something entered before, or asked by the phone, may stand in the way. */
  async function tryTo(what: string, work: () => Promise<unknown>): Promise<void> {
    log(what);
    pressed.unshift(what);
    page.setDefaultTimeout(WORK_MS);
    await work().catch(() => log('gives up'));
    page.setDefaultTimeout(PATIENCE_MS);
  }

  const shownWhenLocked = ({ isLocked, ofCase }: Sight) => (isLocked ? ofCase.map((part) => `locked: ${part}`) : []);
  const faults = async (sight: Sight) => [...shownWhenLocked(sight), ...(await memory.losses(sight, pressed))];

  await role.begin(page);
  page.setDefaultTimeout(PATIENCE_MS);

  let isOnline = !role.isRemote;
  let clockOffset = 0;
  for (step = 1; step <= steps; step++) {
    let sight = await look();
    let lost = await faults(sight);
    // A form is drawn before its answers are read, and a step is done in several writes.
    for (const start = Date.now(); lost.length > 0 && Date.now() - start < SETTLING_MS; ) {
      sight = await look();
      lost = await faults(sight);
    }
    expect([...problems, ...lost], `before step ${step}`).toEqual([]);
    memory.keep(sight);
    for (const seen of [sight.screen, ...sight.parts]) screens.set(seen, (screens.get(seen) ?? 0) + 1);
    for (const error of sight.errors) errors.add(error);

    const happens = (event: string, share: number) => chance(event) < share;
    const chore = Object.entries(role.chores ?? {}).find(([name]) => happens(name, 0.05));
    const offers = (name: RegExp) => sight.controls.some((control) => name.test(control.name));
    // The way back into a case is long: who has one is disturbed less often.
    const isDisturbed = (event: string, share: number) => happens(event, role.work ? share / 2 : share);
    if (
      isOnline
        ? isDisturbed('network', 0.02)
        : happens('network', role.isRemote && !sight.screen.startsWith('/sign-in') ? 0.005 : 0.08)
    ) {
      isOnline = !isOnline;
      log(isOnline ? 'online' : 'offline');
      await set({ network: isOnline ? 'online' : 'offline' });
    } else if (happens('clock', clockOffset === 0 ? 0.005 : 0.1)) {
      clockOffset = clockOffset === 0 ? ([10, 300, -300][Math.floor(chance('offset') * 3)] ?? 0) * MINUTE : 0;
      log(`clock off by ${clockOffset / MINUTE} min`);
      await set({ clockOffset });
    } else if (isDisturbed('server', 0.01)) {
      log('the server fails');
      await practice.misbehave({
        path: '/api/*',
        times: 5,
        ...FAILURES[Math.floor(chance('failure') * FAILURES.length)],
      });
    } else if (happens('engines', 0.005)) {
      log('the engines stop');
      await set({ icd11Engine: 'stops-once', smartvaEngine: 'stops-once' });
    } else if (happens('away', 0.015)) {
      log('away and back');
      await onPhone(() => window.phone.background());
      if (sight.screen.startsWith('/workspace')) await expect(page.getByTestId('case-summary')).toBeHidden();
      await onPhone(() => window.phone.runBackgroundTasks());
      await onPhone(() => window.phone.foreground());
    } else if (isDisturbed('locked', 0.01)) {
      log('away for two minutes');
      await onPhone(() => window.phone.background());
      await set({ clockOffset: clockOffset + 2 * MINUTE });
      await onPhone(() => window.phone.foreground());
      await set({ clockOffset });
    } else if (isDisturbed('back', 0.02)) {
      log('back');
      await onPhone(() => window.phone.back());
      // The key may have led out of the app.
      await onPhone(() => window.phone.foreground());
    } else if (isDisturbed('reload', 0.01)) {
      log('reload');
      memory.lookAway();
      await onPhone(() => void setTimeout(() => location.reload()));
    } else if (sight.controls.some(isGate) && happens('gate', 0.7)) await passGate(sight);
    else if (role.work && !role.work.screens.test(sight.screen) && happens('duty', 0.8))
      await returnToWork(sight, role.work.way);
    else if (chore && role.choresFrom && offers(role.choresFrom)) await tryTo(chore[0], () => chore[1](page));
    else if (sight.section && happens('diligence', 0.1)) await answer(happens('endurance', 0.2) ? 25 : 1);
    else if (sight.screen.startsWith('/register') && happens('registration', 0.05))
      await tryTo('registers a death', () => registerDeath(page));
    else if (offers(/^Show section names$/) && happens('cause', 0.08) && !sight.parts.includes('doris-panel'))
      await tryTo('turns to the cause', () => openCauseOfDeath(page));
    else if (offers(/^Process current certificate$/) && happens('coding', 0.06))
      await tryTo('codes the case', () => codeCase(page, chance('code'), happens('saving', 0.5)));
    else if (offers(/^Restore from a backup$/) && happens('backup', 0.03))
      await tryTo('backs up and restores', async () => restore(page, await backUp(page)));
    else {
      await pressAnything(sight);
      if (isDisturbed('killed', 0.01)) {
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
        .join(' | '),
    );
    const counts = await Promise.all(['deaths', 'refusals', 'interviews'].map(practice.records));
    console.log('on the server:', counts.map(({ length }) => length).join(' deaths, '));
    console.log(`${screens.size} screens, ${uses.size} controls`, [...errors]);
  }
}

for (const [name, role] of Object.entries(ROLES)) {
  const steps = Number(process.env.MONKEY_STEPS ?? role.steps);
  if (steps === 0 || (process.env.MONKEY_ROLE || name) !== name) continue;
  test(`the monkey finds no crash, no dead end, no leak and no lost work: ${name}`, ({ page, practice }) =>
    runMonkey(page, practice, role, steps));
}
