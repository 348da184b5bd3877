/*
 * Checks the engine API's caches, its URI rules and the plain-text helpers. The cache test works
 * by counting: it fills the cache to its limit, clears the list of requests seen by the engine,
 * and then reads from that list which questions were asked again. Its steps therefore depend on
 * their order.
 */
import { MMS_ROOT } from './guidanceReader';
import { testEditor } from './testEditor';
import { createWhoEngineApi } from './whoEngineApi';
import { plain, plainText } from './whoText';

test('"not found" is cached, a failure never; the entry stored first goes first', async () => {
  const { engine, seen, switches } = await testEditor();
  const api = createWhoEngineApi(engine);
  switches.fault = 'stops';
  await expect(api.codeinfo('1F4Z')).rejects.toThrow('codeinfo_failed');
  switches.fault = 'none';
  // Succeeds only because the failure above wasn't cached. It also makes 1F4Z the first of the
  // stored codes.
  expect(await api.title('1F4Z')).toBe('Malaria, unspecified');
  // Z0 to Z126 are 127 codes; with 1F4Z the cache holds 128 and is full.
  for (let index = 0; index < 127; index++) await api.codeinfo(`Z${index}`);

  seen.length = 0;
  // None of these reaches the engine: two are cached, one of them after trimming, one is blank,
  // and one is a character over the limit of 256.
  for (const code of [' 1F4Z ', 'Z0', ' ', 'A'.repeat(257)]) await api.codeinfo(code);
  expect(seen).toEqual([]);
  for (const code of ['Z127', 'Z0', '1F4Z']) await api.codeinfo(code);
  // Storing Z127 pushes out 1F4Z although it was read a moment ago. Z0 is still held, so only 1F4Z
  // is asked for again.
  expect(seen).toEqual(['{"code":"Z127"}', '{"code":"1F4Z"}']);
});

test('entities are read only by URIs of this release', async () => {
  const api = createWhoEngineApi((await testEditor()).engine);
  const uri = `${MMS_ROOT}/1334938734/unspecified`;
  // The URI without its release part is accepted and means this release; another year is refused
  // below.
  expect(await api.entity(uri.replace('2026-01/', ''))).toMatchObject({ entity: { code: 'BA41.Z' } });
  expect(await api.entity(`${MMS_ROOT}/1`)).toEqual({ kind: 'absent', status: 404 });
  await expect(api.entity(uri.replace('2026', '2025'))).rejects.toThrow('entity_uri_invalid');
  // A code in the wrong case gets an empty title, not an error.
  expect(await api.title('ba41.z')).toBe('');
});

// The second row shows that tags are removed before entities are decoded, as the decoded "<b>"
// survives. Zero, a lone surrogate (55296), a number past the last code point (1114112) and
// unknown names stay as written.
test.each([
  [{ '@value': "&nbsp;<em class='found'>Ear</em> &amp; nose" }, 'Ear & nose'],
  [
    '&lt;b&gt; &#x1F600; &#0; &#55296; &#1114112; &Amp; &constructor;',
    '<b> 😀 &#0; &#55296; &#1114112; &Amp; &constructor;',
  ],
  [['a'], ''],
])('the plain text of %j', (label, text) => {
  expect(plain(label)).toBe(text);
});

test('texts are cut by code points, and lists are joined', () => {
  // Each emoji is one code point but two UTF-16 units, so a cut by string length would keep only
  // one of them. The number in the list is skipped.
  expect([plain('😀😀😀', 2), plainText(['a', 1, 'b'])]).toEqual(['😀😀', 'a b']);
});
