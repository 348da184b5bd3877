import type { Answers } from '../../model/draft';
import { listCases } from '../../store/cases/cases';
import { saveDraftConsent } from '../../store/consent/consentStore';
import { setMeta } from '../../store/db/meta';
import { META } from '../../store/db/metaKeys';
import { deleteUnsentDraft, reopenCompletedDraft, retryHeldDraft } from '../../store/drafts/draftLifecycle';
import { getDraftRow, isCaseGone } from '../../store/drafts/draftLists';
import { createDraftStore } from '../../store/drafts/drafts';
import { signInTestInterviewer } from '../../testing/testInterviewer';
import { openTestStore, testDraft } from '../../testing/testStore';
import { askConsent, queueDeath, queueInterview } from '../../testing/testWork';
import { fetchSubmittedRevisions } from '../drafts/revisions';
import { syncInterviewer } from '../sync';
import { historyNotices } from './historyNotices';
import { uploadQueuedWork } from './uploadQueue';

let phone: Awaited<ReturnType<typeof signInTestInterviewer>>;
beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  phone = await signInTestInterviewer();
});
afterEach(async () => {
  await phone.end();
  vi.restoreAllMocks();
});

const upload = () => uploadQueuedWork(phone.userId, phone.db);
const later = (ms = 1000) => new Date(Date.now() + ms).toISOString();
const named = (name?: string) => ({ Id10013: 'yes', Id10017: name });
const names = () => [...phone.server.state.interviews.values()].map((held) => JSON.parse(held.answers_json).Id10017);
/** What the form enters by itself. */
const DEFAULT = { narr_language: 'english' };
/** What somebody does in the browser. */
function changeOnServer(name?: string, others: Answers = {}): void {
  const { interviews, drafts } = phone.server.state;
  const at = new Date(Date.now() + 60_000).toISOString();
  const change = { answers_json: JSON.stringify({ ...named(name), ...others }), answers_sha256: null, updated_at: at };
  for (const held of interviews.values()) Object.assign(held, change);
  for (const held of drafts.values()) Object.assign(held, { ...change, saved_at: at, saved_by: null });
}

async function deathOnPhone(): Promise<string> {
  await queueDeath(phone.db);
  await syncInterviewer(phone.userId, phone.db);
  return (await listCases(phone.db))[0]?.death_id ?? '';
}

async function loseReply(deathId?: string, id: string = crypto.randomUUID()): Promise<string> {
  await queueInterview(phone.db, named('First'), { id, binding: { deathId } });
  phone.server.misbehave({ path: '/api/v1/intake/submissions', drop: 'after' });
  await expect(upload()).rejects.toThrow();
  return id;
}

/** One that the server has too. */
async function beginInterview(
  deathId: string,
  name = 'Begun',
  id: string = crypto.randomUUID(),
  db = phone.db,
): Promise<string> {
  const place = { projectId: 'RIVER', siteId: 'R1' };
  await createDraftStore(db, { ...place, binding: { projectId: 'RIVER', deathId } }).save(
    testDraft(id, named(name), new Date().toISOString()),
  );
  await syncInterviewer(phone.userId, db);
  return id;
}

/** The same interviewer at another phone. */
async function beginElsewhere(deathId: string, change = {}): Promise<void> {
  const other = await openTestStore();
  await beginInterview(deathId, undefined, undefined, other);
  const begun = { answers_json: '{"Id10013":"yes"}', answers_sha256: null, updated_at: later(), ...change };
  for (const held of phone.server.state.drafts.values()) if (held.status === 'draft') Object.assign(held, begun);
  await other.closeAsync();
}
async function finishElsewhere(deathId: string, answers: Answers = named('Elsewhere')): Promise<void> {
  const other = await openTestStore();
  const id = await queueInterview(other, answers, { binding: { deathId } });
  await uploadQueuedWork(phone.userId, other);
  await retryHeldDraft(other, id);
  await uploadQueuedWork(phone.userId, other);
  await other.closeAsync();
}

test.each([
  [
    'was finished elsewhere while it was begun offline',
    async (deathId: string) => {
      await finishElsewhere(deathId);
      return queueInterview(phone.db, named('First'), { binding: { deathId } });
    },
  ],
  [
    'was begun here and finished elsewhere',
    async (deathId: string) => {
      const id = await beginInterview(deathId);
      await finishElsewhere(deathId);
      return queueInterview(phone.db, named('First'), { id, binding: { deathId }, updatedAt: later() });
    },
  ],
  [
    'was completed anew after its reply was lost, and corrected elsewhere between',
    async (deathId: string) => {
      const id = await loseReply(deathId);
      changeOnServer('Corrected');
      return queueInterview(phone.db, named('First'), { id, binding: { deathId }, updatedAt: later() });
    },
  ],
  [
    'is open in the browser with later answers',
    async (deathId: string) => {
      const id = await beginInterview(deathId);
      await queueInterview(phone.db, named('First'), { id, binding: { deathId }, updatedAt: later() });
      changeOnServer('Corrected');
      return id;
    },
  ],
  [
    'went on in the browser while it was finished offline, later',
    async (deathId: string) => {
      const id = await beginInterview(deathId);
      changeOnServer('Corrected');
      return queueInterview(phone.db, named('First'), { id, binding: { deathId }, updatedAt: later(120_000) });
    },
  ],
  [
    'lost an answer in the browser while it was finished offline',
    async (deathId: string) => {
      const id = await beginInterview(deathId);
      changeOnServer();
      return queueInterview(phone.db, named('First'), { id, binding: { deathId }, updatedAt: later(120_000) });
    },
  ],
  [
    'was put right in the browser, after a change whose reply was lost',
    async (deathId: string) => {
      const id = await beginInterview(deathId);
      phone.server.misbehave({ path: '/api/v1/intake/drafts/sync', drop: 'after' });
      await expect(beginInterview(deathId, 'First', id)).rejects.toThrow();
      changeOnServer('Begun', DEFAULT);
      const answers = { ...named('First'), ...DEFAULT };
      return queueInterview(phone.db, answers, { id, binding: { deathId }, updatedAt: later(120_000) });
    },
  ],
  [
    'was begun elsewhere too, where the family refused the notice',
    async (deathId: string) => {
      // Saved last, so that the server would take it.
      const id = await queueInterview(phone.db, named('First'), { binding: { deathId }, updatedAt: later(120_000) });
      await beginElsewhere(deathId, { consent: { decision: 'refused' } });
      return id;
    },
  ],
  [
    'was put back elsewhere after it had arrived without a reply',
    async (deathId: string) => {
      const id = await beginInterview(deathId);
      await loseReply(deathId, id);
      await reopenCompletedDraft(phone.db, phone.userId, id);
      await syncInterviewer(phone.userId, phone.db);
      changeOnServer('Begun');
      return queueInterview(phone.db, named('First'), { id, binding: { deathId }, updatedAt: later() });
    },
  ],
])('an interview that %s is replaced only when the interviewer says so', async (_, prepare) => {
  const id = await prepare(await deathOnPhone());
  await upload();
  expect(await getDraftRow(phone.db, id)).toMatchObject({ upload_issue: 'overtaken' });
  expect(names()).not.toContain('First');
  await retryHeldDraft(phone.db, id);
  await upload();
  expect([names().at(-1), await getDraftRow(phone.db, id)]).toEqual(['First', null]);
  expect(await fetchSubmittedRevisions(phone.userId)).toHaveLength(1);
});

test.each([
  ['cleared here', ['Begun'], { ...named('Begun'), Id10147: 'no' }, { ...named(), Id10147: 'no' }],
  ['put back there', ['Begun', 'Corrected'], named('Begun'), named('Corrected')],
])(
  'an interview finished elsewhere with an answer that was %s is replaced only when the interviewer says so',
  async (_, begun, elsewhere, here) => {
    const deathId = await deathOnPhone();
    const id = crypto.randomUUID();
    for (const earlier of begun) await beginInterview(deathId, earlier, id);
    await finishElsewhere(deathId, elsewhere);
    await queueInterview(phone.db, here, { id, binding: { deathId }, updatedAt: later() });
    await upload();
    expect([names(), await getDraftRow(phone.db, id)]).toMatchObject([['Begun'], { upload_issue: 'overtaken' }]);
    await retryHeldDraft(phone.db, id);
    await upload();
    expect([names(), await getDraftRow(phone.db, id)]).toEqual([[here.Id10017], null]);
  },
);

test('an interview whose first refusal was overruled is held again when the family refuses again', async () => {
  const deathId = await deathOnPhone();
  const id = await queueInterview(phone.db, named('First'), { binding: { deathId } });
  await finishElsewhere(deathId, { Id10013: 'no' });
  await beginElsewhere(deathId);
  await upload();
  expect(await getDraftRow(phone.db, id)).toMatchObject({ upload_issue: 'overtaken' });
  await finishElsewhere(deathId, { Id10013: 'no' });
  await retryHeldDraft(phone.db, id);
  await upload();
  expect([names(), await getDraftRow(phone.db, id)]).toMatchObject([
    [undefined, undefined],
    { upload_issue: 'overtaken' },
  ]);
  await retryHeldDraft(phone.db, id);
  await upload();
  expect([names().at(-1), await getDraftRow(phone.db, id)]).toEqual(['First', null]);
});

test('a held interview is held again when the other one was corrected meanwhile, also after an earlier refusal', async () => {
  const deathId = await deathOnPhone();
  await finishElsewhere(deathId, { Id10013: 'no' });
  await finishElsewhere(deathId);
  const id = await queueInterview(phone.db, named('First'), { binding: { deathId } });
  await upload();
  const [, other] = phone.server.state.interviews.values();
  const change = { answers_json: JSON.stringify(named('Corrected')), answers_sha256: null, updated_at: later() };
  Object.assign(other ?? {}, change);
  Object.assign(phone.server.state.drafts.get(other?.draft_id ?? '') ?? {}, change);
  await retryHeldDraft(phone.db, id);
  await upload();
  expect([names(), await getDraftRow(phone.db, id)]).toMatchObject([
    [undefined, 'Corrected'],
    { upload_issue: 'overtaken' },
  ]);
  await retryHeldDraft(phone.db, id);
  await upload();
  expect(await getDraftRow(phone.db, id)).toBeNull();
});

test.each([
  ['before', 1000],
  ['after', 120_000],
])('an interview finished %s the browser added only what is here too is sent without a question', async (_, ms) => {
  const deathId = await deathOnPhone();
  const id = await beginInterview(deathId);
  changeOnServer('Begun', DEFAULT);
  const answers = { ...named('First'), ...DEFAULT };
  await queueInterview(phone.db, answers, { id, binding: { deathId }, updatedAt: later(ms) });
  await upload();
  expect([names(), await getDraftRow(phone.db, id)]).toEqual([['First'], null]);
});

test('after a failed save, an interview that was only opened elsewhere is replaced without a question', async () => {
  const deathId = await deathOnPhone();
  const id = crypto.randomUUID();
  phone.server.misbehave({ path: '/api/v1/intake/drafts/sync', drop: 'before' });
  await expect(beginInterview(deathId, 'First', id)).rejects.toThrow();
  await beginElsewhere(deathId, { answers_json: '{"Id10013":"yes","Id10051":"yes","Id10053":"-"}' });
  const answers = { ...named('First'), Id10051: 'no', Id10053: 'Newar' };
  await queueInterview(phone.db, answers, { id, binding: { deathId }, updatedAt: later(120_000) });
  await upload();
  expect([names(), await getDraftRow(phone.db, id)]).toEqual([['First'], null]);
});

test.each([
  ['of a registered death', deathOnPhone],
  ['without one', async () => undefined],
])(
  'an interview %s that was corrected after its reply was lost leaves the phone and is not sent again',
  async (_, place) => {
    const id = await loseReply(await place());
    changeOnServer('Corrected');
    // Noted under the open form, and not yet read.
    await setMeta(phone.db, META.replacedByNewer + id, true);
    await upload();
    expect([names(), await getDraftRow(phone.db, id)]).toEqual([['Corrected'], null]);
    expect(await historyNotices(phone.db)).toMatchObject([{ replaced: true }]);
  },
);

test.each([
  ['', {}],
  [' to a server that tells no hash', { answers_json: '{"Id10017":"First","Id10013":"yes"}', answers_sha256: null }],
])('after a lost reply, a later version from the same phone goes without a question%s', async (_, kept) => {
  const deathId = await deathOnPhone();
  const id = await loseReply(deathId);
  for (const held of phone.server.state.drafts.values()) Object.assign(held, kept);
  const updatedAt = new Date().toISOString();
  await queueInterview(phone.db, named('Second'), { id, binding: { deathId }, updatedAt });
  await upload();
  expect([names(), await getDraftRow(phone.db, id)]).toEqual([['Second'], null]);
});

test.each([
  ['earlier', 1000, 'overtaken'],
  ['later', -60_000, undefined],
])('a refusal that is saved now and was given %s than the answers elsewhere is left %j', async (_, ms, issue) => {
  const deathId = await deathOnPhone();
  const refusal = await askConsent(phone.userId, phone.db, 'refused');
  const id = await queueInterview(phone.db, { Id10013: 'yes' }, { binding: { deathId }, updatedAt: later(120_000) });
  await saveDraftConsent(phone.db, id, refusal);
  await beginElsewhere(deathId, { answers_json: JSON.stringify(named('Begun')), updated_at: later(ms) });
  await upload();
  expect([(await getDraftRow(phone.db, id))?.upload_issue, names()]).toEqual([issue, issue ? [] : [undefined]]);
  await retryHeldDraft(phone.db, id);
  await upload();
  expect([await getDraftRow(phone.db, id), names()]).toEqual([null, [undefined]]);
});

test.each([
  ['refused', '{"refusal_age_group":"65_plus"}'],
  ['only opened', '{"Id10013":"yes","Id10051":"yes","Id10053":"-"}'],
])('a refusal goes without a question when the interview was %s elsewhere since', async (_, answers_json) => {
  const deathId = await deathOnPhone();
  const id = await beginInterview(deathId);
  await saveDraftConsent(phone.db, id, await askConsent(phone.userId, phone.db, 'refused'));
  await beginElsewhere(deathId, { answers_json });
  await queueInterview(phone.db, {}, { id, binding: { deathId }, updatedAt: later(120_000) });
  await upload();
  expect(await getDraftRow(phone.db, id)).toBeNull();
});

test('an interview that was refused elsewhere is no longer a next step while its changes are unsent', async () => {
  const deathId = await deathOnPhone();
  const id = await beginInterview(deathId);
  await phone.db.runAsync('UPDATE drafts SET draft_sync_dirty = 1', []);
  for (const held of phone.server.state.drafts.values()) {
    Object.assign(held, { status: 'submitted', answers_json: '{}', updated_at: later() });
  }
  Object.assign(phone.server.state.deaths.get(deathId) ?? {}, { state: 'refused', updated_at: later() });
  await syncInterviewer(phone.userId, phone.db);
  expect([isCaseGone(await getDraftRow(phone.db, id)), await deleteUnsentDraft(phone.db, id)]).toEqual([true, true]);
});

test('an interview is marked while its death is cancelled, and can then be deleted or, opened again, be sent', async () => {
  const deathId = await deathOnPhone();
  const id = await beginInterview(deathId);
  expect([isCaseGone(await getDraftRow(phone.db, id)), await deleteUnsentDraft(phone.db, id)]).toEqual([false, false]);
  const death = phone.server.state.deaths.get(deathId);
  const sync = async (state: string) => {
    Object.assign(death ?? {}, { state, updated_at: new Date().toISOString() });
    await syncInterviewer(phone.userId, phone.db);
    return isCaseGone(await getDraftRow(phone.db, id));
  };
  expect([await sync('cancelled'), await sync('in_progress')]).toEqual([true, false]);

  await queueInterview(phone.db, named('First'), { id, binding: { deathId }, updatedAt: new Date().toISOString() });
  await sync('cancelled');
  expect(await getDraftRow(phone.db, id)).toMatchObject({ upload_issue: 'case_conflict' });
  await retryHeldDraft(phone.db, id);
  await sync('in_progress');
  expect([names(), await getDraftRow(phone.db, id)]).toEqual([['First'], null]);

  const other = await beginInterview(await deathOnPhone());
  for (const held of phone.server.state.deaths.values()) held.state = 'cancelled';
  await syncInterviewer(phone.userId, phone.db);
  expect(await deleteUnsentDraft(phone.db, other)).toBe(true);
});

test('an interview without a registered death is acknowledged after a lost reply where the server begins no draft for it', async () => {
  const id = await loseReply();
  phone.server.misbehave({ path: '/api/v1/intake/drafts', status: 409, code: 'case_already_submitted' });
  await upload();
  expect([names(), await getDraftRow(phone.db, id)]).toEqual([['First'], null]);
});

test('the next interview after a partial one is sent without a question where the server tells no time of that', async () => {
  const binding = { deathId: await deathOnPhone() };
  const partial = { ...named('First'), interview_outcome: 'partially_completed' };
  const completion = { valid: false, issues: [] };
  await queueInterview(phone.db, partial, { binding, completion, updatedAt: later(-2000) });
  await upload();
  const [held] = phone.server.state.drafts.keys();
  phone.intercept(`/${held}`, ({ draft, ...reply }) => ({
    ...reply,
    draft: { ...(draft as object), updated_at: null },
  }));
  const id = await queueInterview(phone.db, named('Second'), { binding, updatedAt: later() });
  await upload();
  expect([names(), await getDraftRow(phone.db, id)]).toEqual([['First', 'Second'], null]);
});
