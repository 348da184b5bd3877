/** What the form can tell the interviewer about an age or a language: suggestions, doubts and corrections. */
import type { UiMessages } from '../../engine/messages';
import { applyCalculations, relevanceTest } from '../../engine/rules';
import { isAnswerable } from '../../engine/session';
import { primaryLanguage } from '../../engine/translations';
import type { AnswerMap, AnswerValue, InstrumentDefinition } from '../../engine/types';
import { isEmpty } from '../../engine/values';
import {
  type AgeDerivation,
  type AgeUnit,
  ageDetail,
  ageRange,
  type BoundaryFix,
  boundaryFix,
  childUnit,
  type UnitWord,
  wholeUnits,
} from './age';

export const NARRATIVE = 'Id10476';
export const NARRATIVE_LANGUAGE = 'narr_language';

export interface AgeSuggestion {
  value: string | number;
  /**
   * "calculated" comes from two full dates, "estimate" from dates known to the month or year;
   * "suggested" marks the age group and the narrative's language. hintFor picks its wording by
   * this.
   */
  kind: 'calculated' | 'estimate' | 'suggested';
}

export interface Assist {
  /** The row is rendered again when it changes. */
  key: string;
  /**
   * Tells where the form's own entry came from, or the range of possible ages.
   */
  hint?: string;
  confirm?: { text: string; keep: string; use: string };
  fix?: { text: string; action: string };
}

export type AssistAction = 'fix' | 'keep' | 'use';

const CHILD_AGE = { days: 'age_child_days', months: 'age_child_months', years: 'age_child_years' } as const;

/** The unit that an age question counts in. */
const AGE_UNITS: Record<string, AgeUnit> = {
  age_neonate_days: 'days',
  age_child_days: 'days',
  age_child_months: 'months',
  age_child_years: 'years',
  age_adult: 'years',
};
const AGE_QUESTIONS: readonly string[] = Object.keys(AGE_UNITS);
/**
 * The questions for which boundaryFix can return a correction.
 */
const FIXABLE = ['age_child_days', 'age_child_years', 'age_neonate_days'];

const isUnit = (value: AnswerValue): value is AgeUnit => value === 'days' || value === 'months' || value === 'years';

type Suggest = (question: string, suggestion: AgeSuggestion) => void;

/**
 * The days are known exactly, so the age can be told in whichever unit the interviewer chose. At
 * 100 days the fitting unit is months with 3, but a chosen "days" puts 100 into age_child_days
 * instead.
 */
const suggestExact = (days: number, group: string, unitAnswer: AnswerValue, suggest: Suggest) => {
  const kind = 'calculated';
  if (group === 'neonate') suggest('age_neonate_days', { value: days, kind });
  else if (group === 'adult') suggest('age_adult', { value: wholeUnits(days, 'years'), kind });
  else {
    const fitting = childUnit(days);
    const unit = isUnit(unitAnswer) ? unitAnswer : fitting;
    suggest('age_child_unit', { value: fitting, kind });
    suggest(CHILD_AGE[unit], { value: wholeUnits(days, unit), kind });
  }
};

/**
 * An estimate holds in one unit only and is not converted, so the number is offered just while the
 * unit is unanswered or the same.
 */
const suggestEstimate = (group: string, unit: AgeUnit, value: number, unitAnswer: AnswerValue, suggest: Suggest) => {
  const kind = 'estimate';
  if (group === 'neonate') suggest('age_neonate_days', { value, kind });
  else if (group === 'adult') suggest('age_adult', { value, kind });
  else {
    suggest('age_child_unit', { value: unit, kind });
    if (isEmpty(unitAnswer) || unitAnswer === unit) suggest(CHILD_AGE[unit], { value, kind });
  }
};

/** The suggestions for the questions that are asked, in the order in which they are filled in. */
export const suggestionsFor = (
  asked: ReadonlySet<string>,
  age: AgeDerivation | undefined,
  data: AnswerMap,
  language: string | undefined,
): Map<string, AgeSuggestion> => {
  // A Map keeps the order of insertion, which gives the filling order: group first, then the unit,
  // then the number that depends on it.
  const suggestions = new Map<string, AgeSuggestion>();
  // Questions that are not asked are dropped here, so the helpers can suggest without checking.
  const suggest: Suggest = (question, suggestion) => {
    if (asked.has(question)) suggestions.set(question, suggestion);
  };
  // Without a certain group no age question gets a suggestion; the language below does not depend
  // on it.
  if (age?.group) {
    const { group } = age;
    suggest('age_group', { value: group, kind: 'suggested' });
    if (age.precision === 'exact') suggestExact(age.days, group, data.age_child_unit, suggest);
    else if (age.precision === 'years') suggestEstimate(group, 'years', age.years, data.age_child_unit, suggest);
    else if (age.estimate) {
      suggestEstimate(group, age.estimate.unit, age.estimate.value, data.age_child_unit, suggest);
    }
  }
  if (language !== undefined) suggest(NARRATIVE_LANGUAGE, { value: language, kind: 'suggested' });
  return suggestions;
};

/**
 * Whether other answers would be hidden once these are cleared. An interview that is completed loses its hidden answers,
 * so a whole page could go with an age.
 */
export const hidesAnswers = (
  instrument: InstrumentDefinition,
  data: AnswerMap,
  cleared: readonly string[],
): boolean => {
  // Nothing to clear means nothing can become hidden, which saves both relevance tests.
  if (cleared.length === 0) return false;
  const left = Object.fromEntries(Object.entries(data).filter(([name]) => !cleared.includes(name)));
  const isShown = relevanceTest(instrument, data);
  // Calculations run again on the remaining answers first, since a calculated value may rest on a
  // cleared one and in turn decide what is shown.
  const staysShown = relevanceTest(instrument, applyCalculations(instrument, left));
  // Counts just answers that go from shown to hidden. The cleared ones are empty in the remaining
  // data, and those hidden beforehand fail isShown, so neither raises the alarm.
  return instrument.questions.some(
    (question) => isAnswerable(question) && !isEmpty(left[question.name]) && isShown(question) && !staysShown(question),
  );
};

/**
 * The global flag matters: with it, match returns every hit and its length is the number of
 * characters; without it the length would be 1 for any amount of text.
 */
const LANGUAGE_OF_SCRIPT: readonly [language: string, letters: RegExp][] = [
  ['hindi', /[\u0900-\u097f]/g],
  ['bangla', /[\u0980-\u09ff]/g],
  ['kannada', /[\u0c80-\u0cff]/g],
  ['malayalam', /[\u0d00-\u0d7f]/g],
  ['english', /[A-Za-z\u00c0-\u024f]/g],
];
/**
 * Marathi appears here alone because it shares the Devanagari script with Hindi: once such a text
 * is written, narrativeLanguage answers "hindi" even for the locale "mr".
 */
const LANGUAGE_OF_LOCALE: Record<string, string> = {
  en: 'english',
  hi: 'hindi',
  mr: 'marathi',
  kn: 'kannada',
  ml: 'malayalam',
  bn: 'bangla',
};

/** The language of the narrative by its script or, before anything is written, by the form's locale. */
export const narrativeLanguage = (narrative: AnswerValue, locale: string): string | undefined => {
  const text = typeof narrative === 'string' ? narrative.trim() : '';
  if (text === '') return LANGUAGE_OF_LOCALE[primaryLanguage(locale)];
  const [first, second] = LANGUAGE_OF_SCRIPT.map(([language, letters]) => ({
    language,
    count: text.match(letters)?.length ?? 0,
  })).sort((a, b) => b.count - a.count);
  // The leading script must be strictly ahead. A tie gives undefined, and so does text without
  // letters of these scripts, where the counts are all 0.
  return first && first.count > (second?.count ?? 0) ? first.language : undefined;
};

const unitWordIn =
  (messages: UiMessages): UnitWord =>
  (unit, count) => {
    const [one, many] =
      unit === 'days'
        ? [messages.unitDay, messages.unitDays]
        : unit === 'months'
          ? [messages.unitMonth, messages.unitMonths]
          : [messages.unitYear, messages.unitYears];
    return `${count} ${count === 1 ? one : many}`;
  };

/**
 * An estimate has two wordings: one for ages from bare years, the other for ages from dates known
 * to the month.
 */
const hintFor = ({ kind }: AgeSuggestion, age: AgeDerivation, messages: UiMessages): string => {
  if (kind === 'calculated') return messages.assistCalculated;
  if (kind === 'suggested') return messages.assistSuggested;
  return age.precision === 'years' ? messages.assistEstimate : messages.assistEstimatedFromDates;
};

/**
 * Some messages are plain text, others are functions that put the count into it.
 */
const fixText = ({ messageKey, count }: BoundaryFix, messages: UiMessages): string => {
  const message = messages[messageKey];
  return typeof message === 'string' ? message : message(count);
};

/**
 * Numbers may differ by one: 13 against a suggested 14 raises no doubt. Anything else, such as a
 * group or unit, must be identical.
 */
const agree = (answer: AnswerValue, suggested: string | number) =>
  typeof answer === 'number' && typeof suggested === 'number'
    ? Math.abs(answer - suggested) <= 1
    : answer === suggested;

interface AssistMemory {
  /** By question, what the form itself last wrote there. */
  applied: ReadonlyMap<string, AnswerValue>;
  /** By question, the suggestion against which the interviewer kept another answer. */
  kept: ReadonlyMap<string, string>;
}

interface AssistContext extends AssistMemory {
  asked: ReadonlySet<string>;
  age: AgeDerivation | undefined;
  suggestions: ReadonlyMap<string, AgeSuggestion>;
  data: AnswerMap;
  messages: UiMessages;
  choiceLabelOf: (question: string, value: AnswerValue) => string;
}

/**
 * Decides between three outcomes for an answered question: a hint on where the value came from, a
 * question whether to keep a differing answer, or nothing.
 */
const assistForAnswer = (
  question: string,
  suggestion: AgeSuggestion,
  age: AgeDerivation,
  { data, applied, kept, messages, choiceLabelOf }: AssistContext,
): Assist | undefined => {
  const answer = data[question];
  const { value, kind } = suggestion;
  if (isEmpty(answer)) return undefined;
  if (agree(answer, value)) {
    // The hint claims the value as the form's own, so it shows only while the answer equals what
    // the form last wrote. An answer one off from that agrees as well, but gets no hint.
    return answer === applied.get(question)
      ? { key: `hint:${kind}`, hint: hintFor(suggestion, age, messages) }
      : undefined;
  }
  // A kept answer is remembered together with the suggestion it was kept against, so changed dates
  // that lead to another value ask again. The unit is never questioned, as the interviewer may
  // count in another one.
  if (question === 'age_child_unit' || kept.get(question) === String(value)) return undefined;
  const unitWord = unitWordIn(messages);
  let suggested = unitWord(AGE_UNITS[question] ?? 'years', Number(value));
  let entered = String(answer);
  // The group is a choice, not a number, so both texts are replaced by choice labels, with the
  // derived age in brackets where there is one.
  if (question === 'age_group') {
    const detail = ageDetail(age, unitWord);
    suggested = `${choiceLabelOf(question, value)}${detail ? ` (${messages.assistAbout(detail)})` : ''}`;
    entered = choiceLabelOf(question, answer);
  }
  // The key holds both the suggestion and the answer, so a change in either renders the row again.
  return {
    key: `confirm:${value}:${String(answer)}`,
    confirm: {
      text: messages.assistMismatch(suggested, entered),
      keep: messages.assistKeep,
      use: messages.assistUseSuggestion,
    },
  };
};

/** The questions that tell the range of ages, where the dates leave the age itself open. */
const rangeQuestions = (age: AgeDerivation): readonly string[] => {
  // The age is already told by a calculated value or an estimate.
  if (age.precision === 'exact' || (age.precision === 'months' && age.estimate)) return [];
  if (!age.group) return ['age_group'];
  // A certain group from bare years still has a number of years to suggest. With month precision
  // no estimate exists at this point, so the range goes to the number questions.
  return age.precision === 'years' ? [] : AGE_QUESTIONS;
};

/**
 * Builds the rows in three steps: suggestions are compared with the answers, range hints fill rows
 * still without an assist, and corrections are added on top. The order matters, since a later step
 * looks at what the earlier ones left.
 */
export const assistsFor = (context: AssistContext): Map<string, Assist> => {
  const { asked, age, suggestions, data, messages } = context;
  const assists = new Map<string, Assist>();
  if (age) {
    for (const [question, suggestion] of suggestions) {
      // The language has no age to compare with, so it gets no assist here.
      if (question === NARRATIVE_LANGUAGE) continue;
      const assist = assistForAnswer(question, suggestion, age, context);
      if (assist) assists.set(question, assist);
    }
    const range = ageRange(age, unitWordIn(messages));
    if (range) {
      const hint = messages.assistRange(range.from, range.to);
      for (const question of rangeQuestions(age)) {
        if (asked.has(question) && !assists.has(question)) assists.set(question, { key: `range:${hint}`, hint });
      }
    }
  }
  // Corrections rest on the entered number alone, so they appear even when the dates give no age.
  for (const question of FIXABLE) {
    const fix = asked.has(question) ? boundaryFix(question, data[question]) : undefined;
    if (!fix) continue;
    const before = assists.get(question);
    // Keeps an earlier hint or confirmation beside the fix and joins the keys, so that a change in
    // either part shows. With nothing before it, 61 days give "|fix:fixToMonths:61".
    assists.set(question, {
      ...before,
      key: `${before?.key ?? ''}|fix:${fix.messageKey}:${fix.count}`,
      fix: { text: fixText(fix, messages), action: messages[fix.actionKey] },
    });
  }
  return assists;
};
