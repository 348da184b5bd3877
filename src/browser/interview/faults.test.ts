// biome-ignore-all lint/correctness/useHookAtTopLevel: the store's methods are no hooks
// A browser interview under injected faults: no answer and no file may be lost without the user having been told.
import type { Misbehaviour } from '../../../practice-server/misbehave';
import type { Answers } from '../../model/draft';
import { sha256Hex } from '../../platform/crypto';
import { memoryBacking } from '../../testing/testBrowser';
import { createRandom, faultSeeds, withFakeTime } from '../../testing/testFaults';
import { createBuffer } from '../attachments/uploadBuffer';
import { clientUploadFetch, createUploader } from '../attachments/uploader';
import { submitInterview } from './submission';
import { startTestDraft } from './testDraft';

const STEPS = 60;
const MOST_FILES = 20;
const QUESTIONS = ['name', 'age', 'fever', 'cough'];
const FAULTS: Omit<Misbehaviour, 'path'>[] = [
  { drop: 'before' },
  { drop: 'after' },
  { proxyPage: true },
  ...[408, 429, 500, 503].map((status) => ({ status })),
  { status: 409, code: 'conflict' },
];

const ignore = () => {};

withFakeTime();

test.each(faultSeeds)('seed %i: every answer and file reaches the server', async (seed) => {
  const random = createRandom(seed);
  const { browser, id, open, onServer, record } = await startTestDraft();
  const { csrf, links, user } = browser.bootstrap;
  const backing = memoryBacking();
  /** SHA-256 by attachment id. */
  const files = new Map<string, string>();
  let injecting = false;
  let losesReplies = false;
  let isSignedIn = true;
  browser.onRequest = async (request) => {
    const { method } = request;
    const isLost = losesReplies && method === 'PATCH';
    // When a connection breaks a browser may send the request again by itself.
    if (isLost && random() < 0.3) await browser.server.fetch(request.clone());
    else if (isLost) browser.server.misbehave({ method, path: '*', drop: random.pick(['after', 'before']) });
    else if (injecting && random() < 0.3) browser.server.misbehave({ method, path: '*', ...random.pick(FAULTS) });
  };

  async function openPage() {
    const buffer = createBuffer({ userId: user.user_id, draftId: id, backing });
    const uploader = createUploader({
      buffer,
      apiBase: (draftId) => `${links.intakeDrafts}/${draftId}`,
      csrf: () => csrf.token,
      fetchImpl: clientUploadFetch(csrf),
      isOnline: () => !browser.offline,
    });
    return { ...(await open()), buffer, uploader };
  }
  let page = await openPage();
  /** What the form shows. */
  let answers: Answers = {};
  let isOvertaken = false;

  /** A save that reports success has put exactly these answers on the server, unless another tab wrote since. */
  async function save(): Promise<boolean> {
    const saved = await page.write(answers).then(() => true, ignore);
    if (saved && !isOvertaken) expect(onServer()).toEqual(answers);
    return saved === true;
  }

  async function calm(): Promise<void> {
    injecting = false;
    browser.offline = false;
    if (!isSignedIn) await browser.signIn();
    isSignedIn = true;
  }

  /** Answers the store's prompts in favour of this tab's answers. */
  async function answerPrompt(): Promise<void> {
    const { store } = page;
    if (store.isSignedOut()) return store.resume();
    if (!store.heldStaleChange()) return store.retrySave();
    await store.useMyAnswers();
    isOvertaken = false;
  }

  async function reload(): Promise<void> {
    const isKept = !(await save()) && (page.store.isSignedOut() || page.store.isSaveHeld());
    // Answers that wait for the network are in memory only: the user heeds the browser's warning and stays.
    if (!isKept && !(await save())) return;
    page.store.dispose();
    page.uploader.stop();
    await page.uploader.flush();
    await calm();
    // Files that still wait are left to the next page, which has only what is stored to read them with.
    page = await openPage();
    if (page.store.overtakenAnswers()) {
      await page.store.useOvertakenAnswers();
      page = await openPage();
    }
    // Saved answers may have been overwritten by the other tab, which had read them; kept ones never are.
    if (isKept || !isOvertaken) expect(page.loaded.data).toEqual(answers);
    answers = page.loaded.data;
    isOvertaken = false;
  }

  const actions: [weight: number, act: () => unknown][] = [
    [8, () => answer(random.below(100))],
    [2, () => answer(undefined)],
    [3, answerDuringSave],
    [3, typeWhileRepliesAreLost],
    [2, attach],
    [3, () => answerPrompt().catch(ignore)],
    [2, () => vi.advanceTimersByTimeAsync(random.pick([2000, 60_000])).then(settle)],
    [2, reload],
    [1, () => (browser.offline = true)],
    [2, () => Promise.resolve(browser.goOnline()).then(settle)],
    [1, endSession],
    [2, calm],
    [1, writeElsewhere],
  ];
  function settle() {
    return Promise.allSettled([page.store.flush(), page.uploader.flush()]);
  }
  function answer(value: number | undefined) {
    const name = random.pick(QUESTIONS);
    const { [name]: _, ...others } = answers;
    answers = value === undefined ? others : { ...answers, [name]: value };
    return save();
  }
  /** Answered while the save before it is on its way. */
  async function answerDuringSave() {
    const earlier = page.write({ ...answers, [random.pick(QUESTIONS)]: -1 }).catch(ignore);
    await answer(random.below(100));
    await earlier;
  }
  /** The server stores some of these saves, and the tab learns of none. */
  async function typeWhileRepliesAreLost() {
    losesReplies = true;
    for (let left = 1 + random.below(4); left > 0; left -= 1) {
      await answer(random() < 0.8 ? random.below(100) : undefined);
    }
    losesReplies = false;
  }
  async function attach() {
    if (files.size === MOST_FILES) return;
    const [fileId, text] = [random.uuid(), `%PDF-${random.uuid()}`];
    await page.buffer.save(fileId, new Blob([text]));
    const stored = await backing.get<{ data: ArrayBuffer } | undefined>('files', fileId);
    expect(new TextDecoder().decode(stored?.data)).not.toContain(text);
    files.set(fileId, await sha256Hex(text));
    answers = { ...answers, photo: { id: fileId, uri: `vir-ur-attachment:${fileId}` } };
    await Promise.all([page.uploader.flush(), save()]);
  }
  function endSession() {
    browser.endSession();
    isSignedIn = false;
  }
  async function writeElsewhere() {
    await calm();
    // Another tab has a session storage of its own.
    const kept = [...browser.kept];
    browser.kept.clear();
    const other = await open();
    await other.write({ ...other.loaded.data, age: 1000 + random.below(1000) });
    // A phone writes whole interviews, so no section owns its answers and only a null clears them.
    if (random() < 0.5) record.answer_sections = {};
    for (const [key, text] of kept) browser.kept.set(key, text);
    isOvertaken = true;
  }

  const weighted = actions.flatMap(([weight, act]) => Array<typeof act>(weight).fill(act));
  for (let step = 0; step < STEPS; step += 1) {
    injecting = true;
    await random.pick(weighted)();
    // Only another tab's answers may be held against this one's.
    if (!isOvertaken) expect(page.store.heldStaleChange()).toBeUndefined();
  }

  await calm();
  answers = { ...answers, name: 'last' };
  for (let prompts = 0; prompts < 4 && !(await save()); prompts += 1) await answerPrompt().catch(ignore);
  expect(onServer()).toEqual(answers);
  const sendAttachments = () => page.uploader.flush().then(() => page.uploader.pending(id));
  const submission = { bootstrap: browser.bootstrap, draftId: id, server: page.store, sendAttachments };
  await submitInterview({ ...submission, save: () => page.write(answers) }, { valid: true, issues: [], data: answers });

  const { attachments, interviews } = browser.server.state;
  expect([...interviews.values()].map(({ answers_json }) => JSON.parse(answers_json))).toEqual([answers]);
  expect(new Map([...attachments].map(([fileId, { sha256 }]) => [fileId, sha256]))).toEqual(files);
  expect([await backing.allKeys('files'), browser.kept.size]).toEqual([[], 0]);
});
