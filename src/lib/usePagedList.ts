import { useRef } from 'react';
import { type Load, type LoadKey, type LoadOptions, useLoad } from './useLoad';
import { useStableCallback } from './useStableCallback';

export interface Page<Row, Cursor> {
  rows: readonly Row[];
  /** The cursor or offset of the next page; null on the last one. */
  next: Cursor | null;
}

export interface PagedList<Row, Loaded> extends Omit<Load<Loaded>, 'loadWith'> {
  rows: readonly Row[];
  hasMore: boolean;
  /** Does nothing while any page is loading. A reload supersedes it, so pages of two loads never mix. */
  loadMore(): Promise<void>;
}

const NO_ROWS: readonly never[] = [];

/**
 * A list that grows page by page. `loadPage` gets no cursor for the first page. `data` is the last page with all rows
 * so far, so whatever else a page carries (counts, a total) is read from there.
 */
export function usePagedList<Row, Cursor = string, Extra = unknown>(
  key: LoadKey,
  loadPage: (cursor: Cursor | undefined) => Promise<Page<Row, Cursor> & Extra>,
  options?: LoadOptions,
): PagedList<Row, Page<Row, Cursor> & Extra> {
  // `loading` is state, and two calls can come before the next render.
  const pending = useRef<object>(undefined);
  async function request(cursor?: Cursor) {
    const mark = {};
    pending.current = mark;
    try {
      return await loadPage(cursor);
    } finally {
      if (pending.current === mark) pending.current = undefined;
    }
  }
  const { loadWith, ...list } = useLoad(key, () => request(), options);
  const { data, loading } = list;
  // Read after the reply: rows may have been changed in place meanwhile.
  const rowsSoFar = useStableCallback(() => data?.rows ?? NO_ROWS);

  const loadMore = useStableCallback(async () => {
    if (!data || data.next === null || loading || pending.current) return;
    const { next } = data;
    await loadWith(async () => {
      const page = await request(next);
      return { ...page, rows: [...rowsSoFar(), ...page.rows] };
    });
  });

  return { ...list, rows: data?.rows ?? NO_ROWS, hasMore: data !== undefined && data.next !== null, loadMore };
}
