// What a certificate can take from the interview: sex, dates, age, and the manner of death.
import { isRealDay } from '../../lib/dates';
import { isText, type JsonObject } from '../../lib/guards';

type Section = Record<string, string | number>;

export interface CertificateSeed {
  certificate: { ICDVersion: 'ICD11'; AdministrativeData?: Section; MannerOfDeath?: Section };
  /** By field path, the questions that a prefilled value came from. */
  provenance: Record<string, { sources: string[] }>;
}

/**
 * Undefined means that there is nothing to prefill, and `fill` passes over it.
 */
type Found = { value: string | number; sources: string[] } | undefined;

/**
 * Tests for undefined and not for falsy values, because 0 is a real result: the manner for a
 * disease, or a place.
 */
const from = (source: string, value: string | number | undefined): Found =>
  value === undefined ? undefined : { value, sources: [source] };

const trimmed = (value: unknown) => (isText(value) ? value.trim() : '');
const choice = (value: unknown) => trimmed(value).toLowerCase();

/**
 * Takes a number or its digits as text, both limits included. ' 18 ' gives 18; 45.5 and true give
 * undefined.
 */
function whole(value: unknown, least: number, most: number): number | undefined {
  const number = /^-?\d+$/.test(trimmed(value)) ? Number(value) : value;
  return typeof number === 'number' && Number.isInteger(number) && number >= least && number <= most
    ? number
    : undefined;
}

/**
 * Cuts off a time, if there is one: '2024-02-29T10:00' gives '2024-02-29'. A day that does not
 * exist gives undefined.
 */
function calendarDate(value: unknown): string | undefined {
  const day = trimmed(value).slice(0, 10);
  return isRealDay(day) ? day : undefined;
}
/**
 * Stricter than `calendarDate`: text with a time after the day is refused, not cut.
 */
const fullDate = (value: unknown) => (trimmed(value).length === 10 ? calendarDate(value) : undefined);

// The form stores a year as its 1 January and a month as its first day.
const yearOf = (value: unknown) => /^\d{4}$/.exec(trimmed(value))?.[0] ?? calendarDate(value)?.slice(0, 4);
/**
 * Takes '1980-07' as it is and cuts '1980-07-01' down to it.
 */
const monthOf = (value: unknown) => /^\d{4}-\d\d$/.exec(trimmed(value))?.[0] ?? calendarDate(value)?.slice(0, 7);

/**
 * Both answers open the way to a less exact date. A missing answer does not.
 */
const isUnknown = (value: unknown) => ['no', 'ref'].includes(choice(value));

const SEXES = new Map([
  ['male', 1],
  ['female', 2],
  ['undetermined', 9],
  ['other', 9],
]);

/**
 * With 'no' or 'ref' the year alone is used: '2019-01-01' gives '2019'. With 'yes' the first of
 * three fields that holds a full, real date counts, and there is no fallback to the year.
 */
function dateOfDeath(answers: JsonObject): Found {
  if (isUnknown(answers.Id10022)) return from('Id10024', yearOf(answers.Id10024));
  if (choice(answers.Id10022) !== 'yes') return undefined;
  return from('Id10023', fullDate(answers.Id10023) ?? fullDate(answers.Id10023_a) ?? fullDate(answers.Id10023_b));
}

function dateOfBirth(answers: JsonObject): Found {
  if (choice(answers.Id10020) === 'yes') return from('Id10021', fullDate(answers.Id10021));
  // False unless the exact date is unknown, and false matches neither precision below.
  const precision = isUnknown(answers.Id10020) && choice(answers.dob_precision);
  if (precision === 'month_year') return from('dob_month_year', monthOf(answers.dob_month_year));
  return precision === 'year' ? from('dob_year', yearOf(answers.dob_year)) : undefined;
}

function estimatedAge(answers: JsonObject): Found {
  // Builds an ISO 8601 duration, such as P18M or P45Y. Hours need the T in front, as in PT5H.
  const duration = (field: string, least: number, most: number, unit: string) => {
    const count = whole(answers[field], least, most);
    return from(field, count === undefined ? undefined : `P${unit === 'H' ? 'T' : ''}${count}${unit}`);
  };
  const unit = choice(answers.age_child_unit);
  switch (choice(answers.age_group)) {
    case 'neonate': {
      // Hours count just for an age of 0 days. If they are missing or out of range, the result
      // falls back to P0D.
      const isFirstDay = whole(answers.age_neonate_days, 0, 0) !== undefined;
      const hours = isFirstDay ? duration('age_neonate_hours', 0, 23, 'H') : undefined;
      return hours ?? duration('age_neonate_days', 0, 27, 'D');
    }
    case 'child':
      // The unit becomes part of the field name, and its first letter the unit of the duration:
      // 'months' reads `age_child_months` and gives M.
      if (!['days', 'months', 'years'].includes(unit)) return undefined;
      return duration(`age_child_${unit}`, 1, 999, unit.charAt(0).toUpperCase());
    case 'adult':
      return duration('age_adult', 1, 150, 'Y');
    default:
      return undefined;
  }
}

const MANNER = { disease: 0, accident: 1, legal: 4, war: 5, undetermined: 6, unknown: 9 };
/** Accident, self-harm and assault: the manners 1 to 3. */
const INTENTS = ['Id10098', 'Id10099', 'Id10100'];
/**
 * The order matters: the description lists the injuries as they stand here, so 'Electrocution'
 * comes before 'Blunt force'.
 */
const INJURIES = Object.entries({
  Id10079: 'Road traffic injury',
  Id10082: 'Non-road transport injury',
  Id10083: 'Fall',
  Id10084: 'Poisoning',
  Id10085: 'Drowning',
  Id10086: 'Venomous bite or sting',
  Id10087: 'Injury by an animal or insect (non-venomous)',
  Id10089: 'Burns or fire',
  Id10091: 'Firearm injury',
  Id10092: 'Stabbed, cut or pierced',
  Id10093: 'Strangulation',
  Id10096: 'Electrocution',
  Id10094: 'Blunt force',
  Id10095: 'Force of nature',
  Id10097: 'Other injury',
});

/**
 * The first rule that decides wins, so the order of the steps is part of the result. A 'no' to
 * `Id10077` gives 0 even if an injury such as `Id10079` is answered 'yes'.
 */
function mannerOfDeath(answers: JsonObject): Found {
  const said = (field: string) => choice(answers[field]);
  const isUntold = (field: string) => ['dk', 'ref'].includes(said(field));
  if (said('Id10077') === 'no') return from('Id10077', MANNER.disease);
  if (said('Id10077') !== 'yes') return isUntold('Id10077') ? from('Id10077', MANNER.unknown) : undefined;
  const force = said('doris_injury_legal_war');
  if (force === 'legal' || force === 'war') return from('doris_injury_legal_war', MANNER[force]);
  // Comes before the intents, so this answer gives 1 even where `Id10100` is 'yes'.
  if (said('Id10095') === 'yes') return from('Id10095', MANNER.accident);
  const intent = INTENTS.find((field) => said(field) === 'yes');
  // The position in `INTENTS` is the code less one: `Id10100` is at 2 and gives 3. Reordering that
  // list would change the certificates.
  if (intent) return from(intent, INTENTS.indexOf(intent) + 1);
  // Keeps the questions with any text as answer. As a 'yes' has returned above, these are answers
  // such as 'no', 'dk' or 'ref'.
  const answered = INTENTS.filter(said);
  // One untold intent is enough for 9: 'no' and 'dk' give 9 with both questions as sources. If all
  // are 'no', or none is answered, the result is 6.
  return {
    value: answered.some(isUntold) ? MANNER.unknown : MANNER.undetermined,
    sources: answered.length > 0 ? answered : ['Id10077'],
  };
}

/**
 * The date is as exact as the form says it is known: a day, or a month such as '2024-02'. Any
 * other answer gives none, even if a date field is filled.
 */
function injuryDate(answers: JsonObject): Found {
  const known = choice(answers.doris_injury_date_known);
  if (known === 'full') return from('doris_injury_date', calendarDate(answers.doris_injury_date));
  if (known !== 'month_year') return undefined;
  return from('doris_injury_month_year', calendarDate(answers.doris_injury_month_year)?.slice(0, 7));
}

function externalCause(answers: JsonObject): Record<string, Found> {
  const injuries = INJURIES.filter(([field]) => choice(answers[field]) === 'yes');
  const description = { value: injuries.map(([, label]) => label).join('; '), sources: injuries.map(([id]) => id) };
  return {
    DateOfExternalCauseOrPoisoning: injuryDate(answers),
    PlaceOfOccuranceExternalCause: from('doris_injury_place', whole(answers.doris_injury_place, 0, 9)),
    DescriptionExternalCause: injuries.length > 0 ? description : undefined,
  };
}

/**
 * Sections are created by the first value found for them, so an interview without usable answers
 * leaves just the ICD version. Values and their sources are written together, which keeps the two
 * in step.
 */
export function certificateSeedFromInterview(answers: JsonObject): CertificateSeed {
  const seed: CertificateSeed = { certificate: { ICDVersion: 'ICD11' }, provenance: {} };
  const fill = (section: 'AdministrativeData' | 'MannerOfDeath', fields: Record<string, Found>) => {
    for (const [name, found] of Object.entries(fields)) {
      if (!found) continue;
      seed.certificate[section] = { ...seed.certificate[section], [name]: found.value };
      // Section and field may share a name, hence keys such as 'MannerOfDeath.MannerOfDeath'.
      seed.provenance[`${section}.${name}`] = { sources: found.sources };
    }
  };
  fill('AdministrativeData', {
    Sex: from('Id10019', SEXES.get(choice(answers.Id10019))),
    DateDeath: dateOfDeath(answers),
    DateBirth: dateOfBirth(answers),
    EstimatedAge: estimatedAge(answers),
  });
  const manner = mannerOfDeath(answers);
  // An undetermined manner, 6, still counts as external and takes the date, place and description.
  // With 0, 9 or no manner they are left out, even if the interview holds them.
  const isExternal = manner && manner.value !== MANNER.disease && manner.value !== MANNER.unknown;
  // Spreading false or undefined adds nothing, so the manner then stands alone.
  fill('MannerOfDeath', { MannerOfDeath: manner, ...(isExternal && externalCause(answers)) });
  return seed;
}
