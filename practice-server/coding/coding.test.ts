/*
 * Plays the work of coders and reviewers through their client against a practice server, from
 * taking a case to its certificate. Every test gets a new server with three deaths, two signed-in
 * desks and a clock that it can move, so no test depends on another. The helpers take a case, run
 * a cause through the engine and carry an assessment to its final save in whatever way the
 * project's mode asks for. Most results are read back through the client, some straight from the
 * server's state.
 */
import { PRACTICE } from '../accounts';
import { createPracticeServer, type PracticeServer } from '../server';
import type { Interview } from '../state';
import { TERMS } from './terms';
import { deskOf } from './testDesk';
import { answersRevised, finalCause, reviewOutcome } from './workflow';

type Desk = Awaited<ReturnType<typeof deskOf>>;

let server: PracticeServer;
let now: number;
let coder: Desk;
let reviewer: Desk;

beforeEach(async () => {
  now = Date.now();
  // The server calls this function for the time, so a test that adds to now moves the server's
  // clock as well.
  server = createPracticeServer({ deaths: 3, now: () => now });
  coder = await deskOf(server, PRACTICE.coder);
  reviewer = await deskOf(server, PRACTICE.reviewer);
});

/**
 * Reads the server's own record, past the rights that a desk is subject to.
 */
const stored = (sid: string) => server.state.interviews.get(sid) as Interview;
const refusal = (status: number, code: string) => ({ status, code });

/**
 * Takes the last case on the list and returns the id that the server answered with.
 */
async function take(projectId: string) {
  const { forms } = await coder.getCodingAvailable({ projectId });
  return (await coder.allocateCoding(forms.at(-1)?.va_sid, projectId)).va_sid;
}

/**
 * Makes a certificate with a single condition, keeping the other parts of the suggested one, and
 * renames the reply's parts to the field names that a save expects. The result can be spread into
 * the body of a save.
 */
async function processed(desk: Desk, sid: string, code: string) {
  const condition = { Text: code, Code: code, LinearizationURI: TERMS.icd11.get(code)?.uri, Interval: 'P2D' };
  const mode = desk === coder ? 'coding' : 'reviewing';
  const { doris } = await desk.getWorkspace(sid, mode);
  const reply = await desk.processDoris(sid, 'coder', 1, {
    ...doris?.initial_certificate,
    Part1: [{ Conditions: [condition] }],
  });
  return {
    doris_certificate: reply.certificate,
    doris_result: reply.doris,
    codedit_result: reply.codedit,
    doris_process_token: reply.process_token,
    doris_result_digest: reply.result_digest,
    doris_client_revision: reply.client_revision,
  };
}

/** Whatever the project's mode asks for, up to the final cause. */
async function assess(desk: Desk, sid: string, code: string) {
  const mode = desk === coder ? 'coding' : 'reviewing';
  const { case: about, narrative_qa, social_autopsy } = await desk.getWorkspace(sid, mode);
  // The workspace has these two panels only where they are asked for. Where they are, they must be
  // saved before the final cause, or that is refused with final_blocked. "Can't grade" counts as
  // an answer.
  if (narrative_qa) await desk.saveNarrativeQuality(sid, { cannot_grade: true }, mode);
  if (social_autopsy) {
    // Answers each delay level once, with "none".
    const selected_options = social_autopsy.questions.map(({ delay_level }) => ({ delay_level, option_code: 'none' }));
    await desk.saveSocialAutopsy(sid, { selected_options, remark: '' }, mode);
  }
  // The remark is sent even when blank, because the server refuses a body without that field.
  const final = { conclusive_cod: code, remark: '' };
  // This mode has no first step, so the helper ends here. The trailing "| " gives the server a
  // blank condition to drop.
  if (about.project_mode === 'unmasked_simple') {
    return desk.saveFinal(sid, { ...final, immediate_cod: code, other_conditions: 'Anaemia | ' }, mode);
  }
  const first = about.project_mode.endsWith('doris')
    ? await processed(desk, sid, code)
    : { immediate_cod: code, other_conditions: [] };
  await desk.saveInitial(sid, { ...first, antecedent_cod: code }, mode);
  expect((await desk.getWorkspace(sid, mode)).step).toBe('final');
  // Only the unmasked DORIS final takes the processing again; elsewhere the strict body check
  // would refuse the extra fields. Spreading false adds nothing.
  return desk.saveFinal(sid, { ...final, ...(about.project_mode === 'unmasked_doris' && first) }, mode);
}

// Each row has the coder's cause and the different one that the reviewer settles on. COAST is
// given ICD-10 codes, the other projects ICD-11 codes.
test.each([
  ['RIVER', 'CA40.Z', '1F4Z'],
  ['HILLS', 'CA40.Z', '1F4Z'],
  ['COAST', 'J18.9', 'B54'],
  ['PLAINS', 'CA40.Z', '1F4Z'],
])('in %s a case is read, coded, reviewed and certified', async (projectId, cause, better) => {
  const sid = await take(projectId);
  const { categories } = await coder.getWorkspace(sid, 'coding');
  const pages = await Promise.all(categories.map(({ code }) => coder.getCategory(sid, code, 'coding')));
  // The text of the narration has to turn up on one of the pages.
  expect(JSON.stringify(pages)).toContain(JSON.parse(stored(sid).answers_json).Id10476);

  await assess(coder, sid, cause);
  // The final save ends the coder's hold, so the case no longer opens for coding.
  await expect(coder.getWorkspace(sid, 'coding')).rejects.toMatchObject({ status: 403 });
  expect((await coder.getCodingHistory({ projectId })).history[0]).toMatchObject({ va_sid: sid, recodeable: true });

  await reviewer.allocateReviewer(sid);
  // The reviewer is shown the code followed by the start of its title, though the save sent the
  // bare code.
  expect((await reviewer.getWorkspace(sid, 'reviewing')).assessments.final?.conclusive_cod).toMatch(`${cause} Pneum`);
  await assess(reviewer, sid, better);
  expect([finalCause(stored(sid)), reviewOutcome(stored(sid))]).toEqual([better, 'changed']);
  expect((await reviewer.getReviewerHistory({ projectId })).history[0]?.va_sid).toBe(sid);
  // Once a reviewer has finished, the coder can't take the case back.
  await expect(coder.recode(sid)).rejects.toMatchObject(refusal(409, 'wrong_state'));
  // The certificate carries the reviewer's cause but still names the coder, and it leaves out the
  // name of the deceased.
  expect(await coder.getCertificate(sid)).toMatchObject({
    underlying_cause: `${better} Malaria, unspecified`,
    part1: [{ conditions: [{ code: better }] }],
    coded_by: PRACTICE.coder.name,
    deceased_name: null,
  });
  expect((await coder.getWorkspace(sid, 'view')).case.workflow_state).toBe('reviewer_finalized');
});

test('a case has one holder and a coder one case; a release drops the first step', async () => {
  const other = await deskOf(server, PRACTICE.secondCoder);
  const sid = await take('PLAINS');
  await expect(other.allocateCoding(sid)).rejects.toMatchObject(refusal(409, 'held_by_another'));
  // While somebody holds the case, another coder can't even read it.
  await expect(other.getWorkspace(sid, 'view')).rejects.toMatchObject({ status: 403 });
  // The limit of one case holds across projects: the coder has one in PLAINS and asks for one in
  // RIVER.
  await expect(take('RIVER')).rejects.toMatchObject(refusal(409, 'allocation_exists'));
  await coder.saveNote(sid, 'coding', 'Mine');
  await coder.saveInitial(sid, { immediate_cod: '1G40', antecedent_cod: '1G40', other_conditions: [] });
  await coder.releaseCoding();
  await other.allocateCoding(sid);
  // The next holder starts at the first step and sees nothing of what was saved before the
  // release.
  expect(await other.getWorkspace(sid, 'coding')).toMatchObject({
    step: 'initial',
    assessments: { initial_prefill: null },
  });
  // A note belongs to its writer and does not pass on with the case.
  expect((await other.getNote(sid, 'coding')).content).toBeNull();
});

test('SmartVA takes a few seconds, and a masked first step does not show it', async () => {
  const sid = await take('PLAINS');
  // The items are awaited in order, so the first status is read before the run is asked for.
  const statuses = [(await coder.getSmartvaStatus(sid)).status, (await coder.runSmartva(sid)).status];
  for (const _ of [1, 2]) {
    // Three seconds after the request it is running, after six it is done.
    now += 3000;
    statuses.push((await coder.getSmartvaStatus(sid)).status);
  }
  expect(statuses).toEqual(['not_requested', 'queued', 'running', 'done']);
  await expect(coder.runSmartva(sid)).rejects.toMatchObject(refusal(409, 'already_done'));
  // The result exists by now but is held back until the coder has named a cause of their own.
  expect((await coder.getWorkspace(sid, 'coding')).smartva).toBeNull();
  await coder.saveInitial(sid, { immediate_cod: '1G40', antecedent_cod: '1G40', other_conditions: [] });
  expect((await coder.getWorkspace(sid, 'coding')).smartva).toHaveProperty('causes');
});

test('a save is refused for foreign results, a wrong age, an injury and missing panels', async () => {
  const sid = await take('HILLS');
  const first = (processing: object, antecedent_cod: string, more = {}) =>
    coder.saveInitial(sid, { ...processing, antecedent_cod, ...more });
  const processing = await processed(coder, sid, 'CA40.Z');
  const { doris_certificate } = await processed(coder, sid, '1F4Z');
  // Token and digest come from the first processing, the certificate from the second. The refusal
  // brings a new result for the certificate that was sent, here 1F4Z.
  await expect(first({ ...processing, doris_certificate }, '1F4Z')).rejects.toMatchObject({
    ...refusal(409, 'DORIS_CERTIFICATE_CHANGED'),
    payload: { processing: { doris: { result: { code: '1F4Z' } } } },
  });
  // An injury can't be confirmed away, while the age restriction on KA60 below gives way to a
  // confirmation.
  await expect(first(processing, 'NA07.Z')).rejects.toMatchObject(refusal(400, 'invalid_cod'));
  await expect(first(processing, 'KA60')).rejects.toMatchObject(refusal(422, 'AGE_RESTRICTION_CONFIRMATION_REQUIRED'));
  // Accepted although the processed certificate says CA40.Z: the coder's cause may differ from it.
  await first(processing, 'KA60', { age_restriction_confirmed: true });
  // Both missing panels are named in one answer, so the coder needn't find them one at a time.
  await expect(coder.saveFinal(sid, { conclusive_cod: 'CA40.Z', remark: '' })).rejects.toMatchObject({
    ...refusal(422, 'final_blocked'),
    payload: { messages: [expect.stringContaining('Narrative'), expect.stringContaining('Social')] },
  });
  expect((await coder.getCategory(sid, 'social_autopsy', 'coding')).blocked_by).toEqual(['social_autopsy']);
});

test("a reviewer starts from the coder's certificate, which the engine accepts", async () => {
  for (const { va_sid } of (await reviewer.getReviewerAvailable({ projectId: 'RIVER' })).cases) {
    await reviewer.allocateReviewer(va_sid);
    const { doris } = await reviewer.getWorkspace(va_sid, 'reviewing');
    // The suggested certificate is sent back unchanged, so this fails if the server offers one
    // that its own engine can't process.
    const reply = await reviewer.processDoris(va_sid, 'reviewer', 0, doris?.initial_certificate ?? {});
    expect(reply.doris.status).toBe('completed');
    // Released before the next round, so that the reviewer is free to take another case.
    await reviewer.releaseReviewer();
  }
  // The loop would pass without a single case; this demands exactly two.
  expect.assertions(2);
});

test('a recode replaces the cause; revised answers ask for one; a released one changes nothing', async () => {
  const sid = await take('PLAINS');
  await assess(coder, sid, 'CA40.Z');
  await coder.recode(sid);
  await coder.saveInitial(sid, { immediate_cod: '1G40', antecedent_cod: '1G40', other_conditions: [] });
  await coder.releaseCoding();
  // Releasing a recode brings back what stood before it: the first step is CA40.Z again and not
  // 1G40, and the case still waits for a reviewer.
  expect(stored(sid)).toMatchObject({
    workflow_state: 'reviewer_eligible',
    work: { coder: { initial: { antecedent_cod: 'CA40.Z' } } },
  });
  // Called directly on the stored interview, in place of a revision sent by an interviewer.
  answersRevised(stored(sid), { at: new Date(now).toISOString() });
  expect((await coder.getCodingHistory()).history[0]).toMatchObject({ va_sid: sid, needs_recode: true });
  await coder.recode(sid);
  await coder.saveNotCodeable(sid, { reason: 'no_info', other: '' });
  expect((await coder.getCodingHistory()).history[0]).toMatchObject({ va_sid: sid, va_code_status: 'Not codeable' });
  // The report takes the place of the earlier cause, so there is nothing left to certify.
  await expect(coder.getCertificate(sid)).rejects.toMatchObject({ status: 404 });
});

test('a recording is streamed in parts', async () => {
  const sid = await take('RIVER');
  const page = await coder.getCategory(sid, 'vanarrationanddocuments', 'coding');
  const paths = JSON.stringify(page).match(/\/attachments\/[\w.]+/g) ?? [];
  // The order matters too: the recording comes first, and its path is used below.
  expect(paths.map((path) => path.slice(-3))).toEqual(['wav', 'jpg', 'jpg', 'jpg', 'pdf']);
  // Both ends of a range count, so 8-11 is four bytes. In a WAV file these spell WAVE, which shows
  // that the part starts at the right place.
  const part = await coder.phone.get(paths[0] ?? '', undefined, { Range: 'bytes=8-11' });
  expect([part.status, part.body, part.headers.get('content-range')]).toEqual([206, 'WAVE', 'bytes 8-11/32044']);
});

test('a long history comes in pages, the newest first', async () => {
  // Picks a case with more than 50 events, a history long enough to need a second page.
  const { va_sid, work } = [...server.state.interviews.values()].find((i) => i.work.events.length > 50) as Interview;
  const latest = await coder.getWorkflowEvents(va_sid);
  const older = await coder.getWorkflowEvents(va_sid, { cursor: latest.next_cursor ?? '' });
  // Each page runs from new to old. Joined and reversed they must equal the stored events, which
  // also shows that none is lost or repeated where the pages meet.
  expect([...latest.events, ...older.events].map((event) => event.event_created_at).reverse()).toEqual(
    work.events.map(({ at }) => at),
  );
  expect(older.next_cursor).toBeNull();
});

test('an interviewer reads the answers that they have sent, before anybody codes them', async () => {
  const { email, userId } = PRACTICE.surveyor;
  // Looks for an interview that this surveyor sent and that no coder has taken yet.
  const own = [...server.state.interviews.values()].find(
    ({ user_id, workflow_state }) => user_id === userId && workflow_state === 'ready_for_coding',
  );
  const desk = await deskOf(server, { email });
  expect((await desk.getWorkspace(own?.va_sid ?? '', 'view')).step).toBe('view');
});

test('searches know both classifications and the VA causes', async () => {
  const sid = await take('COAST');
  const { results } = await coder.searchIcd(sid, 'icd10', 'heart attack');
  expect(results.map(({ icd_code }) => icd_code)).toContain('I21.9');
  expect((await coder.getVaDefinitionForIcd('I21.9', 'icd10'))?.va_code).toBe('VAs-04.01');
  // An unknown code gives null and not an error.
  expect(await coder.getVaDefinitionForIcd('nothing', 'icd11')).toBeNull();
  expect(JSON.stringify(await coder.listVaDefinitions())).toContain('VAs-04.01');
});

test("the queue follows the coder's languages; training has queues of its own", async () => {
  const before = (await coder.getCodingAvailable()).count;
  // The queue shrinks at once, without a new sign-in.
  await coder.phone.patch('/profile/languages', { languages: ['marathi'] });
  expect((await coder.getCodingAvailable()).count).toBeLessThan(before);

  // The same trainee signs in once for each queue, and the choice of queue belongs to that desk.
  const trainee = (queue: string) => deskOf(server, PRACTICE.trainingPending, { training: true, queue });
  const standard = await trainee('standard');
  const { forms } = await standard.getCodingAvailable();
  await standard.allocateCoding(forms[0]?.va_sid);
  await standard.saveNotCodeable(forms[0]?.va_sid ?? '', { reason: 'no_info', other: '' });
  const own = await trainee('own');
  expect((await own.getCodingAvailable()).forms).toEqual([]);
  // A case reported as not codeable counts as coded. The numbers cover both queues, although this
  // desk works in its own, which is empty.
  expect((await own.getCodingStats()).training_queues).toEqual({
    standard: { coded: 1, total: 3 },
    own: { coded: 0, total: 0 },
  });
});
