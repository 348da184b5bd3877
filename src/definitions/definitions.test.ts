/*
 * Checks how the definition of a new or a saved interview is found, using a fake project server
 * and the app's own database and cache. `publish` stores a text on the server and returns the
 * options that point to it; the resolvers then take the definition from the cache, the server or
 * the built-in questionnaire. The tests look at the provenance, the pin, the choices of language
 * and the error codes, and at the number of requests. Where the stored rows matter, a second cache
 * is opened, whose memory is empty.
 */
import { createWhoVa2022Instrument } from '@corvelle/quellform/who2022';
import { PinnedDefinitionError } from '../model/draft';
import { ApiError, OfflineError } from '../model/errors';
import { sha256HexSync } from '../platform/crypto';
import { deleteDatabase, openDatabase } from '../platform/database';
import { createNativeDefinitionCache } from './definitionCache';
import {
  type NewInterview,
  resolveNewInterviewDefinition,
  resolveSavedEnvelopeDefinition,
} from './formDefinitionRuntime';
import type { DefinitionRequest } from './formDefinitions';

const EXTENSIONS = ['abha', 'narration_language', 'tamsel_core'];
/**
 * The list that most of the published texts carry. It lacks "tamsel_core", although the options
 * returned by `publish` name all three extensions.
 */
const FORM_TAGS = ['abha', 'narration_language'];

/** A project server that serves one definition at a time and knows its older ones. */
function projectServer() {
  // Keyed by version and extensions, such as "1:abha,narration_language", so a request has to name
  // both correctly to get an older text.
  const texts = new Map<string, string>();
  const asked: string[] = [];
  // An Error is thrown as it is, a number becomes the status of an ApiError, and undefined lets
  // the server answer.
  let failure: Error | number | undefined;
  const publish = (version: string, extensions: string[], id = 'va_who_2022') => {
    const definition = { ...createWhoVa2022Instrument(EXTENSIONS), id, version, engineVersion: 1, extensions };
    // The hash is taken over this very string, which is also what gets served; writing the object
    // out a second time might give another text.
    const text = JSON.stringify(definition);
    texts.set(`${version}:${extensions.join()}`, text);
    return { instrumentVersion: version, definitionSha256: sha256HexSync(text), extensions: EXTENSIONS };
  };
  const request: DefinitionRequest = async (path) => {
    asked.push(path);
    if (failure instanceof Error) throw failure;
    const query = new URLSearchParams(path.split('?')[1]);
    const wanted = `${query.get('version')}:${query.get('extensions')}`;
    // A request without a version gets the text that was added last, since a Map keeps the order
    // of insertion.
    const body = query.has('version') ? texts.get(wanted) : [...texts.values()].at(-1);
    // A failing status wins even when the text exists. Every ApiError made here has the code
    // "not_found", also for 500 and 503.
    if (failure || body === undefined) throw new ApiError(failure ?? 404, 'not_found');
    return { status: 200, body, headers: { etag: null, definitionSha256: sha256HexSync(body) } };
  };
  return {
    publish,
    request,
    asked,
    fail: (next: Error | number | undefined) => {
      failure = next;
    },
  };
}

async function phone() {
  // The tests share one database name, so the leftovers of the previous test have to go before it
  // is opened.
  await deleteDatabase('definitions.db');
  const db = await openDatabase('definitions.db');
  const cache = createNativeDefinitionCache(db, '1001');
  await cache.initialize();
  return { db, cache };
}

const builtIn = {
  instrument: createWhoVa2022Instrument(EXTENSIONS),
  instrumentVersion: '2022',
  extensions: EXTENSIONS,
};

function interview(server: ReturnType<typeof projectServer>, cache: NewInterview['cache']) {
  // Once a served definition has been reported, the built-in questionnaire is no longer allowed as
  // a fallback for this project.
  let everServed = false;
  return {
    accountId: '1001',
    projectId: 'PRJ1',
    request: server.request,
    cache,
    narrationLanguageCodes: ['hindi'],
    interviewLanguages: [{ code: 'hindi', label: 'Hindi' }],
    bundledOriginal: builtIn,
    canUseBundledFallback: async () => !everServed,
    onServedDefinition: async () => {
      everServed = true;
    },
  };
}

/**
 * Makes the outcome comparable as text: "fine", the error's code, or its name when it has no code.
 */
const codeOf = (work: Promise<unknown>) =>
  work.then(
    () => 'fine',
    (error) => error.code ?? error.name,
  );

test('a project definition is downloaded once, checked, and serves offline', async () => {
  const server = projectServer();
  const { cache } = await phone();
  const project = interview(server, cache);
  const options = server.publish('2026081401', FORM_TAGS);

  const first = await resolveNewInterviewDefinition({ ...project, options });
  expect(first).toMatchObject({
    provenance: 'served',
    pin: { instrumentVersion: '2026081401', definitionExtensions: FORM_TAGS },
  });
  // The choices are narrowed to the language that the project names.
  const narration = first.instrument.questions.find(({ name }) => name === 'narr_language');
  expect(narration?.choices?.map(({ value }) => value)).toEqual(['hindi']);

  // From here the server cannot be reached, so the second resolution has to come from the cache,
  // and the count of requests stays at one.
  server.fail(new OfflineError());
  await resolveNewInterviewDefinition({ ...project, options });
  expect(server.asked).toHaveLength(1);

  // The cache holds nothing under this hash, so the server is asked again and its text does not
  // fit.
  const wrongHash = { ...options, definitionSha256: '0'.repeat(64) };
  server.fail(undefined);
  expect(await codeOf(resolveNewInterviewDefinition({ ...project, options: wrongHash }))).toBe(
    'definition_hash_mismatch',
  );
  // A version without its hash is refused and not taken as an absent pin.
  const half = { ...options, definitionSha256: undefined };
  expect(await codeOf(resolveNewInterviewDefinition({ ...project, options: half }))).toBe('invalid_identity');
});

test('a story can be told in a language that the built-in questionnaire lacks, and where the server names none', async () => {
  const server = projectServer();
  const project = interview(server, (await phone()).cache);
  const served = server.publish('1', FORM_TAGS);
  const offered = async (narrationLanguageCodes: string[], options: NewInterview['options']) => {
    const { instrument } = await resolveNewInterviewDefinition({ ...project, narrationLanguageCodes, options });
    return instrument.questions.find(({ name }) => name === 'narr_language')?.choices?.map(({ value }) => value);
  };
  // These options name no version or hash. "kirundi" is added after the language that was already
  // there, whatever the order in which they were asked for.
  expect(await offered(['kirundi', 'english'], { extensions: EXTENSIONS })).toEqual(['english', 'kirundi']);
  // An empty list of languages does not narrow anything, so "marathi" is still on offer.
  expect(await offered([], served)).toContain('marathi');
});

test.each([
  ['offline', new OfflineError(), 'bundled-original'],
  ['out of service', 503, 'bundled-original'],
  ['unknown there', 404, 'not_found'],
  ['broken', 500, 'not_found'],
])('server %s: the built-in questionnaire stands in only for an outage', async (_state, failure, expected) => {
  const server = projectServer();
  const { cache } = await phone();
  const project = interview(server, cache);
  const options = server.publish('1', FORM_TAGS);
  // The failure is set after publishing, so the options point to a text that the server has but
  // does not hand over.
  server.fail(failure);
  const attempt = resolveNewInterviewDefinition({ ...project, options });
  expect(
    await attempt.then(
      ({ provenance }) => provenance,
      (error) => error.code,
    ),
  ).toBe(expected);

  // The same outage is tried again, now for a project that has been served before, and has to end
  // in an error.
  await project.onServedDefinition();
  if (expected === 'bundled-original') {
    expect(await codeOf(resolveNewInterviewDefinition({ ...project, options }))).toBe('current_definition_unavailable');
  }
});

test.each([
  ['its form-tag extensions', FORM_TAGS],
  ['all its extensions', EXTENSIONS],
])(
  'a saved interview reopens on its own text after the project moved on, also when that lists %s',
  async (_list, extensions) => {
    const server = projectServer();
    const { db, cache } = await phone();
    const project = interview(server, cache);
    const { pin } = await resolveNewInterviewDefinition({ ...project, options: server.publish('1', extensions) });
    server.publish('2', FORM_TAGS);
    // With the row deleted and a new cache below, the text can only come from the server, which
    // would answer with version 2 if it were not asked for version 1.
    await db.execAsync('DELETE FROM form_definitions');
    // The copied handle is another object and gets a cache of its own, with nothing in memory.
    const another = createNativeDefinitionCache({ ...db }, '1001');

    const envelope = { instrumentId: 'va_who_2022', ...pin, data: { narr_language: 'marathi', language: 'marathi' } };
    const saved = { ...project, cache: another, bundledLegacyDefinitions: [], envelope };
    const reopened = await resolveSavedEnvelopeDefinition(saved);
    expect(reopened.pin).toEqual(pin);
    const narration = reopened.instrument.questions.find(({ name }) => name === 'narr_language');
    // The interview's saved answer "marathi" stays a choice beside the project's "hindi". Sorting
    // leaves their order out of the test.
    expect(narration?.choices?.map(({ value }) => value).sort()).toEqual(['hindi', 'marathi']);
  },
);

test('an interview reopens on a questionnaire to which a country has given its own id', async () => {
  const server = projectServer();
  const project = interview(server, (await phone()).cache);
  const options = server.publish('1', FORM_TAGS, 'va_country');
  const { pin } = await resolveNewInterviewDefinition({ ...project, options });
  const reopen = (instrumentId: string) =>
    codeOf(
      resolveSavedEnvelopeDefinition({
        ...project,
        bundledLegacyDefinitions: [],
        envelope: { instrumentId, ...pin, data: {} },
      }),
    );
  // Both envelopes carry the same pin, so it is the instrument id alone that decides between them.
  expect([await reopen('va_country'), await reopen('another')]).toEqual(['fine', 'unknown_saved_definition']);
});

test('an interview begun on the built-in questionnaire needs that very version and its extensions', async () => {
  const server = projectServer();
  const { cache } = await phone();
  // Without a bundled original, the built-in questionnaire can only be found in the list of legacy
  // definitions.
  const saved = { ...interview(server, cache), bundledOriginal: undefined, bundledLegacyDefinitions: [builtIn] };
  const envelope = { instrumentId: 'va_who_2022', instrumentVersion: '2022', data: {} };
  // The order of the extensions does not count, but leaving them out, as in the last check, does.
  const reversed = [...EXTENSIONS].reverse();
  expect(
    await resolveSavedEnvelopeDefinition({ ...saved, envelope, legacyDefinitionExtensions: reversed }),
  ).toMatchObject({ provenance: 'bundled-original' });
  await expect(resolveSavedEnvelopeDefinition({ ...saved, envelope })).rejects.toThrow(PinnedDefinitionError);
});

test('an altered row is not handed out, and a withdrawn project stores nothing until it is restored', async () => {
  const server = projectServer();
  const { db, cache } = await phone();
  const options = server.publish('1', FORM_TAGS);
  await resolveNewInterviewDefinition({ ...interview(server, cache), options });
  // Changes the text and leaves the hash column alone, so the row is still found but no longer
  // verifies.
  await db.execAsync("UPDATE form_definitions SET raw_json = replace(raw_json, 'Id10019', 'Id10020')");
  const fresh = createNativeDefinitionCache({ ...db }, '1001');
  const identity = {
    accountId: '1001',
    projectId: 'PRJ1',
    instrumentCode: 'WHO_2022_VA',
    composedVersion: '1',
    sha256: options.definitionSha256,
  };
  expect(await fresh.get(identity)).toBeNull();

  // The first cache answers from its memory and never looks at the altered row.
  const definition = await cache.get(identity);
  if (!definition) throw new Error('the first cache still holds it');
  await fresh.removeProject('PRJ1');
  // Returns without an error and without storing, because this cache has marked the project as
  // removed.
  await fresh.put(definition);
  expect(await fresh.get(identity)).toBeNull();
  fresh.restoreProject('PRJ1');
  // After the restoration the same call stores the definition again, and the altered row is no
  // obstacle because the removal deleted it.
  await fresh.put(definition);
  expect(await fresh.get(identity)).not.toBeNull();
});
