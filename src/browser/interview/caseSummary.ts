// The line about the deceased that stays in view during an interview.
import { t } from '../../language/i18n';
import { sexLabel } from '../../language/sexLabel';
import { type Day, daysBetween, readDay } from '../../lib/dates';
import type { Answers } from '../../model/draft';

export interface StripPrefill {
  deceased?: object | undefined;
  answers?: Answers | undefined;
}

const AGE_ANSWERS = ['ageInYears', 'ageInYears2', 'age_adult', 'age_child_years'];
const BIRTH_ANSWERS = ['Id10021', 'dob_known', 'dob_type', 'dob_month_year', 'dob_year'];
const SUMMARY_ANSWERS = ['Id10017', 'Id10018', 'Id10019', 'Id10023', ...AGE_ANSWERS, ...BIRTH_ANSWERS];
const MISSING = '—';
const NO_BREAK = '\u00a0';

/** The answers that the summary shows; `held` itself while none of them has changed, so that nothing renders. */
export function summaryAnswers(answers: Answers, held?: Answers): Answers {
  if (held && SUMMARY_ANSWERS.every((name) => held[name] === answers[name])) return held;
  return Object.fromEntries(
    SUMMARY_ANSWERS.flatMap((name) => (answers[name] === undefined ? [] : [[name, answers[name]]])),
  );
}

const cleaned = (value: unknown): string | undefined => String(value ?? '').trim() || undefined;
const first = (...values: unknown[]) => values.map(cleaned).find(Boolean);
const spaced = (...values: unknown[]) => cleaned(values.map(cleaned).filter(Boolean).join(' '));
const firstNumber = (...values: unknown[]) => values.map(cleaned).find((text) => text && Number.isFinite(Number(text)));
const detailsOf = (prefill: StripPrefill | null | undefined) => (prefill?.deceased ?? {}) as Record<string, unknown>;

/** From a text that begins with a year and a month; the first of the month without a day. */
function leadingDay(value: unknown): Day | undefined {
  const [, year, month, day = 1] = /^(\d{4})-(\d{2})(?:-(\d{2}))?/.exec(cleaned(value) ?? '') ?? [];
  return year ? { year: Number(year), month: Number(month), day: Number(day) } : undefined;
}

const fullMonths = (from: Day, to: Day) =>
  (to.year - from.year) * 12 + to.month - from.month - Number(to.day < from.day);

function yearsText(birth: Day | undefined, death: Day | undefined, mark = ''): string | undefined {
  const years = birth && death ? Math.floor(fullMonths(birth, death) / 12) : -1;
  return years >= 0 ? `${mark}${years}` : undefined;
}

function ageInYears(deceased: Record<string, unknown>, answers: Answers, death: Day | undefined): string | undefined {
  const answered = firstNumber(...AGE_ANSWERS.map((name) => answers[name]));
  if (answered) return answered;
  if (answers.dob_known !== 'yes' || !death) {
    const birth = readDay(first(deceased.date_of_birth, deceased.dateOfBirth) ?? '');
    return firstNumber(deceased.age_years, deceased.ageInYears) ?? yearsText(birth, death);
  }
  if (answers.dob_type === 'exact') return yearsText(readDay(cleaned(answers.Id10021) ?? ''), death);
  if (answers.dob_type === 'month_year') {
    const month = leadingDay(answers.dob_month_year);
    return yearsText(month && { ...month, day: 1 }, death, '~');
  }
  const year = answers.dob_type === 'year' && /^\d{4}/.exec(cleaned(answers.dob_year) ?? '')?.[0];
  return year ? yearsText({ year: Number(year), month: 1, day: 1 }, death, '~') : undefined;
}

export function formatLiveCaseSummary(prefill: StripPrefill | null | undefined, live?: Answers): string[] {
  const deceased = detailsOf(prefill);
  const answers = { ...prefill?.answers, ...live };
  const name = first(
    spaced(answers.Id10017, answers.Id10018),
    deceased.name,
    spaced(deceased.givenNames, deceased.surname),
  );
  const died = first(answers.Id10023, deceased.date_of_death, deceased.dateOfDeath);
  const age = ageInYears(deceased, answers, readDay(died ?? ''));
  const sex = first(answers.Id10019, deceased.sex)?.replace(/^./, (letter) => letter.toUpperCase());
  const informant = first(deceased.informant_name, deceased.informantName);
  return [
    name ?? MISSING,
    `DOD: ${died ?? MISSING}`,
    `Age: ${age ? `${age} yr` : MISSING}`,
    `Sex: ${sex ?? MISSING}`,
    informant && `Informant: ${informant}`,
    first(deceased.informant_phone, deceased.informantPhone),
    cleaned(deceased.address),
  ].filter((part) => part !== undefined);
}

/**
 * What the registration says otherwise than the answers do, of name, date of death, age and sex. It may have been corrected
 * since the interview was begun, which nothing here would tell from an answer of the family's.
 */
export function registeredOtherwise(prefill: StripPrefill | null | undefined, live?: Answers): string[] {
  const shown = formatLiveCaseSummary(prefill, live);
  const [name = '', died = '', age = '', sex = ''] = formatLiveCaseSummary(prefill);
  const deceased = detailsOf(prefill);
  // Ages are rounded in more than one way.
  const isSameBirth = first(live?.Id10021) === first(deceased.date_of_birth, deceased.dateOfBirth, MISSING);
  const registered = [name, died, isSameBirth ? '' : age, sex];
  return registered.filter((part, at) => part && part !== shown[at] && !part.endsWith(MISSING));
}

function compactAge(deceased: Record<string, unknown>, answers: Answers): [number | string, string] | undefined {
  const death = leadingDay(deceased.dateOfDeath);
  const birth = leadingDay(deceased.dateOfBirth) ?? leadingDay(answers.dob_month_year);
  const birthYear = leadingDay(answers.dob_year);
  if (death && birth) {
    const months = fullMonths(birth, death);
    if (months >= 12) return [Math.floor(months / 12), 'y'];
    if (months >= 0) return months > 0 ? [months, 'm'] : [daysBetween(birth, death), 'd'];
  } else if (death && birthYear) {
    return [Math.max(0, death.year - birthYear.year), 'y'];
  }
  const years = firstNumber(deceased.ageInYears, answers.age_child_unit === 'years' ? answers.age_child_years : '');
  return years ? [years, 'y'] : undefined;
}

export function caseStripParts(prefill: StripPrefill | null | undefined): string[] {
  if (!prefill?.deceased) return [];
  const deceased = detailsOf(prefill);
  const date = cleaned(deceased.dateOfDeath);
  return [
    spaced(deceased.givenNames, deceased.surname),
    compactAge(deceased, prefill.answers ?? {})?.join(NO_BREAK),
    sexLabel(cleaned(deceased.sex)),
    date && t('interviewCaseDied', { date }).replaceAll(' ', NO_BREAK),
  ].filter((part): part is string => Boolean(part));
}
