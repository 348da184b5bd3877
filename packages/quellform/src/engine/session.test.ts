import { questionnaire } from '../testing/questionnaire';
import { createWhoVaSession, type SessionOptions, type SessionSnapshot } from './session';
import { withInstrumentTranslation } from './translations';
import type { InstrumentDefinition } from './types';

const CONSENTED = "${consent} = 'yes'";

const interviewForm = () =>
  questionnaire(
    {
      opening: {
        started: { control: 'system', dataType: 'dateTime', sourceType: 'start' },
        day: { control: 'system', dataType: 'date', sourceType: 'today' },
        ended: { control: 'system', dataType: 'dateTime', sourceType: 'end' },
        watch: { control: 'system', dataType: 'audit', sourceType: 'audit' },
        welcome: { control: 'note' },
        consent: { choices: ['yes', 'no'], required: true, defaultValue: '${last-saved#consent}' },
        country: { defaultValue: 'IN' },
      },
      person: {
        age: { control: 'integer', constraint: '. < 120', required: true },
        isAdult: { calculation: "if(${age} >= 12, '1', '0')" },
        Id10073: {},
      },
      adult: { job: { required: true }, title: { relevant: "${job} != ''" } },
    },
    { person: CONSENTED, adult: `${CONSENTED} and \${isAdult} = '1'` },
  );

const noon = new Date('2024-05-05T12:00:00Z');

function begin(options: SessionOptions = {}, definition: InstrumentDefinition = interviewForm()) {
  const session = createWhoVaSession(definition, { now: () => noon, ...options });
  const snapshots: SessionSnapshot[] = [];
  const stop = session.subscribe((snapshot) => snapshots.push(snapshot));
  return { session, snapshots, stop, sections: () => session.visibleSections().map(({ name }) => name) };
}

test('an interview from the first question to the submission', () => {
  const { session, snapshots, sections } = begin({ audit: { startedAt: noon.toISOString() } });
  expect(session.getSnapshot()).toMatchObject({
    data: { started: '2024-05-05T12:00:00.000Z', day: '2024-05-05', watch: {}, country: 'IN', isAdult: '0' },
    currentSection: { name: 'opening' },
    questions: [{ name: 'welcome' }, { name: 'consent' }, { name: 'country' }],
    canGoBack: false,
    canGoForward: false,
  });
  expect(session.next()).toMatchObject({ status: 'blocked', issues: [{ question: 'consent', code: 'required' }] });
  session.setAnswer('consent', 'yes');
  expect(snapshots.at(-1)).toMatchObject({ issues: [], visibleSectionCount: 2, canGoForward: true });
  expect(session.next().status).toBe('advanced');
  session.setAnswer('age', 130);
  expect(session.next()).toMatchObject({ status: 'blocked', issues: [{ question: 'age', code: 'constraint' }] });
  session.setAnswer('age', 40);
  expect(sections()).toEqual(['opening', 'person', 'adult']);
  expect([session.next().status, session.next().status]).toEqual(['advanced', 'blocked']);
  session.setAnswer('job', 'farmer');
  session.setAnswer('title', 'Mr');
  expect(session.previous()).toBe(true);
  // An answer that hides questions keeps theirs until the interview ends.
  session.setAnswer('age', 3);
  expect(session.data.job).toBe('farmer');
  const result = session.next();
  expect(result).toMatchObject({
    status: 'completed',
    result: { valid: true, data: { age: 3, ended: noon.toISOString() } },
  });
  expect(session.data).not.toHaveProperty('job');
  session.setAnswer('age', 50);
  expect(session.data.isAdult).toBe('1');
});

test('a default becomes the kind of answer that its question takes', () => {
  const defaults = questionnaire({
    s: {
      births: { control: 'integer', defaultValue: '2' },
      weight: { control: 'decimal', defaultValue: '2.5' },
      signs: { control: 'multipleChoice', choices: ['fever', 'cough'], defaultValue: 'fever cough' },
      visit: { control: 'date', defaultValue: 'today()' },
    },
  });
  expect(begin({}, defaults).session.data).toEqual({ births: 2, weight: 2.5, signs: ['fever', 'cough'] });
});

test('an end that may yet be refused keeps what is hidden', () => {
  const { session } = begin({ initialData: { consent: 'yes', age: 50, job: 'farmer' }, initialSection: 'opening' });
  session.setAnswer('age', '');
  session.goToSection('person');
  expect(session.complete({ keepHidden: true }).issues).toMatchObject([{ question: 'age', code: 'required' }]);
  session.setAnswer('age', 51);
  expect(session.validate()).toMatchObject({ valid: true, data: { age: 51, job: 'farmer' } });
  session.setAnswer('age', 3);
  expect(session.complete({ keepHidden: true })).toMatchObject({ valid: true, data: { age: 3 } });
  expect(session.data.job).toBe('farmer');
  expect(session.complete().data).not.toHaveProperty('job');
  expect(session.data).not.toHaveProperty('job');
});

test('a problem goes as soon as another answer puts it right or hides its question', () => {
  const { session } = begin(
    {},
    questionnaire({
      dates: {
        born: { control: 'date', dataType: 'date' },
        died: { control: 'date', dataType: 'date', constraint: '. >= ${born}' },
        atHome: { choices: ['yes', 'no'] },
        place: { required: true, relevant: "${atHome} != 'yes'" },
        cause: { required: true },
      },
    }),
  );
  session.setAnswer('born', '2024-05-03');
  session.setAnswer('died', '2024-05-01');
  const wrong = () => session.issues.map(({ question }) => question);
  session.next();
  expect(wrong()).toEqual(['died', 'place', 'cause']);
  session.setAnswer('born', '2024-05-02');
  expect(wrong()).toEqual(['died', 'place', 'cause']);
  session.setAnswer('born', '1960-05-02');
  expect(wrong()).toEqual(['place', 'cause']);
  session.setAnswer('atHome', 'yes');
  expect(wrong()).toEqual(['cause']);
});

test('a last step with problems elsewhere goes to the first of them', () => {
  const { session, snapshots } = begin({ initialData: { consent: 'yes', age: 50 }, initialSection: 'adult' });
  session.setAnswer('job', 'farmer');
  session.setAnswer('consent', '');
  session.setAnswer('consent', 'no');
  session.setAnswer('consent', 'yes');
  session.goToSection('person');
  session.setAnswer('age', '');
  expect(session.issues).toMatchObject([{ question: 'age', code: 'required' }]);
  session.setAnswer('age', 50);
  session.goToSection('adult');
  session.setAnswer('consent', 'no');
  expect(snapshots.at(-1)).toMatchObject({ currentSection: { name: 'opening' }, currentSectionIndex: 0 });
  session.setAnswer('consent', 'yes');
  expect(snapshots.at(-1)).toMatchObject({ currentSection: { name: 'adult' }, currentSectionIndex: 2 });
  session.setAnswer('age', 200);
  expect(session.next()).toMatchObject({ status: 'blocked', issues: [{ question: 'age' }] });
  expect(session.currentSectionName).toBe('person');
});

test('a refused change leaves everything as it was', () => {
  const { session, snapshots } = begin({ initialData: { consent: 'yes', age: 5 } });
  const before = session.data;
  const refused: [string, string | number, string][] = [
    ['nothing', 'x', "Unknown question 'nothing'"],
    ['isAdult', '1', 'isAdult cannot be edited by the respondent'],
    ['welcome', 'x', 'welcome cannot be edited by the respondent'],
    ['started', 'x', 'started cannot be edited by the respondent'],
    ['age', '5', 'age must be a valid number value'],
    ['consent', 'maybe', 'consent contains a value outside its WHO choice list'],
  ];
  for (const [name, value, problem] of refused) expect(() => session.setAnswer(name, value)).toThrow(problem);
  expect(() => session.replaceData({ age: 6, consent: 'maybe' })).toThrow('outside its WHO choice list');
  expect(session.data).toBe(before);
  expect(snapshots).toEqual([]);
  expect(() => begin({ initialData: { consent: 'maybe' } })).toThrow('outside its WHO choice list');
  const hidden = questionnaire({ s: { a: {} } }, { s: '1 = 2' });
  expect(() => begin({}, hidden)).toThrow('Instrument has no visible sections');
});

test('a snapshot is the receiver’s own', () => {
  const { session, snapshots } = begin();
  session.setAnswer('country', 'NP');
  Object.assign(snapshots[0]?.data ?? {}, { country: 'changed' });
  snapshots[0]?.visibleSections.pop();
  expect(session.getSnapshot()).toMatchObject({ data: { country: 'NP' }, visibleSectionCount: 1 });
});

test('a lock protects an answer, not an empty question', () => {
  const { session } = begin({
    initialData: { consent: 'yes' },
    lockedQuestionNames: ['consent', 'country', 'age', 'x'],
  });
  expect([...session.lockedQuestionNames]).toEqual(['consent', 'country']);
  expect(() => session.setAnswer('consent', 'no')).toThrow('consent cannot be edited by the respondent');
  const readOnly = () => session.currentQuestions().filter((question) => question.readOnly);
  expect(readOnly().map(({ name }) => name)).toEqual(['consent', 'country']);
  expect(readOnly()[0]).toBe(readOnly()[0]);
  session.setAnswer('age', 40);
  session.setAnswer('age', 41);
  session.setLockedQuestionNames(['age']);
  expect(() => session.setAnswer('age', 42)).toThrow('cannot be edited');
  session.replaceData({ consent: 'yes', age: 43 });
  expect(session.data.age).toBe(43);
});

test('restored answers replace the respondent’s and leave the session’s own', () => {
  const { session } = begin({ initialData: { consent: 'yes', age: 40, Id10073: '1234567890', stranger: 'x' } });
  expect(session.data).toMatchObject({ Id10073: 'XXXXXXXXX890' });
  expect(session.data).not.toHaveProperty('stranger');
  session.goToSection('adult');
  session.replaceData({ consent: 'yes', age: 5, started: 'x', isAdult: '1', Id10073: '999 888' });
  expect(session.data).toEqual({
    started: noon.toISOString(),
    day: '2024-05-05',
    consent: 'yes',
    age: 5,
    isAdult: '0',
    Id10073: 'XXXXXXXXX888',
  });
  expect(session.currentSectionName).toBe('opening');
});

test('the language changes, the questionnaire does not', () => {
  const definition = interviewForm();
  const { session, snapshots } = begin({}, definition);
  const hindi = withInstrumentTranslation(definition, 'hi', { questions: { consent: { label: 'सहमति' } } });
  session.setLocale('hi', { hi: { required: '{label} ज़रूरी है' } });
  expect(snapshots).toEqual([]);
  session.setInstrument(hindi);
  expect(session.next().status).toBe('blocked');
  expect(session.issues[0]?.message).toBe('सहमति ज़रूरी है');
  expect(() => session.setInstrument({ ...definition, version: '2' })).toThrow('same instrument id and version');
  const changed = { ...definition, questions: definition.questions.slice(1) };
  expect(() => session.setInstrument(changed)).toThrow('cannot alter the instrument semantic contract');
});

test('a jump to a hidden question shows the question that hides it', () => {
  const { session, snapshots } = begin({ initialData: { consent: 'yes', age: 40 } });
  expect(session.goToQuestion('job')).toEqual({ status: 'shown', question: 'job', section: 'adult' });
  expect(session.goToQuestion('title')).toMatchObject({ status: 'hidden', question: 'job', requested: 'title' });
  session.setAnswer('consent', 'no');
  expect(session.goToQuestion('job')).toMatchObject({ status: 'hidden', question: 'consent', section: 'opening' });
  expect(['nothing', 'day'].map((name) => session.goToQuestion(name).status)).toEqual(['unavailable', 'unavailable']);
  expect(snapshots).toHaveLength(2);

  // Each question asks for the one before it; only q0 is shown.
  const chain = Object.fromEntries(
    Array.from({ length: 8 }, (_, at) => [`q${at}`, at ? { relevant: `\${q${at - 1}} = 'x'` } : {}]),
  );
  const chained = begin({}, questionnaire({ s: chain })).session;
  expect(chained.goToQuestion('q6')).toMatchObject({ status: 'hidden', question: 'q0' });
  expect(chained.goToQuestion('q7')).toEqual({ status: 'unavailable', requested: 'q7' });
});
