import type { ConsentEnvelope, NoticeVersion } from '../../model/consent';
import {
  defaultProjectConsentConfig,
  hasNonEmptyInformantPii,
  normaliseProjectConsentConfig,
  stripInformantPiiOnRefusal,
  validateConsentBeforeRegistrationSave,
} from './consentConfig';
import {
  allRequiredPurposesGranted,
  buildSortedPurposeChoices,
  computeUtf8Sha256HexSync,
  selectActiveNoticeVersion,
} from './noticeDigest';

const notice = (version: number, language = 'en', more: Partial<NoticeVersion> = {}) => {
  const text = `Notice ${version} in ${language}`;
  return {
    notice_version_id: `${language}-${version}`,
    version,
    language,
    text,
    text_sha256: computeUtf8Sha256HexSync(text),
    purposes: [
      { code: 'b', label: 'B', required: true },
      { code: 'a', label: 'A', required: false },
    ],
    ...more,
  };
};
const reply = (...notice_versions: unknown[]) => ({ project_id: 'p1', consent_required: true, notice_versions });

test('a server’s configuration is completed and put in order', () => {
  const { text_sha256 } = notice(1);
  const config = normaliseProjectConsentConfig({
    ...reply(
      { ...notice(1), version: '1', text_sha256: text_sha256.toUpperCase(), allowed_modes: ['Tapped', 'SIGNED', 'x'] },
      notice(2, 'hi', { covered_fields: [], allowed_modes: [] }),
      'no notice',
    ),
    project_id: 7,
    contacts: { deletion: { phone: 100 }, dpo: 'x', districts: { north: { name: 'N' }, south: null } },
    retention: { period_days: '30', expiry_action: 'lock' },
  });
  expect(config).toMatchObject({
    project_id: '7',
    notice_versions: [
      { version: 2, covered_fields: [], allowed_modes: ['spoken', 'tap', 'signed'], witness_allowed: false },
      { version: 1, text_sha256, allowed_modes: ['tap', 'signed', 'spoken'] },
    ],
    contacts: {
      deletion: { email: '', phone: '100' },
      mentor_institution: {},
      dpo: null,
      districts: { north: { name: 'N', email: '', phone: '' } },
    },
    retention: { period_days: null, expiry_action: 'lock' },
    refusal_behaviour: 'interview_without_informant_data',
  });
  expect(config?.notice_versions[1]?.covered_fields).toHaveLength(7);
});

test.each([
  ['a changed text', reply(notice(1), { ...notice(2), text: 'Something else' })],
  ['half a version', reply({ ...notice(1), version: 1.5 })],
  ['no language', reply({ ...notice(1), language: null })],
  ['an unclear requirement', { ...reply(), consent_required: 'true' }],
  ['a list', []],
])('a configuration with %s is refused as a whole', (_, wrong) => {
  expect(normaliseProjectConsentConfig(wrong)).toBeNull();
});

test('the newest sound notice of the language is shown, else the newest of any', () => {
  const versions = [notice(2), notice(3, 'hi'), notice(3), { ...notice(4), text: 'Changed' }] as NoticeVersion[];
  const shown = (language?: string) =>
    selectActiveNoticeVersion({ notice_versions: versions }, language)?.notice_version_id;
  expect([shown('EN '), shown('ta'), shown(), shown('')]).toEqual(['en-3', 'hi-3', 'hi-3', 'hi-3']);
  expect(selectActiveNoticeVersion({ notice_versions: [] })).toBeNull();
});

test('a decision lists every purpose; what nobody answered is granted only when it is required', () => {
  const source = notice(1);
  expect(buildSortedPurposeChoices(source)).toEqual([
    { code: 'a', granted: false },
    { code: 'b', granted: true },
  ]);
  expect(buildSortedPurposeChoices(source, { a: 1, b: 0, c: true })).toEqual([
    { code: 'a', granted: true },
    { code: 'b', granted: false },
  ]);
  expect(allRequiredPurposesGranted(source, [{ code: 'b', granted: 1 }])).toBe(true);
  expect(allRequiredPurposesGranted(source, [{ code: 'b', granted: true }, { code: 'b' }])).toBe(false);
  expect(allRequiredPurposesGranted(source, {})).toBe(false);
});

const config = normaliseProjectConsentConfig(
  reply(notice(2, 'en', { covered_fields: ['father_name'], allowed_modes: ['tap'] })),
);
const granted: ConsentEnvelope = {
  client_id: 'c1',
  client_draft_id: null,
  notice_version_id: 'en-2',
  notice_language: 'en',
  notice_sha256: notice(2).text_sha256,
  decision: 'granted',
  purposes: [{ code: 'b', granted: true }],
  mode: 'tap',
  witness_present: false,
  supersedes_client_id: null,
  recorded_at: '2024-05-01T10:00:00.000Z',
};

test.each<[string, Partial<ConsentEnvelope> | null, object, string]>([
  ['agreed', {}, { informant_name: 'Ravi' }, ''],
  ['nobody asked, nothing to protect', null, { mother_name: 'Usha' }, ''],
  ['nobody asked', null, { father_name: 'Ravi' }, 'must be recorded'],
  ['refused, left blank', { decision: 'refused' }, { informant_name: ' ' }, ''],
  ['refused, still named', { decision: 'refused' }, { informant_name: 'Ravi' }, 'must be left blank'],
  ['another notice', { notice_version_id: 'old', notice_sha256: notice(1).text_sha256 }, {}, 'hash'],
  ['another language', { notice_language: 'hi' }, {}, 'language'],
  ['a mode that is not offered', { mode: 'spoken' }, {}, "Consent mode 'spoken'"],
  ['an unwanted witness', { witness_present: true }, {}, 'Witness'],
  ['a required purpose declined', { purposes: [] }, {}, 'All required'],
  ['an unknown decision', { decision: 'maybe' as 'granted' }, {}, 'Invalid'],
])('a registration may be saved or not: %s', (_, change, values, error) => {
  const check = validateConsentBeforeRegistrationSave(config, change && { ...granted, ...change }, { ...values });
  expect(check).toEqual(error ? { valid: false, error: expect.stringContaining(error) } : { valid: true });
});

test('without a configuration only the training project knows what to ask', () => {
  const named = { informant_phone: '1' };
  expect(validateConsentBeforeRegistrationSave(null, null, named)).toMatchObject({ valid: false });
  expect(validateConsentBeforeRegistrationSave(null, null, {}, 'p1')).toEqual({ valid: true });
  expect(validateConsentBeforeRegistrationSave(null, null, named, '1')).toEqual({
    valid: false,
    error: 'Respondent consent must be recorded before saving informant name, phone, or address.',
  });
  expect(defaultProjectConsentConfig('p1')).toBeNull();
  expect(selectActiveNoticeVersion(defaultProjectConsentConfig(' 1 '), 'hi')?.language).toBe('hi');
});

test('the informant’s fields are always personal data, others only when named', () => {
  const values = { address: '', father_name: 'Ravi', remarks: 'x' };
  expect([hasNonEmptyInformantPii(values), hasNonEmptyInformantPii(values, ['father_name'])]).toEqual([false, true]);
  expect(stripInformantPiiOnRefusal(values, ['father_name', 'mother_name'])).toEqual({
    address: '',
    father_name: '',
    remarks: 'x',
  });
});
