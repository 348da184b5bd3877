/*
 * Pins down what the contract parsers accept, drop and refuse. Most refusals go through one helper
 * that turns a thrown contract error into its path, so a test names the exact property at fault.
 * Valid replies are built once and spread with small changes, and several cases break two things
 * at once to fix which check comes first.
 */
import { testCategory, testItem, testNavEntry, testSubcategory, testWorkspace } from '../../testing/testWorkspace';
import { parseAllocation, parseCodingWrite, parseOptionalAllocation } from './allocation';
import { parseCategory } from './category';
import { parseCertificate } from './certificate';
import { parseJsonValue, WorkspaceContractError } from './checks';
import { parseDorisCodeInfo, parseDorisProcess, parseDorisTerms } from './doris';
import { parseIcdSearch } from './icdSearch';
import { parseCoderHistory, parseCoderProjects, parseReviewerQueue } from './queue';
import { parseWorkflowEvents } from './workflowEvents';
import { parseWorkspace, type WorkspaceMode } from './workspace';

/** The path at which a parser fails; undefined when it passes. */
function refusal(parse: () => unknown): string | undefined {
  try {
    parse();
    return undefined;
  } catch (error) {
    if (error instanceof WorkspaceContractError) return error.field;
    // An error of another kind is thrown on, so a crash inside a parser can't pass for a refusal.
    throw error;
  }
}

const base = testWorkspace();
const doris = { initial_certificate: {}, prefill_provenance: null };
const at = '2026-03-02T08:00:00Z';

describe('a workspace', () => {
  // This project mode is refused in the table below only while coding and without a step. The same
  // reply passes when reviewing or with the step 'final'.
  const masked = { case: { ...base.case, project_mode: 'masked_doris' }, smartva: false };

  // Changes replace whole top-level properties of the base reply. Rows with two defects fix the
  // order of checks: doris before the case's va_sid, the project mode before the step, and a
  // category's icon_name before its code. A row without a mode runs as 'coding'.
  test.each<[string | undefined, object, WorkspaceMode?]>([
    ['workspace.doris', { case: { ...base.case, va_sid: undefined }, doris: [] }],
    ['workspace.case.project_mode', { case: { project_mode: 'other' }, step: 5 }],
    ['workspace.doris.reset_certificate', { doris: { ...doris, reset_certificate: null } }],
    ['workspace.doris.prefill_provenance', { doris: { initial_certificate: {} } }],
    ['workspace.smartva', { smartva: undefined }],
    ['workspace.smartva_status', { smartva_status: null }],
    ['workspace.case.age', { case: { ...base.case, age: true } }],
    ['workspace.categories[0].icon_name', { categories: [{ ...testNavEntry('a'), code: 1, icon_name: 'fa-Big' }] }],
    ['workspace.assessments.final.id', { assessments: { ...base.assessments, final: { id: null } } }],
    ['workspace.codingTimelineV1', { codingTimelineV1: [{ event: 'submitted', at }] }],
    ['narrative_qa.saved', { narrative_qa: { fields: 1 } }],
    ['social_autopsy.saved.remark', { social_autopsy: { questions: [], saved: { selected_options: [] } } }],
    ['workspace.step', { step: 'view' }, 'reviewing'],
    ['workspace.view', {}, 'view'],
    ['workspace.view', { step: 'view', blocked_by: ['narrative_qa'] }, 'view'],
    ['workspace.view', { step: 'view', doris }, 'view'],
    ['workspace.masked_step1', masked],
    [undefined, masked, 'reviewing'],
    [undefined, { ...masked, step: 'final' }],
  ])('fails at %s (%#)', (field, changes, mode = 'coding') => {
    expect(refusal(() => parseWorkspace({ ...base, ...changes }, mode))).toBe(field);
  });

  test('keeps missing, null and present apart, and drops what it does not know', () => {
    // Each oddity has its own outcome: unknown properties and the null saved_remark disappear, the
    // null gender and step1_certificate stay null, and a null timeline becomes an empty list.
    const reply = {
      ...base,
      secret: 1,
      case: { ...base.case, gender: null, secret: 1 },
      doris: { ...doris, saved_remark: null, step1_certificate: null },
      codingTimelineV1: null,
    };
    // toStrictEqual matters here, since toEqual would treat a property set to undefined like a
    // missing one.
    expect(parseWorkspace(reply, 'coding')).toStrictEqual(
      testWorkspace({ doris: { ...doris, step1_certificate: null }, codingTimelineV1: [] }, { gender: null }),
    );
    expect(parseWorkspace({ ...base, step: 'view' }, 'view')).not.toHaveProperty('blocked_by');
  });

  test("fails with the timeline's own error when that is broken", () => {
    // The event lacks its time. The error thrown is not a contract error with a path, so the test
    // matches its message and does not use the refusal helper.
    const parse = () => parseWorkspace({ ...base, codingTimelineV1: [{ event: 'coding_opened' }] }, 'coding');
    expect(parse).toThrow(/^invalid_workflow_timeline$/);
  });
});

test('a free-form value is copied as plain data, whatever its keys', () => {
  // JSON.parse makes '__proto__' an ordinary own property. A copy made by plain assignment would
  // set the prototype instead, and copy.admin would then read true.
  const copy = parseJsonValue(JSON.parse('{"__proto__":{"admin":true}}')) as { admin?: boolean };
  expect([copy.admin, JSON.stringify(copy)]).toEqual([undefined, '{"__proto__":{"admin":true}}']);
  // NaN has no JSON form. The path counts list entries from zero, so the second entry of a is
  // a[1].
  expect(() => parseJsonValue({ a: [0, { b: Number.NaN }] })).toThrow('invalid_workspace_response:json.a[1].b');
});

test('a category blocks only while it is worked on, and each item has a value', () => {
  const blocked = testCategory('a', { blocked_by: ['narrative_qa'] });
  expect(parseCategory(blocked, 'coding')).toEqual(blocked);
  expect(refusal(() => parseCategory(blocked, 'view'))).toBe('category.blocked_by');
  // An empty blocked_by is accepted in view mode, but the property is removed from the result.
  expect(parseCategory({ ...blocked, blocked_by: [] }, 'view')).toStrictEqual(testCategory('a'));
  // Null is a proper value for an item and undefined is not, so the first item passes and the path
  // names items[1].
  const subcategories = [
    { ...testSubcategory('a'), items: [testItem('q', null), { ...testItem('q', 1), value: undefined }] },
  ];
  expect(refusal(() => parseCategory({ ...blocked, subcategories }, 'coding'))).toBe(
    'category.subcategories[0].items[1].value',
  );
});

describe('a page of a queue', () => {
  const row = {
    ...{ va_deceased_age: null, va_sid: 's', va_uniqueid_masked: 'm', va_form_id: 'f', project_id: 'p', site_id: 's' },
    ...{ va_submission_date: at, va_deceased_gender: null, va_data_collector: null, va_narration_language: null },
  };
  // A consistent page for the limit of 1 and offset of 0 that the tests ask for: one case, a count
  // of one, and nothing more to fetch.
  const page = { cases: [row], count: 1, limit: 1, offset: 0, has_more: false };

  // Two null cases on a page limited to one fail on paging, before any row is read. In the last
  // row the count of 7 would fail on paging too, but the broken case is reported first, so that
  // check comes after the rows.
  test.each<[string | undefined, object]>([
    [undefined, {}],
    ['reviewing.available.paging', { cases: [null, null] }],
    ['reviewing.available.paging', { count: 7 }],
    ['reviewing.available.paging', { offset: 50 }],
    ['reviewing.available.count', { count: '1' }],
    ['reviewing.available.cases[0].va_deceased_age', { cases: [{}], count: 7 }],
  ])('fails at %s (%#)', (field, changes) => {
    expect(refusal(() => parseReviewerQueue({ ...page, ...changes }, 1, 0))).toBe(field);
  });

  test("carries the server's code only with a known status", () => {
    const coded = { ...row, va_coding_date: at, va_code_status: 'Coded', recodeable: true };
    const parsed = (changes: object) =>
      parseCoderHistory({ ...page, history: [{ ...coded, ...changes }] }, 1, 0).history[0];
    // A known status without a code gets an explicit null.
    expect(parsed({ server_status: 'refused' })).toMatchObject({ server_status: 'refused', server_code: null });
    // An unknown status takes its code with it, and the text 'true' does not count as a flag, so
    // the row equals one that had none of the three.
    expect(parsed({ server_status: 'fine', server_code: 7, needs_recode: 'true' })).toStrictEqual(parsed({}));
    // With a known status the code is checked, so the same 7 that was ignored above is now
    // refused.
    expect(refusal(() => parsed({ server_status: 'pending', server_code: 7 }))).toBe(
      'coding.history.history[0].server_code',
    );
  });
});

test('projects, allocations and saves', () => {
  expect(parseCoderProjects({ projects: [], project_options: [], station_coding_disabled: false })).toStrictEqual({
    projects: [],
    project_options: [],
    last_project_id: null,
  });
  expect(refusal(() => parseOptionalAllocation({}))).toBe('allocation.response.allocation');
  // A masked id of the wrong type is dropped and does not fail the reply.
  expect(parseOptionalAllocation({ allocation: { va_sid: 's', va_uniqueid_masked: 5 } })).toStrictEqual({
    va_sid: 's',
  });
  // Optional means that the property may be missing; an explicit null is still refused.
  expect(refusal(() => parseAllocation({ va_sid: 's', actiontype: null }))).toBe('allocation.actiontype');
  expect(refusal(() => parseCodingWrite({ va_sid: 's', initial_assessment_id: '' }))).toBe(
    'coding.write.assessment_id',
  );
  // Any one of the four assessment ids is enough, here the last one looked at.
  expect(refusal(() => parseCodingWrite({ va_sid: 's', reviewer_final_assessment_id: '1' }))).toBeUndefined();
});

test('an ICD search comes as a list or as a record', () => {
  // A null icd_code is allowed, as for this chapter heading, but the property itself must be
  // present, as the last check shows.
  const results = [{ icd_code: null, icd_to_display: 'Chapter 1' }];
  expect(parseIcdSearch(results)).toStrictEqual({ results });
  expect(parseIcdSearch({ results, excluded: { message: 'Age' } })).toEqual({ results, excludedMessage: 'Age' });
  expect(refusal(() => parseIcdSearch({}))).toBe('icd.search');
  // The path leaves out 'results', so it reads the same for both forms of the reply.
  expect(refusal(() => parseIcdSearch({ results: [{ icd_to_display: '' }] }))).toBe('icd.search[0].icd_code');
});

// The events row also has a wrong va_sid, which shows that the list is checked first. The limit
// must equal the one requested, so 100 fails against 50. An empty cursor is refused because null
// is how a reply marks the last page.
test.each<[string, object]>([
  ['va_sid', { va_sid: 'other' }],
  ['events', { va_sid: 'other', events: null }],
  ['limit', { limit: 100 }],
  ['next_cursor', { next_cursor: '' }],
])('workflow events fail at %s', (field, changes) => {
  const reply = { va_sid: 's', events: [], limit: 50, next_cursor: null, ...changes };
  expect(refusal(() => parseWorkflowEvents(reply, 's', 50))).toBe(`workflow.events.${field}`);
});

test('DORIS replies', () => {
  const item = { code: '1A00', title: 'Cholera', uri: 'u', release: 'r', postcoordination: false, leaf: true };
  expect(parseDorisCodeInfo({ schema_version: 1, item }).item).toEqual(item);
  expect(refusal(() => parseDorisTerms({ schema_version: '1' }))).toBe('doris.terms.schema_version');

  const engine = { status: 'completed', result: null };
  const processed = {
    ...{ schema_version: 1, client_revision: 0, icd_release: 'r', certificate: {}, certificate_digest: '' },
    ...{ result_digest: '', doris: engine, codedit: engine, process_token: '' },
  };
  // The null part and the one with an empty code are dropped. The third is kept with its role in
  // lower case, an empty title and a null uri. The numeric note is dropped as well.
  const ucod_parts = [null, { code: '' }, { code: '1A00', role: 'Stem' }];
  expect(parseDorisProcess({ ...processed, ucod_parts, who_notes: [1, 'Note'] })).toEqual({
    ...processed,
    ucod_parts: [{ code: '1A00', title: '', role: 'stem', uri: null }],
    who_notes: ['Note'],
  });
  // An engine's result may be null, as in the reply above, but a list in its place is refused.
  const listed = { ...processed, codedit: { ...engine, result: [] } };
  expect(refusal(() => parseDorisProcess(listed))).toBe('doris.process.codedit.result');
});

test('a certificate needs its two parts and forgives everything else', () => {
  expect(refusal(() => parseCertificate({ part1: [] }))).toBe('certificate');
  // Null and 5 are not records and vanish from part 1. The third line stays, with no conditions
  // for the text 'x' and an empty interval. The numeric code becomes '', and the age of true
  // becomes null.
  expect(parseCertificate({ part1: [null, 5, { conditions: 'x' }], part2: [{ code: 1 }], age: true })).toMatchObject({
    part1: [{ conditions: [], interval: '' }],
    part2: [{ text: '', code: '' }],
    age: null,
  });
});
