// What the browser front end asks its own server about identifiers and consent.
import { fetchProjectConsentConfig } from '../../interview/consent/projectConsentConfig';
import { getDraftConsent } from '../../server/browser/consentRequests';
import {
  clearIdentifierTypeCache,
  loadIdentifierTypes,
  putCaseIdentifiers,
} from '../../server/browser/identifierRequests';

const csrf = { header: 'X-CSRFToken', token: 't' } as const;
/**
 * Method and path of the requests since the last serve(), in order.
 */
let asked: string[] = [];

/**
 * Replaces the global fetch until the test ends. The answer function gets the parsed body, or
 * undefined for a request without one, and gives status and reply.
 */
function serve(answer: (body: unknown) => [status: number, body: unknown]) {
  asked = [];
  vi.stubGlobal('fetch', async (path: string, init: RequestInit) => {
    asked.push(`${init.method} ${path}`);
    const [status, body] = answer(init.body && JSON.parse(String(init.body)));
    return new Response(JSON.stringify(body), { status, headers: { 'Content-Type': 'application/json' } });
  });
}

// Without clearing the cache, identifier types loaded by one test could answer the next one
// without a request.
afterEach(() => {
  vi.unstubAllGlobals();
  clearIdentifierTypeCache();
});

test('a project’s identifiers are asked for once, and again after a failure', async () => {
  serve(() => [500, {}]);
  await expect(loadIdentifierTypes('p 1', csrf)).rejects.toMatchObject({ status: 500 });
  const types = [{ code: 'house', label: 'House' }];
  serve(() => [200, { identifier_types: types }]);
  // Two calls at once share one request, even though the second has no CSRF context. The failure
  // before was not kept, or no request would show here.
  expect(await Promise.all([loadIdentifierTypes('p 1', csrf), loadIdentifierTypes('p 1')])).toEqual([types, types]);
  expect(asked).toEqual(['GET /api/v1/intake/identifier-types?project_id=p%201']);
  // An empty project id gives an empty list.
  expect(await loadIdentifierTypes('')).toEqual([]);
});

test('changed identifiers are saved with the time of the copy that was changed', async () => {
  serve((body) => [200, { body }]);
  // The slashes at the end of the base path are dropped and the one inside the id is encoded, as
  // the path below shows.
  expect(await putCaseIdentifiers('/cases//', 'a/b', { house: null }, 'then', csrf)).toEqual({
    body: { identifiers: { house: null }, if_updated_at: 'then' },
  });
  expect(asked).toEqual(['PUT /cases/a%2Fb/identifiers']);
});

test('consent settings that cannot be had are the training project’s, or none', async () => {
  serve(() => [500, {}]);
  expect(await fetchProjectConsentConfig('p1', csrf)).toBeNull();
  // The same failure gives project '1' built-in settings that require consent, where 'p1' gets
  // null.
  expect(await fetchProjectConsentConfig('1', csrf)).toMatchObject({ project_id: '1', consent_required: true });
  serve(() => [200, { project_id: 'p1', consent_required: false }]);
  expect(await fetchProjectConsentConfig('p1', { ...csrf, training: true })).toMatchObject({ consent_required: false });
  // The list was last emptied by the serve() above, so it holds these two requests, both with the
  // training flag.
  await getDraftConsent('/drafts', 'a b', { ...csrf, training: true });
  expect(asked).toEqual([
    'GET /api/v1/intake/consent-config?project_id=p1&training=1',
    'GET /drafts/a%20b/consent?training=1',
  ]);
});
