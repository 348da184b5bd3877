/*
 * Plays through made-up interviews to show that each question of the WHO 2022 instrument can be
 * reached and answered. A run walks the questions in their listed order and draws a random answer
 * from the candidates that validation accepts. The answers gather in one map, on which the
 * relevance of later questions and the calculations depend. The test strikes the names it has seen
 * off two sets and expects both to be empty after at most 600 runs.
 */
import { applyCalculations, updateCalculations } from '../engine/calculations';
import { isQuestionRelevantWithCalculatedData, validateAnswer } from '../engine/rules';
import type { AnswerMap, AnswerValue, QuestionRecord } from '../engine/types';
import { whoVa2022Instrument } from './index';

/** The same numbers from 0 to 1 on every run. */
function seeded(seed: number) {
  let state = seed;
  return () => {
    // The product is kept to 32 bits and made unsigned, so that the division gives at least 0 and
    // less than 1.
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return state / 2 ** 32;
  };
}

/**
 * Months count from 0: offset 0 is 1 June 2024, and -3 is 29 May.
 */
const day = (offset: number) => new Date(Date.UTC(2024, 5, 1) + offset * 86_400_000).toISOString().slice(0, 10);

/** Everything worth trying as an answer; those that the question refuses are passed over. */
function candidates(question: QuestionRecord): AnswerValue[] {
  if (question.control === 'singleChoice') return question.choices?.map((choice) => choice.value) ?? [];
  if (question.control === 'multipleChoice') return question.choices?.map((choice) => [choice.value]) ?? [];
  if (question.control === 'date') return [0, -3, -20, -200, -400, -3000, -9000, -25000].map(day);
  if (question.dataType === 'number') return [0, 1, 3, 5, 8, 13, 28, 30, 40, 88, 99, 450, 3200];
  if (question.control === 'text') return ['Asha', '12', 'a.devi@abdm', '12-3456-7890-1234'];
  if (question.control === 'confirm') return [true];
  return question.dataType === 'attachment' ? [{ uri: 'file:///page' }] : [];
}

const asked = whoVa2022Instrument.questions.filter(({ control }) => control !== 'system' && control !== 'calculated');

/** The questions that one made-up interview shows, and those of them that took an answer. */
function interview(random: () => number) {
  const shown: string[] = [];
  const answered: string[] = [];
  const answers: AnswerMap = applyCalculations(whoVa2022Instrument, {});
  for (const question of asked) {
    if (!isQuestionRelevantWithCalculatedData(whoVa2022Instrument, question, answers)) continue;
    shown.push(question.name);
    const possible = candidates(question).filter((value) => !validateAnswer(question, value, answers).length);
    // With no candidate left the index is 0 and the value undefined: the question then counts as
    // shown but not as answered.
    const value = possible[Math.floor(random() * possible.length)];
    if (value === undefined) continue;
    answered.push(question.name);
    answers[question.name] = value;
    // Must come before the next question, whose relevance may rest on a calculated value.
    updateCalculations(whoVa2022Instrument, answers, question.name);
  }
  return { shown, answered };
}

test('every question is asked about some deceased person, and takes an answer', () => {
  const random = seeded(18);
  const neverShown = new Set(asked.map(({ name }) => name));
  const neverAnswered = new Set(asked.filter(({ control }) => control !== 'note').map(({ name }) => name));
  for (let run = 0; run < 600 && neverShown.size + neverAnswered.size > 0; run++) {
    const { shown, answered } = interview(random);
    for (const name of shown) neverShown.delete(name);
    for (const name of answered) neverAnswered.delete(name);
  }
  expect({ shown: [...neverShown], answered: [...neverAnswered] }).toEqual({ shown: [], answered: [] });
});
