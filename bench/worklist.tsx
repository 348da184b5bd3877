/** The interviewer's list with a district's worth of cases: read from the store, rendered, searched and scrolled. */
import { performance } from 'node:perf_hooks';
import { chromium } from '@playwright/test';
import playwrightConfig from '../playwright.config';
import type { InterviewSources } from '../src/cases/worklist/interviewListItems';
import type { CaseDetail } from '../src/model/cases';
import { setSecureItem } from '../src/platform/secureStore.node';
import { listCases, replaceCases } from '../src/store/cases/cases';
import { createInterviewerDb, lockAll, openInterviewerDb } from '../src/store/db/interviewerDb';
import { listDraftsNamed } from '../src/store/drafts/draftLists';
import { createDraftStore } from '../src/store/drafts/drafts';
import { testDraft } from '../src/testing/testStore';
import { type Figure, middle, onPhone, PHONE_PROCESSOR, UNPACED } from './figure';
import { pageScript } from './pages/pageScript';
import type { WorklistPage } from './pages/worklist';

const CASES = 1000;
const DRAFTS = 50;
const ROUNDS = 15;
const SCROLLS = 3;
/**
 * The list may only keep the cards near the visible part in the page. More than this many at a
 * time is an error and not just a slow figure.
 */
const MAX_CARDS = 60;
const USER = 'worklist-bench';

const GIVEN = ['Radha', 'Kamala', 'Suresh', 'Iqbal', 'Mary', 'Devi', 'Rukmini'];
const FAMILY = ['Namuna', 'Misal', 'Udaharan', 'Nidarshan', 'Udaharan-Nidarshan of the upper village'];

/**
 * Everything follows from the number, so each run has the same list. Number 5 gives `RIVER-0005`,
 * submitted, in Ward 5, for a woman named Devi Namuna, changed at 05:00 UTC on the first day. With
 * 7 given and 5 family names, the full names repeat after 35 cases.
 */
const death = (number: number): CaseDetail => ({
  death_id: `death-${number}`,
  unique_id: `RIVER-${String(number).padStart(4, '0')}`,
  project_id: 'RIVER',
  site_id: 'R1',
  state: number % 5 === 0 ? 'submitted' : 'registered',
  updated_at: new Date(Date.UTC(2026, 0, 1) + number * 3_600_000).toISOString(),
  unit_name: `Ward ${number % 40}`,
  deceased: {
    name: `${GIVEN[number % GIVEN.length]} ${FAMILY[number % FAMILY.length]}`,
    ...{ sex: number % 2 ? 'female' : 'male', age_years: number % 90, date_of_death: '2026-01-20' },
  },
  household_address: { address: `${number} Ferry lane`, village_ward: `Village ${number % 25}` },
  informant: { name: 'Sunita Misal', phone: '9000000000' },
  links: { self: '', attempts: '', visit: '' },
});

async function readFromStore() {
  await setSecureItem('accounts', JSON.stringify([{ user_id: USER, name: USER }]));
  await createInterviewerDb(USER, '123456');
  const db = await openInterviewerDb(USER);
  await replaceCases(
    db,
    'RIVER',
    Array.from({ length: CASES }, (_, number) => death(number)),
  );
  for (let number = 0; number < DRAFTS; number++) {
    // Ties each draft to a case of its own: numbers 0, 7, 14 and so on up to 343, all below the
    // 1000 cases.
    const binding = { projectId: 'RIVER', deathId: `death-${number * 7}` };
    const store = createDraftStore(db, { projectId: 'RIVER', siteId: 'R1', binding });
    await store.save(testDraft(`draft-${number}`, { Id10013: 'yes', Id10017: 'Kamala' }));
  }
  const taken: number[] = [];
  let cases: CaseDetail[] = [];
  let drafts: InterviewSources['drafts'] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const begun = performance.now();
    // Both lists are read together, so the time runs until the slower one is there. The lists of
    // the last round go on to the browser.
    [cases, drafts] = await Promise.all([listCases(db), listDraftsNamed(db)]);
    taken.push(performance.now() - begun);
  }
  // The lists are in memory by now, and the browser needs nothing more from the store.
  await lockAll();
  const sources: InterviewSources = { drafts, cases, registrations: [], onlineCases: [], submitted: [], revisions: [] };
  return { sources, taken };
}

export async function run(): Promise<Figure[]> {
  const { sources, taken } = await readFromStore();
  const browser = await chromium.launch({ ...playwrightConfig.use?.launchOptions, args: UNPACED });
  try {
    const tab = await browser.newPage({ viewport: { width: 411, height: 891 } });
    // Runs in the blank page and leaves its `page` object on the global one, where the code below
    // picks it up.
    await tab.addScriptTag({ content: await pageScript('worklist') });
    const measured = await tab.evaluate(
      async ([lists, rounds, scrolls]) => {
        // This function runs in the browser and sees none of the variables around it. What it
        // needs is passed as arguments, and its result comes back as plain data.
        const { page } = globalThis as unknown as { page: WorklistPage };
        const opened: number[] = [];
        const searched: number[] = [];
        for (let round = 0; round < rounds; round++) {
          opened.push(await page.open(lists));
          // Each text differs from the one before, so every step changes the field. The empty one
          // brings the whole list back. This gives four times a round, 60 in all.
          for (const text of ['r', 'ru', 'ruk', '']) searched.push(await page.search(text));
        }
        const scrolled = [];
        while (scrolled.length < scrolls) {
          // Draws the list anew, so that each scroll starts at the top. These openings are not
          // added to the times.
          await page.open(lists);
          scrolled.push(await page.scroll());
        }
        return { opened, searched, scrolled };
      },
      [sources, ROUNDS, SCROLLS] as const,
    );
    const { opened, searched, scrolled } = measured;
    // The highest count of all scrolls, so one that goes over the limit is enough to fail.
    const most = Math.max(...scrolled.map((scroll) => scroll.most));
    if (most > MAX_CARDS) throw new Error(`${most} cards were in the page at a time`);
    const size = `${CASES} cases, ${DRAFTS} interviews`;
    const slowed = `${size}, ${PHONE_PROCESSOR}`;
    const scrolling = `${slowed}; ${most} cards in the page at most`;
    // Kept apart for each scroll. With frames of 8 and 30 ms in one and 9 and 45 ms in another,
    // the scrolling figure takes all four, and the longest-frame figure takes 30 and 45.
    const frames = scrolled.map((scroll) => scroll.frames);
    // The reading was timed in Node and is reported as measured. Only the times from the browser
    // go through `onPhone`, and their sizes name the processor.
    return [
      { name: 'Worklist: read from the store', size, ...middle(taken), unit: 'ms', limit: 15 },
      {
        name: 'Worklist: from there to the first cards on screen',
        size: slowed,
        ...middle(onPhone(opened)),
        unit: 'ms',
        limit: 250,
      },
      {
        name: 'Worklist: a letter typed in the search',
        size: slowed,
        ...middle(onPhone(searched)),
        unit: 'ms',
        limit: 150,
      },
      {
        name: 'Worklist: a frame while scrolling to the end',
        size: scrolling,
        ...middle(onPhone(frames.flat())),
        unit: 'ms',
        limit: 50,
      },
      {
        name: 'Worklist: the longest frame of a scroll',
        size: scrolling,
        ...middle(onPhone(frames.map((scroll) => Math.max(...scroll)))),
        unit: 'ms',
        limit: 200,
      },
    ];
  } finally {
    // Also reached when the page fails or has too many cards, so no browser is left running.
    await browser.close();
  }
}
