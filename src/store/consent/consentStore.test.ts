/*
 * Checks how consent decisions open or close interviews and registrations, first with plain
 * configurations and then against a database opened anew for each test. The database tests save
 * drafts bound to registration r1, store decisions through the store's functions or directly as
 * meta entries, and read back the answers and draft rows. Direct entries set up a state without
 * the side effects of the saving functions. The keys written out here, such as 'consent:draft:'
 * and 'consent:reg:', must therefore stay equal to those the store uses.
 */
import type { ConsentConfig, ConsentDecision, ConsentEnvelope, ConsentRecord } from '../../model/consent';
import type { Answers } from '../../model/draft';
import type { StoreHandle } from '../../model/storeHandle';
import { openTestStore, testDraft } from '../../testing/testStore';
import { setMeta } from '../db/meta';
import { getDraftRow } from '../drafts/draftLists';
import { createDraftStore } from '../drafts/drafts';
import { sandboxProjectConsentConfig } from './consentConfig';
import {
  consentForDraft,
  coveredFieldsOf,
  holdServerRefusal,
  inheritedConsentRefused,
  interviewConsentGate,
  loadConsents,
  markInheritedConsentRefused,
  registrationConsentGate,
  saveDraftConsent,
  saveRegistrationConsent,
  storedConsent,
  withoutCovered,
} from './consentStore';

const config = sandboxProjectConsentConfig();
/**
 * Replaces top-level settings in a shallow copy, so the shared config stays unchanged between
 * cases.
 */
const changed = (change: Partial<ConsentConfig>) => ({ ...config, ...change });

// The last two columns are the expected interview and registration states. They differ where
// consent is not required: the interview gate turns 'off', while the registration gate ignores
// that setting. The 'stop' case shows that an unsupported refusal outweighs it.
test.each<[string, ConsentConfig | undefined, string, string]>([
  ['consent required', config, 'ask', 'ask'],
  ['consent not required', changed({ consent_required: false }), 'off', 'ask'],
  ['no configuration', undefined, 'unavailable', 'unavailable'],
  ['no notice', changed({ notice_versions: [] }), 'unavailable', 'unavailable'],
  ['no notice, not required', changed({ consent_required: false, notice_versions: [] }), 'off', 'unavailable'],
  [
    'a refusal that the phone cannot follow',
    changed({ consent_required: false, refusal_behaviour: 'stop' }),
    'unavailable',
    'unavailable',
  ],
])('may consent be asked: %s', (_, given, interview, registration) => {
  expect([interviewConsentGate(given).state, registrationConsentGate(given).state]).toEqual([interview, registration]);
});

test('without a notice the default fields stay closed', () => {
  const gate = interviewConsentGate(undefined);
  // The 14 are the seven informant fields plus seven more in DEFAULT_COVERED_FIELDS. In another
  // state the expression is false, which has no length, so the test fails.
  expect(gate.state === 'unavailable' && gate.covered).toHaveLength(14);
  expect([coveredFieldsOf(undefined).length, coveredFieldsOf(config).length]).toEqual([14, 8]);
  const values = { a: 1, b: '' };
  // toBe checks identity: callers can tell from the same object that nothing was removed.
  expect(withoutCovered(values, ['c'])).toBe(values);
  expect(withoutCovered(values, ['b'])).toEqual({ a: 1 });
});

const record = (decision: ConsentDecision): ConsentRecord => {
  // storedConsent takes the covered fields from the configured notice with this version id, or the
  // defaults when there is none.
  const envelope: ConsentEnvelope = {
    client_id: 'c1',
    client_draft_id: null,
    notice_version_id: 'old',
    notice_language: 'en',
    notice_sha256: '',
    decision,
    purposes: [],
    mode: 'spoken',
    witness_present: false,
    supersedes_client_id: null,
    recorded_at: '2024-05-01T10:00:00.000Z',
  };
  return storedConsent(envelope, config, 'u1');
};

let db: StoreHandle;
beforeEach(async () => {
  db = await openTestStore();
});
afterEach(() => db.closeAsync());

/**
 * A function, because db is first assigned in beforeEach. The binding links each draft to r1,
 * which is how a decision at that registration reaches it.
 */
const store = () =>
  createDraftStore(db, { projectId: 'p1', siteId: 's1', binding: { projectId: 'p1', clientDeathId: 'r1' } });
const begin = (id: string) => store().save(testDraft(id, { Id10013: 'yes', Id10007: 'Ravi', refusal_sex: 'male' }));
const answersOf = async (id: string): Promise<Answers | undefined> => (await store().load(id))?.data;

test('a refusal at the registration empties its interviews, except where the respondent agreed', async () => {
  for (const id of ['taken-over', 'agreed', 'refused']) await begin(id);
  await saveDraftConsent(db, 'agreed', record('granted'));
  // Written directly, since saveDraftConsent would empty the interview at once. This way its
  // answers are still there when the registration's refusal arrives.
  await setMeta(db, 'consent:draft:refused', record('refused'));
  await saveRegistrationConsent(db, 'r1', record('refused'));
  expect(await answersOf('taken-over')).not.toHaveProperty('Id10007');
  expect(await answersOf('refused')).not.toHaveProperty('Id10007');
  expect(await answersOf('agreed')).toHaveProperty('Id10007', 'Ravi');
});

test('an interview that the server holds as refused opens again when the respondent agrees', async () => {
  await begin('i1');
  await db.runAsync(`UPDATE drafts SET completed = 1, completion = '{}', upload_issue = 'attachment_missing'`);
  // The grant reopens only interviews held as 'consent_refused', so this finished one keeps its
  // state and its other upload issue.
  await saveDraftConsent(db, 'i1', record('granted'));
  expect(await getDraftRow(db, 'i1')).toMatchObject({ completed: 1, upload_issue: 'attachment_missing' });
  await holdServerRefusal(db, 'i1');
  expect(await getDraftRow(db, 'i1')).toMatchObject({ completed: 1, upload_issue: 'consent_refused' });
  expect(await answersOf('i1')).not.toHaveProperty('Id10007');
  // Sets the mark so that the next grant has something to remove.
  await markInheritedConsentRefused(db, 'i1');
  expect(await inheritedConsentRefused(db, 'i1')).toBe(true);

  await saveDraftConsent(db, 'i1', record('granted'));
  expect(await getDraftRow(db, 'i1')).toMatchObject({ completed: 0, upload_issue: null });
  expect(await inheritedConsentRefused(db, 'i1')).toBe(false);
  // Only the decision itself is left under the 'consent:' prefix.
  expect([...(await loadConsents(db)).keys()]).toEqual(['consent:draft:i1']);
});

test('an interview’s own decision counts first, then its registration’s, then its case’s', async () => {
  const subject = { id: 'i1', client_death_id: 'r1', death_id: 'd1' };
  expect(await consentForDraft(db, subject)).toBeUndefined();
  await setMeta(db, 'consent:death:d1', record('granted'));
  // Inserted by SQL because 'broken' is not valid JSON. loadConsents skips it, so the lookup goes
  // on to the case's decision.
  await db.runAsync(`INSERT INTO meta (key, value) VALUES ('consent:reg:r1', 'broken')`);
  expect(await consentForDraft(db, subject)).toEqual({ record: record('granted'), own: false });
  // An empty death_id is not looked up, and without a registration no key is left to find.
  expect(await consentForDraft(db, { id: 'i1', death_id: '' })).toBeUndefined();
  await saveDraftConsent(db, 'i1', record('refused'));
  expect(await consentForDraft(db, subject)).toEqual({ record: record('refused'), own: true });
});

test('a decision made at the registration holds for an interview that begins while the registration is being sent', async () => {
  // The registration has become case d1 and its decision is stored there, while the interview
  // still knows only r1. consentForDraft finds nothing at first, then looks up the case and
  // searches again with d1.
  await setMeta(db, 'registered:r1', { death_id: 'd1', unique_id: 'VA-d1' });
  await setMeta(db, 'consent:death:d1', record('refused'));
  expect(await consentForDraft(db, { id: 'i1', client_death_id: 'r1' })).toMatchObject({ own: false });
  await begin('i1');
  expect(await answersOf('i1')).not.toHaveProperty('Id10007');
});
