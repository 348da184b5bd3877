/*
 * Pins down the wire form of the workspace operations and the way they fail. A recording transport
 * notes the method, path and body of each call, and the table tests compare these notes with
 * literal requests. That transport resolves to undefined, so a call which gets as far as its reply
 * parser is refused there. Other tests use a transport that rejects, to see which errors are
 * translated and which pass through.
 */
import { ApiError } from '../model/errors';
import { createWorkspaceApi, type WorkspaceApi, type WorkspaceApiOptions } from './workspaceApi';

type Call = (api: WorkspaceApi) => Promise<unknown>;

/** What a call sends, and how it fails when the server answers with nothing. */
async function sentBy(call: Call, options?: WorkspaceApiOptions) {
  // One string for each request. JSON.stringify gives undefined for an absent body and
  // filter(Boolean) drops it, so a call without a body ends after its path, as in "POST
  // /coding/recode/s".
  const sent: string[] = [];
  const api = createWorkspaceApi(async (path, { method = 'GET', json } = {}) => {
    sent.push([method, path.replace(/^\/api\/v1/, ''), JSON.stringify(json)].filter(Boolean).join(' '));
  }, options);
  // A rejection is reduced to the `field` of its error; a call that resolved would leave its
  // result here instead.
  const failure = await call(api).catch((error) => error.field);
  return { sent, failure };
}

const failingWith = (error: Error) => createWorkspaceApi(() => Promise.reject(error));

test.each<[string, Call]>([
  ['GET /va/a%2Fb%20c/categories/x%20y?mode=view', (api) => api.getCategory('a/b c', 'x y', 'view')],
  ['GET /coding/available?project_id=a+b&limit=50&offset=0', (api) => api.getCodingAvailable({ projectId: 'a b' })],
  ['GET /coding/stats', (api) => api.getCodingStats('')],
  ['POST /coding/allocation {}', (api) => api.allocateCoding()],
  ['POST /coding/allocation {"sid":"s","project_id":"p"}', (api) => api.allocateCoding('s', 'p')],
  ['POST /coding/recode/s', (api) => api.recode('s')],
  ['GET /icd10/2019-2/coding-search/s?q=a+%28b%29%26*&explain=1', (api) => api.searchIcd('s', 'icd10', 'a (b)&*')],
  ['GET /va-definitions/for-icd?classification=icd11&code=1A00%26XN', (api) => api.getVaDefinitionForIcd('1A00&XN')],
  ['POST /reviewing/finalize/s {"remark":""}', (api) => api.saveFinal('s', { remark: '' }, 'reviewing')],
  [
    'POST /va/s/narrative-qa {"va_actiontype":"varesumereviewing"}',
    (api) => api.saveNarrativeQuality('s', {}, 'reviewing'),
  ],
  ['POST /doris-clinical/terms/s {"schema_version":1,"query":"q","limit":20}', (api) => api.searchDorisTerms('s', 'q')],
  ['GET /workflow/events/s?limit=50&cursor=a%3Db', (api) => api.getWorkflowEvents('s', { cursor: 'a=b' })],
])('%s', async (request, call) => {
  const { sent, failure } = await sentBy(call);
  expect(sent).toEqual([request]);
  // A parser that tripped over the undefined reply with a plain TypeError would have no `field`
  // and fail here too.
  expect(failure, 'an empty reply is refused').toBeTypeOf('string');
});

test('in training only the queue and its allocations name the training queue', async () => {
  // Each operation reaches the transport before its first await, so `sent` keeps the order of this
  // list.
  const all: Call = (api) =>
    Promise.all([api.getCodingStats(), api.getCodingHistory(), api.allocateReviewer('s'), api.releaseCoding()]);
  expect((await sentBy(all, { training: true, queue: 'own' })).sent).toEqual([
    'GET /coding/stats?training=1&queue=own',
    'GET /coding/history?limit=50&offset=0&training=1&queue=own',
    'POST /reviewing/allocation/s?training=1&queue=own',
    'POST /coding/allocation/release',
  ]);
});

test.each<[string, Call]>([
  ['request.id', (api) => api.getNote('', 'coding')],
  ['request.vaSid', (api) => api.allocateCoding('')],
  ['request.limit', (api) => api.getReviewerAvailable({ limit: 201 })],
  ['request.offset', (api) => api.getCodingHistory({ offset: 1_000_001 })],
  ['request.doris.limit', (api) => api.searchDorisTerms('s', 'q', { limit: 21 })],
  ['request.cursor', (api) => api.getWorkflowEvents('s', { cursor: '' })],
])('a bad argument fails with %s before anything is sent', async (failure, call) => {
  // The numbers in the table lie one above their bounds: 201 for 200, 1,000,001 for 1,000,000 and
  // 21 for 20.
  expect(await sentBy(call)).toEqual({ sent: [], failure });
});

test('only a 404 means that a code has no VA cause', async () => {
  expect(await failingWith(new ApiError(404)).getVaDefinitionForIcd('1A00')).toBeNull();
  await expect(failingWith(new ApiError(500)).getVaDefinitionForIcd('1A00')).rejects.toMatchObject({ status: 500 });
});

test("a DORIS error carries the service's own code and message", async () => {
  const failure = (payload: Record<string, unknown>) =>
    failingWith(new ApiError(422, 'outer', undefined, undefined, payload))
      .getDorisCodeInfo('s', '1A00')
      .catch((error) => error);
  const error = { code: 'INVALID_SELECTION', message: 'Not a final code.' };
  expect(await failure({ schema_version: 1, error })).toMatchObject({ status: 422, ...error });
  // A record under `error` with the wrong schema version breaks the contract, whereas an `error`
  // that is no record leaves the outer ApiError as it was.
  expect(await failure({ schema_version: 2, error })).toMatchObject({ field: 'doris.error' });
  expect(await failure({ error: 'text' })).toMatchObject({ code: 'outer' });
});
