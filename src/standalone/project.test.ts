import { withDefinitionPin } from '../model/draft';
import { resetSecureStore, secureItems, setSecureItem } from '../platform/secureStore.node';
import { createDraftStore } from '../store/drafts/drafts';
import { openTestStore, testDraft } from '../testing/testStore';
import {
  loadStandaloneNoticeSettings,
  saveStandaloneNoticeSettings,
  standaloneConsentConfigWithSavedNotice,
} from './consentNotices';
import { standaloneDefinition, standaloneDraftMismatch, standaloneDraftPin, standaloneProject } from './project';
import { standaloneTranslationsForDraft } from './translations';

const PROJECT = 'standalone-1';

test('the built-in questionnaire is pinned once, whatever the order of its extensions', async () => {
  const one = await standaloneDefinition(['medical_records', 'death_summary']);
  const other = await standaloneDefinition(['death_summary', 'medical_records', 'death_summary']);
  expect(other.pin).toBe(one.pin);
  expect(one.pin.definitionExtensions).toEqual(['death_summary', 'medical_records']);
  expect(standaloneProject(PROJECT).form_options).toMatchObject({
    available_locales: [
      { code: 'en', label: 'English' },
      { code: 'hi', label: 'हिन्दी' },
    ],
    translation_versions: { hi: 7 },
  });
});

test('a begun interview stays editable while the version is the same, also after an update of the app', async () => {
  const definition = await standaloneDefinition([]);
  const { version } = definition.instrument;
  const earlierText = { instrumentVersion: version, definitionSha256: 'a'.repeat(64), definitionExtensions: [] };
  const cases: [object | undefined, boolean][] = [
    [undefined, false],
    [{}, false],
    [{ instrumentVersion: version }, false],
    [{ instrumentVersion: 'older' }, true],
    [earlierText, false],
    [{ ...earlierText, instrumentVersion: 'older' }, true],
    [{ instrumentVersion: version, definitionSha256: 'a'.repeat(64) }, true],
  ];
  for (const [envelope, mismatch] of cases) {
    expect(standaloneDraftMismatch(envelope, definition), JSON.stringify(envelope)).toBe(mismatch);
  }

  const db = await openTestStore();
  const begun = { ...testDraft('d1', { Id10017: 'Asha' }), instrumentVersion: version };
  const store = (definitionPin: typeof definition.pin) =>
    createDraftStore(db, { projectId: PROJECT, siteId: 'standalone', definitionPin });
  await store(earlierText).save(begun);
  const stored = await store(earlierText).load('d1');
  await store(standaloneDraftPin(stored, definition)).save({ ...begun, data: { Id10017: 'Usha' } });
  expect(await store(definition.pin).load('d1')).toMatchObject(
    withDefinitionPin({ data: { Id10017: 'Usha' } }, earlierText),
  );
});

test('an interview finds the translation it was begun with', async () => {
  const db = await openTestStore();
  const find = (locale: string, version?: number, instrument = 'WHO_2022_VA') =>
    standaloneTranslationsForDraft(db, PROJECT, instrument, locale, version);
  const current = await find('hi');
  expect(current).toMatchObject({ partial: false, translations: { locale: 'hi', version: 7 } });
  expect(await find('hi', 5)).toEqual({ translations: null, partial: true });
  expect(await find('en')).toEqual({ translations: null, partial: false });
  expect(await find('fr')).toEqual({ translations: null, partial: true });
  expect(await find('hi', 7, 'OTHER')).toEqual({ translations: null, partial: true });
});

test("the user's own notice is read out with the names filled in, and each wording has its own id", async () => {
  resetSecureStore();
  const build = (language = 'en', organisation?: string) =>
    standaloneConsentConfigWithSavedNotice(PROJECT, language, { organisation });
  const defaults = await loadStandaloneNoticeSettings();
  expect((await build())?.notice_versions[0]?.text).not.toMatch(/\[|\]/);

  await saveStandaloneNoticeSettings({ en: ' For [PROJECT NAME], by [ORGANISATION] [X] ', hi: defaults.hi });
  const own = (await build())?.notice_versions[0];
  expect(own?.text).toBe(' For the study team, by the study team the study team ');
  expect(own?.notice_version_id).toBe(`standalone-${own?.text_sha256}`);
  expect((await build())?.notice_versions[0]).toEqual(own);
  expect((await build('en', 'PHC'))?.notice_versions[0]?.notice_version_id).not.toBe(own?.notice_version_id);
  expect((await build(' HI '))?.notice_versions[0]?.language).toBe('hi');
  expect(await build('fr')).toBeNull();

  const stored = secureItems();
  for (const en of [' ', 'x'.repeat(20_001)]) {
    await expect(saveStandaloneNoticeSettings({ en, hi: 'सूचना' })).rejects.toThrow('standalone_notice_invalid');
  }
  expect(secureItems()).toEqual(stored);
  await saveStandaloneNoticeSettings({ en: 'x'.repeat(20_000), hi: 'सूचना' });

  const KEY = 'tamsel.standalone-consent-notices.v1';
  await setSecureItem(KEY, JSON.stringify({ schema: 1, notices: { en: 'Mine', hi: '  ' } }));
  expect(await loadStandaloneNoticeSettings()).toEqual({ en: 'Mine', hi: defaults.hi });
  for (const damaged of ['{', '{"schema":2,"notices":{"en":"Mine"}}', '[]']) {
    await setSecureItem(KEY, damaged);
    expect(await loadStandaloneNoticeSettings(), damaged).toEqual(defaults);
  }
});
