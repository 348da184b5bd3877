import { act, fireEvent, screen } from '@testing-library/react';
import { AttachmentProcessingError } from '../engine/attachments';
import type { AudioRecordingValue, ProcessedImageValue } from '../platformServices';
import { card, draftOf, drawForm, heading, press, settle, testStore, type } from '../testing/form';
import { questionnaire } from '../testing/questionnaire';
import { createWriteQueue } from './draftController';
import type { FormNavigationState } from './types';

const interview = questionnaire({ first: { name: {}, village: {} }, second: { story: {} } });
const shown = (question: string) => (screen.getByTestId(`question-${question}`) as HTMLInputElement).value;

test('one write at a time; whoever asks meanwhile shares one more, with the answers of its start', async () => {
  const store = testStore();
  const { controller } = await drawForm(interview, { draftStore: store });
  store.held = true;
  type('name', 'A');
  const requests: Promise<void>[] = [];
  const ask = () => act(() => void requests.push(controller().saveDraft()));
  ask();
  type('name', 'As');
  ask();
  ask();
  ask();
  type('name', 'Asha');
  await settle();
  expect(store.written.map(({ data }) => data.name)).toEqual(['A']);
  await store.release();
  await requests[0];
  expect(store.written.map(({ data }) => data.name)).toEqual(['A', 'Asha']);
  await store.release();
  await Promise.all(requests);
  expect(store.written).toHaveLength(2);
});

test('a failed write is told and does not stop the next one', async () => {
  const store = testStore();
  const onDraftError = vi.fn();
  const onDraftSaved = vi.fn();
  const { controller } = await drawForm(interview, { draftStore: store, onDraftError, onDraftSaved });
  store.failure = new Error('disk full');
  type('name', 'Asha');
  await act(() => controller().saveDraft());
  expect(onDraftError).toHaveBeenCalledExactlyOnceWith(store.failure);
  expect(screen.getByText('Draft could not be saved')).toBeTruthy();
  store.failure = undefined;
  await press('Save draft');
  expect(onDraftSaved).toHaveBeenCalledTimes(1);
  expect(screen.getByText('Draft saved')).toBeTruthy();
  type('name', 'Asha D');
  expect(screen.getByText('Draft not saved yet')).toBeTruthy();
});

test('a host that stumbles over a saved draft does not stop the next write', async () => {
  const order: string[] = [];
  const { promise, resolve } = Promise.withResolvers<void>();
  const save = createWriteQueue(async () => {
    order.push('write');
    await promise;
    throw new Error('host');
  });
  const first = save();
  const second = save();
  resolve();
  await expect(Promise.allSettled([first, second])).resolves.toHaveLength(2);
  await expect(save()).rejects.toThrow('host');
  expect(order).toHaveLength(3);
});

test('every change is saved where the host wants it, but no draft is made for a form without answers', async () => {
  const store = testStore();
  await drawForm(interview, { draftStore: store, autoSaveDraftOnChange: true });
  expect(store.written).toEqual([]);
  type('name', 'A');
  await settle();
  type('name', '');
  await settle();
  // The cleared answer must not stay in the store.
  expect(store.written.map(({ data }) => data)).toEqual([{ name: 'A' }, {}]);
});

test('the draft comes back in its section, and keeps the time of its beginning', async () => {
  const times = { started: '2024-01-01T08:00:00.000Z', ended: '2024-01-01T09:00:00.000Z' };
  const time = { control: 'system', dataType: 'dateTime' } as const;
  const timed = questionnaire({
    first: { name: {}, started: { ...time, sourceType: 'start' }, ended: { ...time, sourceType: 'end' } },
    second: { story: {} },
  });
  const store = testStore(draftOf({ name: 'Asha', story: 'Fever', ...times }, { currentSection: 'second' }));
  const onDraftRestored = vi.fn();
  const { controller } = await drawForm(timed, { draftStore: store, onDraftRestored });
  expect(onDraftRestored).toHaveBeenCalledExactlyOnceWith({ status: 'restored' });
  expect([heading(), shown('story')]).toEqual(['second', 'Fever']);
  await act(() => controller().saveDraft());
  expect(store.written[0]).toMatchObject({ createdAt: '2024-01-01T00:00:00.000Z' });
  expect(store.written[0]?.data).toEqual({ name: 'Asha', story: 'Fever', started: times.started });
});

test('what the server refused is still a problem once the draft is back, until it is answered anew', async () => {
  const serverProblems = [{ question: 'name', message: 'Too short' }];
  const onProblemsChange = vi.fn();
  await drawForm(interview, { draftStore: testStore(draftOf({ name: 'A' })), serverProblems, onProblemsChange });
  expect(onProblemsChange.mock.lastCall).toEqual([1]);
  type('name', 'Asha');
  await settle();
  expect(onProblemsChange.mock.lastCall).toEqual([0]);
});

test('what is answered while the draft still loads stays on top of it', async () => {
  const store = testStore(draftOf({ name: 'Asha', village: 'Rampur' }));
  store.held = true;
  const { session } = await drawForm(interview, { draftStore: store, initialData: { village: 'Sitapur' } });
  type('name', 'Usha');
  type('village', '');
  await store.release();
  expect(session.data).toEqual({ name: 'Usha' });
});

const unfit = { name: 'Asha', sex: 'other', age: '62' };
test.each([
  ['is known beforehand', { initialData: unfit }],
  ['stands in the draft', { draftStore: testStore(draftOf(unfit)) }],
])('what %s but does not fit the questionnaire is asked, and stops nobody', async (_, props) => {
  const narrower = questionnaire({
    first: { name: {}, sex: { choices: ['female', 'male'] }, age: { control: 'integer' } },
  });
  const { session } = await drawForm(narrower, props);
  expect(session.data).toEqual({ name: 'Asha' });
});

test('a draft of another version is replaced by the next write', async () => {
  const store = testStore(draftOf({ name: 'Asha' }, { instrumentVersion: '0' }));
  const { session, controller } = await drawForm(interview, { draftStore: store });
  expect(session.data).toEqual({});
  await act(() => controller().saveDraft());
  expect(store.written).toHaveLength(1);
});

test('a draft that cannot be read is never overwritten, and asked for again', async () => {
  vi.useFakeTimers();
  const store = testStore(draftOf({ village: 'Rampur' }));
  store.failure = new Error('locked');
  const onDraftError = vi.fn();
  const { controller, session } = await drawForm(interview, {
    draftStore: store,
    onDraftError,
    autoSaveDraftIntervalMs: 20_000,
  });
  type('name', 'Asha');
  await act(() => controller().saveDraft());
  await act(() => vi.advanceTimersByTimeAsync(20_000));
  expect(store.written).toEqual([]);
  expect(onDraftError).toHaveBeenCalledTimes(1);
  store.failure = undefined;
  await act(() => vi.advanceTimersByTimeAsync(20_000));
  await act(() => vi.advanceTimersByTimeAsync(20_000));
  expect(session.data).toEqual({ name: 'Asha', village: 'Rampur' });
  expect(store.written.at(-1)?.data).toEqual(session.data);
});

function testHistory() {
  let listener = (_state?: FormNavigationState) => {};
  const entries: FormNavigationState[] = [];
  let at = 0;
  const move = (by: number) => {
    at += by;
    listener(entries[at]);
  };
  return {
    entries,
    move: (by: number) => act(async () => move(by)),
    navigation: {
      read: () => entries[at],
      replace: ({ data: _, ...state }: FormNavigationState) => {
        entries[at] = state;
      },
      push: (state: FormNavigationState) => {
        at += 1;
        entries.splice(at, entries.length, state);
      },
      back: () => queueMicrotask(() => move(-1)),
      subscribe: (next: typeof listener) => {
        listener = next;
        return () => {};
      },
    },
  };
}

test('going through the history keeps the place, and never brings back older answers', async () => {
  const { createWhoVaForm } = await import('./createWhoVaForm');
  const { formElements } = await import('../native/elements');
  const history = testHistory();
  const store = testStore();
  const Form = createWhoVaForm({ ...formElements, navigation: history.navigation });
  const { session } = await drawForm(interview, { draftStore: store }, Form);
  await press('Next');
  type('story', 'Fever');
  await press('Preview answers');
  expect(screen.getByTestId('preview-answer-story').textContent).toContain('Fever');
  await press('Back to form');
  expect([heading(), shown('story')]).toEqual(['second', 'Fever']);
  await history.move(1);
  expect(screen.getByText('Answer preview')).toBeTruthy();

  // An answer that is not in the store yet, given before and while the stored draft is read.
  await history.move(-1);
  type('story', 'Fever and cough');
  await history.move(0);
  expect(shown('story')).toBe('Fever and cough');
  await press('Save draft');
  store.held = true;
  await history.move(0);
  type('story', 'Fever, cough and rash');
  await store.release();
  expect(session.data.story).toBe('Fever, cough and rash');

  // The way out of the preview doesn't wait for the store, and nobody is taken back to it later.
  store.held = false;
  await press('Preview answers');
  store.held = true;
  await history.move(-1);
  expect(heading()).toBe('second');
  await press('1. first');
  await store.release();
  expect(heading()).toBe('first');
});

test('an interview that is drawn anew, as in another language, goes on at the question that was worked on', async () => {
  const { createWhoVaForm } = await import('./createWhoVaForm');
  const { formElements } = await import('../native/elements');
  const scrollToQuestion = vi.fn();
  const Form = createWhoVaForm({ ...formElements, scrollToQuestion });
  const draftStore = testStore();
  const { unmount } = await drawForm(interview, { draftStore }, Form);
  type('village', 'Wadgaon');
  await press('Save draft');
  unmount();
  const again = await drawForm(interview, { draftStore, locale: 'hi' }, Form);
  await vi.waitFor(() => expect(scrollToQuestion.mock.lastCall?.[0]).toBe(card('village')));
  again.unmount();

  // The stored draft may be slow to come: whoever is at work already isn't taken away.
  vi.useFakeTimers();
  draftStore.held = true;
  await drawForm(interview, { draftStore }, Form);
  const touches = [{ identifier: 0 }];
  fireEvent.touchStart(screen.getByTestId('question-name'), { touches, changedTouches: touches });
  // Until a touch moves, React Native Web ignores the mouse, in later tests too.
  fireEvent.touchMove(screen.getByTestId('question-name'), { touches, changedTouches: touches });
  await draftStore.release();
  await act(() => vi.advanceTimersByTimeAsync(200));
  expect([shown('village'), scrollToQuestion.mock.calls.length]).toEqual(['Wadgaon', 1]);
});

test.each(['Next', '2. second', 'Preview answers'])('“%s” keeps a recording that still runs', async (way) => {
  const recorded = { id: 'a', uri: 'vir-ur-attachment:a', name: 'a.m4a' } as AudioRecordingValue;
  const stop = vi.fn(async () => recorded);
  const store = testStore();
  const narrative = questionnaire({
    first: { spoken: { control: 'audio', dataType: 'attachment' } },
    second: { story: {} },
  });
  const platform = { startAudioRecording: async () => ({ stop, cancel: async () => {} }) };
  const { createWhoVaForm } = await import('./createWhoVaForm');
  const { formElements } = await import('../native/elements');
  const scrollToQuestion = vi.fn();
  const Form = createWhoVaForm({ ...formElements, scrollToQuestion });
  await drawForm(narrative, { draftStore: store, platform }, Form);
  await press('Record audio');
  stop.mockRejectedValueOnce(new Error('disk full'));
  await press(way);
  // Its page stays, and shows that the recording failed.
  expect([heading(), screen.getByRole('alert').textContent]).toEqual(['first', expect.stringContaining('failed')]);
  await vi.waitFor(() => expect(scrollToQuestion.mock.lastCall?.[0]).toBe(card('spoken')));
  await press('Record audio');
  await press(way);
  expect(screen.queryByTestId('question-spoken')).toBeNull();
  expect(store.written.at(-1)?.data.spoken).toEqual(recorded);
});

test('a picture that is still being stored holds its page until it is kept', async () => {
  const documents = questionnaire({
    first: { scan: { control: 'image', dataType: 'attachment' } },
    second: { story: {} },
  });
  const stored = Promise.withResolvers<ProcessedImageValue>();
  const platform = {
    captureImage: async () => ({ uri: 'file:///1.jpg', name: '1.jpg', mimeType: 'image/jpeg' }),
    processImage: () => stored.promise,
  };
  await drawForm(documents, { platform });
  await press('Camera');
  await press('Next');
  stored.reject(
    new AttachmentProcessingError('attachment-storage-failed', new Error('disk full'), () => stored.promise),
  );
  await settle();
  expect([heading(), screen.getByRole('alert').textContent]).toEqual(['first', expect.stringContaining('still here')]);
});
