/** The filters of the users list and the grant grid, in the page's address and in requests. */

export const PAGE_SIZE = 50;
export const GRID_PAGE_SIZE = 50;
export const USERS_PATH = '/api/v1/users';

/**
 * The source of the filter names, of their order in the address and of the values left out of it.
 * Frozen because the same object is handed out as state when the filters are cleared; a write to
 * it would change the defaults for everyone.
 */
export const DEFAULT_FILTERS = Object.freeze({
  q: '',
  project: '',
  unit: '',
  role: '',
  status: 'active',
  enrolment: '',
  created: '',
  created_from: '',
  created_to: '',
  email_verified: '',
  password_set: '',
  passkey: '',
});

export type UserFilters = Record<keyof typeof DEFAULT_FILTERS, string>;
export type GridFilters = Record<'project' | 'from' | 'to' | 'q' | 'role' | 'status', string>;

const KEYS = Object.keys(DEFAULT_FILTERS) as (keyof UserFilters)[];
const MAX_VALUE_LENGTH = 64;
const DAY = /^\d{4}-\d{2}-\d{2}$/;
const YES_OR_NO = /^(yes|no)$/;
/**
 * Keys without a pattern, such as `q` or `unit`, take any text.
 */
const ACCEPTED: Partial<Record<keyof UserFilters, RegExp>> = {
  status: /^(all|active|inactive)$/,
  enrolment: /^(enrolled|revoked|none)$/,
  created: /^(today|yesterday)$/,
  created_from: DAY,
  created_to: DAY,
  email_verified: YES_OR_NO,
  password_set: YES_OR_NO,
  passkey: YES_OR_NO,
};

export function filtersFromSearch(search = ''): UserFilters {
  const params = new URLSearchParams(search);
  const filters: UserFilters = { ...DEFAULT_FILTERS };
  for (const key of KEYS) {
    const value = (params.get(key) ?? '').trim().slice(0, MAX_VALUE_LENGTH);
    // An empty or unaccepted value leaves the default standing: `status=foo` still reads as
    // `active`. Unknown parameters are never looked at.
    if (value && (ACCEPTED[key]?.test(value) ?? true)) filters[key] = value;
  }
  return filters;
}

export function filtersToSearch(filters: Partial<UserFilters>): string {
  const params = new URLSearchParams();
  for (const key of KEYS) {
    const value = (filters[key] ?? '').trim();
    // Defaults are left out: with the rest untouched, `q` as " ann " and `status` as `active` give
    // `q=ann`. Going through KEYS gives equal filters the same text, which matters where it is
    // compared with the address.
    if (value !== DEFAULT_FILTERS[key]) params.append(key, value);
  }
  return params.toString();
}

/** The search text has its own box and does not count; a preset or a date range counts once. */
export function activeFilterCount(filters: Partial<UserFilters>): number {
  const { project, unit, role, status, enrolment, email_verified, password_set, passkey } = filters;
  const created = filters.created || filters.created_from || filters.created_to;
  // An inactive status with both ends of a date range set counts as 2, not 3.
  const set = [project, unit, role, status !== 'active', enrolment, created, email_verified, password_set, passkey];
  return set.filter(Boolean).length;
}

/** Unlike the address, a request without `status` means every state. */
function listQuery(path: string, filters: Readonly<Record<string, unknown>>, offset: number, limit: number): string {
  // Searching for "ann" from offset 50 with the default filters gives
  // `?q=ann&status=active&limit=50&offset=50`. Here `active` is written out, unlike in the
  // address, and values that are not strings are skipped.
  const params = new URLSearchParams();
  for (const [key, given] of Object.entries(filters)) {
    const value = typeof given === 'string' ? given.trim() : '';
    if (value && !(key === 'status' && value === 'all')) params.append(key, value);
  }
  params.append('limit', String(limit));
  if (offset !== 0) params.append('offset', String(offset));
  return `${path}?${params}`;
}

export const usersQuery = (filters: UserFilters, offset = 0, limit = PAGE_SIZE): string =>
  listQuery(USERS_PATH, filters, offset, limit);

export const gridQuery = (filters: GridFilters, offset = 0, limit = GRID_PAGE_SIZE): string =>
  listQuery(`${USERS_PATH}/grid`, filters, offset, limit);

export const MAX_PLACE_CHIPS = 20;

/** The chosen place first, whatever the search text, then those whose name contains it. */
export function offeredPlaces<Place extends { key: string }>(
  places: readonly Place[],
  chosen: string,
  search: string,
  nameOf: (place: Place) => string,
): Place[] {
  // An empty search text is contained in every name, so it filters nothing out. Of 30 places, the
  // chosen one and the first 19 others are then offered; putting the chosen one first keeps the
  // cut from removing it.
  const wanted = search.trim().toLowerCase();
  return [
    ...places.filter(({ key }) => key === chosen),
    ...places.filter((place) => place.key !== chosen && nameOf(place).toLowerCase().includes(wanted)),
  ].slice(0, MAX_PLACE_CHIPS);
}
