// Nothing lost, nothing twice: a full queue travels through injected faults. `npm run test:faults` does it with 300 seeds.
import { createHash } from 'node:crypto';
import type { ContactOutcome, RegistrationFields } from '../model/cases';
import type { Answers, DraftCompletion } from '../model/draft';
import type { StoreHandle } from '../model/storeHandle';
import { deleteAction, listActions, queueAction } from '../store/cases/caseActions';
import { listRegistrations, saveRegistration } from '../store/cases/registrations';
import { saveRegistrationConsent } from '../store/consent/consentStore';
import { markCompleted, retryHeldDraft } from '../store/drafts/draftLifecycle';
import { countUnsentWork, listDrafts } from '../store/drafts/draftLists';
import { REFERENCE_PREFIX, saveAttachment } from '../store/media/attachmentStore';
import { sendRefusals } from '../store/sendErrors';
import { summariseWork } from '../store/unsentWork';
import { faultSeeds, startFaultRig, withFakeTime } from '../testing/testFaults';
import { askConsent, DECEASED, photo, queueDeath, queueInterview } from '../testing/testWork';
import { syncQueuedRevisions } from './drafts/revisionSync';
import {
  beginRevision,
  createRevisionDraftStore,
  listLocalRevisions,
  queueRevision,
  reopenRevision,
} from './drafts/revisions';
import { syncDrafts } from './sync';
import { uploadQueuedWork } from './upload/uploadQueue';

const RUNS = 14;
const PROJECT = 'RIVER';
const COMPLETE: DraftCompletion = { valid: true, issues: [] };
const PARTIAL: DraftCompletion = { valid: false, issues: [] };

type FaultRig = Awaited<ReturnType<typeof startFaultRig>>;

/** One thing that the interviewer did: what must be on the server once, and what is there. */
interface Item {
  id: string;
  expected: unknown;
  found(): unknown[];
}

const digest = (bytes: Uint8Array) => createHash('sha256').update(bytes).digest('hex');

async function fillQueue(rig: FaultRig): Promise<Item[]> {
  const { random, server, userId } = rig;
  const db = rig.db();
  const { state } = server;
  const items: Item[] = [];
  const deathOf = (clientId: string) =>
    [...state.deaths.values()].filter((death) => death.client_death_id === clientId);

  async function death(number: number): Promise<string> {
    const withInformant = number % 2 === 0;
    const fields: RegistrationFields = { ...DECEASED, deceased_name: `Person ${number}` };
    if (withInformant) fields.informant_name = `Informant ${number}`;
    const id = await queueDeath(db, fields, random.uuid());
    const consent = withInformant ? await askConsent(userId, db, 'granted') : null;
    if (consent) await saveRegistrationConsent(db, id, consent);
    items.push({
      id,
      expected: { fields, consent: consent?.envelope.client_id },
      found: () => deathOf(id).map((found) => ({ fields: found.fields, consent: found.consent?.client_id })),
    });
    return id;
  }

  async function refusal(): Promise<void> {
    const answers = { refusal_sex: random.pick(['male', 'female']), refusal_age_group: 'child' };
    const id = await queueDeath(db, { refusal_only: true, ...answers }, random.uuid());
    await saveRegistrationConsent(db, id, await askConsent(userId, db, 'refused'));
    items.push({ id, expected: answers, found: () => [state.refusals.get(id)?.answers].filter(Boolean) });
  }

  /** Two plans for the same visit: the later one must stand. */
  async function visits(clientDeathId: string): Promise<void> {
    for (const day of ['04', '05']) {
      const next_visit_at = `2026-03-${day}T03:30:00.000Z`;
      const [id, at] = [random.uuid(), { project_id: PROJECT, client_death_id: clientDeathId }];
      await queueAction(db, { client_id: id, ...at, kind: 'visit', body: { next_visit_at } });
      vi.advanceTimersByTime(1000);
      const found = () => deathOf(clientDeathId).flatMap((found) => found.next_visit_at ?? []);
      items.push({ id, expected: '2026-03-05T03:30:00.000Z', found });
    }
  }

  async function attempts(clientDeathId: string): Promise<void> {
    for (const outcome of ['no_answer', 'reached'] satisfies ContactOutcome[]) {
      const [id, at] = [random.uuid(), { project_id: PROJECT, client_death_id: clientDeathId }];
      await queueAction(db, { client_id: id, ...at, kind: 'attempt', body: { outcome } });
      items.push({ id, expected: outcome, found: () => [state.attempts.get(id)?.outcome].filter(Boolean) });
    }
  }

  async function interview(number: number, clientDeathId?: string): Promise<void> {
    const id = random.uuid();
    const refused = number % 7 === 6;
    const partial = number % 7 === 5;
    const answers: Answers = { Id10013: refused ? 'no' : 'yes', Id10017: `Person ${number}` };
    if (partial) answers.interview_outcome = 'partially_completed';
    const pictures = Array.from({ length: refused ? 0 : number % 4 }, () =>
      photo(random.below(256), random.below(256)),
    );
    for (const [at, bytes] of pictures.entries()) {
      const [fileId, question] = [random.uuid(), `md_im${at + 1}`];
      const file = { kind: 'image', mimeType: 'image/jpeg', ext: 'jpg', bytes } as const;
      await saveAttachment(db, { id: fileId, draftId: id, projectId: PROJECT, question, ...file });
      answers[question] = REFERENCE_PREFIX + fileId;
    }
    const updatedAt = new Date(Date.now() + number * 1000).toISOString();
    const binding = clientDeathId ? { clientDeathId } : {};
    await queueInterview(db, answers, { id, binding, updatedAt, completion: partial ? PARTIAL : COMPLETE });
    const filesOf = (draftId: string) =>
      [...state.attachments.values()].filter((file) => file.draft_id === draftId).map((file) => file.sha256);
    items.push({
      id,
      expected: {
        answers: refused ? { Id10013: 'no' } : answers,
        versions: 1,
        files: pictures.map(digest).sort(),
        death: clientDeathId,
      },
      found: () =>
        [...state.interviews.values()]
          .filter((sent) => sent.client_draft_id === id)
          .map((sent) => ({
            answers: JSON.parse(sent.answers_json),
            versions: sent.versions.length,
            files: filesOf(sent.draft_id).sort(),
            death: state.deaths.get(sent.death_id ?? '')?.client_death_id ?? undefined,
          })),
    });
  }

  /** A correction to an interview that was sent without faults. */
  async function revision(number: number): Promise<void> {
    const first = { Id10013: 'yes', interview_outcome: 'completed', Id10017: `Person ${number}` };
    const clientId = await queueInterview(db, first);
    await uploadQueuedWork(userId, db);
    const sent = () => [...state.interviews.values()].filter((found) => found.client_draft_id === clientId);
    const id = sent()[0]?.draft_id ?? '';
    const { envelope } = await beginRevision(userId, db, id);
    const corrected = { ...first, Id10017: `Corrected ${number}` };
    await createRevisionDraftStore(db, id, PROJECT).save({ ...envelope, data: corrected });
    await queueRevision(db, id, 'more_information', COMPLETE);
    const found = () =>
      sent()
        .map((interview) => ({ answers: JSON.parse(interview.answers_json), versions: interview.versions.length }))
        .filter(({ versions }) => versions > 1);
    items.push({ id, expected: { answers: corrected, versions: 2 }, found });
  }

  for (let number = 0; number < 6; number++) await revision(number);
  for (let number = 0; number < 4; number++) await refusal();
  for (let number = 0; number < 16; number++) {
    const id = await death(number);
    if (number % 4 === 0) await visits(id);
    else if (number % 4 === 1) await attempts(id);
    else await interview(number, id);
  }
  for (let number = 16; number < 26; number++) await interview(number);
  return items;
}

/** What the full synchronisation sends. */
async function sendAll(userId: string, db: StoreHandle): Promise<void> {
  await uploadQueuedWork(userId, db);
  await syncDrafts(userId, db, [PROJECT]);
  await syncQueuedRevisions(userId, db, new Set([PROJECT]));
}

/** The interviewer goes through what was refused and lets it be sent again. */
async function tidyUp(db: StoreHandle): Promise<void> {
  for (const registration of await listRegistrations(db)) {
    if (registration.state === 'needs_edit') await saveRegistration(db, registration);
  }
  const actions = await listActions(db);
  for (const action of actions) {
    if (action.state === 'pending') continue;
    const isOutdated = action.kind === 'visit' && action.body.next_visit_at?.includes('-04T');
    if (isOutdated) await deleteAction(db, action.client_id);
    else await queueAction(db, { ...action, project_id: PROJECT });
  }
  for (const { id, completed, upload_issue } of await listDrafts(db)) {
    if (upload_issue) await retryHeldDraft(db, id);
    const row = await db.getFirstAsync<{ outcome: string | null }>(
      "SELECT json_extract(envelope, '$.data.interview_outcome') AS outcome FROM drafts WHERE id = ?",
      [id],
    );
    if (!completed) await markCompleted(db, id, row?.outcome ? PARTIAL : COMPLETE);
  }
  for (const { draft_id, state } of await listLocalRevisions(db)) {
    if (state === 'attention') await reopenRevision(db, draft_id);
    if (state !== 'ready') await queueRevision(db, draft_id, 'more_information', COMPLETE);
  }
}

/** The ids of everything on the phone that says why it is still there. */
async function explained(db: StoreHandle): Promise<Set<string>> {
  const { items } = await summariseWork(db);
  const waiting = items.filter(({ error }) => error).map(({ key }) => key.slice(2));
  return new Set([...waiting, ...(await sendRefusals(db)).keys()]);
}

withFakeTime();

test.each(faultSeeds)('seed %i: nothing is lost and nothing arrives twice', async (seed) => {
  const rig = await startFaultRig(seed);
  const { random, userId } = rig;
  try {
    const items = await fillQueue(rig);
    expect(items).toHaveLength(60);
    for (let run = 0; run < RUNS; run++) {
      vi.advanceTimersByTime(random.below(40) * 60_000);
      await rig.underFaults(async () => {
        const db = rig.db();
        if (random() < 0.3) await tidyUp(db);
        // The app may begin to send in the background while the interviewer has asked for it too.
        const runs = random() < 0.2 ? [sendAll(userId, db), sendAll(userId, db)] : [sendAll(userId, db)];
        await Promise.allSettled(runs);
      });
    }

    await rig.signInAgain();
    await sendAll(userId, rig.db());
    const onPhone = await explained(rig.db());
    const lost = items.filter(({ id, found }) => found().length === 0 && !onPhone.has(id));
    expect(lost).toEqual([]);

    for (let round = 0; round < 4; round++) {
      await tidyUp(rig.db());
      await sendAll(userId, rig.db());
    }
    expect(items.map(({ id, found }) => [id, found()])).toEqual(items.map(({ id, expected }) => [id, [expected]]));
    const files = await rig.db().getAllAsync('SELECT id FROM attachments');
    expect([await countUnsentWork(rig.db()), files]).toEqual([0, []]);
  } finally {
    await rig.end();
  }
});
