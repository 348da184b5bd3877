/*
 * Checks the built-in consent notice from its raw wording to the stored decision. It first
 * compares the texts with the purpose table, then tries how names replace placeholders. The last
 * test follows one path: a notice is built for a language, a decision is made from it, and the
 * record is saved and read back under its draft id.
 */
import { openTestStore } from '../../testing/testStore';
import {
  buildStandaloneConsentRecord,
  fillPlaceholders,
  getStandaloneConsent,
  getStandaloneConsentNotice,
  saveStandaloneConsent,
} from './standaloneConsent';
import { consentNoticeBundle } from './standaloneNotice';

test.each(['en', 'hi'])('the built-in notice in "%s" is complete', (language) => {
  const { text, purposes } = consentNoticeBundle();
  const paragraphs = text[language]?.split('\n\n') ?? [];
  expect(paragraphs).toHaveLength(9);
  expect(paragraphs[0]).toMatch(/^\[PROJECT NAME\]/);
  // The first line of the fourth paragraph is its heading, so the numbered items start at index 1.
  const items = paragraphs[3]?.split('\n').slice(1) ?? [];
  const marks = { en: ['Required', 'Optional'], hi: ['ज़रूरी', 'आपकी इच्छा पर'] }[language] ?? [];
  expect(items.map((item) => item.split(':')[0])).toEqual(
    purposes[language]?.map(({ required }, index) => `${index + 1}. ${marks[required ? 0 : 1]}`),
  );
  // The ten include [ORGANISATION] twice, in the second paragraph and in item 7.
  expect(text[language]?.match(/\[[^\]]*\]/g)).toHaveLength(10);
  expect(purposes[language]?.map(({ code }) => code)).toEqual(purposes.en?.map(({ code }) => code));
});

test('names are put in as they are; what is unknown is the study team', () => {
  const fill = (names: object) => fillPlaceholders('[PROJECT NAME], [ORGANISATION], [PHONE]', 'en', names);
  expect(fill({ projectName: " River $& $' ", organisation: ' ' })).toBe("River $& $', the study team, the study team");
  expect(fill({})).toBe('The study team, the study team, the study team');
  expect(fill({ projectName: 'mCare' })).toBe('mCare, the study team, the study team');
  // Brackets inside a name are replaced too, because the general pass runs after the names are in.
  expect(fill({ projectName: 'River [pilot]' })).toBe('River the study team, the study team, the study team');
  expect(fillPlaceholders('[x]', 'hi')).toBe('अध्ययन दल');
});

test('a notice is named after its text, and a decision keeps what was shown', async () => {
  const notice = getStandaloneConsentNotice(' EN ', { organisation: 'River Trust' });
  if (!notice) throw new Error('no notice');
  expect(notice.language).toBe('en');
  // Serialised purposes contain "[{", so the pattern asks for a capital letter after the bracket.
  expect(notice.text + JSON.stringify(notice.purposes)).not.toMatch(/\[[A-Z]/);
  expect(notice.notice_version_id).toBe(`standalone-${notice.text_sha256}`);
  expect(getStandaloneConsentNotice('en', { organisation: 'River Trust' })).toEqual(notice);
  expect(getStandaloneConsentNotice('en')?.notice_version_id).not.toBe(notice.notice_version_id);
  // Every plain object inherits "constructor"; a lookup that isn't limited to own keys would find
  // it.
  expect([getStandaloneConsentNotice('ta'), getStandaloneConsentNotice('constructor')]).toEqual([null, null]);

  const record = buildStandaloneConsentRecord(notice, {
    choices: { messages: true, unknown: true },
    clientId: 'c1',
    clientDraftId: 'i1',
    decision: 'granted',
    mode: 'tap',
    witnessPresent: false,
  });
  // Required purposes missing from the choices count as granted, optional ones don't, and the code
  // "unknown" is dropped.
  expect(record.envelope.purposes.filter(({ granted }) => granted).map(({ code }) => code)).toEqual([
    'cause_of_death_coding',
    'contact_followup',
    'messages',
    'record_and_interview',
    'statistics_reports',
  ]);
  const db = await openTestStore();
  expect(await getStandaloneConsent(db, 'i1')).toBeUndefined();
  await saveStandaloneConsent(db, 'i1', record);
  expect(await getStandaloneConsent(db, 'i1')).toEqual(record);
  await db.closeAsync();
});
