import { compileInstrumentDefinition, type InstrumentDefinition, localizeText } from '@corvelle/quellform/surface';
import { createWhoVa2022Instrument } from '@corvelle/quellform/who2022';
import { WHO_VA_2022_TRANSLATIONS } from '@corvelle/quellform/who2022/translations';
import { initialDataFromPrefill } from '../../store/drafts/prefill';
import { dueIntakeNote, welcomeMessage } from '../loading/intakeNote';
import type { LoadedInterview } from '../loading/loadedInterview';
import { applyTranslations } from '../loading/translations';
import { refusalFieldsText, refusalFirstSection, refusalProblems } from './refusalTexts';

test('a refusal becomes one problem for each question, with a reference that can be looked up', () => {
  const at = '2026-03-01T07:08:09.000Z';
  expect(refusalProblems({ ref: 'precheck', at, message: ' A ', fields: ['Id10017', 'Id10017', 'Id10019'] })).toEqual([
    { question: 'Id10017', message: 'A' },
    { question: 'Id10019', message: 'A' },
  ]);
  expect(refusalProblems({ ref: 'HTTP 422', at, message: '' }, 'Not accepted')).toEqual([
    { message: 'Not accepted · Ref: HTTP 422 · 07:08Z' },
  ]);
  expect(refusalProblems({ ref: 'precheck' })).toBeUndefined();
  expect(refusalProblems(undefined, 'Not accepted')).toBeUndefined();
});

test('the questions of a refusal are named by their place, in one line each', () => {
  const question = (name: string, label: Record<string, string>) => ({ name, label, sectionPath: ['s', 'inner'] });
  const instrument = {
    sections: [{ name: 's', label: { en: 'The <b>deceased</b>' } }],
    questions: [
      question('a', { en: 'Name\n of  her', hi: 'नाम' }),
      question('b', { fr: 'x'.repeat(81) }),
      question('c', {}),
    ],
  } as unknown as InstrumentDefinition;
  expect(refusalFieldsText(['nobody', 'a', 'a', 7, 'b', 'c'], instrument, 'hi_IN')).toBe(
    `The deceased › नाम (a); The deceased › ${'x'.repeat(79)}… (b); The deceased › c (c)`,
  );
  expect(refusalFirstSection(['nobody', 'c'], instrument)).toBe('s');
  expect([refusalFieldsText('a', instrument, 'en'), refusalFieldsText(['a'], null, 'en')]).toEqual(['', '']);
});

test('the whole built-in translation fits the questionnaire, which itself stays as it is', async () => {
  const instrument = createWhoVa2022Instrument(['medical_records', 'death_summary']);
  const pack = await WHO_VA_2022_TRANSLATIONS.locales.hi.load();
  const hindi = applyTranslations(instrument, pack, 'hi');
  expect(() => compileInstrumentDefinition(hindi)).not.toThrow();
  const labelOf = ({ questions }: InstrumentDefinition) => questions.find(({ name }) => name === 'Id10019')?.label;
  expect(labelOf(hindi)).toEqual({ ...labelOf(instrument), hi: pack.questions.Id10019?.label });
  expect(labelOf(instrument)).not.toHaveProperty('hi');
  const empty = applyTranslations(instrument, { questions: { Id10019: { label: '' } }, choices: null }, 'hi');
  expect(empty).toEqual(JSON.parse(JSON.stringify(instrument)));
  // However a project writes the code of its language.
  const brazilian = applyTranslations(instrument, { questions: { Id10019: { label: 'Sexo' } } }, 'pt-BR');
  expect(localizeText(labelOf(brazilian), 'pt-BR')).toBe('Sexo');
});

test('a prefill’s own answers win, also when its other details contradict each other', () => {
  expect(initialDataFromPrefill(undefined)).toBeUndefined();
  const deceased = { givenNames: 'Meera', sex: 'female' };
  expect(initialDataFromPrefill({ deceased, answers: { Id10017: 'Mira' } })).toMatchObject({
    Id10017: 'Mira',
    Id10019: 'female',
  });
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const twice = { deceased: { ...deceased, dateOfBirth: '1950-01-01', ageInYears: 70 }, answers: { Id10017: 'Mira' } };
  expect(initialDataFromPrefill(twice)).toEqual({ Id10017: 'Mira' });
  expect(warn).toHaveBeenCalledExactlyOnceWith('prefill mapping failed');
  warn.mockRestore();
});

test('an intake note is shown once, without the heading that stands above it anyway', () => {
  const interview = (changes: object) =>
    ({
      config: { enabledExtensions: ['intake_screen'], intakeNote: null },
      project: { form_options: { intake_note: ' Be kind. ' } },
      hasStartedSection: false,
      ...changes,
    }) as unknown as LoadedInterview;
  expect(dueIntakeNote(interview({}))).toBe('Be kind.');
  expect(dueIntakeNote(interview({ hasStartedSection: true }))).toBe('');
  expect(dueIntakeNote(interview({ config: { enabledExtensions: [] } }))).toBe('');

  const heading = 'शुरू करने से पहले';
  const notes = ['before you BEGIN : be kind', `${heading}: हाथ जोड़ें`, 'Before you begin', 'Before you begin, be kind'];
  expect(notes.map((note) => welcomeMessage(note, heading))).toEqual(['Be kind', 'हाथ जोड़ें', notes[2], notes[3]]);
});
