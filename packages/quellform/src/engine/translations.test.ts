import { compileInstrumentDefinition } from './definition';
import {
  createWhoVaLanguageLoader,
  type LanguageModule,
  localeCandidates,
  localeFromLanguageName,
  localizeText,
  withInstrumentTranslations,
} from './translations';
import type { InstrumentDefinition, LocalizedText } from './types';

const definition: InstrumentDefinition = {
  id: 'small',
  version: '1',
  sections: [
    { name: 'death', label: { en: 'Death' } },
    { name: 'other', label: { en: 'Other' } },
  ],
  questions: [
    {
      name: 'sex',
      control: 'singleChoice',
      dataType: 'string',
      label: { en: 'Sex' },
      sectionPath: ['death'],
      choices: [
        { value: 'female', label: { en: 'Female' } },
        { value: 'male', label: { en: 'Male' } },
      ],
      constraint: { source: ". != ''" },
      constraintMessage: { en: 'Choose one' },
      validation: {
        dataType: 'string',
        choiceValues: ['female', 'male'],
        constraint: { source: ". != ''" },
        constraintMessage: { en: 'Choose one' },
      },
    },
    { name: 'note', control: 'text', dataType: 'string', label: { en: 'Note' }, sectionPath: ['other'] },
  ],
};

test.each<[string, string[]]>([
  ['hi_IN', ['hi-in', 'hi', 'en']],
  [' EN ', ['en']],
  ['', ['en']],
])('locale %j is looked up as %j', (locale, candidates) => {
  expect(localeCandidates(locale)).toEqual(candidates);
});

test.each<[string, string | undefined]>([
  ['English (en)', 'en'],
  ['Português (Brasil) (pt_BR) ', 'pt-br'],
  ['English', undefined],
  ['(en) English', undefined],
])('language name %j has the code %j', (name, code) => {
  expect(localeFromLanguageName(name)).toBe(code);
});

test.each<[LocalizedText, string]>([
  [{ en: 'Sex', hi: 'लिंग' }, 'लिंग'],
  [{ en: 'Sex', hi: '' }, 'Sex'],
  [{ hi: '' }, 'fallback'],
  [{ hi: null, fr: 'Sexe' }, 'Sexe'],
])('%j reads in Hindi as %j', (texts, expected) => {
  expect(localizeText(texts, 'hi-IN', 'fallback')).toBe(expected);
});

test('a translated questionnaire means the same, and shares every record that got no text', () => {
  const translated = withInstrumentTranslations(definition, {
    hi_IN: {
      sections: { death: 'मृत्यु', unknown: '?' },
      questions: { sex: { label: 'लिंग', constraintMessage: 'एक चुनें', choices: { male: 'पुरुष' } }, toString: {} },
    },
    fr: { questions: { sex: { label: 'Sexe' } } },
  });
  const [sex, note] = translated.questions;
  expect(translated.sections[0]?.label).toEqual({ en: 'Death', 'hi-in': 'मृत्यु' });
  expect(sex?.label).toEqual({ en: 'Sex', 'hi-in': 'लिंग', fr: 'Sexe' });
  expect(sex?.choices?.[1]?.label).toEqual({ en: 'Male', 'hi-in': 'पुरुष' });
  expect(sex?.choices?.[0]).toBe(definition.questions[0]?.choices?.[0]);
  expect(note).toBe(definition.questions[1]);
  expect(translated.sections[1]).toBe(definition.sections[1]);
  expect(definition.questions[0]?.label).toEqual({ en: 'Sex' });
  expect(compileInstrumentDefinition(translated).semanticSignature).toBe(
    compileInstrumentDefinition(definition).semanticSignature,
  );
});

describe('language loader', () => {
  const file = (locale: string): LanguageModule => ({
    default: { locale, instrument: { sections: { death: locale } }, ui: { next: locale } },
  });

  test('shares a load, keeps the languages used last and falls back to English', async () => {
    const loaded: string[] = [];
    const loader = (locale: string) => async () => {
      loaded.push(locale);
      return file(locale);
    };
    const load = createWhoVaLanguageLoader(definition, { hi: loader('HI'), FR: loader('fr'), ta: loader('ta') });
    const [first, second] = await Promise.all([load('hi_IN'), load('hi-in')]);
    expect(second).toBe(first);
    expect(first.locale).toBe('hi');
    expect(first.uiTranslations).toEqual({ hi: { next: 'HI' } });
    expect(first.instrument.sections[0]?.label).toEqual({ en: 'Death', hi: 'HI' });
    await load('fr');
    await load('hi-in');
    await load('ta');
    await load('hi-in');
    await load('fr');
    expect(loaded).toEqual(['HI', 'fr', 'ta', 'fr']);
    expect(await load('de')).toEqual({ locale: 'en', instrument: definition, uiTranslations: {} });
  });

  test('a failed load reaches everybody who waits for it and is tried again next time', async () => {
    const modules = [{} as LanguageModule, file('hi')];
    const load = createWhoVaLanguageLoader(definition, { hi: async () => modules.shift() as LanguageModule });
    const attempts = await Promise.allSettled([load('hi'), load('hi')]);
    expect(attempts.map(({ status }) => status)).toEqual(['rejected', 'rejected']);
    expect((await load('hi')).locale).toBe('hi');
  });
});
