import type { AccessSummary } from '../model/access';
import type { Answers } from '../model/draft';
import type { StoreHandle } from '../model/storeHandle';
import { sha256HexSync } from '../platform/crypto';
import { setMeta } from '../store/db/meta';
import { markCompleted, setDraftUploadIssue } from '../store/drafts/draftLifecycle';
import { createDraftStore } from '../store/drafts/drafts';
import { type OfflineCodingRecord, saveOfflineCoding } from '../store/drafts/offlineCodingRows';
import { openTestStore, testDraft } from '../testing/testStore';
import {
  adoptionOffer,
  adoptionSites,
  codingNoticeText,
  heldText,
  orgCodeClaim,
  profileSnapshot,
  pushStandaloneRecords,
  standaloneCounts,
} from './adoption';
import { backupReminder, isOverAgeLimit } from './backupReminder';
import { deceasedIdentity, listStandaloneRecords, recordStatus } from './records';

const PROJECT = 'standalone-1';
const PHONE = 'phone-uuid';

async function interview(db: StoreHandle, id: string, answers: Answers, completed = true, day = '01'): Promise<void> {
  const store = createDraftStore(db, { projectId: PROJECT, siteId: 'standalone' });
  await store.save(testDraft(id, answers, `2026-03-${day}T08:00:00.000Z`));
  if (completed) await markCompleted(db, id, { valid: true, issues: [] });
}

const coding = (draftId: string, change: Partial<OfflineCodingRecord> = {}): OfflineCodingRecord => ({
  client_draft_id: draftId,
  certificate: '{}',
  result: null,
  codedit_result: null,
  process_token: 'local-00000000-0000-4000-8000-000000000001',
  certificate_digest: null,
  result_digest: null,
  ucod_code: '1A00',
  ucod_uri: null,
  status: 'coded',
  coder_profile_updated_at: null,
  device_uuid: PHONE,
  provenance: '{"allowability":{"rules":"7"}}',
  answers_sha256: 'old',
  created_at: '2026-03-01T09:00:00Z',
  updated_at: '2026-03-01T09:00:00Z',
  ...change,
});

test('the home lists the interviews with whose they are and how far they are', async () => {
  const db = await openTestStore();
  await interview(
    db,
    'begun',
    { Id10018: 'Devi', ageInYears: -1, ageInYears2: '71.9', Id10019: 'female' },
    false,
    '03',
  );
  await interview(db, 'done', { Id10017: ['a list'] }, true, '04');
  await interview(db, 'coded', {}, true, '02');
  await interview(db, 'draftCoded', {}, true, '01');
  await saveOfflineCoding(db, coding('coded'));
  await saveOfflineCoding(db, coding('draftCoded', { status: 'rejected' }));
  await setDraftUploadIssue(db, 'done', 'standalone_refused');
  await setMeta(db, 'senderr:done', { code: 'conflict', status: 409 });

  const records = await listStandaloneRecords(db, PROJECT);
  expect(records.map((record) => [record.id, recordStatus(record)])).toEqual([
    ['done', 'pending'],
    ['begun', 'progress'],
    ['coded', 'coded'],
    ['draftCoded', 'pending'],
  ]);
  expect(records[0]).toMatchObject({ name: '', upload_issue: 'standalone_refused', refusal_code: 'conflict' });
  expect(records[1]).toMatchObject({ name: 'Devi', age_years: 71, sex: 'female', refusal_code: null });
  expect(await listStandaloneRecords(db, 'project-1')).toEqual([]);
  const none = { given: null, surname: null, sex: null, age_in_years: null, age_in_years2: null };
  expect(deceasedIdentity(none)).toEqual({ name: '', age_years: null, sex: null });
});

test('a backup is due a week after the last one, or after the first interview', () => {
  const now = Date.parse('2026-03-31T12:00:00Z');
  const reminder = (lastBackupAt: string | null, oldestRecordAt: string | null, recordCount = 1) =>
    backupReminder({ lastBackupAt, oldestRecordAt, recordCount }, now);
  expect(reminder(null, '2026-03-01T12:00:00Z', 0)).toEqual({ due: false, days: null });
  expect(reminder(null, '2026-03-25T12:00:00Z')).toEqual({ due: false, days: null });
  expect(reminder(null, '2026-03-24T12:00:00Z')).toEqual({ due: true, days: null });
  expect(reminder('2026-03-24T12:00:00Z', '2026-03-30T12:00:00Z')).toEqual({ due: true, days: 7 });
  expect(reminder('2026-04-02T12:00:00Z', '2026-03-01T12:00:00Z')).toEqual({ due: false, days: 0 });
  expect(reminder('soon', null)).toEqual({ due: false, days: null });
  expect(isOverAgeLimit('2026-03-01T12:00:00Z', now)).toBe(false);
  expect(isOverAgeLimit('2026-02-28T12:00:00Z', now)).toBe(true);
});

test('what would go to a server counts interviews, sendable codings and outdated ones', async () => {
  const db = await openTestStore();
  const answers: Answers = { Id10013: 'yes' };
  const answers_sha256 = sha256HexSync(JSON.stringify(answers));
  for (const id of ['plain', 'coded', 'elsewhere', 'stale', 'sent', 'broken', 'held']) await interview(db, id, answers);
  await interview(db, 'begun', answers, false);
  await saveOfflineCoding(db, coding('coded', { answers_sha256 }));
  await saveOfflineCoding(db, coding('elsewhere', { answers_sha256, device_uuid: 'other' }));
  await saveOfflineCoding(db, coding('stale'));
  await saveOfflineCoding(db, coding('sent'));
  await saveOfflineCoding(db, coding('broken', { answers_sha256, provenance: '{' }));
  await setMeta(db, 'coding-left:sent', answers_sha256);
  await setDraftUploadIssue(db, 'held', 'demo_limit');

  const counts = await standaloneCounts(db, PHONE);
  expect(counts).toEqual({
    interviews: 5,
    codings: 1,
    staleDraftIds: expect.arrayContaining(['stale', 'sent']),
    held: 1,
  });

  const device = { device_id: 'd', server: 'https://va.example:8443', project_id: 'p', project_name: 'P' };
  const ravi = { user_id: '7', name: 'Ravi' };
  const accounts = [
    ravi,
    { user_id: '8', name: 'B', needs_sign_in: true as const },
    { user_id: PROJECT, name: 'C', standalone: true as const },
  ];
  const offer = { device, counts, adoption: null, accounts };
  expect(adoptionOffer(offer)).toEqual({ host: 'va.example:8443', targets: [ravi] });
  expect(adoptionOffer({ ...offer, counts: { ...counts, interviews: 0 } })).toBeNull();
  expect(adoptionOffer({ ...offer, accounts: accounts.slice(1) })).toBeNull();
  await expect(pushStandaloneRecords(db)).rejects.toThrow('standalone_not_adopted');
});

test('a server learns who made the records, and only sites without a death register take them', () => {
  for (const [text, claim] of [
    [' PHC_1-a ', 'PHC_1-a'],
    ['PHC 1', null],
    ['', null],
    ['x'.repeat(65), null],
  ] as const) {
    expect(orgCodeClaim(text), text).toBe(claim);
  }
  expect(profileSnapshot(null)).toEqual({ name: null, designation: null, facility: null, country: null });

  const site = (site_id: string, web_intake_mode: string) => ({ site_id, site_name: site_id, web_intake_mode });
  const interviews = [site('A', 'both'), site('B', 'death_register'), site('C', 'direct')];
  const project = { project_id: 'p', project_name: 'North', actions: { interview: interviews } };
  const sites = adoptionSites({ projects: [project] } as unknown as AccessSummary);
  expect(sites.map(({ siteName }) => siteName)).toEqual(['North · A', 'North · C']);

  expect(heldText(null)).toBe('Not sent: the server refused this interview. It is kept here.');
  expect(heldText('consent_conflict')).toContain('consent record');
  expect(codingNoticeText('coding_conflict')).toBe('the case could not be given to you to code.');
  expect(codingNoticeText('narrative_qa_required')).toMatch(/^complete the Narrative Quality Assessment/);
});
