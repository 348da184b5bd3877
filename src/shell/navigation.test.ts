import type { AccountRecord } from '../model/account';
import {
  activeNativeTab,
  activeTab,
  isNativeTabRoot,
  type NavigationUser,
  nativeTabs,
  navEntries,
  showBottomTabs,
  showNativeBackTitle,
  showNativeHeader,
  showNativeTabs,
  tabMove,
} from './navigation';

const account = (flags: Partial<AccountRecord> = {}): AccountRecord => ({ user_id: 'u', name: 'Asha', ...flags });

test.each<[string, AccountRecord | undefined, string]>([
  ['nobody', undefined, 'home sync'],
  ['an interviewer', account({ collection_access: true, registration_access: true }), 'home interviews register sync'],
  ['who only sees registered deaths', account({ registered_deaths_access: true }), 'home sync'],
  ['a coder and reviewer', account({ coding_access: true, reviewing_access: true }), 'home code review sync'],
  ['a coder who must sign in again', account({ coding_access: true, needs_sign_in: true }), 'home sync'],
  ['a standalone account', account({ standalone: true, collection_access: true }), 'home interviews'],
])('the phone has these tabs for %s', (_, who, keys) => {
  expect(nativeTabs(who).map(({ key }) => key)).toHaveLength(keys.split(' ').length);
  expect(
    nativeTabs(who)
      .map(({ key }) => key)
      .join(' '),
  ).toBe(keys);
});

test.each<[string, Record<string, string | string[]>, string | undefined]>([
  ['/worklist', {}, 'home'],
  ['/standalone', { view: 'interviews' }, 'interviews'],
  ['/case', {}, 'interviews'],
  ['/workspace', { mode: ['reviewing', 'coding'] }, 'review'],
  ['/workspace', { mode: 'view' }, undefined],
  ['/settings', {}, undefined],
])('on %s with %j the active tab is %s', (route, params, tab) => {
  expect(activeNativeTab(route, params)).toBe(tab);
});

test('a tab opens below, on top or in place of the current screen', () => {
  const [home, register] = [{ route: '/worklist' }, { route: '/register' }];
  expect([
    tabMove(home, '/worklist', [], true),
    tabMove(register, '/worklist', ['index', 'worklist'], true),
    tabMove(register, '/worklist', ['index', 'worklist', 'register'], true),
    tabMove(register, '/worklist', ['worklist', 'case'], false),
  ]).toEqual(['dismissTo', 'push', 'dismissTo', 'replace']);
});

test('which bars the phone renders', () => {
  const coder = account({ coding_access: true });
  expect([isNativeTabRoot('/coding', coder), isNativeTabRoot('/coding', account())]).toEqual([true, false]);
  expect([showNativeBackTitle('/coding', account()), showNativeBackTitle('/worklist', coder)]).toEqual([true, false]);
  expect(['/form', '/revision', '/unlock', '/case'].filter(showNativeHeader)).toEqual(['/case']);
  const tabs = { pathname: '/worklist', userId: 'u', unlocked: true, keyboardOpen: false };
  expect(showNativeTabs(tabs)).toBe(true);
  for (const change of [{ pathname: '/' }, { pathname: '/form' }, { unlocked: false }, { keyboardOpen: true }]) {
    expect(showNativeTabs({ ...tabs, ...change })).toBe(false);
  }
});

test("the browser's menu follows the user's roles", () => {
  const menu = (access: Partial<NavigationUser['access']>, capabilities: NavigationUser['capabilities'] = {}) => {
    const { primary, more } = navEntries({
      access: { is_admin: false, roles: [], projects: [], ...access },
      capabilities,
    });
    return [primary, more].map((entries) => entries.map(({ key }) => key).join(' '));
  };
  expect(menu({})).toEqual(['/', '/organization /settings']);
  expect(menu({ roles: ['interview_supervisor', 'reviewer'] }, { supervision: true })).toEqual([
    '/ /death-registration /reviewing /statistics',
    '/organization /settings',
  ]);
  expect(menu({ roles: ['data_manager'] })[1]).toBe('/organization /users /settings /mentor-view');
  expect(menu({ is_admin: true })[1]).toBe('/organization /users /settings /mentor-view /withdrawn-cases /admin/');
  const training = { areas: ['coding', 'review'], pending: false, project_id: null };
  const { primary } = navEntries({
    access: { is_admin: false, roles: [], projects: [], training },
    capabilities: {},
  });
  expect(primary.at(-1)?.children?.map(({ route }) => route)).toEqual(['/training/coding', '/training/reviewing']);
});

test.each<[string, Record<string, string>, string | undefined]>([
  ['/training/coding/case', {}, '/training/coding'],
  ['/training/reporting', {}, '/training/interview'],
  ['/training/review', {}, '/training'],
  ['/data/exports', {}, '/data'],
  ['/database', {}, undefined],
  ['/form', {}, '/collection'],
  ['/workspace', { training: ' 1 ', mode: 'coding' }, '/training/coding'],
  ['/workspace', { mode: 'reviewing' }, '/reviewing'],
])('the page %s with %j belongs to the entry %s', (route, params, entry) => {
  expect(activeTab(route, params)).toBe(entry);
});

test('a case in the workspace has the page to itself', () => {
  expect([{ vaSid: ' ' }, { vaSid: '12' }].map((params) => showBottomTabs('/workspace', params))).toEqual([
    true,
    false,
  ]);
});
