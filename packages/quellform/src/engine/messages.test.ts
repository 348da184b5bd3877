import { ENGLISH_UI_MESSAGE_TEMPLATES, resolveUiMessages, WHO_VA_BUILT_IN_UI_TRANSLATIONS } from './messages';

const placeholders = (text = '') => (text.match(/\{[^}]+\}/g) ?? []).sort();

test('every built-in translation keeps the placeholders of the English text', () => {
  const english = Object.entries(ENGLISH_UI_MESSAGE_TEMPLATES);
  expect(english).toHaveLength(154);
  for (const [locale, texts] of Object.entries(WHO_VA_BUILT_IN_UI_TRANSLATIONS)) {
    for (const [key, text] of Object.entries(texts)) {
      expect([locale, key, placeholders(text)]).toEqual([
        locale,
        key,
        placeholders(ENGLISH_UI_MESSAGE_TEMPLATES[key as keyof typeof ENGLISH_UI_MESSAGE_TEMPLATES]),
      ]);
    }
  }
});

test('a text comes from the full code, then the primary language, then English', () => {
  const messages = resolveUiMessages(' hi_IN ', {
    HI: { next: 'आगे', back: 'पीछे', draftSaved: 'सेव {id} {when}' },
    'hi-in': { next: 'आगे बढ़ें' },
    en: { back: 'Return', close: 'Shut' },
  });
  expect([messages.next, messages.back, messages.close, messages.complete]).toEqual([
    'आगे बढ़ें',
    'पीछे',
    'Shut',
    'Complete',
  ]);
  expect(messages.draftSaved('7')).toBe('सेव 7 {when}');
  expect(messages.sectionProgress(2, 30)).toBe('Section 2 of 30');
});

test('a value that looks like a pattern or a placeholder is filled in as it stands', () => {
  expect(resolveUiMessages('en').assistMismatch('$& {entered}', '3 days')).toBe(
    'The dates suggest $& {entered}. Keep 3 days?',
  );
});
