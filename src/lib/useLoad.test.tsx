/*
 * Drives `useLoad` and `usePagedList` with loaders that stay pending until a test settles them by
 * call number, so replies can come late, out of order or as failures. `slowLoader` collects the
 * pending promises, and `renderLoad` mounts the hook on one such loader. What `result.current`
 * holds afterwards shows which replies were taken and which were dropped as stale.
 */
import { act, renderHook } from '@testing-library/react';
import { setLifecycle } from '../platform/lifecycle.node';
import { type LoadKey, type LoadOptions, retryFailedLoads, useLoad } from './useLoad';
import { type Page, usePagedList } from './usePagedList';

/** A loader whose calls the test settles by their number. */
function slowLoader<Data>() {
  const calls: { resolve: (data: Data) => void; reject: (error: Error) => void }[] = [];
  return {
    load: vi.fn((_: unknown) => new Promise<Data>((resolve, reject) => calls.push({ resolve, reject }))),
    // Numbers count from 0 in the order of the calls; one whose call was never made settles
    // nothing. The async `act` lets the hook's continuation and render finish before the test goes
    // on.
    answer: (call: number, data: Data) => act(async () => calls[call]?.resolve(data)),
    refuse: (call: number) => act(async () => calls[call]?.reject(new Error('offline'))),
  };
}

/**
 * `rerender` replaces the props as a whole, so an option left out falls back to its default;
 * leaving out `paused` ends a pause.
 */
function renderLoad(initialProps: { key: LoadKey } & LoadOptions) {
  const loader = slowLoader<string>();
  return { ...loader, ...renderHook(({ key, ...options }) => useLoad(key, loader.load, options), { initialProps }) };
}

afterEach(() => setLifecycle('active'));

test("another key shows nothing of the old one, not even the old one's late response", async () => {
  const { result, rerender, answer, load } = renderLoad({ key: ['a'] });
  await answer(0, 'first of a');
  // An equal key in a new array: `sameKey` keeps the held state and with it the old array, so the
  // effect doesn't run again.
  rerender({ key: ['a'] });
  expect(load).toHaveBeenCalledOnce();
  act(() => void result.current.reload());
  rerender({ key: ['b'] });
  await answer(1, 'second of a');
  expect(result.current).toMatchObject({ data: undefined, loading: true });
  await answer(2, 'of b');
  expect(result.current).toMatchObject({ data: 'of b', loading: false });
  rerender({ key: null });
  expect(result.current).toMatchObject({ data: undefined, loading: false });
});

test('a new version and the end of a pause load again; a failure keeps the data', async () => {
  const errorText = () => 'No connection';
  const { result, rerender, answer, refuse } = renderLoad({ key: [], version: 1 });
  await answer(0, 'old');
  rerender({ key: [], version: 2, errorText });
  await refuse(1);
  expect(result.current).toMatchObject({ data: 'old', error: { text: 'No connection' } });
  rerender({ key: [], version: 3 });
  rerender({ key: [], version: 3, paused: true });
  // The pause has cancelled call 2, whose start had already cleared the error; `loading` reads
  // false because the pause masks it.
  await answer(2, 'late');
  expect(result.current).toMatchObject({ data: 'old', loading: false, error: undefined });
  rerender({ key: [], version: 3 });
  await answer(3, 'new');
  expect(result.current.data).toBe('new');
});

test('once the reason is over, what failed is tried again and what is there stays', async () => {
  const { result, refuse, answer, load } = renderLoad({ key: [] });
  await refuse(0);
  act(retryFailedLoads);
  await answer(1, 'there');
  act(retryFailedLoads);
  expect([result.current.data, load.mock.calls.length]).toEqual(['there', 2]);
});

test('private data is gone while the app is in the background', async () => {
  const { result, answer } = renderLoad({ key: [], dropInBackground: true });
  await answer(0, 'a case');
  // The key in use turns null here, which counts as another key, so coming back takes a new call.
  act(() => setLifecycle('background'));
  expect(result.current.data).toBeUndefined();
  act(() => setLifecycle('active'));
  await answer(1, 'the case again');
  expect(result.current.data).toBe('the case again');
});

test('a page is appended once, and never to the rows of a later reload', async () => {
  const { load, answer } = slowLoader<Page<number, string>>();
  const { result } = renderHook(() => usePagedList([], load));
  await answer(0, { rows: [1], next: 'two' });
  // Both calls come before a render, while `loading` still reads false; `pending` turns the second
  // away.
  act(() => {
    void result.current.loadMore();
    void result.current.loadMore();
  });
  await answer(1, { rows: [2], next: 'three' });
  expect(result.current.rows).toEqual([1, 2]);

  act(() => void result.current.loadMore());
  act(() => void result.current.reload());
  // Call 3 is the reload, answered before call 2, the page 'three' that it superseded.
  await answer(3, { rows: [9], next: null });
  await answer(2, { rows: [3], next: 'four' });
  expect(result.current).toMatchObject({ rows: [9], hasMore: false });
  expect(load.mock.calls.flat()).toEqual([undefined, 'two', 'three', undefined]);
});

test('after a new sign-in the page that failed is loaded, below the rows as they are by then', async () => {
  const { load, answer, refuse } = slowLoader<Page<string, number>>();
  const { result } = renderHook(() => usePagedList([], load));
  await answer(0, { rows: ['one'], next: 1 });
  act(() => void result.current.loadMore());
  await refuse(1);
  act(retryFailedLoads);
  // The retried task is the append with cursor 1. It reads the rows only after its reply, so a
  // correction made in flight survives.
  act(() => result.current.update((page) => ({ ...page, rows: ['one, corrected'] })));
  await answer(2, { rows: ['two'], next: null });
  expect(result.current).toMatchObject({ rows: ['one, corrected', 'two'], hasMore: false, error: undefined });
});
