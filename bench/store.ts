/** The encrypted store: what a user waits for at unlocking, at each save of an interview and when the sync sheet opens. */
import { performance } from 'node:perf_hooks';
import { whoVa2022Instrument } from '../packages/quellform/src/who2022';
import type { Answers, DraftEnvelope } from '../src/model/draft';
import { keyDerivation } from '../src/platform/database.node';
import { setSecureItem } from '../src/platform/secureStore.node';
import { createInterviewerDb, lockAll, openInterviewerDb, unlockInterviewerDb } from '../src/store/db/interviewerDb';
import { markCompleted } from '../src/store/drafts/draftLifecycle';
import { createDraftStore } from '../src/store/drafts/drafts';
import { summariseWork } from '../src/store/unsentWork';
import { type Figure, middle } from './figure';

const USER = 'bench';
const PIN = '123456';
const PHONE_ROUNDS = 256_000;
const WAITING = 100;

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
  keyDerivation.rounds = PHONE_ROUNDS;
  await setSecureItem('accounts', JSON.stringify([{ user_id: USER, name: USER }]));
  await createInterviewerDb(USER, PIN);
  const unlocking = await times(15, () => unlockInterviewerDb(USER, PIN), lockAll);

  const db = await openInterviewerDb(USER);
  const store = createDraftStore(db, { projectId: 'p', siteId: 's' });
  await store.save(draft('open'));
  const opening = await times(50, () => store.load('open'));
  const saving = await times(50, () => store.save(draft('open')));

  for (let number = 0; number < WAITING; number++) {
    await store.save(draft(`d${number}`));
    await markCompleted(db, `d${number}`, { valid: true, issues: [] });
  }
  const summarising = await times(30, () => summariseWork(db));
  await lockAll();

  const full = `${Object.keys(answers).length} answers`;
  return [
    { name: 'Unlock a store', size: `${PHONE_ROUNDS} rounds for the key`, ...unlocking, unit: 'ms' },
    { name: 'Open a stored interview', size: full, ...opening, unit: 'ms' },
    { name: 'Save an interview', size: full, ...saving, unit: 'ms' },
    { name: 'Summarise unsent work', size: `${WAITING} interviews of ${full}`, ...summarising, unit: 'ms' },
  ];
}
