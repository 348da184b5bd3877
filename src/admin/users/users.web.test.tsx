import { act, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { useState } from 'react';
import { PRACTICE } from '../../../practice-server/accounts';
import { deskOf } from '../../../practice-server/coding/testDesk';
import { createPracticeServer } from '../../../practice-server/server';
import type { JsonObject } from '../../lib/guards';
import { ApiError } from '../../model/errors';
import { openBrowserApp, press as pressFound } from '../../testing/testBrowserApp';
import type { Transport } from '../adminRequest';
import { AccountUpload } from './AccountUpload';
import { EnrolmentDialog } from './EnrolmentDialog';
import { GrantGrid } from './GrantGrid';
import { SignInQrDialog } from './SignInQrDialog';
import { UserDevicesPanel } from './UserDevicesPanel';
import { UserStatusPanel } from './UserStatusPanel';
import { unsavedEdits } from './useGridRow';
import type { GridUser } from './userRecords';

/** A server whose replies the test gives, in any order. */
function slowServer() {
  const calls: { path: string; json: unknown; settle: (reply: object) => void }[] = [];
  const request: Transport = (path, options) =>
    new Promise((resolve, reject) => {
      const settle = (reply: object) => (reply instanceof Error ? reject(reply) : resolve({ ...reply }));
      calls.push({ path, json: options?.json, settle });
    });
  return { request, calls, answer: (at: number, reply: object) => act(async () => calls[at]?.settle(reply)) };
}

const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole('button', { name })));
const box = (name: string) => screen.getByRole('checkbox', { name });
const user = (name: string, ...roles: string[]): GridUser => ({
  user_id: name,
  name,
  active: true,
  enrolment: { status: 'none' },
  grants: roles.map((role) => ({ role, project_id: 'A', unit: 'project' })),
});

describe('the grant grid', () => {
  /** `latest`: what the server finds when a save looks the account up. */
  async function openGrid(total = 1, latest: GridUser[] = []) {
    const server = slowServer();
    const request: Transport = async (path, options) =>
      path.includes('&q=') ? { users: latest } : server.request(path, options);
    const projects = ['A', 'B'].map((id) => ({ project_id: id, project_name: id }));
    const grid = (wide: boolean) => <GrantGrid request={request} projects={projects} wide={wide} onIssue={() => {}} />;
    const { rerender } = render(grid(true));
    await press('Filter: A');
    const options = { units: [{ key: 'unit:7', label: 'Block' }], cadres: [{ cadre_id: 'n', cadre_name: 'Nurse' }] };
    await server.answer(0, { users: [user('Ila', 'coder')], total, options });
    return { ...server, resize: (wide: boolean) => rerender(grid(wide)) };
  }
  const names = () => screen.getAllByRole('rowheader').map((cell) => cell.textContent);

  test("a save that arrives after the project was changed stays out of the other project's row", async () => {
    const { answer } = await openGrid();
    await press('Edit access for Ila');
    fireEvent.click(box('Report for Ila'));
    await press('Save changes for Ila');
    await press('Filter: B');
    await answer(2, { users: [user('Ila')], total: 1 });
    await answer(1, { user: user('Ila', 'coder') });
    expect(box('Code for Ila').getAttribute('aria-checked')).toBe('false');
  });

  test('null for the units and the grants is the same as none', async () => {
    const { answer } = await openGrid();
    await press('Filter: B');
    const options = { mode: 'sites', units: null, cadres: null };
    await answer(1, { users: [{ ...user('Uma'), grants: null, enrolment: null }], total: 1, options });
    expect(names()).toEqual(['Uma']);
  });

  test('a double click on "Edit" saves nothing; an unchanged record can still be saved', async () => {
    vi.useFakeTimers({ toFake: ['performance'] });
    onTestFinished(() => void vi.useRealTimers());
    const { calls } = await openGrid();
    await press('Edit access for Ila');
    await press('Save changes for Ila');
    expect(calls).toHaveLength(1);
    vi.advanceTimersByTime(600);
    await press('Save changes for Ila');
    expect(calls[1]?.json).toEqual({ project_id: 'A', unit: 'project', roles: ['coder'] });
  });

  test('a save leaves the roles alone that a colleague has granted or withdrawn since', async () => {
    const { calls } = await openGrid(1, [user('Ila', 'reviewer')]);
    await press('Edit access for Ila');
    fireEvent.click(box('Report for Ila'));
    await press('Save changes for Ila');
    expect(calls[1]?.json).toMatchObject({ roles: ['death_reporter', 'reviewer'] });
  });

  test('a role that was granted by a save whose reply was lost can be unticked again', async () => {
    const { calls, answer } = await openGrid(1, [user('Ila', 'coder', 'reviewer')]);
    await press('Edit access for Ila');
    fireEvent.click(box('Review for Ila'));
    await press('Save changes for Ila');
    await answer(1, new TypeError('offline'));
    fireEvent.click(box('Review for Ila'));
    await press('Save changes for Ila');
    expect(calls[2]?.json).toMatchObject({ roles: ['coder'] });
  });

  test('an account can still be edited once the window has become narrow', async () => {
    const { resize } = await openGrid();
    await press('Edit access for Ila');
    resize(false);
    expect(unsavedEdits()).toEqual([]);
    fireEvent.click(box('Report for Ila'));
    resize(true);
    expect(box('Report for Ila').getAttribute('aria-checked')).toBe('true');
  });

  test('after a failed first page, "Show more" replaces the rows of the old filter', async () => {
    const { calls, answer } = await openGrid(3);
    await press('Filter: Inactive');
    await answer(1, new TypeError('offline'));
    expect(names()).toEqual(['Ila']);
    await press('Show more');
    await answer(2, { users: [user('Uma')], total: 2 });
    await press('Show more');
    await answer(3, { users: [user('Ved')], total: 2 });
    expect(calls.slice(2).map(({ path }) => path.split('inactive')[1])).toEqual(['&limit=50', '&limit=50&offset=1']);
    expect(names()).toEqual(['Uma', 'Ved']);
  });

  test.each([
    ['has left the list', ['Ved', 'Zoya']],
    ['is still in it', ['Uma', 'Ved', 'Zoya']],
  ])('"Show more" skips nobody once an account was saved that %s', async (_, next) => {
    const { calls, answer } = await openGrid();
    await press('Filter: Active');
    await answer(1, { users: [user('Ila'), user('Uma')], total: 4 });
    await press('Edit access for Ila');
    await press('Inactive for Ila');
    await press('Save changes for Ila');
    await answer(2, { user: user('Ila') });
    await press('Show more');
    expect(calls[3]?.path).toMatch(/&offset=1$/);
    await answer(3, { users: next.map((name) => user(name)), total: next.length + 1 });
    expect(names()).toEqual(['Ila', 'Uma', 'Ved', 'Zoya']);
    expect(screen.queryByText('Show more')).toBeNull();
  });

  test('a further page that failed says so beside its button', async () => {
    const { answer } = await openGrid(2);
    await press('Show more');
    await answer(1, new TypeError('offline'));
    const follows = (text: HTMLElement) =>
      text.compareDocumentPosition(screen.getByRole('alert')) === Node.DOCUMENT_POSITION_FOLLOWING;
    expect(follows(screen.getByRole('table'))).toBe(true);
  });

  test('a save that failed says so above the editor, beside its button', async () => {
    const { answer } = await openGrid();
    await press('Edit access for Ila');
    fireEvent.click(box('Report for Ila'));
    await press('Save changes for Ila');
    await answer(1, new TypeError('offline'));
    const { parentElement } = screen.getByTestId('grid-editor');
    expect(parentElement?.firstElementChild?.textContent).toMatch(/^Could not reach the server/);
  });

  test('a role that is ticked during a save stays ticked, to be saved next', async () => {
    const { calls, answer } = await openGrid();
    await press('Edit access for Ila');
    fireEvent.click(box('Report for Ila'));
    await press('Save changes for Ila');
    fireEvent.click(box('Review for Ila'));
    await answer(1, { user: user('Ila', 'death_reporter', 'coder') });
    await press('Save changes for Ila');
    expect(calls[2]?.json).toMatchObject({ roles: ['death_reporter', 'coder', 'reviewer'] });
  });

  test('a save sends the roles in column order, and nothing that was chosen at another place', async () => {
    const { calls, answer } = await openGrid(2);
    await press('Edit access for Ila');
    await press('Filter: Block');
    fireEvent.click(box('Supervise for Ila'));
    expect(screen.queryByRole('alert')).toBeNull();
    for (const chip of ['Nurse', 'Whole project']) await press(`Filter: ${chip}`);
    expect(screen.getByRole('alert').textContent).toMatch(/^The roles at Block stay as they are/);
    fireEvent.click(box('Report for Ila'));
    await press('Save changes for Ila');
    expect(calls[1]?.json).toEqual({ project_id: 'A', unit: 'project', roles: ['death_reporter', 'coder'] });

    // A page that was on its way meanwhile does not bring the old record back.
    await press('Show more');
    await answer(1, { user: { ...user('Ila'), name: 'Ila Naya' } });
    await answer(2, { users: [user('Uma')], total: 2 });
    expect(names()).toEqual(['Ila Naya', 'Uma']);
  });
});

test('a refused revocation keeps its question open and says why', async () => {
  const { request, answer } = slowServer();
  const onChange = vi.fn();
  render(<UserStatusPanel request={request} user={user('Ila')} changes={0} onChange={onChange} />);
  await answer(0, { devices: [{ device_id: 'd', name: 'Blue phone' }] });
  await press('Lost or stolen: Blue phone');
  await press('Revoke device');
  await answer(1, new ApiError(409, 'device_shared'));
  screen.getByText(/also used by people outside your scope/);
  await press('Revoke device');
  await answer(2, { shared: false });
  screen.getByText('Device revoked.');
  expect([screen.queryByText('Cancel'), onChange.mock.calls.length]).toEqual([null, 2]);
});

test('a file whose preview failed cannot be applied', async () => {
  const { request, answer } = slowServer();
  render(<AccountUpload request={request} pickFile={async () => ({ filename: 'a.csv', content: '' })} />);
  const apply = () => screen.queryByRole('button', { name: 'Create 1 account(s)' });
  await press('Choose file');
  await answer(0, { rows: [{ row: 2, name: 'Ila', status: 'new' }], counts: { new: 1, exists: 0, invalid: 0 } });
  expect(apply()).not.toBeNull();
  await press('Choose file');
  await answer(1, new TypeError('offline'));
  expect(screen.getByTestId('upload-row').textContent).toContain('Ila');
  expect(apply()).toBeNull();
});

describe('the sign-in QR dialog', () => {
  async function openDialog(earlier: object) {
    const server = slowServer();
    render(<SignInQrDialog request={server.request} user={user('Ila', 'coder')} onClose={() => {}} />);
    await server.answer(1, earlier);
    return server;
  }

  test('a shown code is cleared when its time is up, and the one it replaced does not come back', async () => {
    vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] });
    onTestFinished(() => void vi.useRealTimers());
    const { answer } = await openDialog({ items: [{ status: 'pending' }] });
    screen.getByText(/already pending/);
    await press('Show on screen');
    await answer(2, { code: 'secret', qr_png: '', expires_at: new Date(Date.now() + 2000).toISOString() });
    screen.getByText(/Expires in 0:00:02/);
    act(() => void vi.advanceTimersByTime(2000));
    screen.getByText(/has expired and was cleared/);
    expect(screen.queryByText(/secret|already pending/)).toBeNull();
  });

  test('an account that cannot be managed gets no buttons', async () => {
    await openDialog(new ApiError(404, 'not_found'));
    screen.getByText("You cannot manage this person's sign-in QR.");
    expect(screen.queryByText('Show on screen')).toBeNull();
  });
});

test('an enrolment code is shown for the chosen project', async () => {
  const { request, calls, answer } = slowServer();
  const ila = { ...user('Ila'), grants: ['A', 'B'].map((id) => ({ role: 'interviewer', project_id: id })) };
  render(<EnrolmentDialog request={request} user={ila} onClose={() => {}} />);
  await press('Filter: B');
  await press('Show code');
  expect(calls[0]).toMatchObject({ path: '/api/v1/users/Ila/enrolment-code', json: { project_id: 'B' } });
  await press('Filter: A');
  expect(screen.getByRole('button', { name: 'Filter: B' }).getAttribute('aria-pressed')).toBe('true');
  await answer(0, { code: 'enrol-me', qr_png: '', expires_at: new Date().toISOString(), max_uses: 1 });
  screen.getByText('enrol-me');
});

function StatusOnPage(props: { request: Transport; user: GridUser }) {
  const [changes, setChanges] = useState(0);
  return <UserStatusPanel {...props} changes={changes} onChange={() => setChanges(changes + 1)} />;
}

test('a phone that turns out to be revoked is no longer asked about', async () => {
  const { request, answer } = slowServer();
  render(<StatusOnPage request={request} user={user('Ila')} />);
  await answer(0, { devices: [{ device_id: 'd', name: 'Blue phone' }] });
  await press('Lost or stolen: Blue phone');
  await press('Revoke device');
  await answer(1, new TypeError('Failed to fetch'));
  screen.getByText(/^Could not reach the server/);
  await answer(2, { devices: [] });
  expect(screen.queryByText('Cancel')).toBeNull();
});

test('what lets a user in is taken back: codes, phones and the account itself', async () => {
  const { userId, name } = PRACTICE.deviceLimit;
  const { projectId, name: project_name } = PRACTICE.projects.flat;
  const server = createPracticeServer({ deaths: 0 });
  const { phone: office, request: send } = await deskOf(server, PRACTICE.administrator);
  const revoked: unknown[] = [];
  const request: Transport = async (path, options) => {
    if (path.endsWith('/revoke')) revoked.push(options?.json);
    return (await send(path, options)) as JsonObject;
  };
  await office.post(`/users/${userId}/enrolment-code`, { project_id: projectId, delivery: 'email' });
  await office.post(`/users/${userId}/sign-in-qr`, { delivery: 'email' });
  const meena = { ...user(name), user_id: userId };

  const { rerender } = render(<SignInQrDialog request={request} user={meena} onClose={() => {}} />);
  await pressFound('Revoke pending QR');
  await screen.findByText('The pending QR was revoked.');

  rerender(<StatusOnPage request={request} user={meena} />);
  for (const [button, confirm, left] of [
    ['Revoke code', 'Revoke code', /Enrolled · 3 /],
    ['Lost or stolen: Blue phone', 'Revoke device', /Enrolled · 2 /],
    ['Revoke device: Old phone', 'Revoke device', /Enrolled · 1 /],
  ] as const) {
    await pressFound(button);
    fireEvent.click(screen.getAllByRole('button', { name: confirm }).at(-1) as HTMLElement);
    await waitFor(() => expect(screen.queryByRole('button', { name: button })).toBeNull());
    screen.getByText(left);
  }
  expect(revoked).toEqual([{}, { compromised: true }, { compromised: false }]);

  rerender(
    <GrantGrid request={request} projects={[{ project_id: projectId, project_name }]} wide onIssue={() => {}} />,
  );
  await pressFound(`Filter: ${project_name}`);
  for (const label of ['Edit access', 'Inactive', 'Save changes']) await pressFound(`${label} for ${name}`);
  await waitFor(() => expect(server.state.users.get(userId)?.deactivated).toBe(true));
});

test.each([
  ['', async () => Response.json({})],
  [', also when the reply was lost', () => Promise.reject(new TypeError('Failed to fetch'))],
])('a phone that was removed cannot be removed again while the list still has it%s', async (_, removed) => {
  const reloaded = Promise.withResolvers<Response>();
  const devices = [{ device_id: 'd', name: 'Blue phone' }];
  const replies = [async () => Response.json({ devices }), removed, () => reloaded.promise];
  vi.stubGlobal('fetch', () => replies.shift()?.());
  onTestFinished(() => void vi.unstubAllGlobals());
  const panel = (changes: number) => (
    <UserDevicesPanel canManage user={user('Ila')} changes={changes} onChange={() => rerender(panel(1))} />
  );
  const { rerender } = render(panel(0));
  await pressFound('Remove device');
  fireEvent.click(screen.getAllByRole('button', { name: 'Remove device' }).at(-1) as HTMLElement);
  await waitFor(() => expect(replies).toEqual([]));
  expect(screen.getByRole('button', { name: 'Remove device' }).getAttribute('aria-disabled')).toBe('true');
  await act(async () => reloaded.resolve(Response.json({ devices: [] })));
  await waitFor(() => expect(screen.queryByText('Blue phone')).toBeNull());
});

test('the filter sheet narrows the list to a project and its unit, and clears everything again', async () => {
  openBrowserApp('/users', PRACTICE.administrator);
  const { tree } = PRACTICE.projects;
  const shown = () => screen.getAllByTestId('user-card').length;
  await screen.findAllByTestId('user-card');
  const all = shown();
  await pressFound('Filters');
  for (const name of [tree.name, 'North district (District)', 'Interviewer']) await pressFound(`Filter: ${name}`);
  fireEvent.click(screen.getAllByRole('button', { name: 'Done' })[0] as HTMLElement);
  await waitFor(() => expect(shown()).toBe(1));
  screen.getByText(PRACTICE.severalProjects.name);
  expect(location.search).toBe(`?project=${tree.projectId}&unit=H-NORTH&role=interviewer`);
  await pressFound('Filters, 3 active');
  await pressFound('Clear all');
  await waitFor(() => expect([shown(), location.search]).toEqual([all, '']));
});

test('access that was changed and not saved is not left behind without a question', async () => {
  const { name } = PRACTICE.interviewer;
  openBrowserApp('/users', PRACTICE.administrator);
  await screen.findAllByTestId('user-card');
  const open = ['View: Grant access', `Filter: ${PRACTICE.projects.flat.name}`, `Edit access for ${name}`];
  for (const button of open) await pressFound(button);
  fireEvent.click(box(`Review for ${name}`));
  for (const way of ['Home', 'View: Users']) {
    await pressFound(way);
    await pressFound('Stay on this page');
  }
  const search = screen.getByLabelText<HTMLInputElement>('Search accounts');
  fireEvent.change(search, { target: { value: 'ravi' } });
  await pressFound('Stay on this page');
  expect([search.value, box(`Review for ${name}`).getAttribute('aria-checked')]).toEqual(['', 'true']);
  await pressFound('View: Users');
  await pressFound('Leave without saving');
  await screen.findAllByTestId('user-card');
});

test('an enrolment code that was just issued can be revoked below', async () => {
  openBrowserApp('/users?q=asha', PRACTICE.administrator);
  await pressFound(`Open details of ${PRACTICE.interviewer.name}`);
  await screen.findByText('No enrolment code has been generated.');
  for (const button of [/^Issue an app enrolment code/, 'Email code']) await pressFound(button);
  await screen.findByText('The enrolment email has been sent.');
  await pressFound('Close');
  await screen.findByText('Revoke code');
});

test('the grant grid says why it offers no projects, and offers them once the server answers', async () => {
  const { misbehave } = openBrowserApp('/users', PRACTICE.administrator);
  misbehave({ path: '/api/v1/users', status: 503, times: 2 });
  await screen.findByText(/^The server is unavailable/);
  await pressFound('View: Grant access');
  await screen.findByText(/^The server is unavailable/);
  await pressFound('View: Grant access');
  await pressFound(`Filter: ${PRACTICE.projects.flat.name}`);
  expect(screen.queryByRole('alert')).toBeNull();
});
