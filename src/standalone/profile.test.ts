import { loadAccounts } from '../accounts/accounts';
import { isSmartVaOptionsSnapshot } from '../coding/smartvaOptions';
import { build, resetBuild } from '../platform/build.node';
import { sha256HexSync } from '../platform/crypto';
import { resetSecureStore, secureItems, setSecureItem } from '../platform/secureStore.node';
import { setUpStandaloneAccount } from './account';
import {
  getOfflineProfile,
  type OfflineProfile,
  type OfflineProfileInput,
  profileInterviewerAnswers,
  saveOfflineProfile,
  standalonePrefill,
  standaloneProfileMissing,
  standaloneProfileMissingText,
} from './offlineProfile';
import {
  projectSmartVaSnapshot,
  standaloneSmartVaSnapshot,
  standaloneSmartVaSnapshotFromAnswers,
} from './smartvaOptions';

const asha: OfflineProfile = {
  name: 'Ásha Devi',
  age_years: 42,
  sex: 'other',
  designation: 'Nurse',
  facility_name: 'Health centre',
  country: 'India',
  state: '',
  org_code: 'PHC-1',
  hiv_mortality: 'none',
  malaria_mortality: 'high',
  updated_at: '',
};

beforeEach(() => {
  resetSecureStore();
  resetBuild();
  build.extras = { appVariant: 'orvo' };
});
afterEach(resetBuild);

test('a profile is saved as it was meant, or refused as a whole', async () => {
  await saveOfflineProfile({ ...asha, name: ' Ásha Devi ', age_years: ' 45 ', sex: 'unknown', updated_at: 'later' });
  const saved = await getOfflineProfile();
  expect(saved).toMatchObject({ name: 'Ásha Devi', age_years: 45, sex: null });
  expect(Date.parse(saved?.updated_at ?? '')).not.toBeNaN();

  const refused: [OfflineProfileInput, string][] = [
    [{ name: '  ', age_years: 'x' }, 'offline_profile_name_required'],
    [{ country: 5 }, 'offline_profile_country_required'],
    ...[45.5, '45.5', '-3', 131, 'abc', ' ', Number.NaN].map((age_years): [OfflineProfileInput, string] => [
      { age_years },
      'offline_profile_age_invalid',
    ]),
  ];
  for (const [change, code] of refused) {
    await expect(saveOfflineProfile({ ...asha, ...change }), code).rejects.toMatchObject({ code });
  }
  build.extras = {};
  await expect(saveOfflineProfile(asha)).rejects.toMatchObject({ code: 'offline_profile_orvo_only' });
  expect(await getOfflineProfile()).toEqual(saved);

  for (const damaged of ['{', '{"name":"A","country":"","updated_at":"","age_years":null}', 'null']) {
    await setSecureItem('offline_profile', damaged);
    expect(await getOfflineProfile(), damaged).toBeNull();
  }
});

test('an interview starts only with what the questionnaire accepts of the interviewer', () => {
  expect(standaloneProfileMissing(asha)).toEqual([]);
  expect(standaloneProfileMissing(null)).toHaveLength(6);
  const ages = [17, 18, 89, 90, 98, 99].filter((age_years) => !standaloneProfileMissing({ ...asha, age_years }).length);
  expect(ages).toEqual([18, 89, 99]);
  const missing = standaloneProfileMissing({ ...asha, name: 'आशा', sex: null });
  expect(standaloneProfileMissingText(missing)).toBe(
    'Complete your profile before starting an interview. Missing: Name (letters A to Z and spaces), Sex',
  );

  expect(standalonePrefill(asha)).toEqual({
    interviewer: { name: 'Asha Devi', age: 42, sex: 'undetermined' },
    answers: { Id10002: 'veryl', Id10003: 'high' },
    lockedQuestionNames: ['Id10010', 'Id10010a', 'Id10010b', 'Id10002', 'Id10003'],
  });
  expect(profileInterviewerAnswers({ ...asha, age_years: 17 })).toEqual({
    Id10010: 'Asha Devi',
    Id10010b: 'undetermined',
  });
  expect(profileInterviewerAnswers(null)).toEqual({});
});

test('the SmartVA options name themselves by their exact text', async () => {
  const text = '{"country":"India","hiv":false,"malaria":true,"hce":true,"freetext":true}';
  const snapshot = await standaloneSmartVaSnapshot({ ...asha, country: ' India ' }, 'WHO_2022_VA', '2022');
  expect(JSON.stringify(snapshot)).toBe(
    `{"schemaVersion":1,"formId":"WHO_2022_VA","formUpdatedAt":"2022","options":${text},"optionsDigest":"sha256:${sha256HexSync(text)}"}`,
  );
  expect(isSmartVaOptionsSnapshot(snapshot)).toBe(true);
  expect(isSmartVaOptionsSnapshot({ ...snapshot, schemaVersion: 2 })).toBe(false);
  expect(isSmartVaOptionsSnapshot({ ...snapshot, options: { ...snapshot?.options, freetext: undefined } })).toBe(false);
  expect(await standaloneSmartVaSnapshot({ ...asha, malaria_mortality: null }, 'f', 'v')).toBeNull();

  const answered = await standaloneSmartVaSnapshotFromAnswers(asha, { Id10002: 'high', Id10003: 'low' }, 'f', 'v');
  expect(answered).toMatchObject({ source: 'interview', options: { hiv: true, malaria: false } });
  expect(await standaloneSmartVaSnapshotFromAnswers(asha, { Id10003: 'low' }, 'f', 'v')).toBeNull();
});

test("a project's SmartVA options are those of the very place, with the server's own digest", () => {
  const target = (org_unit_id: string | null, form_id: string) => ({
    schema_version: 1 as const,
    site_id: 'S',
    org_unit_id,
    form_id,
    form_updated_at: '2026-01-01',
    options: { country: 'India', hiv: false, malaria: false, hce: true, freetext: true },
    options_digest: `sha256:${'A'.repeat(64)}`,
  });
  const targets = [target('U1', 'unit'), target(null, 'site'), target('U3', ''), target('U3', 'second')];
  expect(projectSmartVaSnapshot(targets, { siteId: 'S' })).toMatchObject({
    formId: 'site',
    optionsDigest: `sha256:${'A'.repeat(64)}`,
  });
  for (const orgUnitId of ['U2', 'U3']) expect(projectSmartVaSnapshot(targets, { siteId: 'S', orgUnitId })).toBeNull();
});

test('setting up makes one account for the phone, and nothing while a server account is signed in', async () => {
  const server = { user_id: '7', name: 'Ravi', server: 'https://va.example' };
  await setSecureItem('demo.accounts', JSON.stringify([server]));
  await expect(setUpStandaloneAccount(asha)).rejects.toThrow('standalone_server_session_active');
  await setSecureItem('demo.accounts', JSON.stringify([{ ...server, signed_out: true }]));
  await expect(setUpStandaloneAccount({ ...asha, sex: null })).rejects.toThrow('standalone_profile_incomplete');
  expect(secureItems()).not.toHaveProperty('offline_profile');

  const account = await setUpStandaloneAccount({ ...asha, name: ' Asha ' });
  expect(account).toMatchObject({ name: 'Asha', standalone: true, collection_access: true, coding_access: false });
  expect(account.user_id).toMatch(/^standalone-[0-9a-f-]{36}$/);
  expect(await setUpStandaloneAccount({ ...asha, hiv_mortality: 'high' })).toEqual(account);
  expect(await loadAccounts('active')).toHaveLength(1);
  expect(await getOfflineProfile()).toMatchObject({ hiv_mortality: asha.hiv_mortality });
});
