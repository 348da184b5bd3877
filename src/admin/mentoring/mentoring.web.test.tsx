import { act, fireEvent, screen, waitFor } from '@testing-library/react';
import type { ReactNode } from 'react';
import { PRACTICE } from '../../../practice-server/accounts';
import { LeaveDialog } from '../../browser/shell/LeaveDialog';
import { openBrowserApp, press } from '../../testing/testBrowserApp';
import { openPages } from '../../testing/testPages';
import { CoderCases } from './CoderCases';
import { MentorView } from './MentorViewScreen';
import { EMPTY_STAFF_FORM, type StaffForm, validateStaffForm } from './mentoringRules';

const openPage = (page: ReactNode) => openPages({ index: () => page }, '/');

const FORM = {
  ...EMPTY_STAFF_FORM,
  name: ' Ila ',
  email: 'Ila@x.example ',
  emailConfirm: ' ila@X.example',
  selectedLanguages: ['hindi'],
};

test.each<[Partial<StaffForm>, string]>([
  [{ name: ' ', email: '' }, 'Full Name is required.'],
  [{ email: '', emailConfirm: '' }, 'Email is required.'],
  [{ emailConfirm: 'uma@x.example' }, 'Email confirmation does not match.'],
  [{ selectedLanguages: [] }, 'At least one coding language must be selected.'],
  [{ phone: '+91 9000000001' }, 'Enter a valid 10-digit mobile number.'],
])('an invitation with %j is refused', (change, error) => {
  expect(validateStaffForm({ ...FORM, ...change }, 2)).toEqual({ error });
});

test('an invitation is sent tidied, without its empty fields', () => {
  const email = 'ila@x.example';
  expect(validateStaffForm({ ...FORM, phone: '90000-000 01', selectedLanguages: [] }, 0)).toStrictEqual({
    email,
    payload: { name: 'Ila', email, email_confirm: email, languages: [], phone: '9000000001' },
  });
});

test('the late coder table of another period is dropped', async () => {
  const waiting = new Map<string, (body: object) => void>();
  vi.stubGlobal(
    'fetch',
    (url: unknown) =>
      new Promise((resolve) =>
        waiting.set(String(url).split(/[/=]/).at(-1) ?? '', (body) => resolve(Response.json(body))),
      ),
  );
  onTestFinished(() => void vi.unstubAllGlobals());
  async function answer(ending: string, body: object) {
    await vi.waitUntil(() => waiting.has(ending), { interval: 1 });
    await act(async () => {
      waiting.get(ending)?.(body);
      await new Promise((resolve) => setTimeout(resolve));
    });
  }

  openPage(<MentorView csrf={{ header: 'X-CSRFToken', token: 't' }} userId="1" />);
  await answer('districts', { districts: [{ district_id: 'north' }] });
  fireEvent.click(await screen.findByRole('tab', { name: 'Last 30 days' }));
  await answer('30d', { coders: [{ label: 'Current' }] });
  await answer('all', { coders: [{ label: 'Late' }] });
  expect(screen.getByTestId('mentor-coder').textContent).toMatch(/^Current/);
});

test('a note stays in its field until the server has returned it', async () => {
  const note = { note_id: 'n', body: 'Look again', author_name: 'Ila' };
  const returned = [{}, note];
  vi.stubGlobal('fetch', async (_: string, { method }: RequestInit) =>
    Response.json(method === 'POST' ? returned.shift() : { cases: [{ va_sid: 'A/1', notes: null }] }),
  );
  onTestFinished(() => void vi.unstubAllGlobals());
  const mentor = { csrf: { header: 'X-CSRFToken', token: 't' }, userId: '1' } as const;
  openPage(<CoderCases {...mentor} district="north" coderId="2" label="Uma" period="all" onBack={() => {}} />);
  const field = (await screen.findByLabelText('Note on A/1')) as HTMLTextAreaElement;
  fireEvent.change(field, { target: { value: 'Look again' } });
  fireEvent.click(screen.getByRole('button', { name: 'Add note' }));
  await screen.findByRole('alert');
  expect(field.value).toBe('Look again');
  // The failure can show a moment before the button takes the next press.
  const add = screen.getByRole('button', { name: 'Add note' });
  await waitFor(() => expect(add.getAttribute('aria-disabled')).not.toBe('true'));
  fireEvent.click(add);
  await waitFor(() => expect(field.value).toBe(''));
  expect(screen.queryByRole('alert')).toBeNull();
});

test.each([
  ['is not sent twice', 'Look again ', ['Look again']],
  ['stays in sight beside its new wording', 'Look closer', ['Look again', 'Look closer']],
])('a note that arrived although its reply was lost %s', async (_, next, stored) => {
  const notes: { body: string }[] = [];
  vi.stubGlobal('fetch', async (_: string, { method, body }: RequestInit) => {
    if (method !== 'POST') return Response.json({ cases: [{ va_sid: 'A/1', notes }] });
    const note = { note_id: `${notes.length}`, author_name: 'Ila', ...JSON.parse(String(body)) };
    if (notes.push(note) === 1) throw new TypeError('Failed to fetch');
    return Response.json(note);
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  const mentor = { csrf: { header: 'X-CSRFToken', token: 't' }, userId: '1' } as const;
  openPage(<CoderCases {...mentor} district="north" coderId="2" label="Uma" period="all" onBack={() => {}} />);
  const field = (await screen.findByLabelText('Note on A/1')) as HTMLTextAreaElement;
  fireEvent.change(field, { target: { value: 'Look again' } });
  const add = screen.getByRole('button', { name: 'Add note' });
  fireEvent.click(add);
  await screen.findByText(/^Could not reach the server/);
  await waitFor(() => expect(add.getAttribute('aria-disabled')).not.toBe('true'));
  fireEvent.change(field, { target: { value: next } });
  fireEvent.click(add);
  await waitFor(() => expect(field.value).toBe(''));
  expect(notes.map(({ body }) => body)).toEqual(stored);
  for (const body of stored) screen.getByText(body);
});

test('a double tap retracts a note once', async () => {
  const notes = [{ note_id: 'n', body: 'Look again', author_name: 'Ila', created_at: '', can_retract: true }];
  const fetch = vi.fn(async () => Response.json({ cases: [{ va_sid: 'A/1', notes }] }));
  vi.stubGlobal('fetch', fetch);
  onTestFinished(() => void vi.unstubAllGlobals());
  const mentor = { csrf: { header: 'X-CSRFToken', token: 't' }, userId: '1' } as const;
  openPage(<CoderCases {...mentor} district="north" coderId="2" label="Uma" period="all" onBack={() => {}} />);
  const retract = await screen.findByRole('button', { name: 'Retract' });
  fireEvent.click(retract);
  fireEvent.click(retract);
  await waitFor(() => expect(screen.queryByText('Look again')).toBeNull());
  expect(fetch).toHaveBeenCalledTimes(2);
});

test('a note whose retraction got through without a reply can be taken off the page', async () => {
  const notes = [{ note_id: 'n', body: 'Look again', author_name: 'Ila', created_at: '', can_retract: true }];
  const retractions = [
    () => Promise.reject(new TypeError('Failed to fetch')),
    async () => Response.json({ code: 'not_found' }, { status: 404 }),
  ];
  vi.stubGlobal('fetch', async (_: string, { method }: RequestInit) =>
    method === 'POST' ? retractions.shift()?.() : Response.json({ cases: [{ va_sid: 'A/1', notes }] }),
  );
  onTestFinished(() => void vi.unstubAllGlobals());
  const mentor = { csrf: { header: 'X-CSRFToken', token: 't' }, userId: '1' } as const;
  openPage(<CoderCases {...mentor} district="north" coderId="2" label="Uma" period="all" onBack={() => {}} />);
  await press('Retract');
  await screen.findByText(/^Could not reach the server/);
  const again = screen.getByRole('button', { name: 'Retract' });
  await waitFor(() => expect(again.getAttribute('aria-disabled')).not.toBe('true'));
  fireEvent.click(again);
  await waitFor(() => expect(screen.queryByText('Look again')).toBeNull());
  expect(screen.queryByRole('alert')).toBeNull();
});

test('a note that is being written is not left behind without a question', async () => {
  const replies: Record<string, object> = {
    districts: { districts: [{ district_id: 'north' }] },
    coders: { coders: [{ coder_id: '2', label: 'Uma' }], names_visible: true },
    cases: { cases: [{ va_sid: 'A/1' }] },
  };
  vi.stubGlobal('fetch', async (url: string) => Response.json(replies[url.split('?')[0]?.split('/').at(-1) ?? '']));
  onTestFinished(() => void vi.unstubAllGlobals());
  openPage(
    <>
      <MentorView csrf={{ header: 'X-CSRFToken', token: 't' }} userId="1" />
      <LeaveDialog />
    </>,
  );
  const write = async (value: string) =>
    fireEvent.change(await screen.findByLabelText('Note on A/1'), { target: { value } });
  await press('View coded cases');
  await write('Look again');
  for (const way of ['Back to coders', 'A/1']) {
    if (way === 'A/1') fireEvent.click(screen.getByRole('link', { name: way }));
    else await press(way);
    await press('Stay on this page');
  }
  screen.getByDisplayValue('Look again');
  await press('Back to coders');
  await press('Leave without saving');
  await press('View coded cases');
  await write(' ');
  await press('Back to coders');
  await screen.findByRole('button', { name: 'View coded cases' });
});

test('an invitation whose first reply was lost shows the new member all the same', async () => {
  const { misbehave } = openBrowserApp('/mentoring', PRACTICE.mentor);
  misbehave({ method: 'POST', path: '*/staff', drop: 'after' });
  misbehave({ method: 'POST', path: '*/staff', status: 422 });
  await press('Add Faculty / Resident Staff');
  const fields = { 'Full Name *': 'Dr Ila Naya', 'Email *': 'ila@x.example', 'Confirm Email *': 'ila@x.example' };
  for (const [label, value] of Object.entries(fields))
    fireEvent.change(screen.getByLabelText(label, { selector: 'input' }), { target: { value } });
  await press('Hindi');
  await press('Send Invitation');
  await screen.findByText(/^Could not reach the server/);
  await press('Send Invitation');
  await screen.findByText('Dr Ila Naya');
});

test('an invitation that is being written is not left behind without a question', async () => {
  openBrowserApp('/mentoring', PRACTICE.mentor);
  await press('Add Faculty / Resident Staff');
  fireEvent.change(screen.getByLabelText('Full Name *', { selector: 'input' }), { target: { value: 'Dr Ila Naya' } });
  for (const way of ['Home', 'Statistics']) {
    await press(way);
    await press('Stay on this page');
  }
  screen.getByDisplayValue('Dr Ila Naya');
});

test('a removal that failed says so beside its button', async () => {
  const { misbehave } = openBrowserApp('/mentoring', PRACTICE.mentor, ({ users }) => {
    Object.assign(users.get(PRACTICE.coder.userId) ?? {}, { mentor_institute: PRACTICE.mentorInstitute.code });
  });
  misbehave({ method: 'POST', path: '*/remove', drop: 'before' });
  await press('Remove from Institute');
  await press('Confirm Removal');
  const member = (await screen.findByText(/^Could not reach the server/)).closest('[role=listitem]');
  expect(member?.textContent).toContain('Confirm Removal');
});

test('a roster that failed to load is not called empty', async () => {
  const { misbehave } = openBrowserApp('/mentoring', PRACTICE.mentor);
  misbehave({ method: 'GET', path: '*/staff', status: 503 });
  await screen.findByText(/^The server is unavailable/);
  expect(screen.queryByText('No staff members registered yet.')).toBeNull();
});
