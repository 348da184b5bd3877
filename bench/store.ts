/** The encrypted store: what a user waits for at unlocking, at each save of an interview and when the sync sheet opens. */
import { performance } from 'node:perf_hooks';
import { whoVa2022Instrument } from '../packages/quellform/src/who2022';
import { readStoredAnswers } from '../src/interview/loading/draftRows';
import { createInterviewStore } from '../src/interview/saving/interviewStore';
import type { Answers, DraftEnvelope } from '../src/model/draft';
import { build } from '../src/platform/build.node';
import { keyDerivation } from '../src/platform/database.node';
import { setUpStandaloneAccount } from '../src/standalone/account';
import { createInterviewerDb, lockAll, openInterviewerDb, unlockInterviewerDb } from '../src/store/db/interviewerDb';
import { markCompleted } from '../src/store/drafts/draftLifecycle';
import { createDraftStore } from '../src/store/drafts/drafts';
import { summariseWork } from '../src/store/unsentWork';
import { AT_WORK, draftOf, openInterview, PROFILE } from '../src/testing/testLoading';
import { type Figure, middle } from './figure';

const PIN = '123456';
/**
 * The work put into deriving the key from the PIN. It is shown with the figure, because the time
 * to unlock depends on it.
 */
const PHONE_ROUNDS = 256_000;
const WAITING = 100;

/**
 * Runs `between` before every step, the first one too, and leaves it out of the time. Steps never
 * overlap.
 */
async function times(rounds: number, step: () => Promise<unknown>, between = async () => {}) {
  const taken: number[] = [];
  for (let round = 0; round < rounds; round++) {
    await between();
    const begun = performance.now();
    await step();
    taken.push(performance.now() - begun);
  }
  return middle(taken);
}

/** Every question answered: more than any real interview. */
const answers: Answers = Object.fromEntries(
  whoVa2022Instrument.questions.map(({ name, choices }) => [
    name,
    choices?.[0]?.value ?? 'A few words about the illness',
  ]),
);

/**
 * Each call makes a new `data` object, so a caller can change its answers without touching the
 * shared ones. `Id10013` comes after the spread and therefore wins over the first choice that
 * `answers` holds for it.
 */
export const draft = (id: string): DraftEnvelope => ({
  schemaVersion: 1,
  formVersion: '2022',
  id,
  instrumentId: whoVa2022Instrument.id,
  instrumentVersion: whoVa2022Instrument.version,
  currentSection: whoVa2022Instrument.sections.at(-1)?.name ?? '',
  createdAt: new Date().toISOString(),
  updatedAt: new Date().toISOString(),
  data: { ...answers, Id10013: 'yes' },
});

export async function run(): Promise<Figure[]> {
  // Set before the store is created, so that its key is made with the number of rounds that the
  // figure names.
  keyDerivation.rounds = PHONE_ROUNDS;
  build.extras = { appVariant: 'orvo' };
  const account = await setUpStandaloneAccount(PROFILE);
  await createInterviewerDb(account.user_id, PIN);
  // Locks before each round, since unlocking a store that is already open would not show the cost
  // of the key. The last round leaves it unlocked, and so it can be opened below without the PIN.
  const unlocking = await times(15, () => unlockInterviewerDb(account.user_id, PIN), lockAll);

  const db = await openInterviewerDb(account.user_id);
  const draftId = crypto.randomUUID();
  /** As the interview screen does it: its loader first, then the store that the form reads and writes. */
  async function open() {
    // Used in two ways: once to get the function that saves, and later as the measured step, where
    // that function is dropped.
    const { interview } = await openInterview(db, account, draftId);
    if (!interview) throw new Error('The interview did not open');
    const store = createInterviewStore(interview, draftId, AT_WORK);
    await store.load(draftId);
    return (data: Answers) => store.save(draftOf(interview, draftId, data));
  }
  // This first opening finds no stored answers yet and is not timed.
  const save = await open();
  // Unchanged answers are not written at all.
  let letters = 0;
  // The text grows by one letter each time, from 1 to 50, so every save has something to write.
  const saving = await times(50, () => save({ ...draft(draftId).data, Id10476: 'a'.repeat(++letters) }));
  // Reads the answers back past the interview store. Only the text of the last save will do, so a
  // save that was skipped or lost is noticed.
  if ((await readStoredAnswers(db, draftId))?.Id10476 !== 'a'.repeat(letters)) throw new Error('Nothing was saved');
  // Comes after the saves, so that each opening has a full interview to read.
  const opening = await times(50, open);

  const store = createDraftStore(db, { projectId: 'p', siteId: 's' });
  // Fills the store with finished interviews before the summary is timed. The fixed ids do not
  // clash with the random one above.
  for (let number = 0; number < WAITING; number++) {
    await store.save(draft(`d${number}`));
    await markCompleted(db, `d${number}`, { valid: true, issues: [] });
  }
  const summarising = await times(30, () => summariseWork(db));
  await lockAll();

  const full = `${Object.keys(answers).length} answers`;
  return [
    { name: 'Unlock a store', size: `${PHONE_ROUNDS} rounds for the key`, ...unlocking, unit: 'ms', limit: 300 },
    { name: 'Open a stored interview', size: full, ...opening, unit: 'ms', limit: 10 },
    { name: 'Save an interview after one answer', size: full, ...saving, unit: 'ms', limit: 10 },
    { name: 'Summarise unsent work', size: `${WAITING} interviews of ${full}`, ...summarising, unit: 'ms', limit: 10 },
  ];
}
