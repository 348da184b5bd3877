/*
 * Renders the station's consent panel with `fetch` stubbed and judges it by what it reports
 * through `onChange`: an envelope once the required purposes are ticked, null once one is taken
 * back, and no envelope when the notice fails to load.
 */
import { render, screen } from '@testing-library/react';
import { userEvent } from '@testing-library/user-event';
import type { ConsentEnvelope } from '../../model/consent';
import { sandboxProjectConsentConfig } from '../../store/consent/consentConfig';
import { StationConsentPanel } from './consentPanels';

const CSRF = { header: 'X-CSRFToken', token: 't' } as const;
afterEach(() => vi.unstubAllGlobals());

test('beside a registration, ticking every required purpose agrees and taking one back withdraws that', async () => {
  const config = sandboxProjectConsentConfig();
  vi.stubGlobal('fetch', async () => Response.json(config));
  const reported: (ConsentEnvelope | null)[] = [];
  const last = () => reported.at(-1);
  render(<StationConsentPanel projectId="1" csrf={CSRF} onChange={(envelope) => reported.push(envelope)} />);
  await userEvent.click(await screen.findByRole('button', { name: 'Select all' }));
  expect(last()).toMatchObject({ decision: 'granted', mode: 'spoken', client_draft_id: null });
  const id = last()?.client_id;
  // `getAllByRole` throws when nothing matches, so the `if` below narrows the type and cannot skip
  // the clicks.
  const [required] = screen.getAllByRole('checkbox', { name: /\(required\)$/ });
  if (required) await userEvent.click(required);
  expect(last()).toBeNull();
  if (required) await userEvent.click(required);
  // Agreeing again must come back under the first `client_id`, not as a second consent.
  expect(last()?.client_id).toBe(id);
});

test('without a notice nothing about the informant can be agreed', async () => {
  vi.stubGlobal('fetch', async () => new Response('{}', { status: 500 }));
  const onChange = vi.fn();
  render(<StationConsentPanel projectId="RIVER" csrf={CSRF} onChange={onChange} />);
  await screen.findByText(/informant details cannot be recorded/);
  // Holds for no call at all as well as for calls with null; a single envelope fails it.
  expect(onChange.mock.calls.every(([envelope]) => envelope === null)).toBe(true);
});
