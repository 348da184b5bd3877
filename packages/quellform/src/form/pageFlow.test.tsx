import { act, fireEvent, render, screen, within } from '@testing-library/react';
import { Profiler } from 'react';
import type { LayoutChangeEvent, ViewProps } from 'react-native';
import { formElements } from '../native/elements';
import { card, drawForm, heading, press, settle, testStore, type } from '../testing/form';
import { questionnaire } from '../testing/questionnaire';
import { createWhoVaForm } from './createWhoVaForm';
import type { FormHost, WhoVaFormProps } from './types';

const interview = questionnaire({
  first: {
    name: { required: true },
    fever: { choices: ['yes', 'no'] },
    days: { control: 'integer', relevant: "${fever} = 'yes'", required: true, label: { en: 'How many days?' } },
  },
  second: { born: { control: 'date' }, story: { required: true } },
});

test('an interview from the first question to its end', async () => {
  const store = testStore();
  const onValidation = vi.fn();
  const onComplete = vi.fn();
  await drawForm(interview, { draftStore: store, onValidation, onComplete });
  await press('Next');
  expect(onValidation.mock.lastCall?.[0]).toMatchObject([{ question: 'name', code: 'required' }]);
  expect(screen.getByRole('alert').textContent).toBe('This question is required.');
  expect([heading(), store.written.length]).toEqual(['first', 1]);

  type('name', 'Asha');
  expect(screen.queryByRole('alert')).toBeNull();
  expect(card('days')).toBeNull();
  await press('question-fever-choice-yes');
  type('days', '3');
  await press('Next');
  expect(heading()).toBe('second');
  await press('Back');
  expect(heading()).toBe('first');
  await press('Next');

  await press('Complete');
  expect(screen.getByTestId('problems-dialog').textContent).toContain('second › story');
  await press('problems-close');
  type('story', 'Fever');
  await press('Complete');
  expect(onComplete).toHaveBeenCalledTimes(1);
  expect(onComplete.mock.lastCall?.[0]).toMatchObject({ valid: true, data: { name: 'Asha', days: 3, story: 'Fever' } });
  expect(store.written.at(-1)?.data).toEqual(onComplete.mock.lastCall?.[0].data);
});

test('"Complete" takes no hidden answer away: another one may be missing, or the host may refuse the end', async () => {
  const initialData = { fever: 'no', days: 3, story: 'Fever' };
  const store = testStore();
  const onComplete = vi.fn();
  const { goToSection } = await drawForm(interview, { initialData, draftStore: store, onComplete });
  await goToSection('second');
  await press('Complete');
  expect(store.written.at(-1)?.data).toMatchObject(initialData);
  await press('problems-close');
  await goToSection('first');
  type('name', 'Asha');
  await goToSection('second');
  await press('Complete');
  expect(onComplete.mock.lastCall?.[0].data).not.toHaveProperty('days');
  expect(store.written.at(-1)?.data).toMatchObject(initialData);
});

test('an answer goes on being typed while the page scrolls', async () => {
  await drawForm(interview);
  const field = screen.getAllByRole('textbox')[0];
  act(() => field?.focus());
  for (let node = field?.parentElement; node; node = node.parentElement) fireEvent.scroll(node);
  expect(document.activeElement).toBe(field);
});

test('an unfinished date holds the page, whatever the other answers are', async () => {
  const onValidation = vi.fn();
  await drawForm(interview, { onValidation, initialData: { name: 'Asha', story: 'Fever' } });
  await press('Next');
  for (const [part, text] of Object.entries({ day: '31', month: '02', year: '2020' })) type(`born-${part}`, text);
  await press('Complete');
  expect(onValidation.mock.lastCall?.[0]).toMatchObject([{ question: 'born', code: 'type' }]);
  expect(screen.getByTestId('problem-born')).toBeTruthy();
});

test('whoever has begun to type elsewhere is not taken to a question', async () => {
  vi.useFakeTimers();
  const serverProblems = [{ question: 'story', message: 'Too short' }];
  const { controller } = await drawForm(interview, { serverProblems, initialData: { story: 'x', fever: 'no' } });
  act(() => controller().showProblems());
  await settle();
  await press('problem-go-story');
  const day = screen.getByTestId('question-born-day');
  act(() => day.focus());
  await act(() => vi.advanceTimersByTimeAsync(200));
  expect(document.activeElement).toBe(day);
});

test('the way to a problem leads to its question, or to the one that hides it', async () => {
  vi.useFakeTimers();
  const serverProblems = [{ question: 'story', message: 'Too short' }, { message: 'Case is closed' }];
  const onProblemsChange = vi.fn();
  const { controller, session } = await drawForm(interview, {
    serverProblems,
    onProblemsChange,
    initialData: { story: 'x', fever: 'no' },
  });
  act(() => controller().showProblems());
  await settle();
  expect(screen.getByRole('heading', { name: 'Problems to fix (3)' })).toBeTruthy();
  expect(screen.queryByTestId('problem-go-general')).toBeNull();
  await press('problem-go-story');
  expect([heading(), screen.queryByTestId('problems-dialog')]).toEqual(['second', null]);
  await act(() => vi.advanceTimersByTimeAsync(200));
  expect(document.activeElement).toBe(screen.getByTestId('question-story'));
  type('story', 'longer');
  await settle();
  expect(onProblemsChange.mock.lastCall).toEqual([2]);

  act(() => expect(controller().goToQuestion('days')).toMatchObject({ status: 'hidden', question: 'fever' }));
  expect([heading(), screen.getByTestId('focus-notice').textContent]).toEqual([
    'first',
    expect.stringContaining('fever'),
  ]);
  await act(() => vi.advanceTimersByTimeAsync(11_000));
  expect(screen.queryByTestId('focus-notice')).toBeNull();
  expect(controller().goToQuestion('nobody')).toEqual({ status: 'unavailable', requested: 'nobody' });
  expect(session.data.story).toBe('longer');
});

test('an answer that the questionnaire cannot check is refused with its reason, and the interview goes on', async () => {
  const { session } = await drawForm(
    questionnaire({ first: { weight: { constraint: 'moon-phase(.) = 1' }, name: {} }, second: { story: {} } }),
  );
  type('weight', '3');
  expect([session.data.weight, screen.getByRole('alert').textContent]).toEqual([
    undefined,
    expect.stringContaining('moon-phase'),
  ]);
  await press('Next');
  expect(heading()).toBe('second');
});

const formWidth = (width: number) => {
  const measured = vi.spyOn(HTMLElement.prototype, 'getBoundingClientRect').mockReturnValue({ width } as DOMRect);
  onTestFinished(() => measured.mockRestore());
};

test.each<[width: number, header: boolean]>([
  [411, true],
  [899, true],
  [900, false],
])('at %i points the sections stand above the page: %s', async (width, header) => {
  formWidth(width);
  await drawForm(interview);
  expect(screen.queryByTestId('section-progress') !== null).toBe(header);
  expect(screen.queryByTestId('section-rail') !== null).toBe(!header);
});

test('a long way is told as what is done and what is not, wherever the interviewer stands', async () => {
  formWidth(411);
  const sections = Array.from({ length: 9 }, (_, index) => [`s${index}`, { [`q${index}`]: {} }]);
  await drawForm(questionnaire(Object.fromEntries(sections)), { initialData: { q0: 'yes', q8: 'yes' } });
  expect(screen.getByTestId('section-progress').textContent).toBe('2 done✓7 left');
});

test('the list beside a wide page scrolls to the section that opens', async () => {
  const measured = vi.spyOn(HTMLElement.prototype, 'getBoundingClientRect');
  onTestFinished(() => measured.mockRestore());
  measured.mockImplementation(function (this: Element) {
    return { width: 1200, top: this.getAttribute('aria-label') === '2. second' ? 500 : 0 } as DOMRect;
  });
  const { goToSection } = await drawForm(interview);
  const rail = screen.getByTestId('section-rail');
  expect(rail.scrollTop).toBe(0);
  await goToSection('second');
  expect(rail.scrollTop).toBeGreaterThan(500);
});

const layouts = new Set<ViewProps['onLayout']>();
const Measured = ({ onLayout, ...props }: ViewProps) => {
  layouts.add(onLayout);
  return <formElements.View {...props} onLayout={onLayout} />;
};

test('turning the device keeps what is being recorded and typed', async () => {
  const turnTo = (width: number) =>
    act(async () => {
      for (const notify of [...layouts])
        notify?.({ nativeEvent: { layout: { x: 0, y: 0, width, height: 9 } } } as LayoutChangeEvent);
    });
  const cancel = vi.fn(async () => {});
  const platform = { startAudioRecording: async () => ({ stop: async () => null, cancel }) };
  const spoken = questionnaire({ first: { name: {}, story: { control: 'audio', dataType: 'attachment' } } });
  formWidth(1280);
  await drawForm(spoken, { platform }, createWhoVaForm({ ...formElements, View: Measured }));
  await press('Record audio');
  const field = screen.getByTestId('question-name');
  act(() => field.focus());
  for (const [width, bar] of [
    [800, 'section-progress'],
    [1280, 'section-rail'],
  ] as const) {
    await turnTo(width);
    screen.getByTestId(bar);
    screen.getByRole('button', { name: 'Stop and save recording' });
    expect([document.activeElement === field, cancel.mock.calls.length]).toEqual([true, 0]);
  }
});

const PlainForm = createWhoVaForm(formElements);
/** How many cards the page had after each rendering. */
const cardCounts: number[] = [];
const CountedForm = (props: WhoVaFormProps) => (
  <Profiler id="form" onRender={() => cardCounts.push(screen.queryAllByTestId(/^question-card-/).length)}>
    <PlainForm {...props} />
  </Profiler>
);

describe('a long section', () => {
  const names = Array.from({ length: 40 }, (_, index) => `q${index}`);
  const long = questionnaire({
    first: {
      ...Object.fromEntries(names.map((name) => [name, { choices: ['yes', 'no'], required: name === 'q20' }])),
      follow: { relevant: "${q0} = 'yes'" },
      last: {},
    },
    second: { story: {} },
  });
  const cards = () => screen.getAllByTestId(/^question-card-/).length;
  const nextFrame = () => act(async () => void vi.advanceTimersToNextFrame());
  beforeEach(() => void vi.useFakeTimers());

  test('mounts in batches no larger than the first, with its choices in their grid at once', async () => {
    formWidth(411);
    await drawForm(long, {}, CountedForm);
    expect(screen.getByTestId('question-q0-choices').dataset.columns).toBe('2');
    const first = cards();
    expect(card('last')).toBeNull();
    await nextFrame();
    expect(card('last')).not.toBeNull();
    const steps = cardCounts.map((count, index) => count - (cardCounts[index - 1] ?? 0));
    expect(Math.max(...steps)).toBe(first);
    const last = card('last');
    await press('question-q0-choice-yes');
    expect([card('follow') !== null, card('last') === last]).toEqual([true, true]);
  });

  test('mounts a question that the form leads to without waiting for its batch', async () => {
    const { controller } = await drawForm(long);
    expect(card('q20')).toBeNull();
    await press('Next');
    expect([card('q20')?.textContent, card('last')]).toEqual([expect.stringContaining('required'), null]);
    act(() => void controller().goToQuestion('last'));
    expect(card('last')).not.toBeNull();
  });
});

test('a page that has nothing to ask says so', async () => {
  const { session } = await drawForm(
    questionnaire({
      first: { intro: { control: 'note' }, injury: { relevant: "${alive} = 'yes'" } },
      second: { alive: { choices: ['yes', 'no'] } },
    }),
  );
  expect(screen.getByTestId('section-empty').textContent).toContain('No questions on this page');
  act(() => session.setAnswer('alive', 'yes'));
  expect(screen.queryByTestId('section-empty')).toBeNull();
});

test('the drawer leads to any section and gives the focus back', async () => {
  const store = testStore();
  formWidth(411);
  await drawForm(interview, { draftStore: store });
  const toggle = screen.getByTestId('section-drawer-toggle');
  await press('section-drawer-toggle');
  expect(document.activeElement).toBe(screen.getByTestId('section-drawer-close'));
  fireEvent.keyDown(screen.getByTestId('section-drawer'), { key: 'Escape' });
  expect(screen.queryByTestId('section-drawer')).toBeNull();
  expect(document.activeElement === toggle).toBe(true);
  const choose = async (name: string) => {
    await press('section-drawer-toggle');
    fireEvent.click(within(screen.getByTestId('section-drawer')).getByRole('button', { name }));
    await settle();
  };
  await choose('1. first');
  expect([store.written.length, screen.queryByTestId('section-drawer')]).toEqual([0, null]);
  await choose('2. second');
  expect([heading(), store.written.length, screen.queryByTestId('section-drawer')]).toEqual(['second', 1, null]);
});

test('an answer re-renders its own question and those that speak of it', async () => {
  const drawn: string[] = [];
  const noting: FormHost['Text'] = (props) => {
    if (props.testID?.startsWith('question-code-')) drawn.push(props.testID.slice('question-code-'.length));
    return <formElements.Text {...props} />;
  };
  const coded = questionnaire({
    first: {
      name: { label: { en: '(Q1) Name' } },
      village: { label: { en: '(Q2) Village' } },
      fever: { label: { en: '(Q3) Did ${name} have fever?' } },
    },
  });
  await drawForm(coded, {}, createWhoVaForm({ ...formElements, Text: noting }));
  drawn.length = 0;
  type('name', 'Asha');
  await settle();
  expect(drawn).toEqual(['name', 'fever']);
  expect(card('fever')?.textContent).toContain('Did Asha have fever?');
});

const instruction = `[${'Ask the family to bring every paper that they have. '.repeat(3)}]`;
const prompts = questionnaire({
  first: {
    unit: { label: { en: instruction, hi: '[कागज़]' } },
    days: { label: { en: instruction } },
    child: { label: { en: '(Id1) [How old]:', hi: '(Id1) [उम्र]:' }, required: true },
  },
  second: { last: {} },
});

test.each<[string, WhoVaFormProps, Record<string, string>]>([
  ['plain', {}, { unit: 'Interviewer', days: 'Interviewer', child: 'Id1How old:' }],
  ['condensed', { condensePrompts: true }, { unit: 'Interviewer', days: '', child: 'Id1How old:' }],
  ['in Hindi', { locale: 'hi', showEnglish: true }, { unit: 'कागज़', child: 'उम्र:\u00a0*How old:' }],
])('prompts %s', async (_, props, expected) => {
  await drawForm(prompts, props);
  for (const [question, text] of Object.entries(expected)) {
    const shown = card(question)?.textContent;
    if (text === '') expect(shown).toBe('');
    else expect(shown).toContain(text);
  }
});

test('a long instruction is folded once it has been seen', async () => {
  await drawForm(prompts, { condensePrompts: true }, createWhoVaForm(formElements));
  const prompt = () => screen.getByRole('button', { name: /^Interviewer instruction: Ask/ });
  expect(prompt().getAttribute('aria-expanded')).toBe('true');
  await press('2. second');
  await press('1. first');
  expect(prompt().getAttribute('aria-expanded')).toBe('false');
  fireEvent.click(prompt());
  expect(prompt().getAttribute('aria-expanded')).toBe('true');
});

test('a form that cannot have its questionnaire says so', async () => {
  const onInstrumentError = vi.fn();
  const Form = createWhoVaForm(formElements, () => Promise.reject(new Error('offline')));
  render(<Form onInstrumentError={onInstrumentError} />);
  expect(screen.getByText('Loading questionnaire…')).toBeTruthy();
  await settle();
  expect(screen.getByRole('alert').textContent).toBe('The questionnaire could not be loaded.');
  expect(onInstrumentError).toHaveBeenCalledTimes(1);
});
