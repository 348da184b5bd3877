import { cleanup, render, screen, waitFor } from '@testing-library/react';
import { userEvent } from '@testing-library/user-event';
import type { CaseIdentifierEntry } from '../../model/identifiers';
import { clearIdentifierTypeCache } from '../../server/browser/identifierRequests';
import { IdentifierFacts } from './IdentifierFacts';
import { IdentifierPanel } from './IdentifierPanel';

const TYPES = [
  { code: 'HH', label: 'Household', min_length: 3, max_length: 5, char_type: 'digits' },
  { code: 'CRS', label: 'Certificate', min_length: 1, max_length: 9 },
];
const warnings = [{ code: 'identifier_in_use', field: 'identifiers.HH', message: 'Taken' }];

afterEach(() => {
  vi.unstubAllGlobals();
  clearIdentifierTypeCache();
});

const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }));
const household = () => screen.getByRole('textbox', { name: 'Household' });

/** Opens the panel; the saves get these replies in turn. */
async function open(identifiers: CaseIdentifierEntry[], ...replies: [status: number, body: object][]) {
  const sent: unknown[] = [];
  const onChanged = vi.fn();
  vi.stubGlobal('fetch', async (_: string, { body }: RequestInit) => {
    if (!body) return Response.json({ identifier_types: TYPES });
    sent.push(JSON.parse(String(body)));
    const [status, reply] = replies.shift() ?? [500, {}];
    return Response.json(reply, { status });
  });
  const row = { death_id: 'd', project_id: 'P', updated_at: 'v1', identifiers };
  render(<IdentifierPanel {...{ row, onChanged }} casesUrl="/cases" csrf={{ header: 'X-CSRFToken', token: 't' }} />);
  await press('Add registration number');
  return { sent, onChanged };
}

test('a save sends what changed, and the next one goes on from the version of the reply', async () => {
  const { sent } = await open(
    [{ code: 'CRS', label: 'Certificate', value: 'A1' }],
    [200, { case: { updated_at: 'v2' }, warnings }],
    [422, { code: 'invalid_identifier', fields: ['identifiers.HH'], error: 'Unknown household' }],
  );
  await userEvent.type(household(), '12');
  await press('Save');
  await userEvent.type(household(), '0');
  await userEvent.clear(screen.getByRole('textbox', { name: 'Certificate' }));
  await press('Save');
  await screen.findByText('Taken');
  await press('Edit');
  await userEvent.type(household(), '4');
  await press('Save');
  await screen.findByText('Unknown household');
  expect(sent).toEqual([
    { identifiers: { HH: '120', CRS: null }, if_updated_at: 'v1' },
    { identifiers: { HH: '1204' }, if_updated_at: 'v2' },
  ]);
});

test.each([
  ['read', () => press('Continue')],
  ['left behind', cleanup],
])('the list, which may drop the row, is reloaded once the warning has been %s', async (_, leave) => {
  const { onChanged } = await open([], [200, { warnings }]);
  await userEvent.type(household(), '120');
  await press('Save');
  await screen.findByText('Taken');
  expect(onChanged).not.toHaveBeenCalled();
  await leave();
  expect(onChanged).toHaveBeenCalledOnce();
});

test('a case that changed meanwhile is reloaded, and the user is told that nothing was saved', async () => {
  const { onChanged } = await open([{ code: 'HH', label: 'Household', present: true }], [409, { code: 'death_stale' }]);
  await userEvent.type(household(), '120');
  await press('Save');
  expect((await screen.findByRole('alert')).textContent).toMatch(/^This case changed/);
  expect(onChanged).toHaveBeenCalledOnce();
  await press('Add registration number');
  await waitFor(() => expect(screen.queryByRole('alert')).toBeNull());
});

test('a refreshed case can be given numbers whose types had failed to load', async () => {
  const csrf = { header: 'X-CSRFToken', token: 't' } as const;
  const replies = [Response.json({}, { status: 503 }), Response.json({ identifier_types: TYPES })];
  vi.stubGlobal('fetch', async () => replies.shift());
  const panel = () => (
    <IdentifierPanel row={{ death_id: 'd', project_id: 'P' }} onChanged={vi.fn()} casesUrl="/cases" csrf={csrf} />
  );
  const { rerender } = render(panel());
  await screen.findByTestId('identifier-types-error');
  rerender(panel());
  await screen.findByRole('button', { name: 'Add registration number' });
});

test.each([
  ['card', 'A: recordedB: 12'],
  ['detail', 'A: recordedB: 12C: Not yet issued'],
] as const)('the facts of a %s', (variant, text) => {
  const facts = [{ present: true }, { value: '12' }, { value: null }];
  const identifiers = facts.map((fact, at) => ({ code: String(at), label: 'ABC'.charAt(at), ...fact }));
  expect(render(<IdentifierFacts {...{ identifiers, variant }} />).container.textContent).toBe(text);
});
