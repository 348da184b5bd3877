// A server draft with a small questionnaire, for the tests of the draft store.
import { PRACTICE } from '../../../practice-server/accounts';
import type { Answers } from '../../model/draft';
import { openTestBrowser } from '../../testing/testBrowser';
import { startDraftAt } from './draftStart';
import { ServerDraftStore, type ServerDraftStoreOptions } from './serverDraftStore';

/**
 * Two answers can share a section or not: name and age both fall under deceased, while fever
 * belongs to signs.
 */
const SECTION_OF = new Map(
  Object.entries({
    Id10013: 'consent',
    name: 'deceased',
    age: 'deceased',
    fever: 'signs',
    cough: 'signs',
    photo: 'review',
  }),
);

export async function startTestDraft() {
  const browser = await openTestBrowser();
  const { csrf, links, user } = browser.bootstrap;
  const { projectId, siteId } = PRACTICE.projects.flat;
  const id = await startDraftAt(links.intakeDrafts, { project_id: projectId, site_id: siteId }, csrf);
  const record = browser.server.state.drafts.get(id);
  const project = browser.server.state.projects.get(projectId);
  if (!record || !project) throw new Error('no such draft');
  project.consent_required = false;

  /** Opens the draft as a page does. */
  async function open(options: Partial<ServerDraftStoreOptions> = {}) {
    // The options come last and replace whole fields, so a test that passes its own identity has
    // to give all three of its parts.
    const store = new ServerDraftStore({
      endpoint: links.intakeDrafts,
      csrf,
      userId: user.user_id,
      sectionOf: SECTION_OF,
      identity: { instrumentId: 'va_who_2022', instrumentVersion: '1', firstSection: 'consent' },
      ...options,
    });
    // Registered before the load, so the store is disposed of even when loading fails; open
    // therefore has to be called while a test is running.
    onTestFinished(() => store.dispose());
    const loaded = await store.load(id);
    /** Saves as the page does: only the flush tells whether it worked. */
    async function write(data: Answers): Promise<void> {
      // Everything but the answers comes from the load in open, even after earlier writes, and
      // data replaces the loaded answers instead of being merged into them.
      store.save({ ...loaded, data }).catch(() => {});
      await store.flush();
    }
    return { store, loaded, write };
  }

  // Parses the record's text anew at each call, so changing the result leaves the record as it
  // was.
  return { browser, id, record, open, onServer: (): Answers => JSON.parse(record.answers_json) };
}
