/*
 * Runs the draft functions against the real `sessionStorage` global, so what one call writes a
 * later call reads back as it would after a reload. The draft tests go through `openCase`, which
 * sets the module's owner and active fingerprint; both are shared state, and the owner is reset
 * after each test. The last test covers the scroll positions, which lie in the same storage.
 */
import { testWorkspace } from '../testing/testWorkspace';
import {
  activateBrowserDraft,
  browserDraftGeneration,
  clearCaseBrowserDraft,
  clearCodDraft,
  DORIS_DRAFT_KEY,
  draftContext,
  readCodDraft,
  readPendingNote,
  saveCodDraft,
  savePendingNote,
  setBrowserDraftOwner,
} from './browserDraft';
import { clearScroll, readScroll, saveScroll } from './scrollMemory';

const line = { Conditions: [{ Text: 'Cholera', Code: '1A00' }] };
const cod = { step: 'initial', remark: 'Likely', certificate: { Part1: [line] }, selectedCause: null };

/**
 * The owner comes first, because `draftContext` returns undefined without one. Activating the
 * context then shuts out writers that hold another fingerprint.
 */
function openCase(userId = 'kiran', vaSid = 's1', fingerprint = 'one') {
  setBrowserDraftOwner(userId);
  const context = draftContext(testWorkspace({}, { doris_draft_context: fingerprint }), { vaSid, mode: 'coding' });
  activateBrowserDraft(context);
  return context;
}

afterEach(() => setBrowserDraftOwner(undefined));

test('the causes of one step and the note outlast a reload, and are cleared apart', () => {
  // The extra section must not come back: the check keeps just `Part1` and `Part2`.
  saveCodDraft(openCase(), { ...cod, certificate: { ...cod.certificate, AdministrativeData: { Sex: 1 } } });
  savePendingNote(openCase(), 'Ask again');
  const context = openCase();
  expect([readCodDraft(context, 'final'), readCodDraft(context, 'initial')]).toEqual([undefined, cod]);
  clearCodDraft(context);
  expect([readCodDraft(context, 'initial'), readPendingNote(context)]).toEqual([undefined, 'Ask again']);
  clearCaseBrowserDraft(context);
  expect(sessionStorage.length).toBe(0);
});

test.each([
  ['another user', () => openCase('maya')],
  ['another case', () => openCase('kiran', 's2')],
  ['another version of the case', () => openCase('kiran', 's1', 'two')],
])('%s finds nothing, and the draft is gone', (_, open) => {
  savePendingNote(openCase(), 'Private');
  const generation = browserDraftGeneration();
  // `open()` moves to the other context after the note was stored, so the read itself finds the
  // mismatch, clears the draft and raises the generation by one.
  expect(readPendingNote(open())).toBeUndefined();
  expect([sessionStorage.length, browserDraftGeneration()]).toEqual([0, generation + 1]);
});

test('a write that comes late or breaks a limit leaves the draft as it was', () => {
  const outdated = openCase('kiran', 's1', 'old');
  const context = openCase();
  saveCodDraft(context, cod);
  // The active fingerprint is 'one' by now, so the write with 'old' ends before it reads or clears
  // anything.
  saveCodDraft(outdated, { ...cod, remark: 'Late' });
  // Six lines, where `Part1` may hold five.
  saveCodDraft(context, { ...cod, certificate: { Part1: Array(6).fill(line) } });
  savePendingNote(context, 'x'.repeat(20_001));
  expect([readCodDraft(context, 'initial'), readPendingNote(context)]).toEqual([cod, undefined]);

  setBrowserDraftOwner(undefined);
  sessionStorage.clear();
  // This context's fingerprint is still the active one; the missing owner is what stops the write.
  savePendingNote(context, 'After signing out');
  expect(sessionStorage.length).toBe(0);
});

test('a damaged draft is removed as a whole', () => {
  const context = openCase();
  // `JSON.stringify` drops the undefined cause, but the check wants null or a cause there. The
  // note is valid and goes all the same.
  const incomplete = { schemaVersion: 1, context, pendingNote: 'Fine', cod: { ...cod, selectedCause: undefined } };
  for (const stored of ['{', JSON.stringify(incomplete)]) {
    sessionStorage.setItem(DORIS_DRAFT_KEY, stored);
    expect([readPendingNote(context), sessionStorage.length]).toEqual([undefined, 0]);
  }
});

test("clearing a case's scroll positions spares those of a case with a longer id", () => {
  // The last character is the view and the rest the id: '10a' is view 'a' of case '10'.
  for (const [id, view] of ['1a', '1b', '10a'].map((key) => [key.slice(0, -1), key.slice(-1)] as const)) {
    saveScroll(sessionStorage, 'coding', id, view, 12.6);
  }
  clearScroll(sessionStorage, 'coding', '1');
  expect([sessionStorage.length, readScroll(sessionStorage, 'coding', '10', 'a')]).toEqual([1, 13]);
});
