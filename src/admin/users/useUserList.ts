import { useLocalSearchParams, useRouter } from 'expo-router';
import { useEffect } from 'react';
import type { Transport } from '../adminRequest';
import { DEFAULT_FILTERS, filtersFromSearch, filtersToSearch, type UserFilters } from './userFilterModel';
import type { UserListOptions } from './userRecords';
import { getUsers } from './userRequests';
import { useSearchFilters, useUserPages } from './useUserPages';

/** The router keeps the address's hash among the parameters. */
const HASH = '#';

function searchOf(params: Record<string, string | string[] | undefined>): string {
  const pairs = Object.entries(params).flatMap(([key, values]) =>
    key === HASH || values === undefined ? [] : [values].flat().map((value) => [key, value]),
  );
  return new URLSearchParams(pairs).toString();
}

/**
 * Through the router, not `window.location`: on the first render after a navigation the window still has the address
 * of the page before, which would be read as filters and then overwritten.
 */
function useFiltersInAddress() {
  const router = useRouter();
  const address = searchOf(useLocalSearchParams());
  const readUrlFilters = (): UserFilters => filtersFromSearch(address);
  const state = useSearchFilters(readUrlFilters);
  const wanted = filtersToSearch(state.filters);
  useEffect(() => {
    if (address === wanted) return;
    const dropped = [...new URLSearchParams(address).keys()].map((key) => [key, undefined]);
    router.setParams(Object.fromEntries([...dropped, ...new URLSearchParams(wanted)]));
  }, [router, address, wanted]);
  return state;
}

export function useUserList(request: Transport) {
  const { reset, ...state } = useFiltersInAddress();
  const pages = useUserPages([], request, state.filters, getUsers);
  const options: UserListOptions = { projects: pages.options?.projects ?? [], units: pages.options?.units ?? [] };
  return { ...state, pages, options, clear: () => reset(DEFAULT_FILTERS) };
}

export type UserList = ReturnType<typeof useUserList>;
