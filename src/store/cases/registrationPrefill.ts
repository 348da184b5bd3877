// What a registration already tells the interview about the deceased, the respondent and the interviewer.
import type { CaseDetail, RegistrationFields } from '../../model/cases';
import type { Answers, InterviewPrefill, RegisteredDeceased } from '../../model/draft';
import { interviewerNameFromAccount } from '../drafts/interviewerRecall';

/**
 * Inclusive: 12 already counts as adult, and 11 is the last child age.
 */
const ADULT_AGE = 12;
/**
 * Exclusive: 119 is the last age that sets answers. `validateRegistration` accepts up to 125, so a
 * registered age of 120 to 125 is valid but prefills no age question.
 */
const AGE_LIMIT = 120;

/** The interview's own age questions; ages that they do not take set nothing. */
function answersFromAge(age: number): Answers {
  // The integer test also stops NaN, which is what `Number` makes of an age that is no number.
  if (!Number.isInteger(age) || age < 1 || age >= AGE_LIMIT) return {};
  return age >= ADULT_AGE
    ? { age_group: 'adult', age_adult: age }
    : { Id10020: 'no', age_group: 'child', age_child_unit: 'years', age_child_years: age };
}

/**
 * Missing parts are filled with 01, and `dob_precision` tells how much of the date is real:
 * "1938-04" becomes "1938-04-01" with "month_year". Text of neither shape sets only `Id10020`.
 */
function answersFromPartialBirthDate(text: string): Answers {
  if (/^\d{4}-\d{2}$/.test(text)) return { Id10020: 'no', dob_precision: 'month_year', dob_month_year: `${text}-01` };
  if (/^\d{4}$/.test(text)) return { Id10020: 'no', dob_precision: 'year', dob_year: `${text}-01-01` };
  return { Id10020: 'no' };
}

const DECEASED = [
  'deceased_name',
  'deceased_sex',
  'date_of_death',
  'date_of_birth',
  'date_of_birth_partial',
  'age_years',
] as const;

export function registeredDeceased(fields: RegistrationFields): RegisteredDeceased {
  // Everything becomes trimmed text and blanks drop out, so the number 12 and the text "12", or a
  // missing and an empty field, give equal records whether they come from a form or from a case.
  const texts = DECEASED.map((name) => [name, String(fields[name] ?? '').trim()]);
  return Object.fromEntries(texts.filter(([, text]) => text));
}

/** The same of a death that the server holds. */
export const registeredInCase = ({ deceased }: Pick<CaseDetail, 'deceased'>): RegisteredDeceased =>
  registeredDeceased({
    deceased_name: deceased.name ?? '',
    deceased_sex: deceased.sex ?? '',
    date_of_death: deceased.date_of_death ?? '',
    date_of_birth: deceased.date_of_birth ?? '',
    date_of_birth_partial: deceased.date_of_birth_partial ?? '',
    age_years: String(deceased.age_years ?? ''),
  });

/**
 * `registered` comes after the spread, so it is taken from the case's own death details even when
 * the prefill already carries one.
 */
export const prefillFromCase = (detail: CaseDetail): InterviewPrefill | undefined =>
  detail.prefill && { ...detail.prefill, registered: registeredInCase(detail) };

/** What a registration already tells the interview. A refusal without details has no name and gives no prefill. */
export function prefillFromRegistration(
  fields: RegistrationFields,
  account?: { id: string; name?: string | null | undefined },
): InterviewPrefill {
  const text = (name: Exclude<keyof RegistrationFields, 'identifiers'>) => String(fields[name] ?? '').trim();
  const name = text('deceased_name');
  if (!name) throw new Error('deceased_name_required');
  // The first word is the given name and the rest the surname, rejoined with single spaces. A
  // one-word name leaves the surname unset.
  const [givenNames = '', ...surname] = name.split(/\s+/);
  const sex = text('deceased_sex');
  // "unknown" also ends up as "undetermined" here; the registered value survives only in
  // `registered`.
  const deceased: NonNullable<InterviewPrefill['deceased']> = {
    givenNames,
    sex: sex === 'male' || sex === 'female' ? sex : 'undetermined',
  };
  if (surname.length > 0) deceased.surname = surname.join(' ');
  if (fields.date_of_death) deceased.dateOfDeath = fields.date_of_death;

  const answers: Answers = {};
  // A full birth date wins: neither the age nor a partial date is then turned into answers.
  if (fields.date_of_birth) {
    deceased.dateOfBirth = fields.date_of_birth;
  } else {
    const ageAnswers = text('age_years') ? answersFromAge(Number(text('age_years'))) : {};
    // Only an adult's age goes into `deceased`; a child's age, such as 11, is found in the answers
    // alone.
    if (ageAnswers.age_group === 'adult') deceased.ageInYears = Number(text('age_years'));
    const partial = text('date_of_birth_partial');
    // Spreading nothing from an empty partial date is harmless to `Object.assign`. An age of 12
    // alone leaves `Id10020` unset; together with a partial date it becomes "no".
    Object.assign(answers, ageAnswers, partial && answersFromPartialBirthDate(partial));
  }
  const address = [
    text('address_house_street'),
    text('address_village_ward'),
    text('address_landmark'),
    text('address'),
  ].filter(Boolean);
  // The remarks stand in for the residence only when all four address parts are blank.
  const known = {
    Id10055: address.join(', ') || text('remarks'),
    Id10007: text('informant_name'),
    Id10061: text('father_name'),
    Id10062: text('mother_name'),
  };
  // Blank values are dropped, so an unanswered question has no key instead of an empty answer.
  Object.assign(answers, Object.fromEntries(Object.entries(known).filter(([, value]) => value)));

  const prefill: InterviewPrefill = {
    deceased,
    answers,
    lockedQuestionNames: [],
    registered: registeredDeceased(fields),
  };
  const interviewer = { name: interviewerNameFromAccount(account?.name), id: account?.id.trim() ?? '' };
  if (interviewer.name || interviewer.id) {
    prefill.interviewer = {
      ...(interviewer.name && { name: interviewer.name }),
      ...(interviewer.id && { id: interviewer.id }),
    };
    // Each question is locked only if the account supplied its value; a missing name or id leaves
    // that question open.
    prefill.lockedQuestionNames = [...(interviewer.name ? ['Id10010'] : []), ...(interviewer.id ? ['Id10010c'] : [])];
  }
  return prefill;
}

/** Joins a unit's known residence and a registration's, without saying the first part twice. */
export function joinResidence(base: string, extra?: string | null): string {
  // Null or undefined for `extra` falls through to the base alone.
  return extra && !extra.startsWith(base) ? `${base}; ${extra}` : (extra ?? base);
}
