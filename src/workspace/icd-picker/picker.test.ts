/*
 * Runs the picker and its bridge together on a test case that is taken anew before each test, with
 * mocks for the host's callbacks. What the picker asks passes through the bridge to the test case,
 * which can fail or hold the next reply and records the bodies sent. Tests of the typing pause use
 * fake timers.
 */
import { dorisError } from '../../engines/icd11/dorisErrors';
import { ApiError, NetworkError, SignInRequiredError } from '../../model/errors';
import { ErrorCode } from '../../server/errorCodes';
import { type TestCase, takeTestCase } from '../../testing/testCase';
import { loadBuild } from './loadBuild';
import { createPicker } from './picker';
import { createPickerBridge, type PickerReply } from './pickerBridge';
import { PickerError } from './pickerErrors';
import type { Post } from './usePost';

let coding: TestCase;
beforeEach(async () => {
  coding = await takeTestCase('RIVER');
});

/**
 * The `revision` getter comes after the spread and replaces the number, so a test can raise
 * `host.revision` later and the bridge sees the new value.
 */
function openPicker() {
  const host = { revision: 0, onSelect: vi.fn(), onUncoded: vi.fn(), onForbidden: vi.fn(), onClose: vi.fn() };
  const bridge = createPickerBridge({ ...coding, ...host, revision: () => host.revision });
  // Every request may carry id 1, since each has its own callback. The promise stays pending if
  // the bridge drops the answer.
  const ask = (path: string, body: unknown) =>
    new Promise<PickerReply>((resolve) => bridge.handle({ t: 'req', id: 1, path, body }, resolve));
  // Turns a failed reply back into a thrown `PickerError`, which the picker reads the message and
  // code from.
  const post: Post = async (kind, body) => {
    const reply = await ask(kind, body);
    if (!reply.ok) throw new PickerError(reply.error.message, reply.error.code, reply.error.status);
    return reply.data as never;
  };
  const send = (message: object) => bridge.handle(message, () => {});
  const picker = createPicker({ title: '', accent: '' }, post, send);
  const item = async (code: string) => (await post('codeinfo', { code })).item;
  return { host, ask, post, send, picker, item, state: picker.store.get };
}

test('the host gets only a code that was verified for the present certificate', async () => {
  const { host, post, send, item } = openPicker();
  const { code, uri, title } = await item('1A00');
  // The flag is the text "yes" instead of true, so it must not show up in what the host receives.
  const select = () => send({ t: 'select', choice: { code, uri, causing_condition_unknown: 'yes' } });
  // Nothing is verified yet, so this choice is ignored.
  select();
  await post('selection-check', { code, uri });
  // Outdates the check made at revision 0: the same code has to be checked again before it counts.
  host.revision = 1;
  select();
  expect(host.onSelect).not.toHaveBeenCalled();
  await post('selection-check', { code, uri });
  select();
  // Closing disposes of the bridge, so the select after it adds no second call.
  send({ t: 'close' });
  select();
  expect(host.onSelect.mock.calls).toEqual([[{ code, uri, title }]]);
});

test('the bridge limits what the picker asks, and tells the host of a lost case', async () => {
  const { host, ask } = openPicker();
  // The limit of 50 is cut to 20, and the subtree list is left out because its entry is no string.
  await ask('terms', { query: 'fever', limit: 50, subtree_uris: [1] });
  expect(coding.bodies('/terms/')).toEqual([{ schema_version: 1, query: 'fever', limit: 20 }]);
  // A body that is an array, a chapter outside the permitted two and an unknown kind are each
  // answered with 400 instead of being left without a reply.
  const malformed = [ask('terms', []), ask('related', { code: '1G40', chapter: 'x' }), ask('process', {})];
  for (const reply of await Promise.all(malformed)) expect(reply).toMatchObject({ error: { status: 400 } });
  coding.failNext('/details/', new ApiError(403));
  expect(await ask('details', { code: '1A00' })).toMatchObject({ error: { status: 403 } });
  expect(host.onForbidden).toHaveBeenCalledOnce();
});

test('a card waits while the service is busy with two others', async () => {
  const { ask } = openPicker();
  // The first attempt is refused as busy. The bridge asks again after 500 ms, so the caller sees
  // only the success.
  coding.failNext('/details/', dorisError(429, 'GUIDANCE_BUSY', 'WHO guidance is busy.'));
  expect(await ask('details', { code: '1A00' })).toMatchObject({ ok: true });
});

// "1a00" is found through its capitals. "covid-19" looks like a code, isn't found as one and is
// searched as words, while "zz9z" and "x-99" keep the error of the code lookup.
test.each([
  ['1a00', '1A00', 'Choose a result.'],
  ['covid-19', 'RA01', 'Choose a result.'],
  ['zz9z', undefined, 'Select a valid ICD-11 code.'],
  ['x-99', undefined, 'Select a valid ICD-11 code.'],
  ['nothing like it', undefined, 'No matching conditions.'],
])('a search for "%s" finds %s', async (query, code, status) => {
  const { picker, state } = openPicker();
  await picker.search(query);
  expect([state().results[0]?.code.slice(0, 4), state().status?.text]).toEqual([code, status]);
});

test.each([
  [new SignInRequiredError(), 'Your sign-in has expired. Sign in again.'],
  [new ApiError(403, ErrorCode.TERMS_REQUIRED), 'Please accept the terms before continuing.'],
])('a search on a phone that fails with "%s" tells what to do about it', async (failure, text) => {
  const { picker, state } = openPicker();
  coding.failNext('/terms/', failure);
  await picker.search('fever');
  expect(state().status?.text).toBe(text);
});

test('typing searches after a pause, from three characters, and not twice for the same text', async () => {
  const { picker } = openPicker();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // "fe" is too short however long the pause. "fev" fires at exactly 500 ms, "feve" is replaced
  // one millisecond before it would, and "fev " trims to the text already searched.
  for (const [text, pause] of [
    ['fe', 900],
    ['fev', 500],
    ['feve', 499],
    ['fev ', 900],
  ] as const) {
    picker.type(text);
    vi.advanceTimersByTime(pause);
  }
  expect(coding.bodies('/terms/')).toMatchObject([{ query: 'fev' }]);
});

test('a code that is chosen just after typing stays chosen', async () => {
  const { picker, item, state } = openPicker();
  const cholera = await item('1A00');
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  picker.type('cholera');
  // Staging stops the timer. Otherwise the search due at 500 ms would close the panels and empty
  // the selection.
  picker.stage(cholera);
  vi.advanceTimersByTime(500);
  expect(state().selection).toEqual(cholera);
});

test('a category opens the hierarchy, a code that needs more opens the builder, and neither is staged', async () => {
  const { picker, item, state } = openPicker();
  picker.stage(await item('1A03'));
  expect(state()).toMatchObject({ selection: null, hierarchy: { code: '1A03' } });
  picker.stage(await item('5A23'));
  expect(state()).toMatchObject({ selection: null, hierarchy: null, builder: { stemCode: '5A23' } });
});

test('a code that was dropped while it was being verified does not reach the certificate', async () => {
  const { host, picker, item, state } = openPicker();
  const other = await item('1A02');
  picker.stage(await item('1A00'));
  // Holds the check open, so that another code can be staged between the question and its answer.
  const answer = coding.holdNext('/selection-check/');
  void picker.confirm();
  picker.stage(other);
  await answer();
  expect(host.onSelect).not.toHaveBeenCalled();
  // `verifying` has to be lifted even though the answer was dropped, or the next confirm would do
  // nothing.
  expect(state()).toMatchObject({ verifying: false, footer: null });

  // A failed check leaves the code staged, so confirming once more is enough to send it.
  coding.failNext('/selection-check/', new NetworkError());
  await picker.confirm();
  expect(state().footer).toEqual({ text: 'The request could not be completed.', error: true });
  await picker.confirm();
  expect(host.onSelect).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ code: '1A02' }));
});

test('the builder starts from the parts of an expression', async () => {
  // The first and third codes end up on axes, "XT5R" becomes the one outside them, and "ZZ9Z" is
  // dropped without failing the load.
  const { selected, other } = await loadBuild(openPicker().post, 'DD51', ['XK8G', 'XT5R', '1A00', 'ZZ9Z']);
  expect(Object.values(selected).map((values) => values.map(({ code }) => code))).toEqual([['XK8G'], ['1A00']]);
  expect(other?.code).toBe('XT5R');
});
