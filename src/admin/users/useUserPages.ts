import { useEffect, useMemo, useState } from 'react';
import { browserErrorText } from '../../kit/browserErrorText';
import { type Load, type LoadKey, useLoad } from '../../lib/useLoad';
import { useStableCallback } from '../../lib/useStableCallback';
import type { Transport } from '../adminRequest';
import type { Account, UserPage } from './userRecords';

const SEARCH_DELAY_MS = 300;

interface Held<User, Options, Filters> extends UserPage<User, Options> {
  /** What these users were asked for with. */
  filters: Filters;
  /** How many of them the server may list no longer, so that the next ones have moved up. */
  gone: number;
}

/** A growing list of accounts. A new `key` empties it at once; with new filters the old rows stay until the reply. */
export function useUserPages<User extends Pick<Account, 'user_id'>, Options, Filters>(
  key: LoadKey,
  request: Transport,
  filters: Filters,
  getPage: (request: Transport, filters: Filters, offset: number) => Promise<UserPage<User, Options>>,
) {
  const version = useMemo(() => [request, filters], [request, filters]);
  const list: Load<Held<User, Options, Filters>> = useLoad(key, () => loadFrom(0), {
    version,
    errorText: browserErrorText,
  });
  // Read after the reply: a row may have been saved meanwhile.
  const held = useStableCallback(() => list.data);

  async function loadFrom(offset: number): Promise<Held<User, Options, Filters>> {
    const { users, total, options } = await getPage(request, filters, offset);
    const earlier = (offset > 0 && held()?.users) || [];
    const later = users.filter(({ user_id }) => !earlier.some((user) => user.user_id === user_id));
    const gone = earlier.length - offset - (users.length - later.length);
    return { filters, users: [...earlier, ...later], total: total + gone, gone, options: options ?? held()?.options };
  }

  const { data, loading, error, update, loadWith } = list;
  const users = data?.users ?? [];
  return {
    users,
    total: data?.total ?? 0,
    options: data?.options,
    loading,
    error: error?.text,
    /** False while the rows are those of earlier filters. */
    isCurrent: data?.filters === filters,
    update,
    // After a failed first page the rows are still those of the old filters, and must not be continued.
    showMore: () => loadWith(() => loadFrom(data?.filters === filters ? Math.max(0, users.length - data.gone) : 0)),
  };
}

export type UserPages = Omit<ReturnType<typeof useUserPages>, 'options' | 'update'>;

/** Filters whose `q` follows the search box once typing has paused. */
export function useSearchFilters<Filters extends { q: string }>(initial: () => Filters) {
  const [filters, setFilters] = useState(initial);
  const [search, setSearch] = useState(filters.q);
  useEffect(() => {
    const apply = () => setFilters((before) => (before.q === search ? before : { ...before, q: search }));
    const timer = setTimeout(apply, SEARCH_DELAY_MS);
    return () => clearTimeout(timer);
  }, [search]);

  return {
    filters,
    search,
    setSearch,
    change: (patch: Partial<Filters>) => setFilters((before) => ({ ...before, ...patch })),
    reset(next: Filters) {
      setSearch(next.q);
      setFilters(next);
    },
  };
}
