/**
 * Conducts an interview as an interviewer would, for tests and benchmarks: only a question that is asked can be
 * answered, and pages are left through "next".
 */
import { validateAnswer } from '../engine/rules';
import { createWhoVaSession, type SessionOptions } from '../engine/session';
import type { AnswerMap, AnswerValue, InstrumentDefinition, QuestionRecord, ValidationResult } from '../engine/types';

/** Dates and numbers that some question of an interview accepts when nothing in particular is to be told. */
const DATES = ['2024-05-20', '2024-01-01', '1990-01-01', '1950-01-01'];
const NUMBERS = [2, 1, 0, 20, 30, 60, 99, 3000];
const TEXTS = ['Asha', '12'];

/** What a family without a story answers: no, or the first thing that the question accepts. */
export function plainAnswer(question: QuestionRecord, answers: AnswerMap): AnswerValue {
  const choices = question.choices?.map(({ value }) => value) ?? [];
  const possible: Partial<Record<QuestionRecord['control'], readonly AnswerValue[]>> = {
    singleChoice: ['no', ...choices],
    multipleChoice: choices.map((value) => [value]),
    date: DATES,
    integer: NUMBERS,
    text: TEXTS,
    confirm: [true],
  };
  return possible[question.control]?.find((value) => validateAnswer(question, value, answers).length === 0);
}

export function startInterview(instrument: InstrumentDefinition, options: SessionOptions = {}) {
  const session = createWhoVaSession(instrument, options);
  const sectionsSeen = new Set(session.visibleSections().map(({ name }) => name));
  session.subscribe(({ visibleSections }) => {
    for (const { name } of visibleSections) sectionsSeen.add(name);
  });

  const isAsked = (name: string) => session.goToQuestion(name).status === 'shown';

  /** Answers what the page still asks, question by question, since each answer can bring up or hide others. */
  function fillPage(answerOf: typeof plainAnswer, everything: boolean): void {
    const passed = new Set<string>();
    const isOpen = (question: QuestionRecord) =>
      !passed.has(question.name) && session.data[question.name] === undefined && (everything || question.required);
    for (let open = session.currentQuestions().find(isOpen); open; open = session.currentQuestions().find(isOpen)) {
      passed.add(open.name);
      const value = open.control === 'note' ? undefined : answerOf(open, session.data);
      if (value !== undefined) session.setAnswer(open.name, value);
    }
  }

  return {
    session,
    /** Every section that was open at some moment of the interview. */
    sectionsSeen,

    answer(name: string, value: AnswerValue): void {
      if (!isAsked(name)) throw new Error(`${name} is not asked, so it can't be answered`);
      session.setAnswer(name, value);
      const [problem] = session.issues.filter((issue) => issue.question === name);
      if (problem) throw new Error(problem.message);
    },
    expects(...names: string[]): void {
      const missing = names.filter((name) => !isAsked(name));
      if (missing.length > 0) throw new Error(`Not asked: ${missing.join(', ')}`);
    },
    skips(...names: string[]): void {
      const asked = names.filter(isAsked);
      if (asked.length > 0) throw new Error(`Asked: ${asked.join(', ')}`);
    },
    /** Goes through all pages to the end, answering what is still open, and returns the submission. */
    finish(answerOf = plainAnswer, { everything = false } = {}): ValidationResult {
      session.goToSection(session.visibleSections()[0]?.name ?? '');
      for (;;) {
        fillPage(answerOf, everything);
        const step = session.next();
        if (step.status === 'completed') return step.result;
        if (step.status === 'blocked') {
          const problems = step.issues.map(({ message }) => message).join('\n');
          throw new Error(`Stopped in ${session.currentSection().name}:\n${problems}`);
        }
      }
    },
  };
}
