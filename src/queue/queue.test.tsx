/*
 * Drives the coding and reviewing screens against a practice server that is created anew for each
 * test, and compares what the coder sees with what the server then holds. Many tests render
 * QueueScreen through the `queue` helper and replace single calls of `api` to delay, fail or count
 * them; others sign in and open the app's routes, and the last group covers CodeNowButton. Alerts
 * collect in `shown`, where answerAlert presses their buttons. State that lives in imported
 * modules has to be reset after each test, or it would reach the next one.
 */
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { router } from 'expo-router';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { PRACTICE } from '../../practice-server/accounts';
import { deskOf } from '../../practice-server/coding/testDesk';
import { createPracticeServer, type PracticeServer } from '../../practice-server/server';
import { setTermsRequired } from '../accounts/accountAccess';
import type { WorkspaceApi } from '../coding/workspaceApi';
import { ApiError, NetworkError } from '../model/errors';
import { shown } from '../platform/dialogs.node';
import { setLifecycle } from '../platform/lifecycle.node';
import { openApp } from '../testing/testApp';
import { openTestStore } from '../testing/testStore';
import { signInAmongCases } from '../testing/testSupervision';
import { CodeNowButton } from './CodeNowButton';
import { createNativeCodingHistoryCache } from './historyCache';
import { QueueScreen, type QueueScreenProps } from './QueueScreen';
import { queueAvailability } from './queueLoads';
import { OrvoCoding, OrvoWorkspace } from './workspaceRoutes';

let server: PracticeServer;
let api: WorkspaceApi;
/**
 * What the screens asked to open, in order: identities from QueueScreen, plain case ids or 'lost'
 * from CodeNowButton.
 */
let opened: unknown[];

beforeEach(async () => {
  server = createPracticeServer({ deaths: 3 });
  api = await deskOf(server, PRACTICE.coder);
  opened = [];
});
afterEach(() => {
  queueAvailability.clear();
  // The array is imported, so it is emptied in place; assigning a new one is not possible.
  shown.length = 0;
  vi.useRealTimers();
  act(() => setLifecycle('active'));
});

const METRICS = { frame: { x: 0, y: 0, width: 400, height: 800 }, insets: { top: 0, left: 0, right: 0, bottom: 0 } };
/**
 * Reads `api` when called, so a test can replace it before rendering. The props come last and
 * override the defaults.
 */
const queue = (props: Partial<QueueScreenProps> = {}) => (
  <SafeAreaProvider initialMetrics={METRICS}>
    <QueueScreen api={api} mode="coding" onOpen={(identity) => opened.push(identity)} {...props} />
  </SafeAreaProvider>
);

/** The first such button, once it can be pressed. */
const enabled = (name: string) =>
  waitFor(() => {
    const [button] = screen.getAllByLabelText(name);
    // Throwing makes waitFor try again, so a button that is still disabled is waited for just like
    // one that is missing.
    if (!button || button.getAttribute('aria-disabled') === 'true') throw new Error(`${name} is disabled`);
    return button;
  });
const press = async (name: string) => fireEvent.click(await enabled(name));
/**
 * Answers the latest dialog. If that is no alert, or has no such button, nothing happens, and the
 * check that follows has to notice.
 */
const answerAlert = (text: string) =>
  act(async () => {
    const alert = shown.at(-1);
    if (alert?.kind === 'alert') alert.buttons.find((button) => button.text === text)?.onPress?.();
  });

test('a double tap takes one case, which is then resumed or released', async () => {
  const allocateCoding = vi.fn(api.allocateCoding);
  api = { ...api, allocateCoding };
  const { rerender } = render(queue());
  const button = await enabled('Pick case');
  // Both clicks fall into one act, so the screen is not rendered between them and a disabled
  // button cannot be what stops the second.
  act(() => {
    button.click();
    button.click();
  });
  await waitFor(() => expect(opened).toEqual([{ vaSid: expect.any(String), mode: 'coding' }]));
  expect(allocateCoding).toHaveBeenCalledOnce();

  // A new reloadKey makes the screen load again, and now it finds the case that was allocated.
  rerender(queue({ reloadKey: 1 }));
  await screen.findByText(/Project \/ Site: RIVER\/R1 · River villages/);
  await press('Release case');
  await answerAlert('Release');
  await screen.findByText('Coding case released.');
  await enabled('Pick case');
});

test('a refusal survives the reload, which drops the case that another coder took', async () => {
  render(queue());
  const button = await enabled('Pick case');
  // The screen has already listed the case that the other coder takes here, so the click asks for
  // one that is gone.
  const other = await deskOf(server, PRACTICE.secondCoder);
  await other.allocateCoding((await other.getCodingAvailable({ projectId: 'RIVER' })).forms[0]?.va_sid);
  fireEvent.click(button);
  // Three deaths less the one taken: this text proves that the reload is over, so the alert
  // checked next has outlived it.
  await screen.findByText('2 ready');
  expect([screen.getByRole('alert').textContent, opened]).toEqual([
    expect.stringContaining('Another coder took this case.'),
    [],
  ]);
});

test('a case whose allocation got no reply can be resumed, and then that failure is no longer told', async () => {
  // The server does allocate the case and only the reply is lost, so the screen sees a failure
  // while the coder holds a case.
  const allocateCoding: WorkspaceApi['allocateCoding'] = async (...wanted) => {
    await api.allocateCoding(...wanted);
    throw new NetworkError();
  };
  render(queue({ api: { ...api, allocateCoding } }));
  await press('Pick case');
  const resume = await enabled('Resume case');
  // Throws if there is no alert, which makes it the check that the failure is still told before
  // the case is resumed.
  screen.getByRole('alert');
  fireEvent.click(resume);
  expect([opened.length, screen.queryByRole('alert')]).toEqual([1, null]);
});

test('a release that arrived twice is told as one', async () => {
  await api.allocateCoding((await api.getCodingAvailable()).forms[0]?.va_sid);
  // The screen gets the outcome of the second release, which finds nothing left to release, as
  // when a request is repeated.
  const releaseCoding = () => api.releaseCoding().then(api.releaseCoding);
  render(queue({ api: { ...api, releaseCoding } }));
  await press('Release case');
  await answerAlert('Release');
  await screen.findByText('Coding case released.');
});

test('a case that was taken on another device since is not released in place of the one shown', async () => {
  const [first, second] = (await api.getCodingAvailable({ projectId: 'RIVER' })).forms;
  await api.allocateCoding(first?.va_sid);
  render(queue());
  await enabled('Release case');
  // These two calls go past the screen, which goes on showing the first case while the coder now
  // holds the second.
  await api.releaseCoding();
  await api.allocateCoding(second?.va_sid);
  await press('Release case');
  await answerAlert('Release');
  await screen.findByText('Your case allocation is no longer active.');
  // The second case is still held, so the release was meant for the case on the screen and not for
  // whichever is current.
  expect(await api.getCodingAllocation()).toMatchObject({ va_sid: second?.va_sid });
});

test('what was under way when the app left opens nothing, and a stale question releases nothing', async () => {
  render(queue());
  await press('Pick case');
  // The press does not wait for the allocation, so the app leaves while that is still under way.
  act(() => setLifecycle('background'));
  expect(screen.queryByLabelText('Pick case')).toBeNull();
  // The allocation does reach the server; what must not follow is that the case opens.
  await act(() => waitFor(async () => expect(await api.getCodingAllocation()).not.toBeNull()));
  act(() => setLifecycle('active'));
  await press('Release case');
  // The refresh comes between the question and its answer, so the answer belongs to a state that
  // is no longer shown.
  await press('Refresh cases');
  await answerAlert('Release');
  await enabled('Resume case');
  expect([opened, await api.getCodingAllocation()]).toEqual([
    [],
    expect.objectContaining({ va_sid: expect.any(String) }),
  ]);
});

test('with nothing to pick but a random pool, the history shows until there is', async () => {
  const stats = { has_pick_mode: true, has_random_mode: true, pick_ready: 0, random_ready: 3 };
  // Each call copies `stats`, so a later change shows in the next reply without altering one
  // already given.
  api = { ...api, getCodingStats: async () => ({ ...stats }) };
  const { rerender } = render(queue());
  await enabled('View case');
  stats.pick_ready = 2;
  rerender(queue({ reloadKey: 1 }));
  await enabled('Pick case');
});

test('the history that a coder opened before the first counts came stays open', async () => {
  // Holds the counts back until the test resolves them, so that the tab can be pressed before they
  // arrive.
  const counts = Promise.withResolvers<void>();
  const getCodingStats: WorkspaceApi['getCodingStats'] = (id) => counts.promise.then(() => api.getCodingStats(id));
  render(queue({ api: { ...api, getCodingStats } }));
  const tab = await screen.findByRole('radio', { name: 'My coded cases' });
  fireEvent.click(tab);
  await act(async () => counts.resolve());
  await screen.findByText(/to pick/);
  expect(tab.getAttribute('aria-checked')).toBe('true');
});

test('a refusal is still told when the queue then turns to the history', async () => {
  const stats = { has_pick_mode: true, has_random_mode: true, pick_ready: 1, random_ready: 3 };
  api = { ...api, getCodingStats: async () => ({ ...stats }), allocateCoding: () => Promise.reject(new ApiError(409)) };
  render(queue());
  const button = await enabled('Pick case');
  // Changed before the click: the refusal leads to a reload, which then finds nothing to pick and
  // turns to the history.
  stats.pick_ready = 0;
  fireEvent.click(button);
  await enabled('View case');
  screen.getByRole('alert');
});

test.each([
  ['by a server that names no last one', 0],
  ['when it could not be loaded at first', 1],
])("a coder's only project is chosen also %s", async (_, failures) => {
  const { project_options, ...projects } = await api.getCodingProjects();
  // One project and no last one named, so the choice can only come from its being the only one.
  const reply = { ...projects, project_options: project_options.slice(0, 1), last_project_id: null };
  const getCodingProjects = vi.fn(async () => reply);
  // Only the first call fails; later ones give the reply.
  if (failures) getCodingProjects.mockRejectedValueOnce(new NetworkError());
  const views: unknown[] = [];
  const onViewChange: QueueScreenProps['onViewChange'] = (view) => views.push(view.projectId);
  render(queue({ api: { ...api, getCodingProjects }, onViewChange }));
  await enabled('Pick case');
  await waitFor(() => expect(views.at(-1)).toBe('RIVER'));
});

test('pick mode remembered from another account does not keep a coder from a random case of the chosen project', async () => {
  // The remembered entry claims that cases can be picked, while the server refuses the list with a
  // 403. The screen has to offer the random case all the same.
  queueAvailability.set('coding:COAST', { pick: true, random: false });
  const allocateCoding = vi.fn(api.allocateCoding);
  api = { ...api, allocateCoding, getCodingAvailable: () => Promise.reject(new ApiError(403)) };
  render(queue({ initialView: { projectId: 'COAST' } }));
  await press('Start a random case');
  await waitFor(() => expect(opened).toHaveLength(1));
  // No case id is sent, but the chosen project is.
  expect(allocateCoding).toHaveBeenCalledExactlyOnceWith(undefined, 'COAST');
});

test.each([
  ['without a network', { drop: 'before' }],
  ['while the server is down', { status: 503 }],
] as const)('a history that was read once opens %s, read-only, also after a look at another app', async (_, fault) => {
  const historyIdentity = { mode: 'enrolled', serverOrigin: 'https://a.example', userId: 'u' } as const;
  const db = await openTestStore();
  const historyCache = await createNativeCodingHistoryCache(db, historyIdentity, 'a'.repeat(64));
  // The first rendering has a working server and fills the cache that the second one has to live
  // on.
  const first = render(queue({ historyCache, historyIdentity, initialView: { showHistory: true } }));
  await enabled('Recode');
  // The page is written separately from being shown, so the test waits for the cache itself before
  // it takes the server away.
  await waitFor(async () => expect(await historyCache.cachedProjects(historyIdentity)).toEqual(['RIVER']));
  const listed = screen.getAllByText('Copy details').length;
  first.unmount();

  server.misbehave({ path: '/api/v1/*', times: 100, ...fault });
  // No initialView this time: the screen has to turn to the cached history by itself.
  render(queue({ historyCache, historyIdentity }));
  await screen.findByTestId('cached-coding-history');
  expect(screen.getAllByText('Copy details')).toHaveLength(listed);
  // If the text is not found, the alert is looked for, so null means that neither is there: no
  // button that needs the server, no age, which is not stored, and no error.
  expect(screen.queryByText(/^(View case|Recode|Age: .*)$/) ?? screen.queryByRole('alert')).toBeNull();

  act(() => setLifecycle('background'));
  expect(screen.queryByText('Copy details')).toBeNull();
  act(() => setLifecycle('active'));
  expect(await screen.findAllByText('Copy details')).toHaveLength(listed);
  await db.closeAsync();
});

test('projects that could not be loaded can be chosen once the server answers again', async () => {
  // The first call is rejected and later ones reach the practice server, so the project choice can
  // only come from another attempt.
  const getCodingProjects = vi.fn(api.getCodingProjects).mockRejectedValueOnce(new NetworkError());
  render(queue({ api: { ...api, getCodingProjects } }));
  await enabled('Project: All projects');
});

test('a trainee can go back from a training queue that is not open', async () => {
  const training_queues = { standard: { coded: 0, total: 2 }, own: { coded: 0, total: 1 } };
  const getCodingStats = async () => ({ ...(await api.getCodingStats()), training_queues });
  const onTrainingQueue = vi.fn();
  const { rerender } = render(queue({ api: { ...api, getCodingStats }, trainingQueue: 'standard', onTrainingQueue }));
  await press('Code from my interviews');
  // With the statistics refused there are no counts to go by, and the way back to the standard set
  // has to be offered without them.
  const closed = { ...api, getCodingStats: () => Promise.reject(new ApiError(403, 'forbidden')) };
  rerender(queue({ api: closed, trainingQueue: 'own', onTrainingQueue }));
  await screen.findByText('This training queue is not open to you.');
  await press('Code from standard training set');
  // Pressing only reports the wish; the queue shown follows the trainingQueue prop, which the test
  // sets itself.
  expect(onTrainingQueue.mock.calls).toEqual([['own'], ['standard']]);
});

test('a reviewer starts in the first project with work, and follows the address later', async () => {
  api = await deskOf(server, PRACTICE.reviewer);
  // A Map allows deleting while it is walked through. Afterwards RIVER has no cases, so the first
  // project with work is HILLS.
  for (const [id, sent] of server.state.interviews) if (sent.project_id === 'RIVER') server.state.interviews.delete(id);
  const views: unknown[] = [];
  const props: Partial<QueueScreenProps> = { mode: 'reviewing', onViewChange: (view) => views.push(view.projectId) };
  const { rerender } = render(queue(props));
  await press('Review case');
  await waitFor(() => expect(opened).toHaveLength(1));
  rerender(queue({ ...props, reloadKey: 1 }));
  await press('Release case');
  await answerAlert('Release');
  await screen.findByText(/^Review case released/);
  // Stands for a changed address: the screen is already mounted and has to follow the new project,
  // even though it is empty.
  rerender(queue({ ...props, initialView: { projectId: 'RIVER' } }));
  await screen.findByText('No cases in this project yet.');
  // The whole list is compared, so a project that is reported twice fails the test too.
  expect(views).toEqual(['HILLS', 'RIVER']);
});

test('a coder changes the languages, and the queue follows', async () => {
  const phone = await signInAmongCases(PRACTICE.coder);
  // Registered at once, so the sign-in is also undone when a later step fails.
  onTestFinished(phone.end);
  await openApp({ index: () => <p>Profiles</p>, coding: OrvoCoding }, `/coding?userId=${phone.userId}`);
  await enabled('Pick case');
  await press('Edit your languages');
  const english = await screen.findByRole('checkbox', { name: 'English' });
  // Unticks English, which leaves Hindi as the only language to save.
  fireEvent.click(english);
  await press('Save');
  // What is ticked now would not be sent any more.
  expect(english.getAttribute('aria-disabled')).toBe('true');
  await screen.findByText('Your languages: Hindi');
  // None of the cases can be picked without English, so the button goes once the queue has
  // followed the change.
  await waitFor(() => expect(screen.queryByText('Pick case')).toBeNull());
});

test('a double tap opens a case once', async () => {
  const phone = await signInAmongCases(PRACTICE.coder);
  onTestFinished(phone.end);
  const pages = { index: () => <p>Profiles</p>, coding: OrvoCoding, workspace: () => <p>The case</p> };
  await openApp(pages, `/coding?userId=${phone.userId}&initialHistory=1`);
  const button = await enabled('View case');
  fireEvent.click(button);
  fireEvent.click(button);
  // A second navigation would put another case page on the stack, and the text would be found
  // twice.
  expect(await screen.findAllByText('The case')).toHaveLength(1);
});

test.each([
  ['has left the case', () => router.back()],
  // Where it could not be loaded again, and nothing would lead to the terms.
  ['is in another app', () => setLifecycle('background')],
])('new terms wait until the coder %s', async (_, leave) => {
  const phone = await signInAmongCases(PRACTICE.coder);
  onTestFinished(phone.end);
  const pages = { index: () => <p>Profiles</p>, coding: OrvoCoding, workspace: OrvoWorkspace };
  const app = await openApp(pages, `/coding?userId=${phone.userId}`);
  await press('Pick case');
  await screen.findByTestId('case-summary');
  await act(() => setTermsRequired(phone.userId, true));
  // Even a reload of the accounts must not bring the new terms in while the case is open, as the
  // next check shows.
  await act(() => app().reload());
  expect(app().accounts[0]).not.toHaveProperty('terms_required');
  act(leave);
  await waitFor(() => expect(app().accounts[0]?.terms_required).toBe(true));
});

describe('code now', () => {
  const button = (vaSid: string) => (
    <CodeNowButton
      api={api}
      vaSid={vaSid}
      onOpen={(sid) => opened.push(sid)}
      onAccessLost={() => opened.push('lost')}
    />
  );
  const start = () => act(async () => screen.getByLabelText('Code this case now').click());
  // Two seconds of fake time are enough for the next attempt, so a start followed by two waits
  // makes three attempts.
  const wait = () => act(() => vi.advanceTimersByTimeAsync(2000));

  test('asks three times for a case that is not ready, and no more after Cancel or for another case', async () => {
    vi.useFakeTimers();
    const codeOwnSubmission = vi.fn(() => Promise.reject(new ApiError(409, 'not_ready')));
    api = { ...api, codeOwnSubmission };
    const { rerender } = render(button('a'));
    await start();
    await wait();
    await wait();
    screen.getByText('Still preparing. Try again from the worklist.');
    // Each way to stop comes after the first attempt and before the second, so each round adds a
    // single call.
    for (const stop of [() => screen.getByLabelText('Cancel').click(), () => rerender(button('b'))]) {
      await start();
      act(stop);
      await wait();
      expect(screen.queryByRole('alert')).toBeNull();
    }
    // Three calls from the full run and one from each of the two stopped rounds.
    expect(codeOwnSubmission).toHaveBeenCalledTimes(5);
  });

  // Both refusals are told, but only 'forbidden' also reports that access is lost.
  test.each([
    ['maintenance', []],
    ['forbidden', ['lost']],
  ])('a 403 for %s leads to %j', async (code, expected) => {
    api = { ...api, codeOwnSubmission: () => Promise.reject(new ApiError(403, code)) };
    render(button('a'));
    await start();
    await screen.findByRole('alert');
    expect(opened).toEqual(expected);
  });

  test('opens a case that an earlier claim has taken, although its reply was lost', async () => {
    const codeOwnSubmission = () => Promise.reject(new ApiError(409, 'allocation_exists'));
    // The allocation that exists is for the very case asked for, so it is opened and no release is
    // needed.
    api = { ...api, codeOwnSubmission, getCodingAllocation: async () => ({ va_sid: 'a' }) };
    render(button('a'));
    await start();
    await waitFor(() => expect(opened).toEqual(['a']));
  });

  test("releases the coder's other case after a question", async () => {
    api = await deskOf(server, PRACTICE.interviewerAndCoder);
    const [held, own] = (await api.getCodingAvailable()).forms.map((row) => row.va_sid) as [string, string];
    // Makes the second case the coder's own submission, as an interviewer's would be; the first
    // one is then held as the other case.
    Object.assign(server.state.interviews.get(own) ?? {}, { user_id: PRACTICE.interviewerAndCoder.userId });
    await api.allocateCoding(held);
    render(button(own));
    await press('Code this case now');
    await press('Release my other case and continue');
    // The question has to name the held case by its four digits, so that the coder sees which one
    // would be released.
    await waitFor(() =>
      expect(shown.at(-1)).toMatchObject({ message: expect.stringMatching(/^Releasing case \d{4} /) }),
    );
    await answerAlert('Release case');
    await waitFor(() => expect(opened).toEqual([own]));
  });
});
