// Interviews are coded on the phone and changed again while they are being sent, under injected faults: the server ends with
// the last answers and the last cause, and what it lacks of the coding stays on the phone with a notice. Part of
// `npm run test:faults`.
import { PRACTICE } from '../../practice-server/accounts';
import { getOrCreateOrvoDeviceIdentity } from '../accounts/offlineIdentity';
import type { Answers, DraftCompletion } from '../model/draft';
import type { StoreHandle } from '../model/storeHandle';
import { build, resetBuild } from '../platform/build.node';
import { sha256HexSync } from '../platform/crypto';
import { deleteMeta, setMeta } from '../store/db/meta';
import { META } from '../store/db/metaKeys';
import { markCompleted, reopenCompletedDraft, retryHeldDraft } from '../store/drafts/draftLifecycle';
import { completedDraft, getDraftRow, isSentCopy, listDrafts } from '../store/drafts/draftLists';
import { createDraftStore } from '../store/drafts/drafts';
import { acquireLocalCodingEditor } from '../store/drafts/localCodingLeases';
import { saveOfflineCoding } from '../store/drafts/offlineCodingRows';
import { holdDraftOpen } from '../store/drafts/openDrafts';
import { faultSeeds, startFaultRig, withFakeTime } from '../testing/testFaults';
import { testCoding, testDraft } from '../testing/testStore';
import { syncDrafts } from './sync';
import { codingNotices } from './upload/codingReceipt';
import { uploadQueuedWork } from './upload/uploadQueue';

const RUNS = 10;
const PLACE = { projectId: 'RIVER', siteId: 'R1' };
const COMPLETE: DraftCompletion = { valid: true, issues: [] };
/** Holds the number of the interview's last change. */
const VERSION = 'Id10017';

interface Interview {
  id: string;
  saved: number;
  /** The number of the last cause that was coded for it. */
  coded?: number;
  /** There is work that no cause has followed yet. */
  isBegun?: boolean;
}

withFakeTime();
beforeEach(() => {
  build.extras = { appVariant: 'orvo' };
});
afterEach(resetBuild);

test.each(faultSeeds)('seed %i: no coding on the phone is lost unsaid', async (seed) => {
  const rig = await startFaultRig(seed, { person: PRACTICE.interviewerAndCoder });
  const { random, server, userId } = rig;
  const deviceUuid = (await getOrCreateOrvoDeviceIdentity())?.uuid ?? '';
  const interviews: Interview[] = Array.from({ length: 8 }, () => ({ id: random.uuid(), saved: 0 }));
  /** Cases that were coded already when the last answers came: the server keeps its own, and says so. */
  const keptByServer = new Set<string>();
  let changes = 0;

  async function sendAll(db: StoreHandle): Promise<void> {
    await uploadQueuedWork(userId, db, { onServerKept: ({ uniqueId }) => void keptByServer.add(uniqueId) });
    await syncDrafts(userId, db, [PLACE.projectId]);
  }

  async function finishAll(db: StoreHandle): Promise<void> {
    for (const { id, completed, upload_issue } of await listDrafts(db)) {
      if (upload_issue) await retryHeldDraft(db, id);
      if (!completed) await markCompleted(db, id, COMPLETE);
    }
  }

  async function answer(db: StoreHandle, interview: Interview): Promise<void> {
    const { id } = interview;
    if ((await getDraftRow(db, id))?.completed && (await reopenCompletedDraft(db, userId, id)) !== 'reopened') return;
    const release = holdDraftOpen(id);
    try {
      const store = createDraftStore(db, PLACE);
      const draft = await store.load(id);
      if (!draft) return;
      const version = ++changes;
      const data: Answers = { ...draft.data, [VERSION]: String(version) };
      await store.save({ ...draft, updatedAt: new Date().toISOString(), data });
      interview.saved = version;
      if (random() < 0.7) await markCompleted(db, id, COMPLETE);
    } finally {
      release();
    }
  }

  /** A note or half a certificate is begun, or a cause is saved. */
  async function code(db: StoreHandle, interview: Interview): Promise<void> {
    const { id } = interview;
    const release = acquireLocalCodingEditor(userId, id);
    try {
      const found = release && (await completedDraft(db, id));
      if (!found) return;
      const number = ++changes;
      const begun = random.pick([META.codingNote, META.codingDraft, undefined, undefined]);
      if (begun) {
        await setMeta(db, begun + id, { number });
        // A note goes with the cause that was saved before it.
        interview.isBegun ||= begun === META.codingDraft || !interview.coded;
        return;
      }
      const record = testCoding(id, {
        certificate: JSON.stringify({ number }),
        process_token: `local-${random.uuid()}`,
        ucod_code: '1A00',
        device_uuid: deviceUuid,
        provenance: '{"allowability":{"rules":"7"}}',
        answers_sha256: sha256HexSync(JSON.stringify(found.draft.data)),
        updated_at: new Date().toISOString(),
      });
      interview.isBegun = false;
      await saveOfflineCoding(db, record);
      interview.coded = number;
      await deleteMeta(db, [META.codingDraft + id]);
    } finally {
      release?.();
    }
  }

  let isWorking = false;
  async function work(): Promise<void> {
    if (isWorking) return;
    isWorking = true;
    vi.advanceTimersByTime(1000);
    await random
      .pick([answer, code])(rig.db(), random.pick(interviews))
      .finally(() => {
        isWorking = false;
      });
  }
  rig.meanwhile = async () => void (random() < 0.4 && (await work()));

  try {
    for (const { id } of interviews) {
      const answers = { Id10013: 'yes', [VERSION]: '0' };
      await createDraftStore(rig.db(), PLACE).save(testDraft(id, answers, new Date().toISOString()));
    }
    for (let run = 0; run < RUNS; run++) {
      vi.advanceTimersByTime(random.below(40) * 60_000);
      await rig.underFaults(async () => {
        if (random() < 0.5) await finishAll(rig.db());
        for (let left = random.below(4); left > 0; left--) await work();
        await sendAll(rig.db());
      });
    }
    await rig.signInAgain();
    for (let round = 0; round < 4; round++) {
      await finishAll(rig.db());
      await sendAll(rig.db());
    }

    const told = new Set((await codingNotices(rig.db())).map(({ draftId }) => draftId));
    for (const { id, saved, coded, isBegun = false } of interviews) {
      const sent = [...server.state.interviews.values()].filter(({ client_draft_id }) => client_draft_id === id);
      if (sent.some(({ unique_id }) => keptByServer.has(unique_id))) continue;
      // One that the app was killed over may be there too.
      const versions = sent.map(({ answers_json }) => Math.min(Number(JSON.parse(answers_json)[VERSION]), saved));
      expect([id, versions]).toEqual([id, [saved]]);
      const copy = await getDraftRow(rig.db(), id);
      if (copy) expect([id, isSentCopy(copy), told.has(id)]).toEqual([id, true, true]);
      else expect([id, isBegun]).toEqual([id, false]);
      if (!copy && coded) {
        const { number } = (sent[0]?.coding?.body.certificate ?? {}) as { number?: number };
        expect([id, Math.min(number ?? 0, coded)]).toEqual([id, coded]);
      }
    }
  } finally {
    await rig.end();
  }
});
