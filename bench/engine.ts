/**
 * The questionnaire engine on the built-in WHO questionnaire: what an interviewer waits for between two answers,
 * when an interview opens and when it is checked before sending.
 */
import { performance } from 'node:perf_hooks';
import { compileInstrumentDefinition } from '../packages/quellform/src/engine/definition';
import { validateAnswer } from '../packages/quellform/src/engine/rules';
import type { InstrumentDefinition, QuestionRecord } from '../packages/quellform/src/engine/types';
import { plainAnswer, startInterview } from '../packages/quellform/src/testing/interview';
import { whoVa2022Instrument } from '../packages/quellform/src/who2022';
import { type Figure, middle } from './figure';

const ROUNDS = 30;

/**
 * `prepare` runs before the clock starts in each round, so moving to another page, for example,
 * does not count as part of an answer.
 */
function times(rounds: number, step: (round: number) => void, prepare?: (round: number) => void) {
  const taken: number[] = [];
  for (let round = 0; round < rounds; round++) {
    prepare?.(round);
    const begun = performance.now();
    step(round);
    taken.push(performance.now() - begun);
  }
  return middle(taken);
}

/** A woman with many complaints: nearly every question that can be asked about her has its answer. */
function longInterview() {
  const interview = startInterview(whoVa2022Instrument);
  // These answers are fixed and go ahead of the general rule below, which would otherwise say yes
  // wherever it can.
  const told = {
    Id10013: 'yes',
    Id10019: 'female',
    Id10020: 'yes',
    Id10021: '1990-03-01',
    Id10022: 'yes',
    Id10023_a: '2024-03-01',
    Id10051: 'yes',
    Id10077: 'no',
    Id10299: 'no',
    Id10305: 'no',
    Id10312: 'no',
    Id10313: 'yes',
  };
  // Says yes where the question offers it and its rules accept it beside the answers so far. Any
  // other question gets its plain answer.
  const yes = (question: QuestionRecord, answers: typeof interview.session.data) =>
    question.choices?.some(({ value }) => value === 'yes') && validateAnswer(question, 'yes', answers).length === 0
      ? 'yes'
      : plainAnswer(question, answers);
  // `??` passes on only when `told` has no entry for the question, so a fixed "no" stands.
  const { data } = interview.finish(
    (question, answers) => told[question.name as keyof typeof told] ?? yes(question, answers),
    { everything: true },
  );
  return { session: interview.session, answered: Object.keys(data).length };
}

export async function run(): Promise<Figure[]> {
  const { sections, questions } = whoVa2022Instrument;
  const whole = `${questions.length} questions in ${sections.length} sections`;
  // One copy for each round, made before the clock starts, so that no round can gain from work
  // kept for an object compiled earlier.
  const copies = Array.from({ length: ROUNDS }, () => structuredClone(whoVa2022Instrument) as InstrumentDefinition);
  const compiling = times(ROUNDS, (round) => compileInstrumentDefinition(copies[round] as InstrumentDefinition));

  const { session, answered } = longInterview();
  // Checks every question of the current page whenever the session reports a change, so that the
  // answers timed below carry this work as well.
  session.subscribe(({ data, questions: page }) => {
    for (const question of page) validateAnswer(question, data[question.name], data);
  });
  // On every page each choice is changed and changed back, as an interviewer corrects it.
  const changes = session.visibleSections().flatMap((section) =>
    session
      .currentQuestions(section)
      .filter(({ control }) => control === 'singleChoice')
      .flatMap(({ name, choices = [] }) =>
        [choices.at(-1)?.value, session.data[name]].map((value) => ({ section, name, value })),
      ),
  );
  // Starts over at the end of the list. Entries come in pairs: an even place sets the last choice,
  // and the odd place after it puts back the answer read before any change. With 400 entries,
  // round 401 is entry 1, which restores the first question.
  const change = (round: number) => changes[round % changes.length] as (typeof changes)[number];
  // Three passes over the list. Since its length is even, each pass ends with the original answers
  // in place. The section is opened in the untimed step, because the next change may be on another
  // page.
  const answering = times(
    changes.length * 3,
    (round) => session.setAnswer(change(round).name, change(round).value),
    (round) => session.goToSection(change(round).section.name),
  );
  // The dearest kind of answer: every calculation runs again.
  session.goToSection('signs_symptoms_final_illness');
  // Alternates between no and yes, so each round changes what the round before had set. A repeated
  // value might cost less. Of the 300 rounds, the last is number 299 and leaves yes.
  const calculating = times(ROUNDS * 10, (round) => session.setAnswer('Id10147', round % 2 ? 'yes' : 'no'));
  // Comes last, so it checks the long interview with its answers filled in. These 150 rounds put
  // the median at the 76th shortest time: floor(150 × 0.5) = 75, counted from 0.
  const checking = times(ROUNDS * 5, () => session.validate());
  const interview = `${answered} answers, ${whole}`;
  return [
    { name: 'Compile the questionnaire', size: whole, ...compiling, unit: 'ms', limit: 60 },
    { name: 'One answer', size: interview, ...answering, unit: 'ms', limit: 0.2 },
    {
      name: 'One that feeds a calculation, on the longest page',
      size: interview,
      ...calculating,
      unit: 'ms',
      limit: 0.2,
    },
    { name: 'Check a whole submission', size: interview, ...checking, unit: 'ms', limit: 10 },
  ];
}
