import type { AccountRecord } from '../../model/account';
import { type GateSituation, gateDecision, needsAccessRefresh, pathOfRouteFile } from './accessGate';

const NO_ACCESS = {
  collection_access: false,
  registration_access: false,
  coding_access: false,
  reviewing_access: false,
  supervision_access: false,
};
const account = (flags: Partial<AccountRecord>): AccountRecord => ({ user_id: 'u', name: 'Asha', ...flags });
const allowed = (...names: (keyof typeof NO_ACCESS)[]) =>
  account({ ...NO_ACCESS, ...Object.fromEntries(names.map((name) => [name, true])) });
const standalone = account({ standalone: true, collection_access: true });

/** The decision in a few words, for a phone that is ready and unlocked. */
function decide(path: string, who: AccountRecord | undefined, more: Partial<GateSituation> = {}): string {
  const decision = gateDecision({
    path,
    ready: true,
    standaloneAvailable: true,
    account: who,
    unlocked: true,
    clockLevel: 'ok',
    orvo: true,
    ...more,
  });
  if (decision.show === 'redirect') return [decision.pathname, ...Object.values(decision.params)].join(' ');
  return decision.show === 'screen' && decision.clockBlock ? 'clock block' : decision.show;
}

const locked = { unlocked: false };
const wrongClock = { clockLevel: 'block' } as const;
const maintenance = { access_blocked: 'maintenance' };
const interviewer = allowed('collection_access');
const supervisor = allowed('supervision_access');

test.each<[string, string, AccountRecord | undefined, Partial<GateSituation>]>([
  // Before anything else
  ['loading', '/sign-in', undefined, { ready: false }],
  ['sign out first', '/standalone-setup', undefined, { standaloneAvailable: false }],
  ['sign out first', '/settings', standalone, { standaloneAvailable: false }],
  ['screen', '/settings', undefined, {}],
  ['screen', '/training/coding/index', undefined, {}],
  ['home', '/form', undefined, {}],
  // Standalone
  ['/standalone u interviews', '/worklist', standalone, { view: 'interviews' }],
  ['/standalone u', '/worklist', standalone, { view: 'mine' }],
  ['screen', '/form', standalone, wrongClock],
  // Coding
  ['screen', '/offline-coding', standalone, {}],
  ['home', '/offline-coding', standalone, { orvo: false }],
  ['home', '/engine-check', interviewer, {}],
  ['screen', '/workspace', allowed('reviewing_access'), { mode: 'reviewing' }],
  ['screen', '/workspace', allowed('reviewing_access'), { mode: 'view' }],
  ['home', '/workspace', allowed('reviewing_access'), { mode: 'coding' }],
  ['/unlock u', '/coding', allowed('coding_access'), locked],
  ['pending work', '/coding', account({ coding_access: true, needs_sign_in: true }), {}],
  ['pending work', '/coding', { ...allowed('coding_access'), ...maintenance }, {}],
  ['screen', '/form', { ...interviewer, ...maintenance }, {}],
  // Supervision
  ['screen', '/supervision', supervisor, {}],
  ['screen', '/supervisor-revision', { ...supervisor, ...maintenance }, {}],
  ['pending work', '/supervisor-revision', { ...supervisor, needs_sign_in: true }, {}],
  ['home', '/supervisor-revision', interviewer, {}],
  ['clock block', '/register', supervisor, { by: 'supervisor', ...wrongClock }],
  ['home', '/register', allowed('registration_access'), { by: 'supervisor' }],
  ['/supervision u', '/worklist', supervisor, {}],
  ['/unlock u', '/worklist', supervisor, locked],
  ['pending work', '/worklist', allowed('supervision_access', 'coding_access'), {}],
  // Interviews and registrations
  ['screen', '/case', interviewer, wrongClock],
  ['clock block', '/form', interviewer, wrongClock],
  ['/unlock u', '/form', interviewer, { ...locked, ...wrongClock }],
  ['screen', '/worklist', allowed('registration_access'), wrongClock],
  ['pending work', '/revision', allowed('registration_access'), {}],
  ['pending work', '/register', allowed(), {}],
  ['access check', '/death-registration', interviewer, {}],
  ['access check', '/worklist', account({}), {}],
])('%s: %s', (decision, path, who, more) => {
  expect(decide(path, who, more)).toBe(decision);
});

test('the server is asked only about access that this page needs and nobody has told yet', () => {
  const unknown = account({});
  expect(
    ['/worklist', '/form', '/register', '/coding', '/supervision'].every((path) =>
      needsAccessRefresh({ path }, unknown),
    ),
  ).toBe(true);
  expect(needsAccessRefresh({ path: '/settings' }, unknown)).toBe(false);
  expect(needsAccessRefresh({ path: '/worklist' }, interviewer)).toBe(false);
  expect(needsAccessRefresh({ path: '/worklist' }, standalone)).toBe(false);
  const coder = account({ coding_access: false });
  expect([undefined, 'reviewing'].map((mode) => needsAccessRefresh({ path: '/workspace', mode }, coder))).toEqual([
    false,
    true,
  ]);
});

test('a page goes by its file, without groups', () => {
  expect(['case', 'training/coding/index', '(tabs)/worklist'].map(pathOfRouteFile)).toEqual([
    '/case',
    '/training/coding/index',
    '/worklist',
  ]);
});
