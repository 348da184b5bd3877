import { clearBrowserDraft } from '../../coding/browserDraft';
import { clearAllScroll } from '../../coding/scrollMemory';
import { browserSessionStore } from '../../platform/pageStorage';
import { resetFirstHomeLoad } from '../../shell/roles';
import { forgetEntries } from '../../store/drafts/caseEntries';
import { clearWebRecall } from '../../store/drafts/interviewerRecall';
import { pageBuffer } from '../attachments/uploadBuffer';
import { clearKeptDrafts } from '../interview/keptDrafts';
import type { BrowserTraces } from './sessionStore';

/** Whoever uses this browser next must find nothing of the last user's work. */
export const browserTraces: BrowserTraces = {
  waitingFiles: async (userId) => (await pageBuffer(userId)?.entries())?.length ?? 0,
  async wipe(userId) {
    clearKeptDrafts();
    clearWebRecall();
    clearBrowserDraft();
    forgetEntries({ userId });
    clearAllScroll(browserSessionStore());
    resetFirstHomeLoad();
    await pageBuffer(userId)?.wipe();
  },
};
