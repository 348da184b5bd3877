import type { AccessSummary } from '../model/access';
import type { AccountRecord } from '../model/account';
import {
  canUseOfflineCoding,
  isOrvoVariant,
  offlineCodingProjectIds,
  offlineCodingQuality,
  stableAccessJson,
} from './variant';

const project = (project_id: string, offline: object = {}, grant: object = {}) => ({
  project_id,
  self_coding: {
    enabled: true,
    offline_coding: { enabled: true, project_mode: 'unmasked_doris', icd_classification: 'icd11', ...offline },
  },
  grants: [{ active: true, codes: true, role: 'coder', ...grant }],
});

test('the variant shows in the build or in its engine', () => {
  expect(isOrvoVariant({ appVariant: 'orvo' }, () => false)).toBe(true);
  expect(isOrvoVariant({}, () => true)).toBe(true);
  expect(isOrvoVariant({ appVariant: 'collect' }, () => false)).toBe(false);
});

test('only projects with ICD-11, unmasked DORIS and an active coder allow coding on the phone', () => {
  const access = {
    projects: [
      project('a', { narrative_qa_enabled: true }),
      project('b', { icd_classification: 'icd10' }),
      project('c', {}, { active: false }),
      project('d'),
    ],
  } as unknown as AccessSummary;
  expect(offlineCodingProjectIds(access)).toEqual(['a', 'd']);
  expect(offlineCodingQuality(access)).toEqual({ a: { narrative_qa: true, social_autopsy: false } });
});

test('who may code on the phone', () => {
  const account = (change: Partial<AccountRecord>): AccountRecord => ({ user_id: '1', name: 'A', ...change });
  const asha = account({ offline_coding_access: ['a'] });
  expect([canUseOfflineCoding(asha), canUseOfflineCoding(asha, 'a'), canUseOfflineCoding(asha, 'b')]).toEqual([
    true,
    true,
    false,
  ]);
  expect(canUseOfflineCoding(account({ offline_coding_access: [] }))).toBe(false);
  expect(canUseOfflineCoding(account({ standalone: true }), 'any')).toBe(true);
  for (const gate of [
    { needs_sign_in: true },
    { access_removed: true },
    { terms_required: true },
    { signed_out: true },
  ] as const) {
    expect(canUseOfflineCoding(account({ standalone: true, ...gate }))).toBe(false);
  }
});

test("the server's clock is no change of access", () => {
  const text = (server_time: string) => stableAccessJson({ b: [{ server_time, x: 1 }], a: 2, server_time });
  expect(text('1')).toBe(text('2'));
  expect(text('1')).toBe('{"b":[{"x":1}],"a":2}');
});
