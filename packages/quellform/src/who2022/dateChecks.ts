/**
 * Checks that keep birth, death and registration in order. A month-and-year answer is stored as the first of the
 * month and a year as 1 January, and the checks rely on that.
 */
import type { ConstraintReason } from '../engine/types';

const NOT_IN_FUTURE = '. <= today()';

const NOT_BEFORE_DEATH =
  "if(selected(${Id10022}, 'yes'), string-length(${Id10023}) = 0 or . >= ${Id10023}, string-length(${Id10024}) = 0 or . >= ${Id10024})";

export const registrationCheck = `${NOT_IN_FUTURE} and ${NOT_BEFORE_DEATH}`;

const REGISTERED_BEFORE_DEATH = {
  en: 'Date of registration cannot be before the date of death.',
  hi: 'पंजीकरण की तारीख मृत्यु की तारीख से पहले की नहीं हो सकती।',
};

export const registrationMessage = { en: REGISTERED_BEFORE_DEATH.en };

export const registrationReasons = (): ConstraintReason[] => [
  {
    constraint: { source: NOT_IN_FUTURE },
    message: {
      en: 'Date of registration cannot be in the future.',
      hi: 'पंजीकरण की तारीख भविष्य में नहीं हो सकती।',
    },
  },
  { constraint: { source: NOT_BEFORE_DEATH }, message: { ...REGISTERED_BEFORE_DEATH } },
];

const BIRTH_NOT_KNOWN = "(selected(${Id10020}, 'no') or selected(${Id10020}, 'ref'))";

/** Each answer that may hold the birth, and when it counts. */
const BIRTH_ANSWERS = [
  ['${Id10021}', "selected(${Id10020}, 'yes')"],
  ['${dob_month_year}', `${BIRTH_NOT_KNOWN} and selected(\${dob_precision}, 'month_year')`],
  ['${dob_year}', `${BIRTH_NOT_KNOWN} and selected(\${dob_precision}, 'year')`],
] as const;

const afterBirth = (test: (birth: string) => string) =>
  BIRTH_ANSWERS.map(([birth, counts]) => `(not(${counts}) or string-length(${birth}) = 0 or ${test(birth)})`).join(
    ' and ',
  );

export const deathDateCheck = afterBirth((birth) => `. >= ${birth}`);

/** 1 January of the next year: 366 days on in a leap year from 1900 to 2099, else 365. */
const NEXT_YEAR = ". + if(regex(., '^(19|20)(0[48]|[2468][048]|[13579][26])-|^2000-'), 366, 365)";

export const deathYearCheck = afterBirth((birth) => `${birth} < ${NEXT_YEAR}`);

export const deathDateReason = (): ConstraintReason => ({
  constraint: { source: deathDateCheck },
  message: {
    en: 'The date of death cannot be before the date of birth.',
    hi: 'मृत्यु की तारीख जन्म की तारीख से पहले की नहीं हो सकती।',
  },
});

export const deathYearReason = (): ConstraintReason => ({
  constraint: { source: deathYearCheck },
  message: {
    en: 'The year of death cannot be before the year of birth.',
    hi: 'मृत्यु का वर्ष जन्म के वर्ष से पहले का नहीं हो सकता।',
  },
});
