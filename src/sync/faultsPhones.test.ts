// Two phones of one interviewer under injected faults, at work on the same interviews: the copy that was changed last stays
// whole, no phone ever goes back to an older one, and whoever loses an answer is told. Part of `npm run test:faults`.
import type { Answers, DraftRow } from '../model/draft';
import type { StoreHandle } from '../model/storeHandle';
import { recordServerDate } from '../server/phoneClock';
import { listCases } from '../store/cases/cases';
import { draftForCase } from '../store/drafts/draftLists';
import { createDraftStore } from '../store/drafts/drafts';
import { holdDraftOpen } from '../store/drafts/openDrafts';
import { faultSeeds, startFaultRig, withFakeTime } from '../testing/testFaults';
import { testDraft } from '../testing/testStore';
import { queueDeath } from '../testing/testWork';
import { reconcileCaseDraft } from './drafts/draftSync';
import { fetchCaseDetail } from './reference/caseList';
import { syncDrafts } from './sync';
import { uploadQueuedWork } from './upload/uploadQueue';

const ROUNDS = 30;
const PROJECT = 'RIVER';
const DEFAULTS = { instrumentId: 'va_who_2022', instrumentVersion: '1', currentSection: 'intro' };
const PHONES = [0, 1];
const MINUTE = 60_000;
const CLOCK_ERRORS = [0, 0, -170 * MINUTE, -20 * MINUTE, 35 * MINUTE, 200 * MINUTE];

/** An interview's answers tell their own history: the number of every change, in which numbers rise with time. */
const HISTORY = 'Id10017';
const historyOf = (answers: Answers | undefined): number[] =>
  String(answers?.[HISTORY] ?? '')
    .split(' ')
    .filter(Boolean)
    .map(Number);
const last = (history: readonly number[]) => history.at(-1) ?? 0;

async function storedHistory(db: StoreHandle, deathId: string): Promise<number[]> {
  const row = await db.getFirstAsync<{ envelope: string }>('SELECT envelope FROM drafts WHERE death_id = ?', [deathId]);
  return row ? historyOf(JSON.parse(row.envelope).data) : [];
}

withFakeTime();

test.each(faultSeeds)('seed %i: two phones never undo each other', async (seed) => {
  let error = 0;
  const rig = await startFaultRig(seed, { phones: PHONES.length, refuses: false, serverNow: () => Date.now() - error });
  const { random, server, userId } = rig;
  const errors = [0, 0];
  let changes = 0;
  /** Interviews of which the interviewer was told that they were changed on both phones. */
  const told = new Set<string>();
  const sync = (db: StoreHandle) => syncDrafts(userId, db, [PROJECT], { onConflict: (id) => told.add(id) });

  const take = (phone: number) => {
    const serverTime = Date.now() - error;
    error = errors[phone] ?? 0;
    vi.setSystemTime(serverTime + error);
    // As every reply before has told this phone.
    recordServerDate(new Date(serverTime).toUTCString());
    return rig.db(phone);
  };

  /** Looks at a case, which brings its interview up to date; without a connection the phone shows what it has. */
  async function look(db: StoreHandle, deathId: string): Promise<DraftRow | null> {
    const local = await draftForCase(db, { deathId });
    try {
      const detail = await fetchCaseDetail(userId, db, deathId, { persist: false });
      const newId = local?.id ?? random.uuid();
      const { draft, conflict } = await reconcileCaseDraft(userId, db, detail, local, newId, DEFAULTS);
      if (conflict && draft) told.add(draft.id);
      return draft;
    } catch (failure) {
      if (failure instanceof TypeError) return local;
      throw failure;
    }
  }

  /** Opens an interview as its screen does, changes it a few times, and leaves. */
  async function interview(db: StoreHandle, deathId: string): Promise<void> {
    const id = (await look(db, deathId))?.id ?? random.uuid();
    const release = holdDraftOpen(id);
    try {
      const place = { projectId: PROJECT, siteId: 'R1' };
      const store = createDraftStore(db, { ...place, binding: { projectId: PROJECT, deathId } });
      const answers: Answers = { Id10013: 'yes', ...(await store.load(id))?.data };
      for (let more = random.below(4); more > 0; more -= 1) {
        vi.advanceTimersByTime(MINUTE);
        changes += 1;
        answers[HISTORY] = [...historyOf(answers), changes].join(' ');
        await store.save(testDraft(id, { ...answers }, new Date().toISOString()));
        if (random() < 0.3) await sync(db).catch(() => {});
      }
    } finally {
      release();
    }
  }

  try {
    await queueDeath(rig.db());
    await queueDeath(rig.db());
    await uploadQueuedWork(userId, rig.db());
    const deaths = (await listCases(rig.db())).map(({ death_id }) => death_id);
    expect(deaths).toHaveLength(2);
    const histories = (phone: number) => Promise.all(deaths.map((deathId) => storedHistory(rig.db(phone), deathId)));

    const hasUnsent = async (phone: number) =>
      (await rig.db(phone).getFirstAsync('SELECT id FROM drafts WHERE draft_sync_dirty = 1')) !== null;

    for (let round = 0; round < ROUNDS; round++) {
      const chosen = random.below(PHONES.length);
      if (!(await hasUnsent(chosen)) && random() < 0.5) errors[chosen] = random.pick(CLOCK_ERRORS);
      // There is only one clock to set, so only phones that agree can work at the same time.
      const working = errors[0] === errors[1] && random() < 0.5 ? PHONES : [chosen];
      const before = await Promise.all(PHONES.map(histories));
      rig.offline = random() < 0.4;
      told.clear();
      const killed = await rig.underFaults(async () => {
        vi.advanceTimersByTime(random.below(40) * MINUTE);
        const work = working.flatMap((phone): Promise<unknown>[] => {
          const db = take(phone);
          return random() < 0.7 ? [sync(db), interview(db, random.pick(deaths))] : [sync(db)];
        });
        await Promise.allSettled(work);
      });
      rig.offline = false;
      for (const phone of working) {
        for (const [index, history] of (await histories(phone)).entries()) {
          const known = before[phone]?.[index] ?? [];
          expect([round, last(history)]).toEqual([round, Math.max(last(history), last(known))]);
          const isReplaced = known.some((change, at) => history[at] !== change);
          const draft = await draftForCase(rig.db(phone), { deathId: deaths[index] });
          if (isReplaced && !killed) expect([round, [...told]]).toEqual([round, expect.arrayContaining([draft?.id])]);
        }
      }
    }

    await rig.signInAgain();
    const latest = await Promise.all(PHONES.map(histories));
    for (const phone of [0, 1, 0, 1]) {
      await sync(take(phone));
      for (const deathId of deaths) await look(rig.db(phone), deathId);
    }
    for (const [index, deathId] of deaths.entries()) {
      const newest = latest.map((phone) => phone[index] ?? []).sort((a, b) => last(b) - last(a))[0];
      const copies = await Promise.all(PHONES.map((phone) => storedHistory(rig.db(phone), deathId)));
      const onServer = [...server.state.drafts.values()].filter((draft) => draft.death_id === deathId);
      const copy = onServer.map((draft) => historyOf(JSON.parse(draft.answers_json)));
      // An interview that nobody has begun is nowhere.
      expect([...copies, ...copy]).toEqual(newest?.length ? [newest, newest, newest] : [[], []]);
    }
  } finally {
    await rig.end();
  }
});
