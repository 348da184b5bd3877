/** A data manager pages through the submissions at the largest page size, in the built browser front end. */
import { execFileSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { chromium, type Page } from '@playwright/test';
import { press, signIn } from '../e2e/browser/browser';
import { changeList, openPanel, settled } from '../e2e/browser/managing';
import playwrightConfig from '../playwright.config';
import { PRACTICE } from '../practice-server/accounts';
import { createPracticeServer } from '../practice-server/server';
import { PAGE_SIZES } from '../src/reports/data/dataVocabulary';
import { type Figure, middle } from './figure';

const DEATHS = 1000;
/**
 * The largest page size on offer. It goes into the address, and every page that is timed must have
 * exactly this many rows.
 */
const ROWS = Math.max(...PAGE_SIZES);
/**
 * Turns alternate, starting with Next, so an odd number ends on the second page. `measure` relies
 * on this when it steps back once at its end.
 */
const PAINTS = 15;

/** Turns the page; milliseconds from the last byte of the reply to the frame that shows its rows. */
const paint = (page: Page, button: string) =>
  page.getByRole('button', { name: button, exact: true }).evaluate(async (step: HTMLElement, size) => {
    const rows = () => document.querySelectorAll('[id^="data-row-"]');
    // The id of the first row tells one page from the next, and the loop below waits for it to
    // change.
    const before = rows()[0]?.id;
    // Drops the entries of earlier requests, so that the search below finds the reply to this
    // click.
    performance.clearResourceTimings();
    step.click();
    while (rows()[0]?.id === before) await new Promise(requestAnimationFrame);
    // An animation frame callback runs before its frame is painted. The timeout lets that frame go
    // first, so the layout and painting of the rows are counted.
    await new Promise((resolve) => setTimeout(resolve));
    const painted = performance.now();
    const requests = performance.getEntriesByType('resource') as PerformanceResourceTiming[];
    const reply = requests.find(({ name }) => name.includes('/submissions?'));
    // A shorter page would paint faster and make the figure look too good.
    if (!reply || rows().length !== size) throw new Error('No full page of submissions came');
    // Both values count from the same start of the page, so they can be subtracted. The wait for
    // the server is left out.
    return painted - reply.responseEnd;
  }, ROWS);

async function measure(page: Page, name: string, limit: number): Promise<Figure> {
  const taken: number[] = [];
  while (taken.length < PAINTS) {
    taken.push(await paint(page, taken.length % 2 ? 'Previous' : 'Next'));
    await settled(page);
  }
  // Back to the first page, so that the next measurement can begin with Next again.
  await changeList(page, () => press(page, 'Previous'));
  // Counted in the table itself, so the size is right both for the usual columns and for all of
  // them.
  const columns = await page.getByRole('table', { name: 'Submissions', exact: true }).getByRole('columnheader').count();
  return { name, size: `${ROWS} rows of ${columns} columns`, ...middle(taken), unit: 'ms', limit };
}

export async function run(): Promise<Figure[]> {
  const app = process.env.APP_DIR ?? 'dist-web';
  // Builds the front end only where the folder is missing. One that exists is measured as it is,
  // so it has to be rebuilt after a change.
  if (!existsSync(app)) execFileSync('node', ['scripts/bundle.mjs', 'browser'], { stdio: 'ignore' });
  // Port 0 lets the system choose a free port, and `origin` tells which one it was.
  const { origin } = await createPracticeServer({ deaths: DEATHS, staticDirs: { phone: 'dist-preview', app } }).listen(
    0,
  );
  const browser = await chromium.launch(playwrightConfig.use?.launchOptions ?? {});
  try {
    const page = await browser.newPage({ baseURL: origin, viewport: { width: 1440, height: 900 } });
    await signIn(page, PRACTICE.dataManager, `/data?size=${ROWS}`);
    await settled(page);
    // Has to be measured before the panel below ticks every column.
    const usual = await measure(page, "Data table: from a page's reply to its first paint", 100);
    await openPanel(page, 'Columns');
    for (const box of await page.getByRole('toolbar', { name: 'Columns' }).getByRole('checkbox').all())
      await box.check();
    // 1,800 cells: most of this is the browser's own layout and painting.
    return [usual, await measure(page, 'Data table: the same with every column', 200)];
  } finally {
    // Runs after a failed measurement too, so that no browser process stays behind.
    await browser.close();
  }
}
