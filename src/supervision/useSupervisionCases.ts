import { useState } from 'react';
import * as api from './supervisionApi';
import type { SupervisionHost } from './supervisionHost';
import { tileQuery } from './supervisionRules';
import { useFilteredPages } from './useFilteredPages';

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
}

type Cases = ReturnType<typeof useFilteredPages<api.SupervisionCase, Totals>>;

/** The cases of the chosen tile and filters. */
export function useSupervisionCases(host: SupervisionHost) {
  const [selection, setSelection] = useState<Selection>({ tile: 'needs_decision', state: '', visitNotesOnly: false });
  const { tile, state, visitNotesOnly } = selection;

  const list: Cases = useFilteredPages<api.SupervisionCase, Totals>(
    host,
    [tile, state, visitNotesOnly],
    async (cursor) => {
      const page = await api.listCases(host.request, { ...tileQuery(tile), state, visitNotesOnly, cursor });
      const { counts = {}, tiles = {} } = (cursor && list.data) || page;
      return { rows: page.cases ?? [], next: page.next_cursor || null, counts, tiles };
    },
  );

  return {
    ...list,
    selection,
    select: (change: Partial<Selection>) => setSelection({ ...selection, ...change }),
    counts: list.data?.counts ?? {},
    tiles: list.data?.tiles ?? {},
    error: list.error?.text,
  };
}

export type SupervisionCases = ReturnType<typeof useSupervisionCases>;
