// Following up a death on a phone with a real store, against the practice server.
import { PRACTICE } from '../../../practice-server/accounts';
import type { CaseDetail } from '../../model/cases';
import { randomUUID } from '../../platform/crypto';
import { answerRequestsWith } from '../../platform/http.node';
import { queueAction } from '../../store/cases/caseActions';
import { listCases } from '../../store/cases/cases';
import { localToday } from '../../store/cases/registrationRules';
import { saveRegistration } from '../../store/cases/registrations';
import { countDrafts } from '../../store/drafts/draftLists';
import { refreshCases } from '../../sync/reference/caseList';
import { refreshAuthorizedProjectDefinitions } from '../../sync/reference/projectDefinitions';
import { refreshReferenceData } from '../../sync/reference/referenceData';
import { syncDrafts } from '../../sync/sync';
import { uploadQueuedWork } from '../../sync/upload/uploadQueue';
import { signInTestInterviewer } from '../../testing/testInterviewer';
import { answerInterview, openInterview } from '../../testing/testLoading';
import { queueDeath } from '../../testing/testWork';
import {
  type ActionForm,
  actionContent,
  type CaseRecords,
  canFollowUp,
  canStart,
  countsAsSent,
  isBegunElsewhere,
} from './caseActionRules';
import { loadCase } from './caseLoading';

/**
 * Checks the rules first, as tables of small records and forms, then plays whole journeys through
 * the store, the upload queue and loadCase. Each journey signs in, fills the phone with reference
 * data and brings a death to the server, then changes how requests are answered and loads the case
 * again. The order matters: a death has no server id until its registration has been uploaded, and
 * the phone can only fall back on copies it stored earlier.
 */
const { projectId, siteId } = PRACTICE.projects.flat;

/**
 * An empty prefill is there by default because canStart asks for one when there is no draft; a row
 * can take it away through `more`.
 */
const found = (state: string, more: Partial<CaseDetail> = {}): CaseRecords => ({
  found: { state, prefill: {}, ...more } as CaseDetail,
});
const registration = (state: 'pending' | 'needs_edit') => ({ registration: { state } }) as CaseRecords;

// Starting and following up are independent: a case in progress allows only the first, a
// registered one without prefill only the second. A refused death can be started until a complete
// interview is known, from the case itself or from the submitted list.
test.each<[CaseRecords, start: boolean, followUp: boolean]>([
  [found('registered'), true, true],
  [found('in_progress'), true, false],
  [found('refused'), true, false],
  [{ ...found('refused'), submittedElsewhere: true }, false, false],
  [found('refused', { other_complete_interview: true }), false, false],
  [found('submitted'), false, false],
  [found('registered', { prefill: undefined }), false, true],
  [registration('pending'), true, true],
  [registration('needs_edit'), false, false],
])('what may be done about %j', (records, start, followUp) => {
  expect([canStart(records), canFollowUp(records)]).toEqual([start, followUp]);
  // The row with other_complete_interview proves the same without this check: the plain refused
  // row may start, so only countsAsSent can make the difference.
  if (records.submittedElsewhere) expect(countsAsSent(records)).toBe(true);
});

const NOW = new Date(2026, 0, 15, 12);
/**
 * Date carries surplus days over, so 366 days ahead is 16 January 2027. Noon keeps a clock change
 * from moving the day.
 */
const daysAhead = (days: number) => localToday(new Date(2026, 0, 15 + days, 12));

// A visit is set for 9:00 local time and may lie from one day back to 366 days ahead. Seen from
// noon, today is 3 hours past and passes, while yesterday is 27 hours past and fails. Day 366
// falls 3 hours inside the limit, day 367 falls 21 hours outside it.
test.each<[Partial<ActionForm>, unknown]>([
  [{ date: '' }, 'errVisitDate'],
  [{ date: '2026-02-30' }, 'errVisitDate'],
  [{ date: daysAhead(0) }, { next_visit_at: new Date(2026, 0, 15, 9).toISOString() }],
  [{ date: daysAhead(-1) }, 'errVisitDate'],
  [{ date: daysAhead(366) }, { next_visit_at: new Date(2026, 0, 381, 9).toISOString() }],
  [{ date: daysAhead(367) }, 'errVisitDate'],
  [{ kind: 'attempt', date: '' }, 'errRequired'],
  [{ kind: 'attempt', date: '', outcome: 'moved' }, { outcome: 'moved' }],
  [{ kind: 'attempt', date: daysAhead(3), outcome: 'refused' }, { outcome: 'refused' }],
])('%j gives %j', (form, expected) => {
  const content = actionContent({ kind: 'visit', date: '', ...form }, NOW.getTime());
  expect(typeof content === 'string' ? content : content.body).toEqual(expected);
});

test('a server that does not answer holds nobody up who could go on without it', async () => {
  const { db, userId, end } = await signInTestInterviewer();
  await refreshReferenceData(userId, db, { force: true });
  await refreshAuthorizedProjectDefinitions(userId, db);
  await queueDeath(db);
  await uploadQueuedWork(userId, db);
  const [death] = await listCases(db);
  const params = { projectId, deathId: death?.death_id ?? '' };
  // Replaced only after the uploads, which need a working clock. Promises and Date stay real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // The request never settles, but moves the fake clock on by ten seconds, so a wait for the
  // server runs out without real waiting.
  answerRequestsWith(() => new Promise(() => vi.advanceTimersByTime(10_000)));
  expect((await loadCase(userId, db, params)).found).toMatchObject({ death_id: death?.death_id });
  const account = { user_id: userId, name: 'Asha Namuna' };
  const { draftId, interview } = await openInterview(db, account, undefined, params);
  if (interview) await answerInterview(interview, draftId, { Id10017: 'Kamala' });
  expect((await loadCase(userId, db, params)).draft).toMatchObject({ id: draftId });
  expect((await openInterview(db, account, draftId, params)).interview).toBeDefined();
  // A fake timer fires only when it is advanced, so the real ones return before the clean-up.
  vi.useRealTimers();
  await end();
});

test('an interview begun on another device waits for the server, its death does not', async () => {
  const { db, userId, server, end } = await signInTestInterviewer();
  await refreshReferenceData(userId, db, { force: true });
  await refreshAuthorizedProjectDefinitions(userId, db);
  await queueDeath(db);
  await uploadQueuedWork(userId, db);
  const [death] = await listCases(db);
  const params = { projectId, deathId: death?.death_id ?? '' };
  const account = { user_id: userId, name: 'Asha Namuna' };
  const { draftId, interview } = await openInterview(db, account, undefined, params);
  if (interview) await answerInterview(interview, draftId, { Id10013: 'yes', Id10017: 'Kamala' });
  await syncDrafts(userId, db, [projectId]);
  // The other device has it; this one has only the case.
  await db.runAsync('DELETE FROM drafts', []);
  // Must follow syncDrafts: the phone's copy of the case then carries my_draft_id, which
  // isBegunElsewhere reads while the server is away.
  await refreshCases(userId, db);

  // Both answers count as out of reach, so loadCase falls back on the stored case instead of
  // throwing.
  for (const status of [502, 429]) {
    answerRequestsWith(async () => Response.json({}, { status }));
    const away = await loadCase(userId, db, params);
    expect(away).toMatchObject({ found: { deceased: { name: 'Kamala Misal' } }, draft: null });
    expect(isBegunElsewhere(away)).toBe(true);
    await expect(openInterview(db, account, undefined, params)).rejects.toThrow();
    // The failed opening must leave no empty draft behind, or a second interview would stand
    // beside the one on the server.
    expect(await countDrafts(db)).toBe(0);
  }

  answerRequestsWith(async (request) => server.fetch(request));
  const back = await loadCase(userId, db, params);
  expect([back.draft?.server_draft_id, isBegunElsewhere(back)]).toEqual([back.found?.my_draft_id, false]);
  await end();
});

test('without a network the phone shows its own copy and keeps contacts and visits until they can be sent', async () => {
  const { db, userId, server, end } = await signInTestInterviewer();
  const connect = (connected: boolean) =>
    answerRequestsWith(async (request) => {
      // fetch rejects with a TypeError when there is no connection, so this looks the same to the
      // code under test.
      if (!connected) throw new TypeError('Network request failed');
      return server.fetch(request);
    });
  try {
    await refreshReferenceData(userId, db, { force: true });
    const clientDeathId = randomUUID();
    const fields = { deceased_name: 'Radha Bai', deceased_sex: 'female', date_of_death: '2026-01-05', age_years: '70' };
    const place = { project_id: projectId, site_id: siteId };
    await saveRegistration(db, { client_death_id: clientDeathId, ...place, fields });
    connect(false);
    const attempt = { kind: 'attempt', body: { outcome: 'no_answer' } } as const;
    await queueAction(db, {
      ...attempt,
      client_id: randomUUID(),
      project_id: projectId,
      client_death_id: clientDeathId,
    });
    // With only a clientDeathId, loadCase reads the store alone and asks the server for nothing.
    expect(await loadCase(userId, db, { clientDeathId })).toMatchObject({
      registration: { state: 'pending' },
      actions: [attempt],
    });

    connect(true);
    // One upload sends both the registration and the contact queued under its client id; the state
    // not_reachable below shows that the contact reached the right death.
    expect(await uploadQueuedWork(userId, db)).toMatchObject({ failed: 0 });
    const [death] = [...server.state.deaths.values()];
    const deathId = death?.death_id ?? '';
    expect(death?.state).toBe('not_reachable');
    expect((await loadCase(userId, db, { clientDeathId })).sentAs).toMatchObject({ death_id: deathId });

    connect(false);
    const visit = { kind: 'visit', body: { next_visit_at: '2026-02-01T03:30:00.000Z' } } as const;
    await queueAction(db, { ...visit, client_id: randomUUID(), project_id: projectId, death_id: deathId });
    expect(await loadCase(userId, db, { deathId, projectId })).toMatchObject({
      found: { deceased: { name: 'Radha Bai' } },
      actions: [visit],
    });
    // There is no stored copy of an unknown death to fall back on, so the network error comes
    // through unchanged.
    await expect(loadCase(userId, db, { deathId: randomUUID() })).rejects.toThrow(TypeError);
    connect(true);
    await uploadQueuedWork(userId, db);
    const sent = await loadCase(userId, db, { deathId });
    expect([sent.found?.state, sent.actions]).toEqual(['scheduled', []]);
  } finally {
    await end();
  }
});
