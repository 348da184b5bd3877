/*
 * Checks which lists and actions a reported death gets, how its list copes with overlapping loads,
 * and how the pages built on it behave. The table of rows and the map pin need no running app. The
 * tests of overlapping loads drive `createDeathCases` directly, with requests that stay open until
 * the test answers or refuses them by number, so replies can arrive in any order. The last tests
 * open the app on practice data and change that data directly to stand for what other people do.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react';
import { PRACTICE } from '../../../practice-server/accounts';
import { MapsPinButton } from '../../cases/fields/mapLinkControls';
import { ApiError } from '../../model/errors';
import { openBrowserApp, press } from '../../testing/testBrowserApp';
import { type CaseListRow, type DeathStatus, deathActions, hasStatus } from './deathRows';
import { type CaseListPage, createDeathCases } from './useDeathCases';

// Each entry gives the fields laid over a plain row, then the lists it belongs to, then the
// actions offered in their order. A draft of one's own turns "start" into "resume", while somebody
// else's active draft takes both away. The refused row has only `status`, and the last row spells
// its state with a capital, so both forms have to be understood.
test.each<[Partial<CaseListRow>, string, string]>([
  [{ state: 'registered' }, 'to_visit', 'start edit view'],
  [{ state: 'registered', my_draft_id: 'd' }, 'to_visit in_progress', 'resume edit view'],
  [{ state: 'registered', other_draft_active: true }, 'to_visit in_progress', 'edit view'],
  [{ state: 'registered', can_interview: false }, 'to_visit', 'edit'],
  [{ state: 'registered', details_pending: true }, 'to_visit', 'view'],
  [{ status: 'refused' }, 'submitted', 'start edit view'],
  [{ state: 'submitted' }, 'submitted', 'view'],
  [{ state: 'Submitted', code_now: true, va_sid: 's', project_id: 'Q' }, 'submitted ready_to_code', 'code view'],
])('the row %j is listed under "%s" and offers "%s"', (fields, statuses, actions) => {
  // The fields come last, so an entry can replace the project too, as the one with project Q does.
  const row = { death_id: '1', project_id: 'P', ...fields };
  // The order here is the order of the names in the expected text, so "to_visit in_progress" would
  // not match if the two were swapped.
  const all: DeathStatus[] = ['to_visit', 'in_progress', 'submitted', 'ready_to_code'];
  expect(all.filter((status) => hasStatus(row, status)).join(' ')).toBe(statuses);
  expect(deathActions(row, { coder: true, interviewer: true, registerProjects: ['P'] }).join(' ')).toBe(actions);
});

test('the map pin opens a map that browsers have', () => {
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  render(<MapsPinButton latitude={12.5} longitude={77} />);
  fireEvent.click(screen.getByRole('link', { name: 'Open in Maps' }));
  // Latitude comes before longitude, and the address has to end with the pair: 12.5 and 77 give
  // "=12.5,77".
  expect(open.mock.lastCall?.[0]).toMatch(/^https:.*=12\.5,77$/);
  open.mockRestore();
});

describe('overlapping loads', () => {
  /** With its first page "c d" loaded. */
  async function openList() {
    // The resolvers of the requests, in the order the requests were made. Resolving one with a
    // rejected promise makes that request fail, which is how `refuse` works.
    const waiting: ((page: CaseListPage | Promise<never>) => void)[] = [];
    // A promise runs its function at once, so a request has its number as soon as `refresh` or
    // `loadMore` has been called, without waiting.
    const list = createDeathCases(() => new Promise((resolve) => waiting.push(resolve)));
    /** Answers the request with that number; a page's cursor is its last row. */
    async function answer(request: number, ...ids: string[]) {
      waiting[request]?.({ cases: ids.map((death_id) => ({ death_id })), next_cursor: ids.at(-1) ?? null });
      // One turn of the microtask queue is enough for the waiting load to go on and store the
      // page, or to ask for its next one.
      await Promise.resolve();
    }
    // Takes request 0, so the first request that a test makes itself is number 1.
    void list.operations.refresh();
    await answer(0, 'c', 'd');
    return {
      ...list.operations,
      answer,
      refuse: (request: number) => waiting[request]?.(Promise.reject(new ApiError(401))),
      shown: () =>
        list
          .get()
          .cases.map((row) => row.death_id)
          .join(' '),
      // A function, as `shown` is, so that it reads the store when called and not when the list
      // was opened.
      message: () => list.get().message,
    };
  }

  // Request 1 asks for what follows "d", and request 2 is the refresh. The refresh is answered
  // first and leaves "b c"; adding "e f" to that would skip "d", so the late page is dropped. The
  // next `loadMore` starts from cursor "c" and brings "d e".
  test('a page asked for before a refresh leaves no gap after it', async () => {
    const { loadMore, refresh, answer, shown } = await openList();
    void loadMore();
    void refresh();
    await answer(2, 'b', 'c');
    await answer(1, 'e', 'f');
    void loadMore();
    await answer(3, 'd', 'e');
    expect(shown()).toBe('b c d e');
  });

  // Both requests go out with cursor "d". The first reply moves the cursor to "e", so the second
  // no longer matches it and is ignored.
  test('a page asked for twice is shown once', async () => {
    const { loadMore, answer, shown } = await openList();
    void loadMore();
    void loadMore();
    await answer(1, 'e');
    await answer(2, 'e');
    expect(shown()).toBe('c d e');
  });

  // Four rows are shown when request 2 fails. It was a first page that failed, so `retry`
  // refreshes in place again: request 3 brings two rows, fewer than the four shown, so request 4
  // follows. Only then are the rows replaced, all at once.
  test('a refresh in place keeps the rows of further pages, also when it had failed at first', async () => {
    const { loadMore, refreshInPlace, retry, answer, refuse, shown } = await openList();
    void loadMore();
    await answer(1, 'e', 'f');
    const failing = refreshInPlace();
    refuse(2);
    await failing;
    const refreshed = retry();
    await answer(3, 'b', 'c');
    await answer(4, 'd', 'e');
    await refreshed;
    expect(shown()).toBe('b c d e');
  });

  // Request 2 brings two of four rows, so request 3 goes out for the rest. The plain refresh is
  // request 4 and is answered before it. When request 3 completes the older refresh, that one is
  // no longer the latest and its four rows are thrown away.
  test('a refresh in place leaves what a later one has brought', async () => {
    const { loadMore, refresh, refreshInPlace, answer, shown } = await openList();
    void loadMore();
    await answer(1, 'e', 'f');
    const refreshed = refreshInPlace();
    await answer(2, 'c', 'd');
    void refresh();
    await answer(4, 'b', 'c');
    await answer(3, 'e', 'f');
    await refreshed;
    expect(shown()).toBe('b c');
  });

  // A failed further page leaves the rows and the cursor "d" as they were, so `retry` asks for the
  // same page again and adds "e".
  test('after a failed page a retry keeps the rows', async () => {
    const { loadMore, retry, answer, refuse, shown } = await openList();
    const failing = loadMore();
    refuse(1);
    await failing;
    void retry();
    await answer(2, 'e');
    expect(shown()).toBe('c d e');
  });

  // Each change of project empties the list and sends a refresh: request 1 for A, request 2 for B.
  // The reply for A comes last and is dropped because its project no longer matches the one in the
  // store.
  test('the rows of a project that is no longer chosen are dropped', async () => {
    const { changeProject, answer, shown } = await openList();
    changeProject('A');
    changeProject('B');
    await answer(2, 'b');
    await answer(1, 'a');
    expect(shown()).toBe('b');
  });

  test('a project that is no longer chosen leaves no error on the list of the next', async () => {
    const { changeProject, answer, refuse, message } = await openList();
    changeProject('A');
    changeProject('B');
    refuse(1);
    // A rejection passed through a resolved promise takes more than one microtask to arrive. A
    // timer runs after all of them, so the failure for A has been dealt with before B is answered.
    await new Promise((resolve) => setTimeout(resolve));
    await answer(2, 'b');
    expect(message()).toBe('');
  });
});

test("a colleague's death can be corrected by somebody who interviews only elsewhere", async () => {
  const { severalProjects, colleague, projects } = PRACTICE;
  const { projectId } = projects.tree;
  openBrowserApp(
    `/collection?tab=deaths&project=${projectId}`,
    severalProjects,
    ({ users, deaths }) => {
      const user = users.get(severalProjects.userId);
      const here = user?.grants.find((grant) => grant.project_id === projectId && grant.role === 'interviewer');
      // Changes the grant in place, so this user keeps the interviewer role in other projects but
      // only reports deaths in this one. With every death registered by the colleague, being its
      // author can't be the reason why the edit is allowed.
      Object.assign(here ?? {}, { role: 'death_reporter' });
      for (const death of deaths.values()) death.registered_by = colleague.userId;
    },
    { deaths: 6 },
  );
  await press('Edit registration');
  await screen.findByLabelText('Remarks');
});

test("a death's page follows when somebody else has finished the interview that is to be started", async () => {
  const { state } = openBrowserApp(
    ({ deaths }) => `/case?deathId=${[...deaths.keys()][0]}`,
    PRACTICE.interviewer,
    undefined,
    { deaths: 1 },
  );
  await screen.findByRole('button', { name: 'Start interview' });
  // The page already shows the start button, so from here on it is out of date. Pressing the
  // button has to fail, and the page must then take over the new state.
  for (const death of state.deaths.values()) death.state = 'submitted';
  await press('Start interview');
  await screen.findByText(/^The server could not complete that request/);
  // `queryByRole` gives null for a missing button, where `getByRole` would throw.
  expect(screen.queryByRole('button', { name: 'Start interview' })).toBeNull();
});

test('a death of a further page stays in the list when a registration number is added to it', async () => {
  openBrowserApp('/collection?tab=deaths', PRACTICE.interviewer, undefined, { deaths: 70 });
  await press('Load more');
  await waitFor(() => expect(screen.queryByText('Load more')).toBeNull());
  // The last button belongs to a row of the further page. A reload of the first page alone after
  // saving would lose that row.
  fireEvent.click(screen.getAllByText('Add registration number').at(-1) as HTMLElement);
  fireEvent.change(await screen.findByLabelText('Household number'), { target: { value: '1204' } });
  await press('Save');
  await screen.findByText(/1204/);
});
