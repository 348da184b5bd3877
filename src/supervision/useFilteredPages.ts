import { useState } from 'react';
import { type Page, type PagedList, usePagedList } from '../lib/usePagedList';
import type { SupervisionHost } from './supervisionHost';

/** A paged list whose rows stay on the screen until those of new filters, or of a refresh, have arrived. */
export function useFilteredPages<Row, Extra = unknown>(
  { request, errorText }: SupervisionHost,
  filters: readonly (string | boolean)[],
  loadPage: (cursor: string | undefined) => Promise<Page<Row, string> & Extra>,
) {
  const [refreshes, setRefreshes] = useState(0);
  const filterKey = filters.join('|');
  const key = `${filterKey}|${refreshes}`;

  /** A refresh also loads the further pages that are shown: the case that was just decided on may be on one of them. */
  async function load(cursor: string | undefined) {
    let page = await loadPage(cursor);
    const shown = !cursor && list.data?.filterKey === filterKey ? list.rows.length : 0;
    while (page.next !== null && page.rows.length < shown) {
      const { rows, next } = await loadPage(page.next);
      page = { ...page, rows: [...page.rows, ...rows], next };
    }
    return { ...page, filterKey, loadedFor: key };
  }

  const list: PagedList<Row, Page<Row, string> & Extra & { filterKey: string; loadedFor: string }> = usePagedList(
    [request],
    load,
    { version: key, errorText },
  );
  const isCurrent = list.data?.loadedFor === key;
  return {
    ...list,
    /** False while the rows are those of earlier filters. */
    isCurrent,
    // A cursor means nothing under other filters.
    hasMore: list.hasMore && isCurrent,
    refresh: () => setRefreshes((before) => before + 1),
  };
}
