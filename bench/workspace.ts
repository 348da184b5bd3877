/** A coder opens the largest category of a seeded case: its replies are checked, and it is painted in the phone preview. */
import { execFileSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { chromium, type Page } from '@playwright/test';
import { press } from '../e2e/phone/phone';
import { categoryList, openCategory, openQueue } from '../e2e/phone/reading';
import playwrightConfig from '../playwright.config';
import { PRACTICE } from '../practice-server/accounts';
import { deskOf } from '../practice-server/coding/testDesk';
import { createPracticeServer, type PracticeServer } from '../practice-server/server';
import { parseCategory } from '../src/coding/contracts/category';
import { parseWorkspace } from '../src/coding/contracts/workspace';
import { type Figure, middle } from './figure';

const CHECKS = 500;
const PAINTS = 15;

/** Of all waiting cases, the category with the most answers. The coder holds its case afterwards. */
async function holdLargest(server: PracticeServer) {
  const desk = await deskOf(server, PRACTICE.coder);
  const found = [];
  for (const { va_sid } of (await desk.getCodingAvailable()).forms) {
    await desk.allocateCoding(va_sid);
    const workspace = await desk.getWorkspace(va_sid, 'coding');
    for (const { code, nav_label } of workspace.categories) {
      const category = await desk.getCategory(va_sid, code, 'coding');
      found.push({
        va_sid,
        nav_label,
        workspace,
        category,
        answers: category.subcategories.flatMap(({ items }) => items).length,
      });
    }
    await desk.releaseCoding();
  }
  const largest = found.reduce((one, other) => (other.answers > one.answers ? other : one));
  await desk.allocateCoding(largest.va_sid);
  return largest;
}

/** Chooses a category in the open rail; milliseconds from the last byte of its reply to the frame that shows it. */
const paint = (page: Page, navLabel: string, label: string) =>
  categoryList(page)
    .getByRole('button', { name: navLabel })
    .evaluate(async (row: HTMLElement, label) => {
      performance.clearResourceTimings();
      row.click();
      const isShown = () => document.querySelector(`[role="group"][aria-label="${label}"]`) !== null;
      while (!isShown()) await new Promise(requestAnimationFrame);
      await new Promise((resolve) => setTimeout(resolve));
      const painted = performance.now();
      const requests = performance.getEntriesByType('resource') as PerformanceResourceTiming[];
      const reply = requests.find(({ name }) => name.includes('/categories/'));
      if (!reply) throw new Error('The category was not requested');
      return painted - reply.responseEnd;
    }, label);

export async function run(): Promise<Figure[]> {
  const phone = process.env.PHONE_DIR ?? 'dist-preview';
  if (!existsSync(phone)) execFileSync('node', ['scripts/bundle.mjs', 'preview'], { stdio: 'ignore' });
  const server = createPracticeServer({ staticDirs: { phone, app: 'dist-web' } });
  const { workspace, category, nav_label, answers } = await holdLargest(server);

  const [workspaceText, categoryText] = [JSON.stringify(workspace), JSON.stringify(category)];
  const checked = Array.from({ length: CHECKS }, () => {
    const begun = performance.now();
    parseWorkspace(JSON.parse(workspaceText), 'coding');
    parseCategory(JSON.parse(categoryText), 'coding');
    return performance.now() - begun;
  });

  const { origin } = await server.listen(0);
  const browser = await chromium.launch(playwrightConfig.use?.launchOptions ?? {});
  try {
    const viewport = { width: 411, height: 891 };
    const page = await (
      await browser.newContext({ baseURL: origin, viewport, isMobile: true, hasTouch: true })
    ).newPage();
    await openQueue(page, PRACTICE.coder, 'Hill districts');
    await press(page, 'Resume case');
    const painted: number[] = [];
    while (painted.length < PAINTS) {
      await openCategory(page, 'Injuries');
      await page.getByRole('group', { name: 'Injuries' }).first().waitFor();
      await press(page, 'Show section names');
      painted.push(await paint(page, nav_label, category.label));
    }
    const size = `${answers} answers, ${Math.round((workspaceText.length + categoryText.length) / 1000)} kB`;
    return [
      { name: 'Workspace: checking a case and its largest category', size, ...middle(checked), unit: 'ms', limit: 2 },
      {
        name: "Workspace: from that category's reply to its first paint",
        size,
        ...middle(painted),
        unit: 'ms',
        limit: 50,
      },
    ];
  } finally {
    await browser.close();
  }
}
