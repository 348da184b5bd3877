import { DORIS_DRAFT_KEY } from '../../coding/browserDraft';
import { saveScroll } from '../../coding/scrollMemory';
import { browserTraces } from './browserTraces';

test("signing out takes a coder's unsaved work and places out of the tab", async () => {
  sessionStorage.clear();
  sessionStorage.setItem(DORIS_DRAFT_KEY, '{"pendingNote":"Private"}');
  saveScroll(sessionStorage, 'coding', 's1', 'injuries', 120);
  await browserTraces.wipe('1006');
  expect(sessionStorage.length).toBe(0);
});
