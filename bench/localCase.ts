/** Opening a case that is coded on the phone, from the tap in the list to its first page. The engines are left out. */
import { performance } from 'node:perf_hooks';
import { createCaseSession } from '../src/offline-coding/caseSession';
import { build } from '../src/platform/build.node';
import { setUpStandaloneAccount } from '../src/standalone/account';
import { createInterviewerDb, lockAll, openInterviewerDb } from '../src/store/db/interviewerDb';
import { markCompleted } from '../src/store/drafts/draftLifecycle';
import { createDraftStore } from '../src/store/drafts/drafts';
import { PROFILE } from '../src/testing/testLoading';
import { type Figure, middle } from './figure';
import { draft } from './store';

const CASES = 40;

export async function run(): Promise<Figure[]> {
  build.extras = { appVariant: 'orvo' };
  const account = await setUpStandaloneAccount(PROFILE);
  const userId = account.user_id;
  await createInterviewerDb(userId, '123456');
  const db = await openInterviewerDb(userId);
  const drafts = createDraftStore(db, { projectId: 'p', siteId: 's' });

  const taken: number[] = [];
  for (let number = 0; number < CASES; number++) {
    // Each round gets a draft of its own, so no case is opened twice.
    const draftId = crypto.randomUUID();
    await drafts.save(draft(draftId));
    await markCompleted(db, draftId, { valid: true, issues: [] });

    // Saving and completing the draft are over by now. The time covers making the session, opening
    // the case and reading its first page.
    const begun = performance.now();
    const session = createCaseSession({ db, userId, draftId }, () => account);
    await session.openOfflineCase();
    // The workspace names the category to show first, so the two calls have to follow each other.
    const { default_category } = await session.api.getWorkspace(draftId, 'coding');
    const page = await session.api.getCategory(draftId, default_category, 'coding');
    taken.push(performance.now() - begun);
    // An empty page would come quickly and give a good figure for nothing. The check stands after
    // the clock has stopped.
    if (page.subcategories.length === 0) throw new Error('The first page is empty');
    session.close();
  }
  await lockAll();

  // The first opening is reported apart, because it also pays for indexing the packs. Of 40 times,
  // one goes to the first figure and 39 to the second.
  const [first = 0, ...further] = taken;
  const size = `${Object.keys(draft('').data).length} answers`;
  return [
    { name: 'Open the first local case', size: `${size}, packs indexed`, median: first, unit: 'ms', limit: 300 },
    { name: 'Open a further local case', size, ...middle(further), unit: 'ms', limit: 20 },
  ];
}
