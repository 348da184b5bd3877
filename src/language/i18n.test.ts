import {
  dropUiPack,
  isLocaleCode,
  normalizeLocale,
  questionnaireDefault,
  requestedUiLocale,
  setServerUiLanguages,
  setUiLocale,
  setUiPack,
  subscribeUiLanguages,
  t,
  translate,
  type UiLanguage,
  uiLanguages,
  uiLanguageTag,
  uiLocale,
  uiLocaleBeside,
  uiTextKnown,
  validPackStrings,
} from './i18n';

const offered = (code: string, more: Partial<UiLanguage> = {}): UiLanguage => ({
  code,
  label: code,
  language: `${code}-IN`,
  direction: 'ltr',
  reviewed: 0.6,
  bundled: false,
  version: 'v1',
  ...more,
});

afterEach(() => {
  for (const code of ['en', 'hi', 'ta']) dropUiPack(code);
  setServerUiLanguages(false, []);
  setUiLocale('en');
});

test('a text is filled in one pass: what is missing stays, what is filled in is not filled again', () => {
  expect(t('interviewSavedSections', { time: '10:05', count: 3 })).toBe('Saved 10:05 (3 sections)');
  expect(t('interviewSavedSections', { time: '{count}' })).toBe('Saved {count} ({count} sections)');
  expect(t('interviewSavedSections', Object.create({ time: 'inherited' }))).toContain('{time}');
});

test('a key without a text comes back as it is, even one that every object knows', () => {
  expect(['state_new', 'constructor', 'toString', '__proto__'].map((key) => translate('hi', key))).toEqual([
    'state_new',
    'constructor',
    'toString',
    '__proto__',
  ]);
});

test('a pack stands before the built-in texts of its language, and English behind them', () => {
  setServerUiLanguages(true, [offered('ta')]);
  setUiPack('hi', { retry: 'पैक', constructor: 'x' });
  setUiPack('ta', { retry: 'மீண்டும்' });
  expect(translate('hi', 'retry')).toBe('पैक');
  expect(translate('hi', 'save')).toBe('सेव करें');
  expect([translate('ta', 'retry'), translate('ta', 'save')]).toEqual(['மீண்டும்', 'Save']);
  expect([uiTextKnown('பை'), uiTextKnown('மீண்டும்'), uiTextKnown('Try again')]).toEqual([false, true, true]);
  dropUiPack('hi');
  expect(translate('hi', 'retry')).toBe('फिर कोशिश करें');
});

test('a locale is found by its code, then by its base language, else it is English', () => {
  expect(['HI', ' hi_IN\n', 'hi-Latn', '', undefined, 'xx-YY', 'ta-IN'].map(normalizeLocale)).toEqual([
    'hi',
    'hi',
    'hi',
    'en',
    'en',
    'en',
    'en',
  ]);
  expect([uiLanguageTag('hi-Latn'), uiLanguageTag()]).toEqual(['hi-IN', 'en-IN']);
});

test('a requested language becomes current when the server offers it, and falls back when it no longer does', () => {
  const seen: string[] = [];
  const stop = subscribeUiLanguages(() => seen.push(uiLocale()));
  expect([setUiLocale('ta'), requestedUiLocale()]).toEqual(['en', 'ta']);
  setServerUiLanguages(true, [offered('ta'), offered('ur', { direction: 'rtl' }), offered('hi', { label: 'Hindi' })]);
  expect(uiLanguages().map((language) => language.code)).toEqual(['en', 'hi', 'ta']);
  expect(uiLanguages()[1]).toEqual({
    code: 'hi',
    label: 'हिन्दी',
    language: 'hi-IN',
    direction: 'ltr',
    reviewed: 0.6,
    bundled: true,
    version: 'v1',
  });
  setServerUiLanguages(false);
  setServerUiLanguages(true);
  stop();
  setServerUiLanguages(false);
  expect(seen).toEqual(['ta', 'en', 'ta']);
});

test.each([
  ['other placeholders', 'Saved {time}', false],
  ['a renamed placeholder', '{time} {Count}', false],
  ['placeholders in another order, repeated', '{count} {time} {count}', true],
  ['the longest text', `{time}{count}${'x'.repeat(15987)}`, true],
  ['one character more', `{time}{count}${'x'.repeat(15988)}`, false],
  ['a tag', '{time} {count} <B', false],
  ['a comment', '{time} {count} <!', false],
  ['a smaller-than sign', '{time} {count} < 5 <3', true],
  ['a script address', '{time} {count} JavaScript:', false],
  ['a data address inside a word', '{time} {count} Metadata:', false],
  ['a control character', '{time} {count} \u0007', false],
  ['line breaks', '{time}\r\n\t{count}', true],
  ['no text', 5, false],
])('a pack text with %s', (_, text, accepted) => {
  const reference = { saved: 'Saved {time} ({count} sections)' };
  expect(validPackStrings({ saved: text, unknown: 'x', toString: 'x' }, reference)).toEqual(
    accepted ? { saved: text } : {},
  );
});

test('a pack that is no table, or holds only blanks, gives nothing', () => {
  const reference = { '0': 'a', a: 'b' };
  expect([null, ['x'], 'x', { a: ' \n' }].map((pack) => validPackStrings(pack, reference))).toEqual([{}, {}, {}, {}]);
});

test('an interview starts in the preferred language, then English, then the first', () => {
  const codes = (...list: string[]) => list.map((code) => ({ code }));
  expect(questionnaireDefault(undefined, 'mr')).toBe('en');
  expect(questionnaireDefault(codes('hi', 'mr'), 'mr')).toBe('mr');
  expect(questionnaireDefault(codes('hi', 'mr'), 'ta')).toBe('hi');
  expect(questionnaireDefault(codes('mr', 'en'), 'ta')).toBe('en');
  expect(() => questionnaireDefault([], 'en')).toThrow('questionnaire_language_not_enabled');
});

test('the app follows an open questionnaire, unless that only lacks the language of its user', () => {
  const beside = (locale: string, ...offered: string[]) =>
    uiLocaleBeside(
      locale,
      offered.map((code) => ({ code })),
    );
  setUiLocale('hi');
  expect([beside('mr', 'en', 'mr'), beside('en', 'en', 'hi')]).toEqual(['mr', 'en']);
  expect([beside('en', 'en', 'mr'), uiLocaleBeside('en', undefined)]).toEqual(['hi', 'hi']);
});

test('locale codes of stored drafts are checked by their shape', () => {
  expect(['pt-BR', 'en', 'zh-Hant-TW'].every(isLocaleCode)).toBe(true);
  expect(['e', 'en_US', 'english', 5, undefined, 'en\n'].some(isLocaleCode)).toBe(false);
});
