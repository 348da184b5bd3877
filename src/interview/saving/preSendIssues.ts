// What the questionnaire's own validation does not ask of a finished interview: that consent and outcome agree, and that
// somebody can tell later whose death it was, or which house was visited.
import { isRealDay } from '../../lib/dates';
import type { Answers, AnswerValue } from '../../model/draft';
import { correctedNow } from '../../server/phoneClock';
import { localToday } from '../../store/cases/registrationRules';

export interface PreSendIssue {
  /** A text key. */
  message: 'preVisitNoteMissing' | 'preOutcomeConflictsConsent' | 'preConsentUnanswered' | 'preIdentityMissing';
  /** The questions it is about. */
  fields: string[];
}

export interface PreSendOptions {
  /** The verdict of the questionnaire's validation. */
  valid: boolean;
  /** The interview belongs to no registered death, neither on the server nor waiting on this phone. */
  direct: boolean;
  today?: Date | undefined;
}

const SEXES = ['male', 'female', 'undetermined', 'unknown'];
const EARLIEST_YEAR_OF_DEATH = 1900;
const DATE_LENGTH = 'yyyy-mm-dd'.length;

const textOf = (answer: AnswerValue): string => (answer === undefined || answer === null ? '' : String(answer).trim());

/** Only the first ten characters count. */
function validPastDate(text: string, today: Date): boolean {
  const day = text.slice(0, DATE_LENGTH);
  return isRealDay(day) && day <= localToday(today);
}

function dateOfDeathFields(answer: (name: string) => string, today: Date): string[] {
  const dateKnown = answer('Id10022') === 'yes';
  const asked = answer('Id10020') === 'yes' ? 'Id10023_a' : 'Id10023_b';
  const date = answer('Id10023') || (dateKnown ? answer(asked) : '');
  if (validPastDate(date, today)) return [];
  if (dateKnown) return ['Id10022', 'Id10023_a', 'Id10023_b'];
  const year = /^\d{4}/.exec(answer('Id10024'))?.[0];
  const accepted = year && Number(year) >= EARLIEST_YEAR_OF_DEATH && Number(year) <= today.getFullYear();
  return accepted ? [] : ['Id10022', 'Id10024'];
}

/** Whatever is listed here keeps the interview from being completed. */
export function preSendIssues(
  answers: Answers,
  { valid, direct, today = correctedNow() }: PreSendOptions,
): PreSendIssue[] {
  const answer = (name: string) => textOf(answers[name]);
  const consent = answer('Id10013').toLowerCase();

  if (consent === 'no') {
    if (!direct) return [];
    const visitDate = answer('visit_date');
    const fields = [
      ...(answer('visit_address') ? [] : ['visit_address']),
      ...(visitDate.length === DATE_LENGTH && validPastDate(visitDate, today) ? [] : ['visit_date']),
    ];
    return fields.length > 0 ? [{ message: 'preVisitNoteMissing', fields }] : [];
  }

  const issues: PreSendIssue[] = [];
  if (consent === 'yes' && answer('interview_outcome') === 'refused') {
    issues.push({ message: 'preOutcomeConflictsConsent', fields: ['Id10013', 'interview_outcome'] });
  }
  if (valid && !consent) issues.push({ message: 'preConsentUnanswered', fields: ['Id10013'] });
  if (direct) {
    const fields = [
      ...(answer('Id10017') || answer('Id10018') ? [] : ['Id10017', 'Id10018']),
      ...(SEXES.includes(answer('Id10019')) ? [] : ['Id10019']),
      ...dateOfDeathFields(answer, today),
    ];
    if (fields.length > 0) issues.push({ message: 'preIdentityMissing', fields });
  }
  return issues;
}
