import type { AccountRecord } from '../model/account';
import { codingServerStatusText, recodeDeadlineText, shortCaseNumber } from './caseTexts';
import { chooseAccount } from './codingAccount';
import { codingLanguageLines, getCodingLanguageChoices } from './codingLanguages';
import { matchesQueueFilters, NO_FILTERS, type QueueFilters, type QueueRow, WITHIN_AREA } from './queueRules';

const row = (more: Partial<QueueRow>) => ({ va_uniqueid_masked: 'AB-00123_2', site_id: 'S1', ...more }) as QueueRow;

test('a short number needs four digits and a suffix', () => {
  expect(['AB-CD-00123_2', 'AB-123_2', 'AB-00123'].map(shortCaseNumber)).toEqual(['00123', undefined, undefined]);
});

test.each<[Partial<QueueRow>, RegExp]>([
  [{ needs_recode: true, server_status: 'pending' }, /^The interview data changed/],
  [{ server_status: 'refused', server_code: 'coded_version_superseded' }, /^The interview data changed/],
  [{ server_status: 'refused', server_code: 'held_by_another' }, /: another coder is working/],
  [{ server_status: 'refused', server_code: 'Held2' }, /: a reason this app does not know/],
])('status line of %j', (item, text) => expect(codingServerStatusText(row(item))).toMatch(text));

test('a recodeable case keeps its deadline line after the deadline', () => {
  const recode_until = '2026-01-01T00:00:00Z';
  const line = (recodeable: boolean, later: number) =>
    recodeDeadlineText(row({ recode_until, recodeable }), Date.parse(recode_until) + later);
  expect([line(true, 1), line(false, 0), line(false, -1)]).toEqual([
    expect.stringMatching(/^Recode until/),
    'Recode window closed',
    null,
  ]);
});

test.each<[Partial<QueueFilters>, Partial<QueueRow>, boolean]>([
  [{ sex: 'female' }, { va_deceased_gender: 'F ' }, true],
  [{ sex: 'male' }, { va_deceased_gender: 'female' }, false],
  [{ area: WITHIN_AREA }, { site_id: 'S2' }, false],
  [{ text: ' ab-001 ' }, {}, true],
  [{ recodeableOnly: true }, { recodeable: false }, false],
])('filter %j on %j', (filters, item, passes) => {
  expect(matchesQueueFilters(row(item), { ...NO_FILTERS, ...filters }, ['S1', 'S2'])).toBe(passes);
});

test('language lines leave out what they cannot count, and a broken profile is refused', async () => {
  const pending = [0, 1.5, '2', 3].map((count) => ({ language: 'unrecorded', count }));
  expect(codingLanguageLines({ languages: { mine: [], pending } })).toEqual({
    mine: 'Your languages: none set',
    pending: 'Forms pending coding: Unrecorded 3',
  });
  const broken = async () => ({ languages: [1], available_languages: [] });
  await expect(getCodingLanguageChoices(broken)).rejects.toThrow('invalid_workspace_response:profile.languages');
});

test('the account is the named one, else the only eligible one, else the only one', () => {
  const account = (user_id: string, coding_access: boolean): AccountRecord => ({ user_id, name: '', coding_access });
  const [coder, second, other] = [account('c', true), account('s', true), account('o', false)];
  const chosen = (accounts: AccountRecord[], id?: string) => chooseAccount(accounts, id, 'coding', false);
  expect([chosen([other, coder]), chosen([other]), chosen([coder, second]), chosen([coder], 'x')]).toEqual([
    coder,
    other,
    undefined,
    undefined,
  ]);
});
