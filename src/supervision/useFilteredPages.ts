import { useState } from 'react';
import { type Page, usePagedList } from '../lib/usePagedList';
import type { SupervisionHost } from './supervisionHost';

/** A paged list whose rows stay on the screen until those of new filters, or of a refresh, have arrived. */
export function useFilteredPages<Row, Extra = unknown>(
  { request, errorText }: SupervisionHost,
  filters: readonly (string | boolean)[],
  loadPage: (cursor: string | undefined) => Promise<Page<Row, string> & Extra>,
) {
  const [refreshes, setRefreshes] = useState(0);
  const key = [...filters, refreshes].join('|');
  const list = usePagedList<Row, string, Extra & { loadedFor: string }>(
    [request],
    async (cursor) => ({ ...(await loadPage(cursor)), loadedFor: key }),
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
