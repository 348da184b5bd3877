// The smaller rules of the frame around the screens.

import { isIcd11DorisEnabled, resetIcd11DorisPreference, setIcd11DorisEnabled } from '../app-state/icd11Doris';
import { displayProjectName } from '../kit/projectName';
import type { AccountRecord } from '../model/account';
import { resetBuild } from '../platform/build.node';
import { setLifecycle } from '../platform/lifecycle.node';
import { screen } from '../platform/screen.node';
import { resetSecureStore, secureItems } from '../platform/secureStore.node';
import { type ModeSituation, resolveModeBanner } from './appMode';
import { createScreenCaptureBlock, screenshotsAllowed } from './background/screenCapture';
import { clockMessage } from './gates/clockText';
import { faqEntries, helpContent, helpGuideUrl, helpScreenFor } from './sheets/help';

afterEach(resetBuild);

const server: AccountRecord = { user_id: 's', name: 'Asha', server: 'https://x.tamsel.example' };
const alone: AccountRecord = { user_id: 'a', name: 'Asha', standalone: true };

test.each<[string | undefined, Partial<ModeSituation>]>([
  ['demo', { pathname: '/demo/' }],
  ['demo', { pathname: '/worklist', slot: 'demo' }],
  ['standalone', { userId: 'a', accounts: [alone], enrolled: true }],
  [undefined, { pathname: '/standalone', accounts: [alone], enrolled: true }],
  ['standalone', { pathname: '/standalone-setup' }],
  ['standalone', { pathname: '/', accounts: [alone] }],
  [undefined, { pathname: '/', accounts: [server] }],
  [undefined, { userId: 'a', accounts: [alone], standaloneAvailable: false }],
])('the mode is %s for %j', (mode, situation) => {
  const usual: ModeSituation = {
    pathname: '/settings',
    userId: null,
    accounts: [],
    slot: 'active',
    standaloneAvailable: true,
  };
  expect(resolveModeBanner({ ...usual, ...situation })).toBe(mode);
});

test.each([
  [300, 'it is 5 min ahead'],
  [3599, 'it is 59 min ahead'],
  [-14_400, 'it is 4 h 0 min behind'],
  [90_061, 'it is 1 days 1 h ahead'],
])('a clock that is %i seconds off', (offsetSeconds, words) => {
  expect(clockMessage({ offsetSeconds })).toContain(words);
});

test.each([
  ['DISTRICT HOSPITAL OF THE NORTH', 'District Hospital of the North'],
  ['OF HEALTH', 'OF Health'],
  ['VA STUDY 2024', 'VA Study 2024'],
  ['PHASE2  PILOT', 'PHASE2  Pilot'],
  ['Sample PROJECT', 'Sample PROJECT'],
  ['12-34', '12-34'],
])('the project %s is shown as %s', (name, shown) => {
  expect(displayProjectName(name)).toBe(shown);
});

test('help answers every word of the search, and leaves out what needs a server', () => {
  expect([faqEntries().length, faqEntries('', true).length]).toEqual([11, 9]);
  const found = faqEntries('  LANGUAGE questionnaire ');
  expect(found.map(({ id }) => id)).toContain('qlanguage');
  expect(found.length).toBeLessThan(11);
  expect(['/workspace', '/offline-coding', '/training/coding'].map(helpScreenFor)).toEqual(['case', 'case', 'coding']);

  const online = helpContent('worklist', { offline: true, unsent: 3, standalone: false });
  const standalone = helpContent('worklist', { offline: true, unsent: 3, standalone: true });
  expect([online.state.length, online.todo.length, standalone.state.length, standalone.todo.length]).toEqual([
    2, 3, 1, 1,
  ]);
  expect(helpGuideUrl('https://x.example//', online.slug)).toBe('https://x.example/help/data-collection');
});

test('screenshots are allowed in one stretch of time, to an app started shortly before its end', () => {
  const at = (time: string) => Date.parse(time);
  expect(screenshotsAllowed(at('2026-12-01'), undefined, at('2026-10-01'))).toBe(false);
  expect(screenshotsAllowed(at('2026-12-01'), undefined, at('2026-12-01'))).toBe(true);
  expect(screenshotsAllowed(at('2027-01-02'), undefined, at('2027-01-02'))).toBe(false);
  for (const end of ['', 'soon']) expect(screenshotsAllowed(0, end, 0)).toBe(false);

  vi.useFakeTimers({ now: at('2026-12-31T18:00:00Z') });
  const stop = createScreenCaptureBlock(at('2026-12-01'))();
  expect(screen.captureBlocked).toBe(false);
  vi.advanceTimersByTime(30 * 60_000 + 1);
  expect(screen.captureBlocked).toBe(true);
  vi.setSystemTime(at('2026-12-31'));
  setLifecycle('background');
  setLifecycle('active');
  expect(screen.captureBlocked).toBe(false);
  stop();
  vi.useRealTimers();
});

test('Android makes a new activity, whose window lets capture happen: it is blocked too', () => {
  const block = createScreenCaptureBlock(0);
  const stop = block();
  screen.captureBlocked = false;
  const stopNew = block();
  stop();
  expect(screen.captureBlocked).toBe(true);
  stopNew();
});

test('coding on the phone is on until switched off, and the last choice wins', async () => {
  resetSecureStore();
  resetIcd11DorisPreference();
  expect(await isIcd11DorisEnabled()).toBe(true);
  resetIcd11DorisPreference();
  await Promise.all([setIcd11DorisEnabled(true), setIcd11DorisEnabled(false)]);
  expect(await isIcd11DorisEnabled()).toBe(false);
  expect(Object.values(secureItems())).toEqual(['disabled']);
  resetIcd11DorisPreference();
  expect(await isIcd11DorisEnabled()).toBe(false);
});
