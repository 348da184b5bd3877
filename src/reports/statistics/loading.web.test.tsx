import { act, render, renderHook, screen } from '@testing-library/react';
import { useState } from 'react';
import { retryFailedLoads } from '../../lib/useLoad';
import { ApiError } from '../../model/errors';
import { clearStatsCache } from '../../server/browser/statsCache';
import { type Area, NO_AREA, type Query } from './areaRequests';
import { CaseTableTab } from './CaseTableTab';
import type { CaseView } from './statsView';
import { useCasePages } from './useCasePages';
import { loadCounts, useSummaries } from './useSummaries';

/** A server whose replies the test gives, in any order. */
function slowServer() {
  const calls: { query: string; settle: (reply: object) => void }[] = [];
  const transport = (path: string) =>
    new Promise((resolve, reject) => {
      const settle = (reply: object) => (reply instanceof Error ? reject(reply) : resolve(reply));
      calls.push({ query: path.split('?')[1]?.replace('&period=all', '') ?? '', settle });
    });
  return {
    transport,
    asked: () => calls.map(({ query }) => query),
    answer: (at: number, reply: object) => act(async () => calls[at]?.settle(reply)),
  };
}

afterEach(() => {
  vi.useRealTimers();
  clearStatsCache();
});

describe('area summaries', () => {
  const summary = (project_name: string) => ({ project_name, mode: 'organization', card: { counts: {} } });
  const ONE_UNIT = { ...summary('whole'), rows: [{ key: 'u', kind: 'unit', has_children: true, counts: {} }] };

  function open(ids: string[], first: Area | null) {
    const server = slowServer();
    const { result } = renderHook(() => {
      const [area, setArea] = useState(first);
      const loaded = useSummaries(server.transport, { ids, area, period: 'all', version: 0, onCorrect: setArea });
      return { ...loaded, area, shown: loaded.loads.a?.summary?.project_name, setArea };
    });
    return { ...server, result };
  }

  test('the only unit opens by itself, and again when the area is cleared', async () => {
    const { answer, asked, result } = open(['a'], NO_AREA);
    await answer(0, ONE_UNIT);
    expect(result.current).toMatchObject({ area: { unit: 'u' }, soleRoot: 'u', shown: undefined });
    await answer(1, summary('unit'));
    await act(async () => result.current.setArea(NO_AREA));
    expect(result.current).toMatchObject({ area: { unit: 'u' }, shown: 'unit' });
    expect(asked()).toEqual(['project=a', 'project=a&unit=u']);
  });

  test("if the server refuses that unit, the project's own summary shows and nothing more is asked", async () => {
    const { answer, asked, result } = open(['a'], NO_AREA);
    await answer(0, ONE_UNIT);
    await answer(1, new ApiError(404, 'not_found'));
    expect(result.current).toMatchObject({ area: NO_AREA, soleRoot: null, shown: 'whole' });
    expect(asked()).toHaveLength(2);
  });

  test('the late summary of an area that was left is dropped, and any failure but 404 keeps the area', async () => {
    const { answer, result } = open(['a'], { unit: 'left', site: null });
    await act(async () => result.current.setArea({ unit: 'u', site: null }));
    await answer(1, new ApiError(503, 'down'));
    await answer(0, summary('left'));
    expect(result.current).toMatchObject({ area: { unit: 'u' }, shown: undefined });
    expect(result.current.loads.a?.error).toMatch(/unavailable/);
  });

  test('many projects load four at a time, and one that failed is tried again alone', async () => {
    const ids = [...'abcdef'];
    const { answer, asked, result } = open(ids, null);
    expect(asked()).toHaveLength(4);
    await answer(1, new TypeError('offline'));
    await answer(0, summary('a'));
    expect(loadCounts(ids, result.current.loads)).toEqual({ pending: 4, failedIds: ['b'] });
    act(() => result.current.retry(['b']));
    expect(asked().slice(4)).toEqual(['project=e', 'project=f', 'project=b']);
  });
});

describe('case pages', () => {
  const page = (ids: string, next_cursor: string | null) => ({
    cases: [...ids].map((id) => ({ death_id: id, unique_id: id, status: 'coded' })),
    next_cursor,
  });

  /** Shows the stale first page "ab" while request 1 refreshes it. */
  async function openStale() {
    vi.useFakeTimers({ toFake: ['Date'] });
    const server = slowServer();
    const show = () =>
      renderHook((query: Query) => useCasePages(server.transport, { ...query }), { initialProps: { preset: 'one' } });
    const earlier = show();
    await server.answer(0, page('ab', 'b'));
    earlier.unmount();
    vi.advanceTimersByTime(60_000);
    const { result, rerender } = show();
    const loadMore = () => act(() => void result.current.loadMore());
    const rows = () => result.current.page?.cases.map(({ unique_id }) => unique_id).join('');
    return { ...server, rerender, loadMore, rows };
  }

  test('a refresh of the first page does not free "Load more" for a second press', async () => {
    const { answer, asked, loadMore, rows } = await openStale();
    loadMore();
    await answer(1, page('ab', 'b'));
    loadMore();
    await answer(2, page('cd', null));
    expect([rows(), asked().length]).toEqual(['abcd', 3]);
  });

  test('a page that an ended session has refused comes after a new sign-in', async () => {
    const { answer, loadMore, rows } = await openStale();
    await answer(1, page('ab', 'b'));
    loadMore();
    await answer(2, new ApiError(401));
    act(retryFailedLoads);
    await answer(3, page('cd', null));
    expect(rows()).toBe('abcd');
  });

  test('a page is not appended to a first page that now ends elsewhere', async () => {
    const { answer, loadMore, rows } = await openStale();
    loadMore();
    await answer(1, page('ac', 'c'));
    await answer(2, page('cd', null));
    expect(rows()).toBe('ac');
  });

  test('a list that has shrunk replaces the stale one', async () => {
    const { answer, rows } = await openStale();
    await answer(1, page('a', null));
    expect(rows()).toBe('a');
  });

  test('the status chips claim no count that the server has not sent', async () => {
    const { transport, answer } = slowServer();
    const view = { tab: 'codings', period: 'all' } as CaseView;
    const tab = { view, projectIds: ['a'], request: transport, causes: undefined, onOpen: undefined };
    render(<CaseTableTab {...tab} onStatus={() => {}} />);
    await answer(0, page('ab', null));
    screen.getByRole('button', { name: 'All' });
  });

  test('added pages survive the refresh, and stay out of the next query', async () => {
    const { answer, loadMore, rerender, rows } = await openStale();
    loadMore();
    await answer(2, page('cd', 'd'));
    await answer(1, page('za', 'a'));
    expect(rows()).toBe('abcd');
    loadMore();
    rerender({ preset: 'two' });
    expect(rows()).toBeUndefined();
    await answer(4, page('xd', 'd'));
    await answer(3, page('ef', null));
    expect(rows()).toBe('xd');
  });
});
