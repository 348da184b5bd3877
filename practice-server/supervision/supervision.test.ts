import { PRACTICE } from '../accounts';
import { allocate, queueOf } from '../coding/workflow';
import { sha256 } from '../practice';
import { createPracticeServer } from '../server';
import type { Death } from '../state';
import { signIn } from '../testPhone';

const { supervised } = PRACTICE;
const CASES = '/intake/supervision/cases';
const WITHDRAWAL = { requested_by: 'Son', requested_on: '2026-01-05', channel: 'phone' };

async function start() {
  const server = createPracticeServer({ deaths: 3 });
  const { state } = server;
  const [supervisor, interviewer] = [
    await signIn(server, PRACTICE.supervisor),
    await signIn(server, PRACTICE.surveyor),
  ];
  const deathOf = (name: string) =>
    [...state.deaths.values()].findLast(({ fields }) => fields.deceased_name === name) as Death;
  const path = (name: string, suffix = '') => `${CASES}/${deathOf(name).death_id}${suffix}`;
  const queued = (name: string) =>
    queueOf(state, 'coder').filter(({ death_id }) => death_id === deathOf(name).death_id);
  const names = (rows: { deceased_name: string }[]) => rows.map(({ deceased_name }) => deceased_name);
  /** In which lists the case stands. */
  const whereIs = async (name: string) => ({
    sent: names((await interviewer.get('/intake/drafts?status=submitted')).body.drafts).includes(name),
    cases: names((await interviewer.get('/intake/cases?state=registered,submitted')).body.cases).includes(name),
    coding: queued(name).length > 0,
  });
  return { server, supervisor, interviewer, deathOf, path, queued, names, whereIs };
}

const EVERYWHERE = { sent: true, cases: true, coding: true };
const NOWHERE = { sent: false, cases: false, coding: false };

test('the tiles count what their lists hold, and only for supervisors', async () => {
  const { supervisor, interviewer, names, path } = await start();
  const listed = async (query: string) => names((await supervisor.get(`${CASES}?${query}`)).body.cases);
  expect(await listed('needs_decision=true&sort=oldest')).toEqual([
    supervised.reportedTwice,
    supervised.cancelFlag,
    supervised.twoInterviews,
  ]);
  expect(await listed('overdue=true&visit_note=1')).toEqual([supervised.overdue]);
  expect(await listed('stuck=true')).toEqual([supervised.stuck]);
  const { body } = await supervisor.get(`${CASES}?limit=7`);
  expect(body.tiles).toEqual({ needs_decision: 3, overdue: 1, stuck: 1, total: 12 });
  expect(await listed(`cursor=${body.next_cursor}`)).toHaveLength(5);
  expect((await interviewer.get(`${CASES}?`)).status).toBe(403);
  expect((await interviewer.post(path(supervised.overdue, '/cancel'), { reason: 'x' })).status).toBe(403);
});

test('a duplicate or withdrawn case leaves every list and its coder, until that is undone', async () => {
  const { supervisor, interviewer, deathOf, path, queued, whereIs } = await start();
  const name = supervised.submitted;
  const [interview] = queued(name);
  if (!interview) throw new Error('not in the queue');
  expect(await whereIs(name)).toEqual(EVERYWHERE);
  const steps = [
    ['/duplicate', { duplicate_of: deathOf(supervised.coded).death_id, reason: '' }, '/reopen'],
    ['/consent-withdrawal', WITHDRAWAL, '/consent-withdrawal/undo'],
  ] as const;
  for (const [action, body, undo] of steps) {
    allocate(interview, { at: interview.completed_at, user_id: PRACTICE.coder.userId, role: 'coder' });
    await supervisor.post(path(name, action), body);
    expect(await whereIs(name)).toEqual(NOWHERE);
    await supervisor.post(path(name, undo), { reason: 'A mistake' });
    expect(await whereIs(name)).toEqual(EVERYWHERE);
  }
  await supervisor.post(path(name, '/consent-withdrawal'), WITHDRAWAL);
  expect((await interviewer.get(`/intake/drafts/${interview.draft_id}`)).status).toBe(404);
  expect((await supervisor.post(path(name, '/reopen'), { reason: 'x' })).body.code).toBe('conflict');
});

test('a coded duplicate waits for a data manager', async () => {
  const { server, supervisor, deathOf, path } = await start();
  const duplicate_of = deathOf(supervised.submitted).death_id;
  const marked = await supervisor.post(path(supervised.coded, '/duplicate'), { duplicate_of, reason: '' });
  expect(marked.body.case).toMatchObject({ state: 'submitted', pending_flag: 'duplicate' });
  const manager = await signIn(server, PRACTICE.administrator);
  const confirmed = await manager.post(path(supervised.coded, '/resolve-flag'), { confirm: true, reason: '' });
  expect(confirmed.body.case).toMatchObject({ state: 'duplicate', pending_flag: null });
});

test('the chosen interview is the one that is coded, and the other can be taken back', async () => {
  const { supervisor, path, queued } = await start();
  const name = supervised.twoInterviews;
  const [first] = queued(name);
  for (const reason_code of ['more_complete', 'switch_back']) {
    const [{ draft_id }] = (await supervisor.get(path(name))).body.candidates;
    await supervisor.post(path(name, '/choose-interview'), { draft_id, reason_code });
    expect(queued(name)).toMatchObject([{ draft_id }]);
    const again = await supervisor.post(path(name, '/choose-interview'), { draft_id, reason_code });
    expect(again.body.code).toBe('not_a_candidate');
  }
  expect(queued(name)).toEqual([first]);
});

test('a coded interview that is sent back can be revised, and then waits for a coder again', async () => {
  const { supervisor, interviewer, path, queued } = await start();
  const { draft_id, va_sid } = (await supervisor.get(path(supervised.coded))).body.edit_interview;
  const { envelope } = (await interviewer.get(`/intake/drafts/${draft_id}`)).body;
  const answers_json = JSON.stringify({ ...envelope.data, Id10018: 'Misal' });
  const { instrumentVersion, definitionSha256, definitionExtensions, updatedAt } = envelope;
  const revise = (reason_code = 'more_information') =>
    interviewer.post(`/intake/submissions/${encodeURIComponent(va_sid)}/revisions`, {
      reason_code,
      answers_json,
      answers_sha256: sha256(answers_json),
      completion: { valid: true, issues: [] },
      draft: {
        instrumentVersion,
        definitionSha256,
        definitionExtensions,
        completedAt: updatedAt,
        deviceClockAt: updatedAt,
      },
    });
  expect((await revise()).body.code).toBe('revision_locked');
  expect((await revise('supervisor_correction')).status).toBe(403);
  const reopen = `/intake/supervision/submissions/${encodeURIComponent(va_sid)}/reopen-for-revision`;
  await supervisor.post(reopen, { reason_code: 'new_information' });
  const { body } = await revise();
  expect(body).toMatchObject({ changed: true, workflow_state: 'ready_for_coding' });
  expect((await revise()).body).toEqual(body);
  expect(queued(supervised.coded)).toMatchObject([{ answers_json }]);
});
