// biome-ignore-all lint/correctness/useHookAtTopLevel: the store's methods are no hooks
import { PRACTICE } from '../../../practice-server/accounts';
import { t } from '../../language/i18n';
import { readDefinitionPin } from '../../model/draft';
import { serverEnvelope } from '../../sync/drafts/serverDrafts';
import { interviewErrorText } from './interviewTexts';
import { readKeptDraft } from './keptDrafts';
import { questionsWithoutFile, submitInterview, submittedParams } from './submission';
import { startTestDraft } from './testDraft';

async function start() {
  const draft = await startTestDraft();
  const patches: { sections: object }[] = [];
  draft.browser.onRequest = async (request) => request.method === 'PATCH' && patches.push(await request.clone().json());
  const refuse = (status: number, times = 1) =>
    draft.browser.server.misbehave({ method: 'PATCH', path: '*', status, times });
  return { ...draft, patches, refuse };
}

test('only changed sections travel, and what the server held is cleared by a null', async () => {
  const { open, record, patches, onServer } = await start();
  record.answers_json = JSON.stringify({ fever: 'yes', cough: 'no', device: 'phone' });
  const { write, loaded } = await open({ initialData: { name: 'Ramesh', fever: 'no' } });
  expect(loaded.data).toEqual({ name: 'Ramesh', fever: 'yes', cough: 'no', device: 'phone' });

  await write({ name: 'Ramesh', age: 61, fever: 'yes', cough: 'no' });
  await write({ name: 'Ramesh', age: 61, fever: 'yes', cough: 'no' });
  await write({ name: 'Ramesh', fever: 'yes' });
  expect(patches.map(({ sections }) => sections)).toEqual([
    { deceased: { name: 'Ramesh', age: 61 }, _other: { device: 'phone' } },
    { deceased: { name: 'Ramesh' }, signs: { fever: 'yes', cough: null } },
  ]);
  expect(onServer()).toEqual({ name: 'Ramesh', fever: 'yes', device: 'phone' });
});

test('a language chosen before the form opens is kept, and costs no answer that is known beforehand', async () => {
  const { id, open, record } = await start();
  const initial = { initialData: { name: 'Ramesh' }, initialDataVersion: record.updated_at };
  const { store } = await open({ locale: 'en', ...initial });
  store.setLocaleMetadata('hi', 3);
  await store.saveLanguage();
  expect(record.form).toMatchObject({ locale: 'hi', translation_version: 3 });
  expect((await store.load(id)).data).toEqual({ name: 'Ramesh' });
});

test('a phone can take over what the browser has saved', async () => {
  const { id, open } = await start();
  await (await open({ locale: 'hi', translationVersion: 2 })).write({ age: 61 });
  expect(serverEnvelope((await open()).loaded, id)).toMatchObject({
    data: { age: 61 },
    locale: 'hi',
    currentSection: 'consent',
  });
});

test('saves of one turn share a write, and those made during it share the next', async () => {
  const { browser, open, onServer } = await start();
  const { store, loaded } = await open();
  const save = (age: number) => store.save({ ...loaded, data: { age } }).then(() => onServer().age);
  let during: Promise<unknown>[] | undefined;
  let writes = 0;
  browser.onRequest = () => {
    writes += 1;
    during ??= [save(4), save(5)];
  };
  expect(await Promise.all([save(1), save(2), save(3)])).toEqual([3, 3, 3]);
  expect([await Promise.all(during ?? []), writes]).toEqual([[5, 5], 2]);
});

test.each([
  [401, 'signed out'],
  [403, 'held'],
  [422, 'held'],
  [408, 'retried'],
  [429, 'retried'],
  [503, 'retried'],
])('a save answered with %i is %s, and kept in the tab unless it is retried', async (status, outcome) => {
  const { browser, open, refuse } = await start();
  const { store, write } = await open();
  refuse(status);
  await expect(write({ age: 61 })).rejects.toMatchObject({ status });
  expect(store.isSignedOut() ? 'signed out' : store.isSaveHeld() ? 'held' : 'retried').toBe(outcome);
  expect((await open()).loaded.data).toEqual(outcome === 'retried' ? {} : { age: 61 });
  await (outcome === 'signed out' ? store.resume() : store.retrySave());
  expect([(await open()).loaded.data, browser.kept.size]).toEqual([{ age: 61 }, 0]);
});

test.each([
  ['a proxy says that the interview is not there', { proxyPage: true, status: 404 }, undefined],
  ['the server is under maintenance', { status: 403, code: 'maintenance' }, { age: 61 }],
])('a save is retried while %s', async (_, rule, kept) => {
  const { browser, id, open } = await start();
  const { store, loaded, write } = await open();
  browser.server.misbehave({ method: 'PATCH', path: '*', ...rule });
  await expect(write({ age: 60 })).rejects.toMatchObject({ status: rule.status });
  // A page that is being closed hears of no reply.
  const last = store.save({ ...loaded, data: { age: 61 } });
  expect([store.isSaveHeld(), readKeptDraft(id)?.data]).toEqual([false, kept]);
  await last;
});

test('an answer that was cleared while signed out stays cleared after a reload', async () => {
  const { browser, open, record, onServer } = await start();
  record.answers_json = JSON.stringify({ name: 'Ramesh', fever: 'yes', device: 'phone' });
  const { write } = await open();
  browser.endSession();
  await expect(write({ name: 'Ramesh' })).rejects.toMatchObject({ status: 401 });
  await browser.signIn();
  const reloaded = await open();
  await reloaded.write(reloaded.loaded.data);
  expect([reloaded.loaded.data, onServer()]).toEqual(Array(2).fill({ name: 'Ramesh', device: 'phone' }));
});

test('retries wait twice as long each time up to a minute, and not at all once the browser is online', async () => {
  const { browser, open, onServer } = await start();
  const { store, loaded, write } = await open();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  browser.offline = true;
  await expect(write({ age: 61 })).rejects.toThrow(TypeError);
  // The form's timed save of the same answers must not defeat the back-off.
  await expect(store.save({ ...loaded, data: { age: 61 } })).rejects.toThrow(TypeError);
  const waits: number[] = [];
  for (let round = 0; round < 7; round += 1) {
    const before = Date.now();
    await vi.advanceTimersToNextTimerAsync();
    waits.push(Date.now() - before);
  }
  expect(waits).toEqual([2000, 4000, 8000, 16_000, 32_000, 60_000, 60_000]);
  browser.goOnline();
  await store.flush();
  expect(onServer()).toEqual({ age: 61 });
});

test('an answer that is taken back after a lost reply does not count as saved', async () => {
  const { browser, open, onServer } = await start();
  const { store, write } = await open();
  await write({ name: 'Ramesh' });
  browser.server.misbehave({ method: 'PATCH', path: '*', drop: 'after' });
  await expect(write({ name: 'Ramesh', age: 61 })).rejects.toThrow(TypeError);
  await write({ name: 'Ramesh' });
  expect([onServer(), store.isSaveHeld()]).toEqual([{ name: 'Ramesh' }, false]);
});

test('looking through an interview writes nothing, and the next answer brings what waited', async () => {
  const { open, record, patches, onServer, refuse } = await start();
  const answers = { fever: 'yes', name: 'Ramesh', photo: { uri: 'vir-ur-attachment:a', id: 'a' } };
  record.answers_json = JSON.stringify({ ...answers, device: 'phone' });
  const before = record.updated_at;
  const { store, loaded } = await open({ initialData: { Id10013: 'yes' } });
  // The form drops what it has no question for, adds its calculations and has an order of its own.
  const opened = {
    age: 61,
    photo: { id: 'a', uri: 'vir-ur-attachment:a' },
    name: 'Ramesh',
    Id10013: 'yes',
    fever: 'yes',
  };
  expect(store.noteOpened(opened)).toBe(true);
  for (const currentSection of ['deceased', 'signs', 'review'])
    await store.save({ ...loaded, currentSection, data: opened });
  // The form suggests it on the page of the narrative.
  await store.save({ ...loaded, data: { ...opened, narr_language: 'english' } });
  store.setLocaleMetadata('hi', 3);
  await store.saveLanguage();
  expect([patches, record.updated_at]).toEqual([[], before]);

  await store.save({ ...loaded, data: { ...opened, narr_language: 'hindi' } });
  expect(onServer().narr_language).toBe('hindi');
  await store.save({ ...loaded, data: opened });

  refuse(503);
  const changed = store.save({ ...loaded, data: { ...opened, cough: 'no' } });
  await expect(changed).rejects.toMatchObject({ status: 503 });
  // Taken back, but the server may have it.
  await store.save({ ...loaded, data: opened });
  expect(onServer()).toEqual({ ...answers, age: 61, Id10013: 'yes', device: 'phone' });
  expect(record.form.workflowTimelineV1).toMatchObject(
    ['interview_started', 'questionnaire_midpoint', 'review_opened'].map((event) => ({ event })),
  );
  expect(record.form).toMatchObject({ locale: 'hi', translation_version: 3 });
});

test('a language of the narrative that the form has not suggested is saved, though nothing else was answered', async () => {
  const { open, record, onServer } = await start();
  record.answers_json = JSON.stringify({ name: 'Ramesh' });
  const { store, loaded } = await open({ locale: 'en' });
  store.noteOpened(loaded.data);
  await store.save({ ...loaded, data: { name: 'Ramesh', narr_language: 'hindi' } });
  expect(onServer()).toEqual({ name: 'Ramesh', narr_language: 'hindi' });
});

test.each([
  ['the page', false],
  ['a reload after the session has ended', true],
])('a write whose reply was lost is no conflict for %s, but what another tab writes then is', async (_, reloads) => {
  const { browser, open, onServer } = await start();
  let tab = await open();
  for (const age of [60, 61]) {
    browser.server.misbehave({ method: 'PATCH', path: '*', drop: age === 60 ? 'after' : 'before' });
    await expect(tab.write({ age })).rejects.toThrow(TypeError);
  }
  if (reloads) {
    browser.endSession();
    await expect(tab.write({ age: 62 })).rejects.toMatchObject({ status: 401 });
    await browser.signIn();
    tab = await open();
    expect([tab.loaded.data, tab.store.overtakenAnswers()]).toEqual([{ age: 62 }, undefined]);
  }
  await tab.write({ age: 62, fever: 'yes' });
  expect(onServer()).toEqual({ age: 62, fever: 'yes' });

  browser.server.misbehave({ method: 'PATCH', path: '*', drop: 'after' });
  await expect(tab.write({ age: 63 })).rejects.toThrow(TypeError);
  await (await open()).write({ age: 63, cough: 'yes' });
  await expect(tab.write({ age: 64 })).rejects.toMatchObject({ code: 'draft_stale' });
  expect(onServer()).toEqual({ age: 63, cough: 'yes' });
});

test('a write that the browser sent again by itself, as it does when a connection breaks, is no conflict', async () => {
  const { browser, open, onServer } = await start();
  const { store, write } = await open();
  const breakConnection = () => {
    browser.onRequest = (request) => {
      browser.onRequest = undefined;
      return browser.server.fetch(request.clone());
    };
  };
  breakConnection();
  await write({ age: 61 });
  await (await open()).write({ fever: 'yes' });
  await expect(write({ age: 62 })).rejects.toMatchObject({ code: 'draft_stale' });
  breakConnection();
  await store.useMyAnswers();
  expect(onServer()).toEqual({ age: 62 });
});

test('answers are not sent under the sign-in of somebody else', async () => {
  const { browser, open, onServer, patches } = await start();
  const { store, write } = await open();
  browser.endSession();
  await expect(write({ age: 61 })).rejects.toMatchObject({ status: 401 });
  await browser.signIn(PRACTICE.colleague);
  await expect(store.resume()).rejects.toMatchObject({ status: 401 });
  expect([store.isSignedOut(), patches.length]).toEqual([true, 1]);
  await browser.signIn();
  await store.resume();
  expect(onServer()).toEqual({ age: 61 });
});

test.each([
  ['mine', { age: 61 }],
  ['newer', { fever: 'yes' }],
  ['mine, after a reload', { age: 61 }],
  ['newer, after a reload', { fever: 'yes' }],
])('overtaken by another tab, the user keeps %s', async (choice, expected) => {
  const { browser, open, onServer } = await start();
  const [tab, other] = [await open(), await open()];
  await other.write({ fever: 'yes' });
  await expect(tab.write({ age: 61 })).rejects.toMatchObject({ code: 'draft_stale' });
  expect(tab.store.heldStaleChange()?.change).toMatchObject({ via: 'browser', by_you: true });
  if (choice.includes('reload')) {
    const { store, loaded } = await open();
    expect([loaded.data, store.overtakenAnswers()?.via]).toEqual([{ fever: 'yes' }, 'browser']);
    await (choice.startsWith('mine') ? store.useOvertakenAnswers() : store.discardOvertakenAnswers());
  } else if (choice === 'mine') {
    await tab.store.useMyAnswers();
  } else {
    tab.store.keepNewerVersion();
    await tab.write({ age: 62 });
  }
  expect([onServer(), browser.kept.size]).toEqual([expected, 0]);
});

test('the user chooses also where the server does not say what has overtaken the kept answers', async () => {
  const { browser, open, onServer } = await start();
  const [tab, other] = [await open(), await open()];
  await other.write({ fever: 'yes' });
  const { fetch } = browser.server;
  browser.server.fetch = async (request) => {
    const reply = await fetch(request);
    return Response.json({ ...(await reply.json()), last_change: undefined }, reply);
  };
  await expect(tab.write({ age: 61 })).rejects.toMatchObject({ code: 'draft_stale' });
  const { store } = await open();
  await store.useOvertakenAnswers();
  expect([onServer(), browser.kept.size]).toEqual([{ age: 61 }, 0]);
});

test('a refusal waits for its confirmation, then leaves nothing else and cannot be overwritten', async () => {
  const { browser, open, record, onServer } = await start();
  record.answers_json = JSON.stringify({ name: 'Ramesh', device: 'phone' });
  const [tab, other] = [await open(), await open()];
  const refused = { name: 'Ramesh', Id10013: 'no' };
  tab.store.holdNo(true);
  await tab.write(refused);
  expect(onServer()).not.toHaveProperty('Id10013');
  await tab.store.refuse();
  expect(onServer()).toEqual({ Id10013: 'no' });

  await expect(other.write({ name: 'Ramesh', age: 61 })).rejects.toMatchObject({ code: 'draft_stale' });
  await expect(other.store.useMyAnswers()).rejects.toThrow('No stale save');
  expect([(await open()).store.overtakenAnswers(), browser.kept.size]).toEqual([undefined, 0]);
});

test('consent that is refused on the notice takes the answers from the server', async () => {
  const { open, record, onServer } = await start();
  record.answers_json = JSON.stringify({ Id10013: 'yes', name: 'Ramesh', device: 'phone' });
  const { store } = await open();
  record.updated_at = new Date().toISOString();
  await store.emptyRefused();
  expect(onServer()).toEqual({ Id10013: 'yes' });
  store.setLocaleMetadata('hi', 3);
  await store.saveLanguage();
  await store.resumeAfterConsentGrant();
  expect(record.form).toMatchObject({ locale: 'hi', translation_version: 3 });
  expect((await open({ initialData: { name: 'Ramesh' } })).loaded.data).toEqual({ Id10013: 'yes', name: 'Ramesh' });
});

test('a confirmed refusal is unsaved work until the server has it, and survives a reload while signed out', async () => {
  const { browser, open, record, onServer } = await start();
  record.answers_json = JSON.stringify({ Id10013: 'yes', name: 'Ramesh' });
  const { store } = await open();
  browser.offline = true;
  await expect(store.refuse()).rejects.toThrow(TypeError);
  expect([store.refusal(), onServer()]).toEqual(['unsaved', { Id10013: 'yes', name: 'Ramesh' }]);
  browser.offline = false;
  browser.endSession();
  await expect(store.flush()).rejects.toMatchObject({ status: 401 });

  await browser.signIn();
  const reloaded = await open();
  expect([reloaded.loaded.data, reloaded.store.refusal()]).toEqual([{ Id10013: 'no' }, 'unsaved']);
  await reloaded.store.flush();
  expect([reloaded.store.refusal(), onServer()]).toEqual(['saved', { Id10013: 'no' }]);
});

test.each([
  ['initial', { name: 'Ramesh' }],
  // Without the name, which was cleared.
  ['kept', { age: 61 }],
])('pinning a draft at load keeps the %s answers for the second load', async (kind, expected) => {
  const { open, record, refuse, id } = await start();
  const definitionPin = readDefinitionPin((await open()).loaded);
  record.saved_by = 'a phone';
  if (kind === 'kept') {
    refuse(401);
    await expect((await open()).write({ age: 61 })).rejects.toThrow();
  }
  const onSaveAcknowledged = vi.fn();
  const initial = { initialData: { name: 'Ramesh' }, initialDataVersion: record.updated_at };
  const { store, loaded } = await open({ definitionPin, onSaveAcknowledged, ...initial });
  expect(readDefinitionPin(record.form)).toEqual(definitionPin);
  expect([loaded.data, (await store.load(id)).data]).toEqual(Array(2).fill(expected));
  expect(onSaveAcknowledged).not.toHaveBeenCalled();
});

type Draft = Awaited<ReturnType<typeof start>>;

const submitFrom =
  ({ browser, id }: Draft) =>
  ({ store, write }: Awaited<ReturnType<Draft['open']>>, age: number, waiting = 0) =>
    submitInterview(
      {
        bootstrap: browser.bootstrap,
        draftId: id,
        server: store,
        save: () => write({ age }),
        sendAttachments: async () => waiting,
      },
      { valid: true, issues: [], data: { age } },
    ).then((outcome) => ('reply' in outcome ? submittedParams(outcome.reply) : outcome));

test('a submission does not replace what another tab saves at the same moment', async () => {
  const draft = await start();
  const { browser, open, onServer } = draft;
  browser.onRequest = async ({ url }) => {
    if (!url.endsWith('/submit')) return;
    browser.onRequest = undefined;
    await (await open()).write({ age: 62, fever: 'yes' });
  };
  await expect(submitFrom(draft)(await open(), 61)).rejects.toMatchObject({ code: 'draft_stale' });
  expect([onServer(), browser.server.state.interviews.size]).toEqual([{ age: 62, fever: 'yes' }, 0]);
});

test('a submission waits for its files, and goes through when another tab has submitted the draft', async () => {
  const draft = await start();
  const { browser, open } = draft;
  const submit = submitFrom(draft);
  const [tab, other] = [await open(), await open()];
  expect([await submit(other, 60, 2), browser.server.state.interviews.size]).toEqual([{ waiting: 2 }, 0]);
  const submitted = await submit(other, 60);
  expect(submitted).toEqual({ submitted: '1', submittedId: expect.stringMatching(/^RIVER-/) });
  expect(await submit(tab, 61)).toEqual(submitted);
  expect([...browser.server.state.interviews.values()].map(({ answers_json }) => answers_json)).toEqual(['{"age":61}']);
  expect(browser.kept.size).toBe(0);
});

test('an interview that was corrected and submitted elsewhere is not submitted again as it was before', async () => {
  const draft = await start();
  const submit = submitFrom(draft);
  const tab = await draft.open({ ends: ['end'] });
  await tab.write({ age: 60 });
  await submit(await draft.open(), 61);
  const ending = { ...tab, write: (answers: object) => tab.write({ ...answers, end: 'now' }) };
  for (const _ of [1, 2]) await expect(submit(ending, 60)).rejects.toMatchObject({ code: 'draft_submitted' });
  expect(draft.onServer()).toEqual({ age: 61 });
});

test('a late answer in an open tab takes back no correction that was submitted elsewhere', async () => {
  const draft = await start();
  const tab = await draft.open();
  await tab.write({ age: 60 });
  await submitFrom(draft)(await draft.open(), 61);
  const answering = { ...tab, write: () => tab.write({ age: 60, fever: 'yes' }) };
  await expect(submitFrom(draft)(answering, 60)).rejects.toMatchObject({ code: 'draft_submitted' });
  expect(draft.onServer()).toEqual({ age: 61 });
});

test('a submission whose reply was lost is repeated on what the server has since', async () => {
  const draft = await start();
  const { browser, open, record } = draft;
  const tab = await open();
  browser.server.misbehave({ path: '*/submit', drop: 'after' });
  await expect(submitFrom(draft)(tab, 61)).rejects.toThrow(TypeError);
  browser.onRequest = async (request) => {
    if (!request.url.endsWith('/submit')) return;
    const { if_updated_at } = await request.clone().json();
    if (if_updated_at !== record.updated_at) {
      browser.server.misbehave({ path: '*/submit', status: 409, code: 'draft_stale' });
    }
  };
  expect(await submitFrom(draft)(tab, 61)).toMatchObject({ submitted: '1' });
});

test('a save after another tab has submitted the draft says so', async () => {
  const draft = await start();
  const errors: unknown[] = [];
  const tab = await draft.open({ onError: (error) => errors.push(error) });
  await submitFrom(draft)(await draft.open(), 60);
  draft.refuse(409);
  await expect(tab.write({ age: 61 })).rejects.toThrow();
  expect(errors.map((error) => interviewErrorText(error))).toEqual([t('interviewAlreadySubmitted')]);
});

test('a submission says that its case was closed', async () => {
  const draft = await start();
  draft.browser.server.misbehave({ path: '*/submit', status: 409, code: 'case_closed' });
  const refusal = await submitFrom(draft)(await draft.open(), 61).catch((error) => error);
  expect(interviewErrorText(refusal)).toBe(t('interviewCaseClosed'));
});

test('a submission that lacks a file names its question', async () => {
  const { browser, id, open } = await start();
  const { store, write } = await open();
  const fileId = '7d0a3c52-6a51-4a0e-9c5c-2b7f6d1c9e10';
  const data = { age: 61, photo: { id: fileId, uri: `vir-ur-attachment:${fileId}` } };
  const { bootstrap } = browser;
  const submission = { bootstrap, draftId: id, server: store, save: () => write(data), sendAttachments: async () => 0 };
  const refused = submitInterview(submission, { valid: true, issues: [], data });
  await expect(refused).rejects.toMatchObject({ code: 'attachments_pending' });
  expect(await questionsWithoutFile(bootstrap, id, data)).toEqual(['photo']);
});
