/*
 * Runs the offline certificate editor against a test engine and a map of saved rows, from term
 * searches through processing to the saved record. Before each test a fresh editor processes the
 * sample certificate once, and the reply goes into `processed`. The helper `save` builds its
 * request from that reply when it is called, so a test changes the outcome by overriding body
 * fields, overriding request fields or replacing `processed` first. Several refusals are checked
 * along with what they must not leave behind: calls seen by the engine, or stored rows.
 */
import { type DorisProcessReply, parseDorisProcess, parseDorisTerms } from '../../coding/contracts/doris';
import { CHECK_CERTIFICATE } from './demoExamples';
import { createGuidanceRequester, type OfflineSaveRequest } from './offlineDorisEditor';
import { certificateOf, testEditor } from './testEditor';

let phone: Awaited<ReturnType<typeof testEditor>>;
let editor: typeof phone.editor;
let processed: DorisProcessReply;

beforeEach(async () => {
  phone = await testEditor();
  ({ editor } = phone);
  processed = await editor.onProcess(0, CHECK_CERTIFICATE);
});

const select = async (code: string) => editor.onSelectionCheck(code, (await editor.onCodeInfo(code)).item.uri);

/**
 * `body` and `request` are spread last, so they win over the defaults. A `body` inside `request`
 * would replace the whole body, so single fields go in the first argument.
 */
const save = (body: object = {}, request: Partial<OfflineSaveRequest> = {}) =>
  editor.save({
    clientDraftId: 'draft-1',
    body: {
      antecedent_cod: 'BA41.Z',
      doris_certificate: processed.certificate,
      doris_result: processed.doris,
      codedit_result: processed.codedit,
      doris_process_token: processed.process_token,
      doris_result_digest: processed.result_digest,
      ...body,
    },
    reply: processed,
    deviceUuid: 'device-1',
    coderProfileUpdatedAt: null,
    ...request,
  });
const provenanceOf = async (saving: ReturnType<typeof save>) => JSON.parse((await saving).provenance ?? '');

test('terms come as the server sends them, marked where the age does not fit', async () => {
  const { items, truncated } = parseDorisTerms(await editor.onTerms(' sepsis ', 3));
  expect([items.length, truncated]).toEqual([3, true]);
  expect(items.find(({ code }) => code === '1G40')).toMatchObject({
    postcoordination_availability: 1,
    related_perinatal: true,
  });
  expect(items.filter((item) => item.age_restricted)).toMatchObject([
    { code: 'KA60', restriction_note: expect.any(String) },
  ]);
  const within = await editor.onTerms('sepsis', null, [(await editor.onCodeInfo('JB40')).item.uri]);
  expect(within.items.map(({ code }) => code)).toEqual(['JB40.0']);
});

// In turn: too short, too long, a limit of zero, a fractional limit, an empty subtree list and a
// subtree URI that isn't accepted. All get the same message.
test.each([
  ['a'],
  ['a'.repeat(81)],
  ['fever', 0],
  ['fever', 2.5],
  ['fever', 5, []],
  ['fever', 5, ['https://id.who.int/icd/x']],
] as [string, ...unknown[]][])('the search %# is refused', (query, limit, subtrees) =>
  expect(editor.onTerms(query, limit, subtrees)).rejects.toThrow('The terminology request is invalid.'),
);

test('a cluster has the titles and URIs of its codes, and is judged by its causing condition', async () => {
  const { item } = await select('5A23/5A11');
  expect(item).toMatchObject({
    title: 'Diabetic coma + Type 2 diabetes mellitus',
    uri: expect.stringMatching(/\d \/ http:/),
  });
  // Both orders of the diabetes cluster give 5A11, so the result isn't simply the first code. The
  // third input shows that lower case and trailing words are tolerated.
  expect(await Promise.all(['5A23/5A11', '5A11/5A23', '5a23 Coma'].map(editor.primaryStem))).toEqual([
    '5A11',
    '5A11',
    '5A23',
  ]);
});

// In the last row only the second code of the cluster is a category, and the message names that
// one rather than the whole expression.
test.each([
  ['XK9J', 'XK9J is an extension code. It cannot be used alone: add it to a stem through + Build.'],
  ['BA41', 'BA41 is a category, not a final code. Choose a more specific code under it.'],
  ['CB41.0Z/CA40', 'CA40 is a category, not a final code. Choose a more specific code under it.'],
])('%s cannot be selected', async (code, message) => {
  await expect(select(code)).rejects.toMatchObject({ status: 422, code: 'INVALID_SELECTION', message });
});

test('personal data never reaches the engine', async () => {
  // Setup has already processed a certificate, so the record of engine calls is emptied to make
  // the final check count only the calls below.
  phone.seen.length = 0;
  const Part2 = { Conditions: [{ Text: 'ask the son, 9876543210' }] };
  // `allSettled` waits for all six refusals, so the check on `seen` can't run while one is still
  // pending.
  const refusals = await Promise.allSettled([
    editor.onTerms('1234 5678 9012'),
    editor.onCodeInfo('9876543210'),
    editor.onSelectionCheck('1F4Z', '9876543210'),
    editor.onGuidance('details', { schema_version: 1, code: '9876543210' }),
    editor.onProcess(0, { ...CHECK_CERTIFICATE, Part2 }),
    editor.onProcess(0, { ...CHECK_CERTIFICATE, AdministrativeData: { deceased_name: 'Kamala' } }),
  ]);
  expect(refusals).toMatchObject(
    ['query', 'code', 'uri', 'code', 'certificate', 'certificate'].map((path) => ({
      reason: {
        status: 422,
        payload: { error: { code: 'INVALID_INPUT', reason: 'pii_boundary', fields: [{ path }] } },
      },
    })),
  );
  expect(phone.seen).toEqual([]);
});

test('a stopped engine is a 503 for look-ups, and a status for the rules', async () => {
  phone.switches.fault = 'stops';
  await expect(editor.onTerms('fever')).rejects.toMatchObject({
    status: 503,
    message: 'WHO ICD-11 service unavailable.',
  });
  await expect(editor.onGuidance('details', { schema_version: 1, code: '1G40' })).rejects.toThrow(
    'guidance is unavailable',
  );
  await expect(save({ antecedent_cod: '5A23/5A11' })).rejects.toThrow('icd11_unavailable');
  const reply = await editor.onProcess(1, CHECK_CERTIFICATE);
  expect(reply).toMatchObject({
    doris: { status: 'unavailable' },
    certificate_digest: processed.certificate_digest,
    ucod_parts: [],
  });
  // The default cause BA41.Z can be saved while the engine is stopped, unlike the cluster above.
  // The status is `draft` because `unavailable` is neither `completed` nor `rejected`.
  expect(await save({ doris_result: reply.doris })).toMatchObject({ status: 'draft' });
});

test('processing keeps year-only dates from the engine, and splits the cause into its parts', async () => {
  const AdministrativeData = { DateBirth: '1950', DateDeath: '2026-01-05' };
  const certificate = { ...(await certificateOf(editor, [['NA07.Z'], ['PA78&XE9H6']])), AdministrativeData };
  const reply = parseDorisProcess(await editor.onProcess(7, certificate));
  // Only the engine's input lacks the birth year; the reply below still carries both dates as
  // entered.
  expect(phone.seen.join()).not.toContain('DateBirth');
  expect(reply).toMatchObject({
    client_revision: 7,
    certificate: { AdministrativeData },
    process_token: expect.stringMatching(/^local-[0-9a-f-]{36}$/),
    who_notes: ['Year-only dates left out of the WHO check: birth. Your entries are kept.'],
    ucod_parts: [
      { code: 'PA78', role: 'stem' },
      { code: 'XE9H6', role: 'extension', title: 'Venomous snake', uri: (await editor.onCodeInfo('XE9H6')).item.uri },
      { code: 'NA07.Z', role: 'postcoordinated' },
    ],
  });
});

test("a condition that carries another code's URI is refused by its path", async () => {
  // The spread keeps the URI of the sample's own code and changes the code alone, which makes the
  // two disagree.
  const Conditions = [{ ...CHECK_CERTIFICATE.Part2?.Conditions[0], Code: '5A10' }];
  await expect(editor.onProcess(0, { ...CHECK_CERTIFICATE, Part2: { Conditions } })).rejects.toMatchObject({
    payload: { error: { fields: [{ path: 'certificate.Part2.Conditions[0].LinearizationURI' }] } },
  });
  await expect(editor.onProcess(-1, CHECK_CERTIFICATE)).rejects.toThrow('The DORIS process request is invalid.');
});

test('a second save keeps the times of the first', async () => {
  const opened = (at: string) => ({ codingTimelineV1: [{ event: 'coding_opened', at }] });
  const first = await save({ remark: ' ' }, opened('2026-03-01T08:00:00Z'));
  // The URI is null because this editor hasn't checked a selection of BA41.Z yet; after `select`
  // the second save finds it.
  expect(first).toMatchObject({ status: 'coded', ucod_code: 'BA41.Z', ucod_uri: null });
  // The marker text 'first' shows that `created_at` is carried over from the stored row and not
  // made anew.
  phone.rows.set('draft-1', { ...first, created_at: 'first' });
  const { item } = await select('BA41.Z');
  const second = save({ remark: ' Sure ' }, opened('2026-03-02T08:00:00Z'));
  expect(await second).toMatchObject({ created_at: 'first', ucod_uri: item.uri });
  // Apart from the trimmed remark the two are equal, so the timeline didn't take the later opening
  // time. The blank first remark was left out altogether.
  expect(await provenanceOf(second)).toEqual({ ...JSON.parse(first.provenance ?? ''), remark: 'Sure' });
  expect((await provenanceOf(second)).codingTimelineV1).toMatchObject([
    { at: '2026-03-01T08:00:00Z' },
    { event: 'initial_saved' },
  ]);
});

test('the digests stored are those of the processing that is saved, whichever came last', async () => {
  const { certificate_digest, result_digest } = processed;
  const other = await editor.onProcess(1, await certificateOf(editor, [['1F4Z']]));
  // In each round the body carries the token of `processed`. With `other` or null as the reply the
  // tokens don't match, so the digest is computed from the certificate in the body and has to
  // equal the one the reply gave.
  for (const reply of [processed, other, null])
    expect(await save({}, { reply })).toMatchObject({ certificate_digest, result_digest });
});

// The emoji row is 2001 code points but 4002 UTF-16 units, one code point over the limit of 2000.
// The last row fails because `fine` isn't a known engine status.
test.each([
  [{ antecedent_cod: 'JA43.Z' }, { kind: 'blocked', message: 'JA43.Z is not selectable for this submission.' }],
  [{ antecedent_cod: 'fever' }, { kind: 'blocked', message: 'Select a valid ICD-11 code.' }],
  [{ antecedent_cod: '5A23/5A99' }, { kind: 'blocked', message: 'The ICD-11 code expression is not valid.' }],
  [{ antecedent_cod: '5A23/5A11', causing_condition_unknown: true }, { kind: 'blocked' }],
  [{ antecedent_cod: 'KB24' }, { kind: 'age_confirm', restriction: { code: 'KB24' } }],
  [{ remark: '😀'.repeat(2001) }, { status: 400, code: 'invalid_cod' }],
  [{ doris_result: { status: 'fine', result: null } }, { message: 'offline_save_invalid' }],
])('the refused save %# stores nothing', async (body, error) => {
  await expect(save(body)).rejects.toMatchObject(error);
  expect(phone.rows.size).toBe(0);
});

test('a confirmed age restriction is recorded with its coder and the warning', async () => {
  processed = await editor.onProcess(1, await certificateOf(editor, [['KB24']]));
  const { antecedent } = await provenanceOf(save({ antecedent_cod: 'KB24', age_restriction_confirmed: true }));
  expect(antecedent.age_restriction_confirmation).toMatchObject({
    confirmed_by: 'coder-1',
    doris_warning: expect.stringContaining('KB24'),
  });
});

test("the guidance requester answers only this draft's guidance, and only while that is allowed", async () => {
  // Permission is granted once. The four refused requests don't use it up, because the path and
  // method are tested before `assertAllowed` is called; so the first proper request succeeds and
  // the second is refused.
  const assertAllowed = vi.fn().mockResolvedValueOnce(undefined).mockRejectedValue(new Error('consent_refused'));
  const request = createGuidanceRequester(editor, 'a b', assertAllowed);
  const send = (end: string, method = 'POST') =>
    request(`/api/v1/doris-clinical/${end}`, { method, json: { schema_version: 1, code: '1G40' } });
  for (const [end, method] of [['details/other'], ['details/a%20b?x'], ['process/a%20b'], ['details/a%20b', 'GET']] as [
    string,
    string?,
  ][]) {
    await expect(send(end, method)).rejects.toThrow('offline_server_unavailable');
  }
  await expect(send('details/a%20b')).resolves.toHaveProperty('selected.code', '1G40');
  await expect(send('details/a%20b')).rejects.toThrow('consent_refused');
});
