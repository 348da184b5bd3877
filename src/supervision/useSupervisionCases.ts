import { useState } from 'react';
import { type Page, type PagedList, usePagedList } from '../lib/usePagedList';
import * as api from './supervisionApi';
import type { SupervisionHost } from './supervisionHost';
import { tileQuery } from './supervisionRules';

export interface Selection {
  tile: api.Tile;
  /** Empty: any state. */
  state: string;
  visitNotesOnly: boolean;
}

/** Of the first page; further pages change neither. */
interface Totals {
  counts: Record<string, number>;
  tiles: Partial<Record<api.Tile, number>>;
  /** The selection key that the pages were loaded for. */
  loadedFor: string;
}

type Cases = PagedList<api.SupervisionCase, Page<api.SupervisionCase, string> & Totals>;

/** The cases of the chosen tile and filters. Those of the last selection stay until the new ones have arrived. */
export function useSupervisionCases({ request, errorText }: SupervisionHost) {
  const [selection, setSelection] = useState<Selection>({ tile: 'needs_decision', state: '', visitNotesOnly: false });
  const [refreshes, setRefreshes] = useState(0);
  const { tile, state, visitNotesOnly } = selection;
  const key = [tile, state, visitNotesOnly, refreshes].join('|');

  const list: Cases = usePagedList<api.SupervisionCase, string, Totals>(
    [request],
    async (cursor) => {
      const page = await api.listCases(request, { ...tileQuery(tile), state, visitNotesOnly, cursor });
      const { counts = {}, tiles = {} } = (cursor && list.data) || page;
      return { rows: page.cases ?? [], next: page.next_cursor || null, counts, tiles, loadedFor: key };
    },
    { version: key, errorText },
  );
  const isCurrent = list.data?.loadedFor === key;

  return {
    selection,
    select: (change: Partial<Selection>) => setSelection({ ...selection, ...change }),
    refresh: () => setRefreshes((before) => before + 1),
    rows: list.rows,
    counts: list.data?.counts ?? {},
    tiles: list.data?.tiles ?? {},
    loading: list.loading,
    error: list.error?.text,
    /** False while the rows are those of an earlier selection. */
    isCurrent,
    // A cursor means nothing under other filters.
    hasMore: list.hasMore && isCurrent,
    loadMore: list.loadMore,
  };
}

export type SupervisionCases = ReturnType<typeof useSupervisionCases>;
