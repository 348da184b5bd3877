// Whole interviews: each story goes through the questionnaire once, and each case then puts its own names and dates in.
import {
  type AnswerMap,
  applyCalculations,
  type InstrumentDefinition,
  type QuestionRecord,
} from '@corvelle/quellform/surface';
import { plainAnswer, startInterview } from '@corvelle/quellform/testing';
import { createWhoVa2022Instrument } from '@corvelle/quellform/who2022';
import type { Project } from '../state';
import type { Story } from './stories';

/**
 * Answers shared by all stories; anything more specific in conduct() replaces them.
 */
const COMMON: AnswerMap = {
  Id10010a: 34,
  Id10002: 'low',
  Id10003: 'low',
  Id10007b: 41,
  Id10009: 'yes',
  Id10013: 'yes',
  Id10022: 'yes',
  Id10054: 'Riverside',
  Id10055: 'Riverside',
  Id10057: 'Riverside',
  Id10058: 'home',
  Id10367: 9,
  narr_language: 'english',
  Id10477: ['None'],
  Id10478: ['None'],
  Id10479: ['None'],
  Id10173_nc: ['no'],
  sa02: 'yes',
  sa09: 1,
  sa_tu13: 'hours',
  sa13: '1',
  sa14: '45',
  sa15: '50',
};

function ageAnswers({ years }: Story): AnswerMap {
  if (years >= 12) return { age_group: 'adult', age_adult: years, Id10008: 'family_member' };
  return { age_group: 'child', age_child_unit: 'years', age_child_years: years, Id10008: 'parent' };
}

const instruments = new Map<string, InstrumentDefinition>();
/**
 * Finished interviews by extensions and narrative. Two stories with the same narrative would share
 * one interview.
 */
const conducted = new Map<string, AnswerMap>();

export function instrumentOf({ extensions }: Project): InstrumentDefinition {
  // The key is the joined list, so projects with the same extensions in the same order share one
  // instrument.
  const instrument = instruments.get(extensions.join()) ?? createWhoVa2022Instrument(extensions);
  instruments.set(extensions.join(), instrument);
  return instrument;
}

function conduct(instrument: InstrumentDefinition, story: Story, particulars: AnswerMap): AnswerMap {
  // Later entries win: the story's own answers stand over its list of yes questions, then the
  // particulars, then the age, then COMMON.
  const told: AnswerMap = {
    ...COMMON,
    ...ageAnswers(story),
    Id10019: story.sex,
    ...particulars,
    ...Object.fromEntries(story.yes.split(' ').map((name) => [name, 'yes'])),
    ...story.answers,
  };
  // A required question that the story does not cover gets a plain answer; an optional one stays
  // empty.
  const answerOf = (question: QuestionRecord, answers: AnswerMap) =>
    told[question.name] ?? (question.required ? plainAnswer(question, answers) : undefined);
  return startInterview(instrument).finish(answerOf, { everything: true }).data;
}

/** `particulars` replace answers that the story's interview has; `additions` answer optional questions. */
export function answersOf(project: Project, story: Story, particulars: AnswerMap, additions: AnswerMap): AnswerMap {
  const instrument = instrumentOf(project);
  const key = `${project.extensions} ${story.narrative}`;
  // The first case to use a story conducts it with its own particulars; later cases reuse the
  // result.
  const common = conducted.get(key) ?? conduct(instrument, story, particulars);
  conducted.set(key, common);
  // Calculated answers are worked out again, because they may depend on the names and dates just
  // replaced.
  const own = applyCalculations(instrument, { ...common, ...particulars });
  // Only questions that the story's interview reached are kept, so a particular for any other
  // question drops out. The additions come after this filter and are not part of the calculations.
  return { ...Object.fromEntries(Object.keys(common).map((name) => [name, own[name]])), ...additions };
}
