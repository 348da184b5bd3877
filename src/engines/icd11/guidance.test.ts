/*
 * Runs the guidance endpoints against the engine of the test editor, which is opened once and
 * shared by all tests. Replies mostly go through the parsers of the coding side, so a test fails
 * also when the two sides disagree about the form of a reply. The last two tests replace the clock
 * or the entity reads, in order to reach the limits on parallel requests, time and reads without a
 * slow engine.
 */
import {
  parseDorisDetails,
  parseDorisHierarchy,
  parseDorisOptions,
  parseDorisPostcoordination,
  parseDorisRelated,
} from '../../coding/icd11/guidanceReplies';
import { createGuidance, type GuidanceEndpoint } from './guidance';
import { MMS_ROOT } from './guidanceReader';
import { testEditor } from './testEditor';
import { createWhoEngineApi, type WhoEngineApi } from './whoEngineApi';

let api: WhoEngineApi;
beforeAll(async () => {
  api = createWhoEngineApi((await testEditor()).engine);
});

/**
 * The default is evaluated anew for each call, so requests don't share a count of running ones
 * unless a test passes its own `guidance`.
 */
const ask = (endpoint: GuidanceEndpoint, fields: object, guidance = createGuidance(api)) =>
  guidance.answer(endpoint, { schema_version: 1, ...fields });
const codes = (items: { code: string }[]) => items.map(({ code }) => code);
/**
 * The URI comes from the engine, so that the tests don't depend on entity numbers. An unknown code
 * would give the text "undefined" instead of failing here.
 */
const uriOf = async (code: string) => String((await api.codeinfo(code))?.stemId);

test("the picker can read a stem's axes and open their options", async () => {
  const { axes } = parseDorisPostcoordination(await ask('postcoordination', { code: 'CB41.0Z' }));
  expect(axes).toMatchObject([
    { id: 'hasCausingCondition', label: 'Has causing condition', required: true, instruction: 'code also' },
  ]);
  const root = await uriOf('CA40');
  // An option at the top of an axis is its own block: `uri` and `block_uri` are the same.
  expect(axes[0]?.options).toContainEqual({
    code: 'CA40',
    title: 'Pneumonia',
    uri: root,
    has_children: true,
    block_uri: root,
  });

  const below = async (code: string) =>
    ask('postcoordination-options', {
      stem_code: 'CB41.0Z',
      axis_id: 'hasCausingCondition',
      parent_uri: await uriOf(code),
    });
  // One level down, `block_uri` still names the option of the axis from which the descent began,
  // not the item itself.
  expect(parseDorisOptions(await below('CA40')).items).toMatchObject([{ code: 'CA40.Z', block_uri: root }]);
  // An option without children gives an empty list and no refusal, while a parent that doesn't
  // belong to this axis is refused.
  expect(parseDorisOptions(await below('CA40.Z')).items).toEqual([]);
  await expect(below('1F4Z')).rejects.toMatchObject({ code: 'INVALID_PARENT' });
});

test('an expression has the place of its stem', async () => {
  const reply = await ask('hierarchy', { code: 'BA41.0&XA7RE3' });
  const { ancestors, siblings } = parseDorisHierarchy(reply);
  expect(reply.selected_expression).toEqual({ code: 'BA41.0&XA7RE3', stem_code: 'BA41.0' });
  // Ancestors run from the chapter down to the direct parent; the two empty codes are groupings,
  // which have none. The stem BA41.0 isn't listed among its own siblings.
  expect([codes(ancestors), codes(siblings)]).toEqual([['11', '', '', 'BA41'], ['BA41.Z']]);
});

test('a code leads to its counterparts in pregnancy and in the newborn', async () => {
  const { composite, terms } = parseDorisRelated(await ask('related', { code: '1G40', chapter: 'maternal' }));
  // The composite puts the maternal code before the code asked for, joined by a slash: JB40 and
  // 1G40 give JB40/1G40.
  expect([composite?.code, codes(terms)]).toEqual(['JB40/1G40', ['JB40', 'JB40.0', 'JB40.1']]);
  // The newborn counterpart is found among the exclusions in the details, not by a `related`
  // request.
  expect(codes(parseDorisDetails(await ask('details', { code: '1G40' })).exclusions)).toEqual(['KA60']);
});

const options = (parent_uri: string, axis_id = 'laterality') => ({ stem_code: 'DD51', axis_id, parent_uri });

// "ba41.z" fails the pattern before any read, while "ZZ99" fits it and fails only at the lookup.
// The expression BA41.0&XA7RE3 is found, but the entity behind it has the code BA41.0, hence the
// mismatch. A scheme in capitals and a doubled slash are accepted and reduced to the path, so that
// row gets as far as the engine. With "https", or with "../.." in the folder, the URI is refused
// before that.
test.each([
  ['details', { code: '1G40', more: 1 }, 'The ICD-11 guidance request is invalid.'],
  ['details', { code: 'ba41.z' }, 'Select one valid ICD-11 stem code.'],
  ['details', { code: 'ZZ99' }, 'ICD-11 stem code was not found.'],
  ['postcoordination', { code: 'BA41.0&XA7RE3' }, 'ICD-11 stem metadata did not match.'],
  ['hierarchy', { code: 'BA41.0&ZZ' }, 'ICD-11 expression was not found.'],
  ['related', { code: '1G40', chapter: 'other' }, 'Choose a valid related chapter.'],
  ['postcoordination-options', options(`${MMS_ROOT}/1`, 'course'), 'This axis is not available for the stem.'],
  [
    'postcoordination-options',
    options(`${MMS_ROOT}/1`.replace('http://id.who.int', 'HTTP://id.who.int/')),
    'WHO entity was not found.',
  ],
  ['postcoordination-options', options(`${MMS_ROOT}/1`.replace('http', 'https')), 'Invalid WHO entity URI.'],
  ['postcoordination-options', options(`${MMS_ROOT}/../../1`), 'Invalid WHO entity URI.'],
] as const)('%s refuses %j', async (endpoint, fields, message) => {
  await expect(ask(endpoint, fields)).rejects.toThrow(message);
});

test('a third request at once is refused, the next one taken', async () => {
  // All three requests must go through one instance, since each instance counts only its own.
  const guidance = createGuidance(api);
  const details = () => ask('details', { code: '1G40' }, guidance);
  // Each call runs up to its first wait before the next begins, so two are already counted when
  // the third checks.
  const outcomes = await Promise.allSettled([details(), details(), details()]);
  expect(outcomes).toMatchObject([{ status: 'fulfilled' }, { status: 'fulfilled' }, { reason: { status: 429 } }]);
  await expect(details()).resolves.toHaveProperty('selected');
});

test('a request ends at its deadline, or at its 49th read', async () => {
  let time = 0;
  // Each look at the clock adds 6 seconds. The reader starts at 6000 and sets its deadline to
  // 16000; the first read sees 12000 and passes, the second sees 18000 and is refused.
  const slow = createGuidance(api, { now: () => (time += 6000) });
  await expect(ask('details', { code: '1G40' }, slow)).rejects.toMatchObject({ code: 'GUIDANCE_LIMIT', status: 503 });

  // The stem takes two reads, and each option one.
  async function withOptions(...counts: number[]) {
    const postcoordinationScale = counts.map((count) => ({
      axisName: 'axis',
      requiredPostcoordination: false,
      allowMultipleValues: 'AllowAlways',
      scaleEntity: Array(count).fill(`${MMS_ROOT}/1`),
    }));
    // This one entity answers for the stem and for every option. It has no children, but its code
    // keeps it from being left out as an empty option.
    const entity = { code: '1G40', title: 'Sepsis', postcoordinationScale };
    return ask(
      'postcoordination',
      { code: '1G40' },
      createGuidance({ ...api, entity: async () => ({ kind: 'ok', entity }) }),
    );
  }
  // The axis of 13 is cut to 12 and so marked as truncated: 2 + 12 + 12 + 12 + 10 = 48 reads, just
  // within the limit.
  await expect(withOptions(13, 12, 12, 10)).resolves.toHaveProperty('axes.0.truncated', true);
  // One option more makes 2 + 12 + 12 + 12 + 11 = 49 reads. The whole request is refused then, not
  // answered in part.
  await expect(withOptions(12, 12, 12, 11)).rejects.toThrow('exceeded its request limit');
});
