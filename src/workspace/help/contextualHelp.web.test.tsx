/*
 * Covers the help texts at three points: the pure merge of a reply into a built-in entry, the
 * banner's requests through a stubbed `fetch`, and the filter in front of `window.open`. The
 * fetched entries live in a module-wide map, so the cleanup must empty it as well as undo the
 * stubs, or one test's answer would spare the next its request.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { ContextualHelpBanner } from './ContextualHelpBanner';
import { clearContextualHelpCache, normalizeHelpPayload, openHelpGuide } from './contextualHelp';
import { SCREEN_HELP_CONFIG } from './helpTexts';

afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  clearContextualHelpCache();
});

test("the server's text replaces the built-in one field by field", () => {
  const { home } = SCREEN_HELP_CONFIG;
  const sections = [{ heading: 'One', items: ['a', 1] }, { heading: 'Two' }];
  // The badge 5 is not null, so `stageBadge` is not consulted and the built-in badge stays.
  const reply = { title: ' ', summary: ' New ', stage_badge: 5, stageBadge: 'Unread', bullets: [1], sections };
  expect(normalizeHelpPayload(home, reply)).toEqual({
    ...home,
    summary: 'New',
    sections: [{ heading: 'One', items: ['a'] }],
  });
});

test('the guide is asked for on opening until the server has answered once', async () => {
  const fetch = vi.fn().mockRejectedValueOnce(new TypeError('offline'));
  vi.stubGlobal('fetch', fetch.mockResolvedValueOnce(Response.json({ title: 'Newer' })));
  render(<ContextualHelpBanner screen="unknown" />);
  const toggle = () => act(async () => fireEvent.click(screen.getByTestId('contextual-help-toggle-unknown')));
  expect(fetch).not.toHaveBeenCalled();
  await toggle();
  await screen.findByText('Your Tamsel Workspace');
  await toggle();
  await toggle();
  await screen.findByText('Newer');
  await toggle();
  // The failure cached nothing, so the second opening asks again; this third one is served from
  // the map.
  await toggle();
  expect(fetch).toHaveBeenCalledTimes(2);
});

test('only a path of this server or a web address is opened, and without an opener', () => {
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  const refused = ['javascript:alert(1)', '//evil.example', '/\\evil.example', '/\t/evil.example', 'data:,x', ''];
  for (const address of [...refused, '/help/user-roles', 'https://guide.example/']) openHelpGuide(address);
  expect(open.mock.calls).toEqual([
    ['/help/user-roles', '_blank', 'noopener,noreferrer'],
    ['https://guide.example/', '_blank', 'noopener,noreferrer'],
  ]);
});
