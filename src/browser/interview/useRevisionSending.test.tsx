import { whoVa2022Instrument } from '@corvelle/quellform';
import type { UniversalWhoVaSession } from '@corvelle/quellform/browser';
import { act, renderHook } from '@testing-library/react';
import { RevisionMemoryStore } from '../../interview/revision/revisionMemoryStore';
import type { Answers, DraftEnvelope } from '../../model/draft';
import { answerRequestsWith } from '../../platform/http.node';
import type { OpenInterview } from './interviewLoading';
import type { DraftSaving } from './useDraftSaving';
import { useRevisionSending } from './useRevisionSending';

const COMPLETE = { valid: true, issues: [] } as never;

function openRevision(submitted: Answers) {
  const envelope = { id: 'd', data: submitted } as unknown as DraftEnvelope;
  const store = new RevisionMemoryStore(envelope);
  const sent: { reason: string; answers: Answers }[] = [];
  const server = { sent, held: submitted, losesReply: false, proxyPage: false, refusal: 0, code: '', onRequest() {} };
  const interviewOnServer = () => {
    const texts = { formVersion: '', instrumentId: '', instrumentVersion: '', currentSection: '' };
    const times = { createdAt: '', updatedAt: '' };
    const draft = { draft_id: 'd', project_id: 'P', site_id: 'S', va_sid: 'v', status: 'submitted' };
    return {
      draft: { ...draft, created_at: '', updated_at: '' },
      envelope: { id: 'd', schemaVersion: 1, ...texts, ...times, data: server.held },
      prefill: {},
      answers_sha256: null,
    };
  };
  answerRequestsWith(async (request) => {
    if (request.method === 'GET') return Response.json(interviewOnServer());
    if (server.refusal) return Response.json({ code: server.code }, { status: server.refusal });
    const { reason_code: reason, answers_json, answers_sha256 } = await request.json();
    server.held = JSON.parse(answers_json);
    sent.push({ reason, answers: server.held });
    server.onRequest();
    if (server.losesReply) throw new TypeError('Failed to fetch');
    if (server.proxyPage) return new Response('404 page not found', { status: 404 });
    const changed = true;
    const stored = { payload_version_id: 'p', outcome: 'completed', workflow_state: 'ready_for_coding' };
    return Response.json({ changed, va_sid: 'v', answers_sha256, ...stored });
  });
  onTestFinished(() => answerRequestsWith(null));

  const shown = { error: '', finished: false };
  const saving = {
    save: async () => {},
    attempt: (work: (isCurrent: () => boolean) => Promise<unknown>) => work(() => true),
    showError: (error: string) => Object.assign(shown, { error }),
    finish: () => Object.assign(shown, { finished: true }),
  } as unknown as DraftSaving;
  const answersInForm = () => (store.getCurrent() ?? envelope).data;
  const replaceData = (data: Answers) => store.save({ ...envelope, data });
  const session = {
    instrument: whoVa2022Instrument,
    locale: 'en',
    replaceData,
    get data() {
      return answersInForm();
    },
  };
  const interview = {
    bootstrap: { links: { intakeDrafts: '/drafts' } },
    revision: { ...interviewOnServer(), envelope },
    store,
    resolved: session,
  } as unknown as OpenInterview;
  const form = { current: session as unknown as UniversalWhoVaSession };
  const { result } = renderHook(() => useRevisionSending({ interview, saving, form, bySupervisor: false }));
  return {
    server,
    shown,
    revision: result,
    answer(changes: Answers): void {
      replaceData({ ...answersInForm(), ...changes });
      act(() => result.current.noteChange());
    },
    complete: () => act(() => result.current.send(COMPLETE, () => true).catch(() => {})),
  };
}

const DONE = { Id10013: 'yes', interview_outcome: 'completed', Id10481: '2026-01-05T10:00:00.000Z' };

test.each(['losesReply', 'proxyPage'] as const)(
  'what is changed after a lost reply is sent with the next completion (%s)',
  async (fault) => {
    const { server, shown, revision, answer, complete } = openRevision(DONE);
    act(() => revision.current.chooseReason('more_information'));
    server[fault] = true;
    answer({ age_adult: 88 });
    await complete();
    server[fault] = false;
    answer({ age_adult: 68, Id10481: 'stamped anew' });
    await complete();
    expect(shown).toEqual({ error: '', finished: true });
    expect(server.sent.map(({ answers }) => answers)).toEqual(
      [88, 88, 68].map((age_adult) => ({ ...DONE, age_adult })),
    );
  },
);

test.each([400, 413])('what was refused with %i can be corrected', async (status) => {
  const { server, shown, revision, answer, complete } = openRevision(DONE);
  act(() => revision.current.chooseReason('more_information'));
  server.refusal = status;
  answer({ age_adult: 88 });
  await complete();
  expect([revision.current.isPending, revision.current.wasDropped]).toEqual([false, true]);
  server.refusal = 0;
  answer({ age_adult: 68 });
  await complete();
  expect([shown.finished, server.sent.map(({ answers }) => answers.age_adult)]).toEqual([true, [68]]);
});

test('a finished interview that was received after all is not finished a second time', async () => {
  const { server, shown, revision, answer, complete } = openRevision({ interview_outcome: 'partially_completed' });
  act(() => revision.current.chooseReason('finish_partial'));
  server.losesReply = true;
  answer(DONE);
  await complete();
  server.losesReply = false;
  // An ended session says nothing of the revision.
  Object.assign(server, { refusal: 400, code: 'csrf_failed' });
  await complete();
  server.refusal = 0;
  answer({ Id10481: 'stamped anew' });
  await complete();
  expect([shown.finished, server.sent]).toEqual([true, Array(2).fill({ reason: 'finish_partial', answers: DONE })]);
});

test('answers that are changed while the revision is on its way are called unsaved', async () => {
  const { server, shown, revision, answer, complete } = openRevision(DONE);
  act(() => revision.current.chooseReason('more_information'));
  server.onRequest = () => answer({ age_adult: 68 });
  await complete();
  expect(shown).toEqual({ error: expect.stringMatching(/^This revision has unsaved changes/), finished: false });
});

test('a revision that gets through at last has nothing unsaved, however often "Complete" was pressed', async () => {
  const { server, shown, revision, answer, complete } = openRevision(DONE);
  act(() => revision.current.chooseReason('more_information'));
  server.losesReply = true;
  answer({ age_adult: 88 });
  await complete();
  answer({ Id10481: 'stamped anew' });
  await complete();
  server.losesReply = false;
  await act(() => revision.current.retry());
  expect(shown).toEqual({ error: '', finished: true });
});

test('a revision whose reply was lost is not sent again over a later correction', async () => {
  const { server, shown, revision, answer, complete } = openRevision(DONE);
  act(() => revision.current.chooseReason('more_information'));
  server.losesReply = true;
  answer({ age_adult: 88 });
  await complete();
  server.losesReply = false;
  server.held = { ...server.held, age_adult: 68, Id10017: 'Savita' };
  await complete();
  expect([shown.finished, server.sent.length]).toEqual([false, 1]);
  expect(shown.error).toMatch(/^This interview was corrected .*\n.*age in years/);
  await complete();
  expect([shown.finished, server.held]).toEqual([true, { ...DONE, age_adult: 88, Id10017: 'Savita' }]);
});
