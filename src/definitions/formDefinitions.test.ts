import { sha256HexSync } from '../platform/crypto';
import { openTestStore } from '../testing/testStore';
import { createNativeDefinitionCache } from './definitionCache';
import { INSTRUMENT_CODE } from './definitionIdentity';
import { downloadCurrentDefinition, verifyAndCompileDefinition } from './formDefinitions';

const question = (name: string, more: object = {}) => ({
  name,
  control: 'text',
  dataType: 'string',
  label: { en: name },
  sectionPath: ['s'],
  ...more,
});
/** The tree of `${a} = 'yes'`, as a server writes it, with the place of each part. */
const served = (operator = '=') => ({
  // biome-ignore lint/suspicious/noTemplateCurlyInString: so the questionnaire names its answers.
  source: "${a} = 'yes'",
  ast: {
    type: 'binary',
    operator,
    left: { type: 'reference', name: 'a', column: 1 },
    right: { type: 'literal', value: 'yes', column: 8 },
    column: 1,
  },
});
const definition = (more: object = {}) => ({
  id: 'va_who_2022',
  version: '7',
  engineVersion: 1,
  extensions: [],
  sections: [{ name: 's', label: { en: 'S' }, parent: null }],
  questions: [question('a'), question('b', { relevant: served() })],
  ...more,
});
const identityOf = (rawJson: string, composedVersion = '7') => ({
  accountId: '1001',
  projectId: 'PRJ1',
  instrumentCode: INSTRUMENT_CODE,
  composedVersion,
  sha256: sha256HexSync(rawJson),
});
const verify = (rawJson: string, version?: string) => {
  const identity = identityOf(rawJson, version);
  return verifyAndCompileDefinition({ rawJson, identity, responseSha256: identity.sha256 });
};

test.each([
  ['invalid_definition', definition({ questions: [question('a'), question('b', { relevant: served('!=') })] })],
  ['invalid_definition', definition({ engineVersion: '1' })],
  ['incompatible_engine', definition({ engineVersion: 2 })],
  ['definition_version_mismatch', definition({ version: '7 ' })],
  ['invalid_definition', definition({ questions: undefined })],
])('a text that hashes right is still refused when it cannot be used: %s (%#)', async (code, text) => {
  expect(await verify(JSON.stringify(definition()))).toMatchObject({ engineVersion: 1 });
  await expect(verify(JSON.stringify(text))).rejects.toMatchObject({ code });
});

test('a "not modified" that nobody can use is asked once more, without a tag', async () => {
  const body = JSON.stringify(definition());
  const identity = identityOf(body);
  const headers = { etag: `"${identity.sha256}"`, definitionSha256: identity.sha256 };
  const request = vi.fn().mockResolvedValue({ status: 200, body, headers });
  const unchanged = { status: 304, body: null, headers };
  request.mockResolvedValueOnce(unchanged);
  const { kind, value } = await downloadCurrentDefinition({ identity, request });
  expect([kind, request.mock.calls.length]).toEqual(['downloaded', 2]);

  request.mockResolvedValueOnce(unchanged);
  expect((await downloadCurrentDefinition({ identity, request, cached: value })).kind).toBe('not-modified');
  expect(request.mock.lastCall?.[1]).toEqual({ ifNoneMatch: headers.etag });
  request.mockResolvedValue(unchanged);
  await expect(downloadCurrentDefinition({ identity, request })).rejects.toMatchObject({ code: 'invalid_definition' });
});

test('what is being read or stored while its project is withdrawn is neither handed out nor kept', async () => {
  const db = await openTestStore();
  const cache = createNativeDefinitionCache(db, '1001');
  await cache.initialize();
  const value = await verify(JSON.stringify(definition()));
  await cache.put(value);
  const another = createNativeDefinitionCache({ ...db }, '1001');
  const reading = another.get(value.identity);
  const storing = another.put(value);
  await another.removeProject('PRJ1');
  await storing;
  expect([await reading, await another.get(value.identity)]).toEqual([null, null]);
  expect(await db.getFirstAsync('SELECT count(*) AS n FROM form_definitions')).toEqual({ n: 0 });
  await expect(another.get({ ...value.identity, accountId: '1002' })).rejects.toMatchObject({
    code: 'invalid_identity',
  });
});
