import { dateOnly } from '../../language/dateText';
import { setUiLocale } from '../../language/i18n';
import type { CaseDetail, RegistrationRecord } from '../../model/cases';
import type { RevisionRow, SubmittedDraftSummary } from '../../model/revision';
import { revisionName } from '../../store/drafts/prefill';
import {
  filterInterviews,
  interviewCounts,
  matchesSearch,
  type NamedDraft,
  parseInterviewFilter,
} from './interviewList';
import { buildInterviewItems, type InterviewSources, type OnlineCase } from './interviewListItems';

beforeEach(() => void setUiLocale('en'));

const draft = (change: Partial<NamedDraft> = {}): NamedDraft => ({
  id: '0a1b2c3d-0000',
  project_id: 'RIVER',
  site_id: 'R1',
  org_unit_id: null,
  completed: 0,
  updated_at: '2026-03-02T08:00:00.000Z',
  death_id: null,
  unique_id: null,
  client_death_id: null,
  upload_issue: null,
  upload_issue_unique_id: null,
  server_draft_id: null,
  base_updated_at: null,
  draft_sync_dirty: 0,
  draft_sync_blocked: 0,
  started_at: '2026-03-01T10:00:00',
  completed_at: null,
  deceased_name: null,
  ...change,
});

const known = (change: Partial<CaseDetail> = {}) =>
  ({
    death_id: 'death-1',
    unique_id: 'RIVER-0001',
    project_id: 'RIVER',
    site_id: 'R1',
    state: 'registered',
    updated_at: '2026-03-01T08:00:00.000Z',
    unit_name: 'Lower ward',
    deceased: { name: 'Radha Bai', sex: 'female', age_years: 0, date_of_death: '2026-02-20' },
    household_address: { village_ward: 'Ferry lane' },
    informant: {},
    ...change,
  }) as CaseDetail;

const submitted = (change: Partial<SubmittedDraftSummary> = {}): SubmittedDraftSummary => ({
  draft_id: 'sent-draft-1',
  project_id: 'RIVER',
  site_id: 'R1',
  va_sid: 'va-1',
  death_id: null,
  status: 'submitted',
  unique_id: 'RIVER-0009',
  ...change,
});

const build = (sources: Partial<InterviewSources>) =>
  buildInterviewItems({
    ...{ drafts: [], registrations: [], cases: [], onlineCases: [], submitted: [], revisions: [] },
    ...sources,
  });
const buildOne = (sources: Partial<InterviewSources>) => {
  const [item, ...others] = build(sources);
  if (!item || others.length > 0) throw new Error('not one item');
  return item;
};
const refused = (id: string, message: string) => new Map([[id, { ref: '', at: '', message }]]);

test('an interview on the phone stands for its case, however it is bound to it', () => {
  for (const binding of [{ death_id: 'death-1' }, { unique_id: 'RIVER-0001' }]) {
    expect(buildOne({ drafts: [draft(binding)], cases: [known({ code_now: true })] })).toMatchObject({
      title: 'Radha Bai',
      caseId: 'RIVER-0001',
      ageYears: 0,
      dateOfDeath: '20 Feb 2026',
      unit: 'Lower ward',
      lines: [{ text: 'Ready for you to code on the web.' }],
    });
  }
  const mine = { drafts: [draft({ server_draft_id: 's1' })], cases: [known({ my_draft_id: 's1' })] };
  expect(buildOne(mine).title).toBe('Untitled interview');
  // Nothing in common: neither takes the other's place.
  expect(build({ drafts: [draft()], cases: [known({ my_draft_id: null })] })).toHaveLength(2);
});

test('an interview without a case is named by what is known of it', () => {
  const named = (change: Partial<NamedDraft>) => {
    const { title, caseId } = buildOne({ drafts: [draft(change)] });
    return [title, caseId];
  };
  expect(named({ deceased_name: 'Mary', unique_id: 'X-1' })).toEqual(['Mary', 'X-1']);
  expect(named({ deceased_name: 'Mary' })).toEqual(['Mary', '0a1b2c3d']);
  expect(named({ unique_id: 'X-1' })).toEqual(['X-1', undefined]);
  expect(named({})).toEqual(['Untitled interview', '0a1b2c3d']);
});

test('what can be done with an interview depends on how far it got and why it is held', () => {
  const ready = { completed: 1, completed_at: '2026-03-02T09:00:00' };
  const rows: [Partial<NamedDraft>, action: string | undefined, retry: string | undefined, lines: string[]][] = [
    [{}, 'resume', undefined, []],
    [ready, 'reopen', undefined, ['Not accepted: Wrong site']],
    [{ ...ready, upload_issue: 'consent_refused' }, 'resume', undefined, ['Held: consent was refused.']],
    [{ ...ready, upload_issue: 'demo_limit' }, undefined, 'Try sending again', ['The demo limit was reached']],
    [{ ...ready, upload_issue: 'case_conflict' }, undefined, 'Send again', ['Not accepted: Wrong site', 'Held: the']],
    [{ ...ready, upload_issue: 'standalone_refused' }, undefined, undefined, []],
    [
      { upload_issue: 'answers_hash_invalid', draft_sync_blocked: 1 },
      'resume',
      undefined,
      ['This inter', 'The server'],
    ],
    [{ upload_issue: 'invalid_definition_pin' }, undefined, undefined, ["This interview's saved"]],
    [{ upload_issue: 'attachment_missing', draft_sync_blocked: 1 }, 'resume', undefined, ['The server', 'A file']],
  ];
  for (const [change, action, retry, lines] of rows) {
    const refusals = lines.some((line) => line.startsWith('Not')) ? refused(draft().id, 'Wrong site') : undefined;
    const item = buildOne({ drafts: [draft(change)], refusals });
    expect(item.action?.type).toBe(action);
    expect(item.retryDemo && item.retryLabel).toBe(retry);
    expect(item.lines).toEqual(lines.map((text) => ({ text: expect.stringMatching(`^${text}`), tone: 'error' })));
  }
});

test('work that waits because rights ended at its place says so, until they are back', () => {
  const refusals = (id: string, code: string) => new Map([[id, { ref: '', at: '', status: 403, code }]]);
  const ready = { drafts: [draft({ completed: 1 })] };
  const linesOf = (sources: Partial<InterviewSources>) => buildOne(sources).lines.map(({ text }) => text);
  expect(linesOf({ ...ready, refusals: refusals(draft().id, 'project_forbidden') })).toEqual([
    expect.stringMatching(/^Not accepted: your account may no longer/),
  ]);
  expect(linesOf({ ...ready, refusals: refusals(draft().id, 'maintenance') })).toEqual([]);
});

test.each([
  ['was opened again for a refused file', {}, { status: 415, fields: ['md_im1'] }],
  ['waits although its place is gone', { completed: 1 }, { status: 400, code: 'invalid_request' }],
])('an interview that %s says that something is wrong', (_, change, refusal) => {
  const refusals = new Map([[draft().id, { ref: '', at: '', ...refusal }]]);
  expect(buildOne({ drafts: [draft(change)], refusals }).lines.map(({ text }) => text)).toEqual([
    'Not accepted by the server.',
  ]);
});

test('only what the server cannot know of, or takes no more, may be deleted', () => {
  const sent: Partial<NamedDraft>[] = [
    { completed: 1 },
    { server_draft_id: 's' },
    { base_updated_at: 't' },
    { upload_issue: 'demo_limit' },
  ];
  for (const change of sent) expect(buildOne({ drafts: [draft(change)] }).deletable).toBeUndefined();
  expect(buildOne({ drafts: [draft()], refusals: refused(draft().id, '') }).deletable).toBeUndefined();
  expect(buildOne({ drafts: [draft()] }).deletable).toBeDefined();
  const closed = { server_draft_id: 's', draft_sync_blocked: 1 };
  expect(buildOne({ drafts: [draft(closed)] }).deletable).toBeDefined();
  expect(buildOne({ drafts: [draft({ ...closed, completed: 1 })] }).deletable).toBeUndefined();
  expect(buildOne({ drafts: [draft({ completed: 1, upload_issue: 'refusal_stale' })] }).deletable).toBeDefined();
});

test('a case is to do until it is closed', () => {
  const kindOf = (change: Partial<CaseDetail>) => {
    const { kind, action, timeText } = buildOne({ cases: [known(change)] });
    return [kind, action?.label, timeText !== undefined];
  };
  expect(kindOf({})).toEqual(['todo', 'Start', false]);
  expect(kindOf({ state: 'withdrawn' })).toEqual(['todo', 'View details', false]);
  expect(kindOf({ state: 'submitted' })).toEqual(['sent', 'View details', true]);
  expect(kindOf({ state: 'refused' })).toEqual(['todo', 'Start', false]);
});

test('every submitted interview can be revised, and only a partial one leaves its case to do', () => {
  const rows: [Partial<CaseDetail>, others: string[]][] = [
    [{ state: 'submitted', code_now: true }, []],
    [{ state: 'refused' }, []],
    // As the phone knew them before the interview was sent.
    [{ state: 'registered' }, []],
    [{ state: 'in_progress', my_draft_id: 'sent-draft-1' }, []],
    [{ state: 'paused' }, ['todo Start']],
    // The next visit was planned since.
    [{ state: 'scheduled', updated_at: '2026-03-03T08:00:00.000Z' }, ['todo Start']],
    // The next interview was begun on another device.
    [{ state: 'in_progress', my_draft_id: 'next' }, ['todo Start']],
  ];
  for (const [change, others] of rows) {
    const detail = known(change);
    const { deceased, household_address, ...line } = detail;
    for (const sources of [{ cases: [detail] }, { onlineCases: [{ ...line, deceased_name: deceased.name }] }]) {
      const interview = submitted({ death_id: 'death-1', updated_at: '2026-03-02T08:00:00.000Z' });
      const items = build({ ...sources, submitted: [interview] });
      expect(items.map(({ kind, action }) => `${kind} ${action?.label}`)).toEqual([...others, 'sent Revise']);
      expect(items.at(-1)).toMatchObject({ title: 'Radha Bai', unit: 'Lower ward' });
      expect(items.at(-1)?.lines).toHaveLength(change.code_now ? 1 : 0);
    }
  }
});

test('who else is at work on a case is said in the list', () => {
  const linesOf = (change: Partial<CaseDetail>, lastAt?: number) =>
    buildOne({ cases: [known({ other_draft_active: true, ...change })], sync: { lastAt } }).lines.map(
      ({ text }) => text,
    );
  expect(linesOf({ other_draft_started_at: '2026-03-04T10:00:00', other_draft_started_by: 'Ravi' })).toEqual([
    'Ravi started this on 4 Mar. Check with them before you start.',
  ]);
  expect(linesOf({ other_complete_interview: true })).toEqual([
    'As of the last sync (Not synced yet), another interviewer has started this interview.',
    'Another complete interview of this case is with the supervisor.',
  ]);
  expect(linesOf({}, new Date('2026-03-05T07:30:00').getTime())).toEqual([
    'As of the last sync (5 Mar 2026, 7:30 am), another interviewer has started this interview.',
  ]);
});

test('the phone has the newer copy of a case that the server lists too', () => {
  const line = (death_id: string): OnlineCase => ({
    death_id,
    unique_id: death_id,
    project_id: 'RIVER',
    state: 'registered',
  });
  const items = build({ onlineCases: [line('death-1'), line('death-2')], cases: [known({ updated_at: null })] });
  expect(items.map(({ title }) => title)).toEqual(['Radha Bai', 'death-2']);
});

test('the list goes by kind, then the latest first, then as things came', () => {
  const registration = { client_death_id: 'c', project_id: 'RIVER', site_id: 'R1', org_unit_id: null } as const;
  const queued = (change: Partial<RegistrationRecord>): RegistrationRecord => ({
    ...{ ...registration, fields: { deceased_name: 'Queued' }, state: 'pending', created_at: draft().updated_at },
    ...change,
  });
  const revision = { ...submitted({ draft_id: 'r' }), state: 'attention', refusal_code: null } as RevisionRow;
  const items = build({
    submitted: [submitted(), submitted({ draft_id: 'later', updated_at: '2026-01-01T00:00:00Z' })],
    cases: [known()],
    revisions: [revision],
    registrations: [
      queued({}),
      queued({
        client_death_id: 'new',
        state: 'needs_edit',
        created_at: '2026-04-01T00:00:00Z',
        fields: { refusal_only: true },
      }),
    ],
    drafts: [draft()],
    refusals: refused('new', 'Too old'),
  });
  expect(items.map(({ key, title }) => `${key} ${title}`)).toEqual([
    'registration-new Refused',
    'draft-0a1b2c3d-0000 Untitled interview',
    'registration-c Queued',
    'revision-r RIVER-0009',
    'case-death-1 Radha Bai',
    'sent-later RIVER-0009',
    'sent-sent-draft-1 RIVER-0009',
  ]);
  expect(items[0]).toMatchObject({ lines: [{ text: 'Not accepted: Too old' }], action: undefined });
  expect(items[3]?.lines).toEqual([{ text: 'Retry revision', tone: 'error' }]);
  expect(interviewCounts(items)).toEqual({ all: 7, drafts: 3, revisions: 1, todo: 1, sent: 2 });
  expect(filterInterviews(items, 'todo', ' FERRY  radha ')).toHaveLength(1);
  expect(filterInterviews(items, 'sent', 'radha')).toHaveLength(0);
});

test('a search finds all its words, each within one field', () => {
  const fields = ['Radha  Bai', null, 'RIVER-0001'];
  const found: [query: string, boolean][] = [
    ['  ', true],
    ['bai river', true],
    ['dha ba', true],
    ['radha hills', false],
    ['bairiver', false],
    ['bai\u0300', false],
  ];
  for (const [query, matches] of found) expect([query, matchesSearch(fields, query)]).toEqual([query, matches]);
  expect(matchesSearch(['Jose\u0301'], 'jos\u00e9')).toBe(true);
});

test('dates are shown in the UI language, and as they are when they are none', () => {
  expect(dateOnly('2026-02-20T00:00:00.000Z')).toBe('20 Feb 2026');
  setUiLocale('hi');
  expect(dateOnly('2026-02-20')).toMatch(/^20 फ़र/);
  expect(dateOnly('not known')).toBe('not known');
  expect(dateOnly('')).toBeNull();
});

test('names and filters come from what is there', () => {
  expect(revisionName({ deceased_name: '', prefill: { deceased: { givenNames: 'Mary' } } })).toBe('Mary');
  expect(revisionName({ prefill: {} })).toBeNull();
  expect(parseInterviewFilter(['sent', 'todo'])).toBe('sent');
  expect([parseInterviewFilter('others'), parseInterviewFilter(undefined)]).toEqual(['all', 'all']);
});

test('a case with numbers where the server should send texts is listed and found', () => {
  const odd = { unit_name: 7, deceased: { name: 41, date_of_death: 2026 }, household_address: { village_ward: 12 } };
  const line = { death_id: 'death-2', unique_id: 'RIVER-0002', state: 'registered', deceased_name: {}, village: 13 };
  const items = buildInterviewItems({
    drafts: [],
    registrations: [],
    submitted: [],
    revisions: [],
    cases: [known(odd as unknown as CaseDetail)],
    onlineCases: [line as unknown as OnlineCase],
  });
  expect(filterInterviews(items, 'all', '12')).toMatchObject([{ title: '41', unit: '7', dateOfDeath: null }]);
  expect(filterInterviews(items, 'all', '13')).toMatchObject([{ title: 'RIVER-0002' }]);
});
