import { PRACTICE } from '../../../practice-server/accounts';
import { openTestBrowser } from '../../testing/testBrowser';
import { caseStripParts, formatLiveCaseSummary, registeredOtherwise } from './caseSummary';
import { definitionRequest, type OpeningContext, type OpeningParams, openInterviewDraft } from './draftOpening';
import { draftReloadUrl } from './draftReload';

const { projectId, siteId } = PRACTICE.projects.flat;

async function opener(mode: 'both' | 'death_register' = 'both') {
  const browser = await openTestBrowser();
  const { csrf, links, user } = browser.bootstrap;
  const attempt = { isCurrent: true, served: () => {} };
  const isCurrent = () => attempt.isCurrent;
  const context: OpeningContext = {
    core: await import('@corvelle/quellform/who2022'),
    accountId: user.user_id,
    links,
    csrf,
    request: definitionRequest(csrf, isCurrent),
    cache: { get: async () => null, put: async () => {} },
    isCurrent,
    hasServedDefinition: () => false,
    markServedDefinition: async () => attempt.served(),
  };
  const intake = [{ project_id: projectId, site_id: siteId, web_intake_mode: mode }];
  const before = browser.server.state.drafts.size;
  return {
    attempt,
    open: (params: OpeningParams) => openInterviewDraft(context, params, intake, () => {}),
    started: () => browser.server.state.drafts.size - before,
  };
}

test.each([
  [{}, 'draft_missing'],
  [{ projectId, siteId }, 'intake_configuration_unavailable'],
  [{ revisionDraftId: 'd', revisionProjectId: projectId, revisionSiteId: siteId }, 'malformed_response'],
])('%j opens nothing at a site without direct interviews: %s', async (params, message) => {
  const { open, started } = await opener('death_register');
  await expect(open(params)).rejects.toThrow(message);
  expect(started()).toBe(0);
});

test('a direct interview starts on the served definition, unless the page was left meanwhile', async () => {
  const { attempt, open, started } = await opener();
  expect(await open({ projectId, siteId })).toMatchObject({ resolved: { provenance: 'served' } });
  attempt.served = () => {
    attempt.isCurrent = false;
  };
  await expect(open({ projectId, siteId })).rejects.toThrow('request_superseded');
  expect(started()).toBe(1);
});

test('the reload address names nothing but the draft', () =>
  expect(draftReloadUrl('https://a.example/app/interview?deathId=1#top', 'a b')).toBe(
    'https://a.example/app/interview?draftId=a%20b',
  ));

const born = (dob_type: string, birth: object) => ({ dob_known: 'yes', dob_type, Id10023: '2024-05-31', ...birth });

test.each([
  [{ ageInYears: ' 42 ' }, '42 yr'],
  [{ ageInYears: 'NaN', age_child_years: 0 }, '0 yr'],
  [{}, '61 yr'],
  [born('month_year', { dob_month_year: '1950-06' }), '~73 yr'],
  [born('year', { dob_year: '1950' }), '~74 yr'],
  [born('exact', { Id10021: '1950-05-31' }), '74 yr'],
  [born('exact', { Id10021: '2024-06-01' }), '—'],
])('the live summary of %j gives the age %s', (answers, age) =>
  expect(formatLiveCaseSummary({ deceased: { ageInYears: 61 } }, answers)[2]).toBe(`Age: ${age}`),
);

test.each([
  ['2024-05-11', '20\u00a0d'],
  ['2023-06-30', '11\u00a0m'],
  ['2023-05-31', '1\u00a0y'],
])('born on %s, the compact strip says %s', (dateOfBirth, age) =>
  expect(caseStripParts({ deceased: { dateOfBirth, dateOfDeath: '2024-05-31', sex: 'female' } }).slice(0, 2)).toEqual([
    age,
    'Female',
  ]),
);

const RAM = { givenNames: 'Ram', surname: 'Rao', sex: 'male', dateOfDeath: '2024-05-31' };
const ANSWERS = { Id10017: 'Ram', Id10018: 'Rao', Id10019: 'male', Id10023: '2024-05-31', age_adult: 61 };

test.each([
  [{ ageInYears: 61 }, {}, []],
  [{ ageInYears: 31, sex: 'female', givenNames: 'Rama' }, {}, ['Rama Rao', 'Age: 31 yr', 'Sex: Female']],
  [{ dateOfDeath: '2024-05-30' }, {}, ['DOD: 2024-05-30']],
  [{ dateOfBirth: '2023-05-31' }, { Id10021: '2023-05-31', ageInYears: '0' }, []],
])('registered with %j and answered with %j, the strip names %j', (registered, answered, expected) =>
  expect(registeredOtherwise({ deceased: { ...RAM, ...registered } }, { ...ANSWERS, ...answered })).toEqual(expected),
);
