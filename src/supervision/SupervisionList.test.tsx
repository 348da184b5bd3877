/*
 * Tests the supervision list with its forms and details as a user sees them, along with the rules
 * for queries, offered actions and duplicates. The screen tests replace the host's `request` by a
 * function from path to reply, so each test scripts the server, including failures and late
 * answers. They then press buttons by their visible names and wait for texts. The order of the
 * rows in a reply matters, because the helper presses the last button of a given name.
 */
import { act, screen, waitFor } from '@testing-library/react';
import { userEvent } from '@testing-library/user-event';
import { ApiError } from '../model/errors';
import { openPages } from '../testing/testPages';
import { SupervisionList } from './SupervisionList';
import { listCasesPath, type SupervisionCase } from './supervisionApi';
import { keptCaseOptions, offeredActions, tileQuery } from './supervisionRules';

/**
 * The default is an open case in project `P`. Its `unique_id` equals its id, so messages can be
 * matched by that letter.
 */
const row = (id: string, more: Partial<SupervisionCase> = {}): SupervisionCase => ({
  death_id: id,
  unique_id: id,
  project_id: 'P',
  state: 'registered',
  deceased_name: `Name ${id}`,
  ...more,
});

/** `answer` gets the path after the base; what it throws is the request's failure. */
function show(answer: (path: string) => unknown): void {
  // Being async, this turns an exception from `answer` into a rejected promise, as a failed
  // request would be. Without the base, tests can match on the rest of the path.
  const request = async (path: string) => answer(path.replace('/api/v1/intake/supervision', ''));
  // Any error without a supervision text of its own appears as `No network`, including a malformed
  // reply.
  const host = { request, errorText: () => 'No network', openDeathEdit() {}, consentWithdrawal: true };
  openPages({ index: () => <SupervisionList host={host} /> }, '/');
}
/**
 * An open form's send button has the same label as the button that opened it and comes later on
 * the page. Taking the last match therefore presses the send button once the form is open, and the
 * last row's button before that.
 */
const press = async (name: string | RegExp) =>
  userEvent.click((await screen.findAllByRole('button', { name })).at(-1) as HTMLElement);

test('the query names what is set, in a fixed order', () => {
  expect(listCasesPath(tileQuery('total'))).toMatch(/\/cases\?$/);
  // The filters are given in another order than they appear in the query, which shows that the
  // order comes from the path builder. The space in the cursor must be encoded, here as a plus.
  expect(listCasesPath({ cursor: 'a b', visitNotesOnly: true, state: 'paused', ...tileQuery('stuck') })).toMatch(
    /\?stuck=true&state=paused&visit_note=1&sort=oldest&cursor=a\+b$/,
  );
});

// A pending flag brings confirm and reject in place of duplicate. Recording a withdrawal takes
// both the permission on the case and a host that supports it, as the second and third rows show.
test.each([
  [{ pending_flag: 'duplicate' }, true, ['confirm', 'reject', 'cancel']],
  [{ state: 'submitted', can_record_consent_withdrawal: true }, true, ['duplicate', 'reopen', 'withdraw']],
  [{ state: 'submitted', can_record_consent_withdrawal: true }, false, ['duplicate', 'reopen']],
  [{ state: 'refused' }, true, []],
])('%j offers its actions', (more, recordsWithdrawals, actions) => {
  expect(offeredActions(row('A', more), recordsWithdrawals)).toEqual(actions);
});

test('a case is a duplicate only of an open one, and of another project only when the server suggests it', () => {
  // A is the case itself, C is cancelled, and D belongs to another project without being
  // suggested. F is suggested despite its project, and E is in both lists but appears once.
  // Suggestions come first, which gives F, E, B.
  const listed = [row('A'), row('B'), row('C', { state: 'cancelled' }), row('D', { project_id: 'Q' }), row('E')];
  const options = keptCaseOptions(row('A'), [row('F', { project_id: 'Q' }), row('E')], listed);
  expect(options.map(({ death_id }) => death_id)).toEqual(['F', 'E', 'B']);
});

test("pages add up under the first one's counts, and a cursor does not outlive its filters", async () => {
  show((path) => {
    if (path.includes('overdue')) throw new TypeError('offline');
    if (path.includes('cursor=2')) return { cases: [row('B')], next_cursor: '3' };
    return { cases: [row('A')], counts: { registered: 3 }, next_cursor: '2' };
  });
  await press('Load more');
  await screen.findByText('Name B');
  // The second page came without counts, so the 3 must have been kept from the first.
  screen.getByRole('button', { name: 'Any state (3)' });
  await press('Overdue revisits (0)');
  await screen.findByText('No network');
  // The old rows stay after the failed load, but the cursor `3` belonged to the former filters and
  // must not be offered with the new ones.
  screen.getByText('Name A');
  expect(screen.queryByRole('button', { name: 'Load more' })).toBeNull();
});

// The reply to the cancellation still calls B registered, and only the second page reports the new
// state. The text `Cancelled` can therefore appear only if that page is fetched again after the
// decision.
test('a case of a further page is still in the list after the decision on it', async () => {
  let state = 'registered';
  show((path) => {
    if (path.endsWith('/cancel')) state = 'cancelled';
    if (path.endsWith('/cancel')) return { case: row('B') };
    return path.includes('cursor=2') ? { cases: [row('B', { state })] } : { cases: [row('A')], next_cursor: '2' };
  });
  await press('Load more');
  await screen.findByText('Name B');
  await press('Cancel case');
  await userEvent.type(screen.getByRole('textbox', { name: 'Reason' }), 'Alive');
  await press('Cancel case');
  await screen.findByText('Cancelled');
});

// The total of 3 shows that the scope has cases although the default filter finds none, so the
// wording speaks of decisions and not of an empty scope.
test('a scope with cases is not called empty because none of them needs a decision', async () => {
  show(() => ({ cases: [], counts: {}, tiles: { total: 3 } }));
  await screen.findByText('Nothing waiting for your decision.');
  // What the filter leaves out may still wait.
  await press('Visit notes');
  await screen.findByText('No cases here.');
});

test('a form keeps its input through failures, and closes after a success though the case still offers it', async () => {
  // The three attempts get a conflict, a reply without a case, and a success. The reason is typed
  // only once, so the second and third attempts also prove that the input was kept.
  const replies = [() => Promise.reject(new ApiError(409, 'wrong_state')), () => ({}), () => ({ case: row('A') })];
  show((path) => (path.endsWith('/cancel') ? replies.shift()?.() : { cases: [row('A')] }));
  await press('Cancel case');
  await userEvent.type(screen.getByRole('textbox', { name: 'Reason' }), 'Alive');
  await press('Cancel case');
  await screen.findByText(/^This case changed while/);
  await press('Cancel case');
  await screen.findByText('No network');
  await press('Cancel case');
  await screen.findByText('Saved for case A.');
  // The list still returns A as registered, so cancelling is offered again. The form has to close
  // by itself, not because its action went away.
  await waitFor(() => expect(screen.queryByRole('textbox')).toBeNull());
});

test.each([409, 422])('a case that was decided meanwhile is gone after a reload from the form (%i)', async (status) => {
  // Only the first reply contains A. Later ones have an empty list or, once the array is used up,
  // none at all.
  const lists = [[row('A')], []];
  show((path) => {
    if (path.endsWith('/cancel')) throw new ApiError(status, 'wrong_state');
    return { cases: lists.shift(), counts: { registered: 1 } };
  });
  await press('Cancel case');
  await userEvent.type(screen.getByRole('textbox', { name: 'Reason' }), 'Alive');
  await press('Cancel case');
  await press('Refresh');
  await screen.findByText('Nothing waiting for your decision.');
});

test('a case that was reopened meanwhile is not opened for another interview', async () => {
  show((path) => {
    // The list still says `duplicate` while the detail says `submitted`. A reopening that was sent
    // would get a valid case and succeed, so the message about a change proves that the form's
    // check stopped it.
    if (path.endsWith('/A')) return { case: row('A', { state: 'submitted' }) };
    return { cases: [row('A', { state: 'duplicate' })], case: row('A') };
  });
  await press('Reopen');
  await userEvent.type(screen.getByRole('textbox', { name: 'Reason' }), 'No duplicate');
  await press('Reopen');
  await screen.findByText(/^This case changed while/);
});

test('a decision that is saved late leaves the details of another case open', async () => {
  const late = Promise.withResolvers();
  show((path) => {
    if (path.endsWith('/cancel')) return late.promise;
    if (path.endsWith('/possible-duplicates')) return {};
    return path.endsWith('/B') ? { case: row('B') } : { cases: [row('B'), row('A')] };
  });
  await press('Cancel case');
  await userEvent.type(screen.getByRole('textbox', { name: 'Reason' }), 'Alive');
  await press('Cancel case');
  // B is listed first, so index 0 opens its details, while the pending cancellation was for A, the
  // last row.
  await userEvent.click(screen.getAllByRole('button', { name: 'View details' })[0] as HTMLElement);
  await press('Cancel case');
  await userEvent.type(screen.getByRole('textbox', { name: 'Reason' }), 'Registered twice');
  // `act` lets the updates that follow the late reply finish before the text in B's form is
  // checked.
  await act(async () => late.resolve({ case: row('A') }));
  screen.getByDisplayValue('Registered twice');
});

test('why an interview could not be chosen stands by its button, above the next decision', async () => {
  const candidates = [{ draft_id: 'd', interviewer_name: 'Ila', completed_at: null }];
  show((path) => {
    if (path.endsWith('/choose-interview')) throw new ApiError(409, 'not_a_candidate');
    if (path.endsWith('/possible-duplicates')) return {};
    // The `va_sid` is needed for the revision card, which holds the button that the message is
    // compared with.
    return path.endsWith('/A')
      ? { case: row('A', { state: 'submitted', va_sid: 'sid' }), candidates }
      : { cases: [row('A')] };
  });
  await press('View details');
  await userEvent.click(await screen.findByRole('radio', { name: 'Better quality' }));
  await press('Choose interview');
  const reason = await screen.findByText(/^That interview is no longer/);
  const next = screen.getByRole('button', { name: 'Reopen for revision' });
  // The flag describes the argument as seen from the receiver, so this says that the revision
  // button comes after the message in the page.
  expect(reason.compareDocumentPosition(next)).toBe(Node.DOCUMENT_POSITION_FOLLOWING);
});

test('null for a list of a case is the same as none', async () => {
  const detail = { case: row('A', { state: 'submitted' }), candidates: null };
  show((path) => {
    if (path.endsWith('/possible-duplicates')) return { possible_duplicates: null };
    return path.endsWith('/A') ? detail : { cases: [row('A')], counts: null, tiles: null };
  });
  await press('View details');
  await screen.findByText('No other complete interview.');
});
