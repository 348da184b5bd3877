/*
 * Exercises the office's user endpoints through requests to a practice server and, where an answer
 * is not enough, through the server's own state. Tests begin with `open()`, which starts a server
 * with its own clock, signs in an administrator and returns helpers bound to both. The cases cover
 * who may reach what, the filters of the list, saving roles, one-time codes, shared phones,
 * importing a sheet and the tree of units.
 */
import { workbook } from '../../scripts/testWorkbook';
import { PRACTICE } from '../accounts';
import { createPracticeServer } from '../server';
import { PHONE, send, signIn } from '../testPhone';

const { interviewer, severalProjects, supervisor, colleague, administrator, deviceLimit } = PRACTICE;

/**
 * The clock is an object that the server reads through a function, so a test moves time for the
 * running server by changing `clock.now`.
 */
async function open() {
  const clock = { now: Date.now() };
  const server = createPracticeServer({ deaths: 0, now: () => clock.now });
  const admin = await signIn(server, administrator);
  return {
    clock,
    server,
    admin,
    /** The data manager of the flat project, and of nothing else. */
    manager() {
      // The grant goes straight into the state and adds to what the supervisor already holds. It
      // is there before the sign-in, so the session starts with it.
      server.state.users.get(supervisor.userId)?.grants.push({ project_id: 'RIVER', role: 'data_manager' });
      return signIn(server, supervisor);
    },
    // `change` is spread last: a test that names no place saves at the whole of RIVER, and one
    // that does overrides both defaults.
    save: (userId: string, change: object) =>
      admin.post(`/users/${userId}/grants`, { project_id: 'RIVER', unit: 'project', ...change }),
    // The answer's `code` is itself JSON text, the content of the QR code, and the token is its
    // `sign_in` field.
    showQr: async (userId: string) =>
      JSON.parse((await admin.post(`/users/${userId}/sign-in-qr`, { delivery: 'show' })).body.code).sign_in,
    redeem: (token: string) => send(server, 'POST', '/api/v1/auth/sign-in-qr/redeem', { token, ...PHONE }),
  };
}

test('an interviewer reaches nothing of the office, and a data manager only the own project', async () => {
  const { server, manager } = await open();
  const [field, office] = [await signIn(server, interviewer), await manager()];
  const grants = { project_id: 'RIVER', unit: 'project', roles: ['data_manager'] };
  const show = { delivery: 'show' };
  // The columns are the method, the path after `/users`, the body and the status that the data
  // manager gets. The interviewer's status has no column because it is 403 in each case.
  const cases: ['get' | 'post' | 'delete', string, object | undefined, manager: number][] = [
    ['get', '?limit=50', undefined, 200],
    ['get', '/grid?project=RIVER&limit=50', undefined, 403],
    ['post', `/${interviewer.userId}/grants`, grants, 403],
    ['post', '/import/apply', { filename: 'a.csv', content: btoa('name,email') }, 403],
    ['get', `/${colleague.userId}/status`, undefined, 200],
    ['get', `/${PRACTICE.mentor.userId}/activity`, undefined, 404],
    ['post', `/${colleague.userId}/sign-in-qr`, show, 201],
    // He also works in other projects, which the code would open.
    ['post', `/${severalProjects.userId}/sign-in-qr`, show, 404],
    ['post', `/${severalProjects.userId}/enrolment-code`, { ...show, project_id: 'HILLS' }, 422],
    ['delete', `/${deviceLimit.userId}/devices/practice-phone-1`, undefined, 200],
  ];
  for (const [method, path, body, expected] of cases) {
    const statuses = [await field[method](`/users${path}`, body), await office[method](`/users${path}`, body)];
    // The path stands on both sides so that a failure shows which case broke.
    expect([path, ...statuses.map(({ status }) => status)]).toEqual([path, 403, expected]);
  }
  // He holds roles in COAST and HILLS too, but the answer may show a data manager of RIVER only
  // the grants there. The Set is needed because he has two roles in that one project.
  const [ravi] = (await office.get('/users?q=ravi&limit=50')).body.users;
  expect(new Set(ravi.grants.map(({ project_id }: { project_id: string }) => project_id))).toEqual(new Set(['RIVER']));
});

// The people stand in the order of their names, since the list is sorted that way and `toEqual`
// compares order.
test.each([
  ['unit=H-NORTH', [PRACTICE.mentor, severalProjects]],
  ['project=HILLS&role=interview_supervisor', [supervisor]],
  ['enrolment=enrolled', [deviceLimit, administrator]],
  ['email_verified=no&password_set=no', [PRACTICE.mobileOnly]],
  ['created=today', []],
])('the list for %s', async (query, people) => {
  const { users } = (await (await open()).admin.get(`/users?${query}&limit=50`)).body;
  expect(users.map(({ name }: { name: string }) => name)).toEqual(people.map(({ name }) => name));
});

test('a save replaces the roles at its one place, and a refused save changes nothing', async () => {
  const { server, save } = await open();
  const held = () =>
    server.state.users.get(severalProjects.userId)?.grants.map((grant) => `${grant.project_id} ${grant.role}`);
  const north = { project_id: 'HILLS', unit: 'unit:H-NORTH', roles: ['coder'] };
  // `held()` builds new strings from the state at each call, so `before` stays as it was even if
  // the grants change.
  const before = held();
  // The number belongs to another account, and that check comes before any role is replaced.
  expect((await save(severalProjects.userId, { ...north, phone: '90000 00017' })).body.code).toBe('phone_taken');
  expect(held()).toEqual(before);

  const { user } = (await save(severalProjects.userId, { ...north, cadre_id: 'nurse' })).body;
  expect(user.grants).toMatchObject([{ role: 'coder', unit: 'unit:H-NORTH', unit_name: 'North district' }]);
  // Grants at other places keep their order and the new one is appended, so HILLS comes last. The
  // answer above showed just the grant in HILLS, because a save replies with the saved project
  // only.
  expect(held()).toEqual(['RIVER interviewer', 'RIVER death_reporter', 'COAST interviewer', 'HILLS coder']);
});

test('a deactivated account is signed out and stays out', async () => {
  const { server, save } = await open();
  const phone = await signIn(server, interviewer);
  await save(interviewer.userId, { roles: ['interviewer'], active: false });
  expect((await phone.get('/me/access')).status).toBe(401);
  await expect(signIn(server, interviewer)).rejects.toThrow('invalid_credentials');
});

test('a sign-in code works once, and not when replaced, outgrown by its account or six hours old', async () => {
  const { clock, save, showQr, redeem } = await open();
  const replaced = await showQr(colleague.userId);
  // Issuing a second code makes the first one invalid, although nobody has used it.
  const token = await showQr(colleague.userId);
  expect((await redeem(replaced)).status).toBe(400);
  expect((await redeem(token)).body.user.name).toBe(colleague.name);
  expect((await redeem(token)).status).toBe(400);

  const outgrown = await showQr(colleague.userId);
  // A data manager may not sign in by scanning, so this save also revokes the code issued a moment
  // ago.
  await save(colleague.userId, { roles: ['data_manager'] });
  expect((await redeem(outgrown)).status).toBe(400);

  const old = await showQr(interviewer.userId);
  // Exactly 21,600,000 ms later: the sixth hour itself is already too late, not just the time
  // after it.
  clock.now += 6 * 3_600_000;
  expect((await redeem(old)).status).toBe(400);
});

test('an enrolment code enrols one phone, in its project', async () => {
  const { server, admin } = await open();
  const path = `/users/${severalProjects.userId}`;
  const { code } = (await admin.post(`${path}/enrolment-code`, { project_id: 'HILLS', delivery: 'show' })).body;
  // A function, so that the same code can be sent twice: the first call enrols, the second must
  // fail.
  const enrol = () => send(server, 'POST', '/api/v1/auth/enroll', { code: JSON.parse(code).enroll, ...PHONE });
  expect((await enrol()).body.project.project_id).toBe('HILLS');
  expect((await enrol()).status).toBe(400);
  // A used code stays in the status list, which is how its id can be found and the late attempt to
  // revoke it refused.
  const [{ code_id }] = (await admin.get(`${path}/status`)).body.enrolment_codes;
  expect((await admin.post(`${path}/enrolment-codes/${code_id}/revoke`, {})).body.code).toBe('code_used');
});

test("a phone shared with another project's user is left to that user", async () => {
  const { server, manager } = await open();
  const phone = await signIn(server, interviewer);
  const { device_id, device_secret } = phone.session;
  const guest = { email: PRACTICE.mentor.email, password: PRACTICE.password, app_version: PHONE.app_version };
  // The mentor signs in with the interviewer's device id and secret, so two users now have
  // sessions on one phone.
  const { body } = await send(server, 'POST', '/api/v1/auth/sessions', { device_id, device_secret, ...guest });
  const office = await manager();
  const revoke = (compromised: boolean) =>
    office.post(`/users/${interviewer.userId}/devices/${device_id}/revoke`, { compromised });

  // The order matters: the refused request must leave the interviewer's session in place for the
  // plain revocation that follows it.
  expect((await revoke(true)).body.code).toBe('device_shared');
  expect((await revoke(false)).body.shared).toBe(true);
  expect((await phone.get('/me/access')).status).toBe(401);
  // The same client sends the mentor's token in place of its own, which shows that the phone still
  // works for the other user.
  expect((await phone.get('/me/access', undefined, { Authorization: `Bearer ${body.access_token}` })).status).toBe(200);
});

/**
 * Counting the header as row 1, row 2 is new, row 3 has a known address, row 4 repeats row 2 in
 * lower case, row 5 has a phone number that is taken and row 6 has no usable address.
 */
const SHEET = [
  ['Email', 'Name', 'Phone'],
  ['Ila@practice.example', 'Naya, Ila', 9000000001],
  [interviewer.email, 'Renamed', ''],
  ['ila@practice.example', 'Twice', ''],
  ['uma@practice.example', 'Uma', 9000000017],
  ['no address', 'Nobody', ''],
];

// The CSV has a byte order mark, CRLF line ends and quoted cells. Without the quotes, the comma in
// "Naya, Ila" would split the name in two.
test.each([
  ['a.csv', Buffer.from(`\uFEFF${SHEET.map((row) => `"${row.join('","')}"`).join('\r\n')}`)],
  ['a.xlsx', workbook({ Staff: SHEET })],
])('%s creates its new accounts once, and only when applied', async (filename, bytes) => {
  const { server, admin } = await open();
  const { users } = server.state;
  const before = users.size;
  const upload = async (step: string) =>
    (await admin.post(`/users/import/${step}`, { filename, content: bytes.toString('base64') })).body;

  expect((await upload('preview')).rows).toMatchObject([
    { row: 2, status: 'new', phone_clash: false },
    { status: 'exists' },
    { status: 'invalid' },
    { status: 'new', phone_clash: true },
    { status: 'invalid' },
  ]);
  expect(users.size).toBe(before);
  // Array elements are evaluated from left to right, so the first upload creates both accounts and
  // the second finds them present.
  expect([(await upload('apply')).created, (await upload('apply')).created]).toEqual([2, 0]);
  // A Map keeps the order of insertion, so everything after the first `before` entries is new.
  // Uma's account has the address alone, because her number clashed.
  expect([...users.values()].slice(before)).toMatchObject([
    { name: 'Naya, Ila', identifiers: ['ila@practice.example', '+919000000001'] },
    { identifiers: ['uma@practice.example'] },
  ]);
});

test('a user opens the units under their own, and no others', async () => {
  const ravi = await signIn((await open()).server, severalProjects);
  expect((await ravi.get('/organization/me')).body.projects[1]).toMatchObject({
    above: [{ org_unit_id: 'H', parent_org_unit_id: null }],
    my_level: [{ org_unit_id: 'H-NORTH', people: [{ name: severalProjects.name }] }, { org_unit_id: 'H-SOUTH' }],
    below: [{ org_unit_id: 'H-NORTH-1' }, { org_unit_id: 'H-NORTH-2' }],
  });
  expect((await ravi.get('/organization/units/H-NORTH-1/people')).status).toBe(200);
  // H-SOUTH is on his own level and visible there, but what lies under it is answered as if it did
  // not exist.
  expect((await ravi.get('/organization/units/H-SOUTH-1/people')).status).toBe(404);
});
