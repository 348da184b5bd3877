// The monkey test of the browser front end: in every role it presses and types whatever there is, while the network, the
// session and the server fail. `npm run test:monkey [seed] [steps] [role]` runs for long and lists the pages
// that each has seen. A failure names the last steps; MONKEY_LOG=1 prints all.
import { readdirSync } from 'node:fs';
import type { Page } from '@playwright/test';
import { PRACTICE } from '../../practice-server/accounts';
import { aimAt, chanceOf, FAILURES, TEXTS } from '../monkeying';
import { addCondition, openCauseOfDeath, processAndAgree } from '../phone/coding';
import type { Practice } from '../phone/phone';
import { expect, press, startSession, test } from './browser';
import { answerSection, fillRegistration, PDF, photoOf } from './interviewing';
import { type Control, listenTo, lookAround, type Sight } from './monkeyMoves';
import { inAnyLanguage } from './words';

const SEED = Number(process.env.MONKEY_SEED ?? 1);
const STEPS = Number(process.env.MONKEY_STEPS ?? 15);
const ROLES = {
  interviewer: PRACTICE.interviewer,
  reporter: PRACTICE.reporter,
  coder: PRACTICE.coder,
  reviewer: PRACTICE.reviewer,
  supervisor: PRACTICE.supervisor,
  trainee: PRACTICE.trainingPending,
  mentor: PRACTICE.mentor,
  'data manager': PRACTICE.dataManager,
  viewer: PRACTICE.viewer,
  administrator: PRACTICE.administrator,
};
/** Every address there is, also those of the phone and of other roles: anybody can be sent a link. */
const ROUTES = readdirSync('app', { recursive: true, encoding: 'utf8' })
  .filter((file) => /^[a-z][\w/\\-]*\.tsx$/.test(file))
  .map((file) => `/${file.replaceAll('\\', '/').replace(/\/?(index)?\.tsx$/, '')}`)
  .sort();
const WIDTHS = [1440, 768, 360];
const KEYS = ['Tab', 'Tab', 'Tab', 'Shift+Tab', 'Enter', 'Space', 'Escape', 'ArrowDown', 'ArrowRight', 'End'];
/** A page may be empty or busy for so long; after that it has left its user alone. */
const PATIENCE_MS = 40_000;
/** For what may turn out to have gone meanwhile. */
const SOON_MS = 2_000;

/** What leads to the work and on with it: needed again and again, unlike everything else. */
const LEADS_ON =
  /^(Next|Resume interview|Start|Start interview|Complete|Select all|Respondent agrees|Save( and start interview| Step 1| final COD)?|(Pick|Review|Resume) case|Use the selected code|Leave without saving)$/;
const LANGUAGE = inAnyLanguage('App language');

function textFor({ name, type }: Control, chance: number): string {
  const month = `${chance < 0.5 ? 2026 : 1930 + Math.floor(chance * 97)}-0${1 + Math.floor(chance * 9)}`;
  if (type === 'date') return `${month}-15`;
  if (type === 'month') return month;
  if (type === 'time') return '10:30';
  if (type === 'datetime-local') return `${month}-15T10:30`;
  if (/e-?mail/i.test(name) && chance < 0.7) return 'ila@practice.example';
  if (/\b(age|how (many|long)|number of|interval)\b/i.test(name) && chance < 0.8)
    return String(Math.floor(chance * 90));
  const texts = [...TEXTS, '', 'cholera', '%_\\(*', 'long '.repeat(120)];
  return texts[Math.floor(chance * texts.length)] ?? '';
}

async function runMonkey(page: Page, practice: Practice, role: string, person: { email: string }): Promise<void> {
  const context = page.context();
  const heard = listenTo(page);
  let step = 0;
  let isOnline = true;
  /** Steps since the page last changed. */
  let stay = 0;
  const chance = (what: string) => chanceOf(SEED, role, step, what);
  const happens = (event: string, share: number) => chance(event) < share;
  const oneOf = <Item>(items: readonly Item[], what: string) => items[Math.floor(chance(what) * items.length)] as Item;
  const done: string[] = [];
  function log(what: string): void {
    done.push(`${step} ${what}`);
    if (process.env.MONKEY_LOG) console.log(`${role} ${step} ${what}`);
  }
  const lastSteps = () => `${role}, seed ${SEED}, at ${page.url()} after:\n${done.slice(-12).join('\n')}`;

  /** How often the monkey has used a control: what is new draws it most. */
  const uses = new Map<string, number>();
  const screens = new Map<string, number>();
  /** The addresses that it has been at; what they name may be gone by now. */
  const bookmarks = new Set<string>();

  /** A question before leaving may keep the page, and a control may go while it is used. */
  const tryTo = (work: Promise<unknown>) => work.catch(() => {});
  async function setNetwork(online: boolean): Promise<void> {
    isOnline = online;
    log(online ? 'online' : 'offline');
    // It fails while a tab that the page has opened is closing.
    await expect(() => context.setOffline(!online)).toPass({ timeout: PATIENCE_MS });
  }

  /** From a page of the server, or the browser's own, back into the app. */
  async function comeBack(): Promise<void> {
    log(`comes back from ${page.url()}`);
    if (!isOnline) await setNetwork(true);
    await startSession(page, person);
    await tryTo(page.goto(new URL(page.url()).searchParams.get('next') ?? '/app/'));
  }

  /** Looks until the page has come to rest, with something to read and a way on or back. */
  async function look(): Promise<Sight> {
    for (const start = Date.now(); ; await page.waitForTimeout(30)) {
      // The page may be on its way to another.
      const sight = await lookAround(page).catch(() => null);
      expect(heard.problems, lastSteps()).toEqual([]);
      if (sight?.isInApp === false) await comeBack();
      const lack =
        (!sight?.isInApp || sight.isBlank ? 'nothing to see' : undefined) ??
        (sight?.controls.some(({ kind }) => kind === 'action') ? undefined : 'no way on or back') ??
        (sight?.isBusy || !heard.isQuiet() ? 'busy without end' : undefined);
      // Now and then it doesn't wait for the page.
      if (sight && (!lack || (lack === 'busy without end' && happens('haste', 0.15)))) return sight;
      if (Date.now() - start > PATIENCE_MS) throw new Error(`${lack}: ${lastSteps()}`);
    }
  }

  /** Presses or fills a control; false when something lies over it. */
  async function use(control: Control, index: number): Promise<boolean> {
    const place = await aimAt(page, index).catch(() => null);
    if (!place) return false;
    const { name, key, kind, type } = control;
    uses.set(key, (uses.get(key) ?? 0) + 1);
    const element = async () => (await page.evaluateHandle((at) => window.seenControls?.[at], index)).asElement();
    if (kind === 'list') {
      log(`chooses in "${name}"`);
      const list = await element();
      const count = (await list?.$$('option'))?.length ?? 0;
      await tryTo(list?.selectOption({ index: Math.floor(chance('option') * count) }) ?? Promise.resolve());
    } else if (kind === 'field') {
      const text = textFor(control, chance(`text ${key}`));
      log(`"${text.slice(0, 30)}" into "${name}"`);
      if (/date|month|time/.test(type)) await tryTo((await element())?.fill(text) ?? Promise.resolve());
      else {
        await page.mouse.click(place.x, place.y);
        await page.keyboard.press('ControlOrMeta+a');
        await page.keyboard.press('Delete');
        await page.keyboard.insertText(text.slice(0, -3));
        await page.keyboard.type(text.slice(-3) + (happens('enter', 0.3) ? '\n' : ''));
      }
    } else {
      const clickCount = happens('twice', 0.05) ? 2 : 1;
      log(`press "${name}"${clickCount === 2 ? ' twice' : ''}`);
      await page.mouse.click(place.x, place.y, { clickCount });
    }
    return true;
  }

  /** Each control draws its own lot, and the same button of many rows has no more chances than a single one. */
  async function pressAnything({ controls, isEnglish }: Sight): Promise<void> {
    const alike = Map.groupBy(controls, ({ key }) => key);
    const eagerness = ({ name, key, isFilled, isMenu }: Control) => {
      if (LANGUAGE.test(name) || name === 'English') return isEnglish ? 0.02 : 1;
      const used = uses.get(key) ?? 0;
      if (LEADS_ON.test(name)) return 4 / (1 + used / 4);
      // The longer it has been on a page, the more it wants to see another.
      if (isMenu) return name === 'Sign out' ? 0.01 : (0.2 + stay / 8) / (1 + used);
      return (isFilled ? 0.2 : 1) / (1 + used) ** 1.5;
    };
    const lots = controls
      .map((control, index) => {
        const weight = eagerness(control) / (alike.get(control.key)?.length ?? 1);
        return { control, index, lot: Math.log(chance(`${control.name} ${index}`)) / weight };
      })
      .sort((a, b) => b.lot - a.lot);
    for (const { control, index } of lots) if (await use(control, index)) return;
  }

  /** What chance alone would never get through is done as by somebody who knows the way, as far as the page lets them. */
  function skillFor({ controls, isQuestionnaire }: Sight): (() => Promise<void>) | undefined {
    const offers = (wanted: string) => controls.some(({ name, isFilled }) => name === wanted && !isFilled);
    if (isQuestionnaire)
      return async function answers() {
        for (let left = Math.ceil(chance('sections') * 6); left > 0; left--) {
          heard.countAnew();
          await answerSection(page);
          await press(page, /^(Next|Complete)$/);
        }
      };
    if (offers('Name of the deceased'))
      return async function registers() {
        await fillRegistration(page);
        await press(page, happens('interview', 0.5) ? 'Save' : 'Save and start interview');
      };
    if (offers('COD Assessment'))
      return async function codes() {
        await openCauseOfDeath(page);
        await addCondition(page, 'Part I line 1', 'cholera', '1A00');
        await processAndAgree(page, '1A00');
      };
    return undefined;
  }

  async function move(sight: Sight): Promise<void> {
    const skill = sight.isEnglish && isOnline ? skillFor(sight) : undefined;
    if (happens('network', isOnline ? 0.015 : 0.2)) await setNetwork(!isOnline);
    else if (happens('server', 0.02)) {
      const failure = oneOf(FAILURES, 'failure');
      log(`the server fails: ${JSON.stringify(failure)}`);
      await practice.misbehave({ path: '/api/*', times: oneOf([1, 2, 4], 'times'), ...failure });
    } else if (happens('session', 0.01)) {
      log('the session ends');
      await context.clearCookies();
    } else if (isOnline && (await context.cookies()).length === 0 && happens('other tab', 0.2)) {
      log('signs in in another tab');
      await startSession(page, person);
    } else if (happens('history', 0.05)) {
      const by = oneOf([-1, -1, -2, 1], 'steps');
      log(`history ${by}`);
      await tryTo(page.evaluate((steps) => history.go(steps), by));
    } else if (isOnline && happens('reload', 0.02)) {
      log('reload');
      await tryTo(page.reload());
    } else if (isOnline && happens('link', 0.025)) {
      const bookmark = new URL(oneOf([...bookmarks], 'bookmark'));
      const path = happens('stray', 0.6) ? `/app${oneOf(ROUTES, 'route')}` : bookmark.pathname;
      // The server is right to refuse a real case under a training address, and the other way round.
      const isSameWork = path.includes('/training') === bookmark.href.includes('training');
      const address = isSameWork ? path + bookmark.search : path;
      log(`opens ${address}`);
      await tryTo(page.goto(address));
    } else if (happens('window', 0.01)) {
      const width = oneOf(WIDTHS, 'width');
      log(`window of ${width}`);
      await page.setViewportSize({ width, height: 800 });
    } else if (happens('keys', 0.08)) {
      const keys = [1, 2, 3, 4].map((count) => oneOf(KEYS, `key ${count}`));
      log(`keys ${keys.join(' ')}`);
      for (const key of keys) await page.keyboard.press(key);
    } else if (skill && happens('skill', sight.isQuestionnaire ? 0.3 : 0.12)) {
      log(skill.name);
      await tryTo(skill());
    } else await pressAnything(sight);
  }

  await practice.reset(40);
  await startSession(page, person);
  await page.setViewportSize({ width: oneOf([1440, ...WIDTHS], 'width'), height: 800 });
  await page.goto('/app/');
  const photo = await photoOf(page);
  page.on('filechooser', (chooser) => tryTo(chooser.setFiles(oneOf([photo, photo, PDF], 'file'))));
  page.on('dialog', (question) => tryTo(happens('leave', 0.7) ? question.accept() : question.dismiss()));
  page.on('popup', (other) => tryTo(other.close()));
  page.setDefaultTimeout(SOON_MS);
  page.setDefaultNavigationTimeout(PATIENCE_MS / 4);

  let lastPath = '';
  for (let sight = await look(); step < STEPS; sight = await look()) {
    step += 1;
    screens.set(sight.screen, (screens.get(sight.screen) ?? 0) + 1);
    const address = new URL(page.url());
    stay = address.pathname === lastPath ? stay + 1 : 0;
    lastPath = address.pathname;
    bookmarks.add(address.href);
    heard.countAnew();
    await move(sight);
  }
  if (process.env.MONKEY_SEED) {
    const seen = [...screens].sort(([a], [b]) => a.localeCompare(b)).map(([name, count]) => `${name} ×${count}`);
    console.log(`${role} used ${uses.size} controls on: ${seen.join(', ')}`);
  }
}

for (const [role, person] of Object.entries(ROLES)) {
  if (process.env.MONKEY_ROLE && process.env.MONKEY_ROLE !== role) continue;
  test(`the monkey finds no crash and no dead end as: ${role}`, async ({ page, practice }) => {
    test.setTimeout(120_000 + STEPS * 3_000);
    await runMonkey(page, practice, role, person);
  });
}
