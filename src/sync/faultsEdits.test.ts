// The interviewer changes interviews while they are being sent, under injected faults: the server ends with the last change
// of each, and with every file that it names. Part of `npm run test:faults`.
import { createHash } from 'node:crypto';
import type { Answers, DraftCompletion, DraftEnvelope } from '../model/draft';
import type { StoreHandle } from '../model/storeHandle';
import { markCompleted, reopenCompletedDraft, retryHeldDraft } from '../store/drafts/draftLifecycle';
import { countUnsentWork, getDraftRow, listDrafts } from '../store/drafts/draftLists';
import { createDraftStore } from '../store/drafts/drafts';
import { holdDraftOpen } from '../store/drafts/openDrafts';
import { REFERENCE_PREFIX, referenceId, removeAttachment, saveAttachment } from '../store/media/attachmentStore';
import { faultSeeds, startFaultRig, withFakeTime } from '../testing/testFaults';
import { testDraft } from '../testing/testStore';
import { DECEASED, photo, queueDeath, queueInterview } from '../testing/testWork';
import { syncQueuedRevisions } from './drafts/revisionSync';
import {
  beginRevision,
  createRevisionDraftStore,
  getRevisionRow,
  listLocalRevisions,
  queueRevision,
  reopenRevision,
} from './drafts/revisions';
import { syncDrafts } from './sync';
import { uploadQueuedWork } from './upload/uploadQueue';

const RUNS = 12;
const PLACE = { projectId: 'RIVER', siteId: 'R1' };
const COMPLETE: DraftCompletion = { valid: true, issues: [] };
/** Holds the number of the interview's last change. */
const VERSION = 'Id10017';
const PHOTO = 'md_im1';

interface Interview {
  id: string;
  /** The server's draft, once the interview is being revised. */
  revisionId?: string;
  /** The last change that the phone has said it saved. One that the app was killed over may be there too. */
  saved: number;
}

const digest = (bytes: Uint8Array) => createHash('sha256').update(bytes).digest('hex');

withFakeTime();

test.each(faultSeeds)('seed %i: no change made during an upload is lost', async (seed) => {
  const rig = await startFaultRig(seed);
  const { random, server, userId } = rig;
  const interviews: Interview[] = [];
  const digests = new Map<string | undefined, string>();
  let changes = 0;
  let changesInFlight = 0;
  const onServer = (id: string) => [...server.state.interviews.values()].filter((sent) => sent.client_draft_id === id);

  async function sendAll(db: StoreHandle): Promise<void> {
    await uploadQueuedWork(userId, db);
    await syncDrafts(userId, db, [PLACE.projectId]);
    await syncQueuedRevisions(userId, db, new Set([PLACE.projectId]));
  }

  async function takePhoto(db: StoreHandle, draftId: string): Promise<string> {
    const [id, bytes] = [random.uuid(), photo(random.below(256), random.below(256))];
    digests.set(id, digest(bytes));
    const file = { kind: 'image', mimeType: 'image/jpeg', ext: 'jpg', bytes } as const;
    await saveAttachment(db, { id, draftId, projectId: PLACE.projectId, question: PHOTO, ...file });
    return REFERENCE_PREFIX + id;
  }

  async function saveChange(interview: Interview, draft: DraftEnvelope, save: (draft: DraftEnvelope) => Promise<void>) {
    vi.advanceTimersByTime(1000);
    const version = ++changes;
    await save({ ...draft, updatedAt: new Date().toISOString(), data: { ...draft.data, [VERSION]: String(version) } });
    interview.saved = version;
  }

  async function changeRevision(db: StoreHandle, interview: Interview, id: string): Promise<void> {
    if ((await getRevisionRow(db, id))?.state === 'attention') await reopenRevision(db, id);
    const store = createRevisionDraftStore(db, id, PLACE.projectId);
    const draft = await store.load(id);
    if (!draft) return;
    await saveChange(interview, draft, store.save);
    if (random() < 0.7) await queueRevision(db, id, 'more_information', COMPLETE);
  }

  /** A completed interview is reopened for it, or takes the save of a form that was still open. */
  async function changeDraft(db: StoreHandle, interview: Interview): Promise<void> {
    const { id } = interview;
    const reopens = (await getDraftRow(db, id))?.completed && random() < 0.6;
    if (reopens && (await reopenCompletedDraft(db, userId, id)) !== 'reopened') return;
    const release = holdDraftOpen(id);
    try {
      const store = createDraftStore(db, PLACE);
      const draft = await store.load(id);
      if (!draft) return;
      const old = referenceId(draft.data[PHOTO]);
      if (random() < 0.4) {
        draft.data[PHOTO] = await takePhoto(db, id);
        if (old) await removeAttachment(db, id, old);
      }
      await saveChange(interview, draft, store.save);
      if (random() < 0.6) await markCompleted(db, id, COMPLETE);
    } finally {
      release();
    }
  }

  /** There is only one interviewer, who does one thing at a time. */
  let isChanging = false;
  async function change(interview: Interview): Promise<void> {
    if (isChanging) return;
    isChanging = true;
    const { revisionId } = interview;
    const db = rig.db();
    await (revisionId ? changeRevision(db, interview, revisionId) : changeDraft(db, interview)).finally(() => {
      isChanging = false;
    });
  }

  rig.meanwhile = async (request) => {
    const isSent = ({ id, revisionId }: Interview) =>
      revisionId ? request.includes(encodeURIComponent(onServer(id)[0]?.va_sid ?? id)) : request.includes(id);
    const sent = interviews.find(isSent);
    if (random() > (sent ? 0.6 : 0.3)) return;
    const before = sent?.saved;
    await change(sent ?? random.pick(interviews));
    if (sent?.saved !== before) changesInFlight += 1;
  };

  /** The interviewer lets what was refused be sent again, and finishes what is open. */
  async function finishAll(db: StoreHandle): Promise<void> {
    for (const { id, completed, upload_issue } of await listDrafts(db)) {
      if (upload_issue) await retryHeldDraft(db, id);
      if (!completed) await markCompleted(db, id, COMPLETE);
    }
    for (const { draft_id, state } of await listLocalRevisions(db)) {
      if (state === 'attention') await reopenRevision(db, draft_id);
      if (state !== 'ready') await queueRevision(db, draft_id, 'more_information', COMPLETE);
    }
  }

  try {
    const db = rig.db();
    const first = (number: number): Answers => ({ Id10013: 'yes', Id10018: `Person ${number}`, [VERSION]: '0' });
    for (let number = 0; number < 3; number++) {
      const id = await queueInterview(db, { ...first(number), interview_outcome: 'completed' }, { id: random.uuid() });
      await uploadQueuedWork(userId, db);
      const revisionId = onServer(id)[0]?.draft_id ?? '';
      await beginRevision(userId, db, revisionId);
      await queueRevision(db, revisionId, 'more_information', COMPLETE);
      interviews.push({ id, revisionId, saved: 0 });
    }
    // Two of three have a case, and so are sent while they are still open too.
    for (let number = 3; number < 12; number++) {
      const id = random.uuid();
      const clientDeathId = number % 3 ? await queueDeath(db, DECEASED, random.uuid()) : undefined;
      const binding = { projectId: PLACE.projectId, ...(clientDeathId && { clientDeathId }) };
      const answers = { ...first(number), [PHOTO]: await takePhoto(db, id) };
      await createDraftStore(db, { ...PLACE, binding }).save(testDraft(id, answers, new Date().toISOString()));
      interviews.push({ id, saved: 0 });
    }
    await uploadQueuedWork(userId, db);

    for (let run = 0; run < RUNS; run++) {
      vi.advanceTimersByTime(random.below(40) * 60_000);
      await rig.underFaults(async () => {
        if (random() < 0.3) await finishAll(rig.db());
        await Promise.allSettled(Array.from({ length: random.pick([1, 1, 2]) }, () => sendAll(rig.db())));
      });
    }
    await rig.signInAgain();
    for (let round = 0; round < 4; round++) {
      await finishAll(rig.db());
      await sendAll(rig.db());
    }

    expect(changesInFlight).toBeGreaterThan(0);
    for (const { id, revisionId, saved } of interviews) {
      const found = onServer(id).map(({ answers_json, workflow_state }) => {
        const answers: Answers = JSON.parse(answers_json);
        const file = referenceId(answers[PHOTO]);
        const hasPhoto = !!file && server.state.attachments.get(file)?.sha256 === digests.get(file);
        return { version: Math.min(Number(answers[VERSION]), saved), hasPhoto, workflow_state };
      });
      expect([id, found]).toEqual([
        id,
        [{ version: saved, hasPhoto: !revisionId, workflow_state: 'ready_for_coding' }],
      ]);
    }
    const files = await rig.db().getAllAsync('SELECT id FROM attachments');
    expect([await countUnsentWork(rig.db()), files]).toEqual([0, []]);
  } finally {
    await rig.end();
  }
});
