import { DORIS_DRAFT_KEY } from '../../coding/browserDraft';
import { saveScroll } from '../../coding/scrollMemory';
import { keepDraft } from '../interview/keptDrafts';
import { browserTraces } from './browserTraces';

test("signing out takes a coder's and an interviewer's unsaved work out of the tab", async () => {
  sessionStorage.clear();
  keepDraft({ id: 'd1', data: { Id10017: 'Ramesh' } }, '2026-01-05T08:00:00Z');
  sessionStorage.setItem(DORIS_DRAFT_KEY, '{"pendingNote":"Private"}');
  saveScroll(sessionStorage, 'coding', 's1', 'injuries', 120);
  await browserTraces.wipe('1006');
  expect(sessionStorage.length).toBe(0);
});
