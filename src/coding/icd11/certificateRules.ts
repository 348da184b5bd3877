/**
 * Ages, the sections that apply, and the advisory warnings of a certificate. Nothing here blocks processing, throws on
 * malformed input or changes its argument.
 */
import { dayNumber, daysBetween, readDay } from '../../lib/dates';
import { isRecord, isText } from '../../lib/guards';
import { DAYS_PER_MONTH, DAYS_PER_YEAR } from './age';
import { type DorisCertificate, recordOf, type SectionName, sectionOf } from './certificate';
import { INTERVAL_UNITS, parseInterval, serializeInterval } from './interval';

export const MSG = {
  intervalLonger: 'Interval is longer than the age at death',
  shorterThanAbove: 'Usually longer than the line above',
  pregnancyAge: 'Pregnancy is unusual at this age',
  birthAfterDeath: 'Date of birth is after the date of death',
  deathFuture: 'Date of death is in the future',
  injuryRange: 'Date of injury is outside birth to death',
  surgeryRange: 'Outside the 4 weeks before death',
  ageMismatch: 'Estimated age differs from the dates by more than a year',
  birthWeight: 'Unusual birth weight (200 to 7000 g)',
  weeks: 'Unusual number of weeks (20 to 45)',
  motherAge: 'Unusual age of mother (10 to 60)',
  hours: 'Hours survived should be 0 to 24',
} as const;

/** In completed years. */
export const PREGNANCY_AGE_BAND = [10, 54] as const;

const UNIT_DAYS: Record<string, number> = {
  Y: DAYS_PER_YEAR,
  M: DAYS_PER_MONTH,
  W: 7,
  D: 1,
  H: 1 / 24,
  MI: 1 / 1440,
  S: 1 / 86_400,
};

const YES = 1;
const FEMALE = 2;

export interface ReportedAge {
  days: number;
  years: number;
}

export type Visibility = ReturnType<typeof visibility>;

/** By "Section.Field", "Part1.<index>" or "Part2". */
export type Warnings = Record<string, string>;

const fullDay = (text: unknown) => (isText(text) ? readDay(text) : undefined);

/** Days since 1970 of a full date. */
export function isoDay(text: unknown): number | undefined {
  const day = fullDay(text);
  return day && dayNumber(day);
}

/** As an interval text. A birth known to the month or year counts from its first day. */
export function ageFromDates(birth: unknown, death: unknown): string | undefined {
  if (!isText(birth)) return undefined;
  const born = readDay(/^\d{4}(-\d{2})?$/.test(birth) ? `${birth}-01-01`.slice(0, 10) : birth);
  const died = fullDay(death);
  if (!born || !died || daysBetween(born, died) < 0) return undefined;
  const months = (died.year - born.year) * 12 + died.month - born.month - (died.day < born.day ? 1 : 0);
  const written = (count: number, unit: string) => serializeInterval(String(count), unit).value;
  if (months >= 12) return written(Math.floor(months / 12), 'Y');
  if (months >= 1) return written(months, 'M');
  return birth.length === 4 ? undefined : written(daysBetween(born, died), 'D');
}

export function intervalDays(text: unknown): number | undefined {
  const { value, unit } = parseInterval(text);
  const unitDays = UNIT_DAYS[unit];
  return value !== '' && unitDays ? Number(value) * unitDays : undefined;
}

export function reportedAge(certificate: DorisCertificate): ReportedAge | undefined {
  const days = intervalDays(sectionOf(certificate, 'AdministrativeData').EstimatedAge);
  return days === undefined ? undefined : { days, years: days / DAYS_PER_YEAR };
}

/** The first condition stands for its line. */
function lineInterval(line: unknown): number | undefined {
  const { Conditions } = recordOf(line);
  return Array.isArray(Conditions) ? intervalDays(recordOf(Conditions[0]).Interval) : undefined;
}

export const isExternalManner = (value: unknown): boolean => typeof value === 'number' && value >= 1 && value <= 7;

/** Without a usable age the fetal and infant questions stay available. */
export function visibility(certificate: DorisCertificate, age: ReportedAge | undefined) {
  const of = (name: SectionName) => sectionOf(certificate, name);
  return {
    fetalOrInfant: !age || age.days < 365,
    hoursSurvived: (!age || age.days < 7) && of('FetalOrInfantDeath').Stillborn !== YES,
    pregnancy: of('AdministrativeData').Sex === FEMALE,
    pregnancyFollowup: of('MaternalDeath').WasPregnant === YES,
    surgeryDetail: of('Surgery').WasPerformed === YES,
    autopsyFindings: of('Autopsy').WasRequested === YES,
    externalCause: isExternalManner(of('MannerOfDeath').MannerOfDeath),
  };
}

/** A copy with these fields set, or removed where the value is undefined; a section left empty goes too. */
export function withFields(
  certificate: DorisCertificate,
  name: SectionName,
  fields: Record<string, string | number | undefined>,
): DorisCertificate {
  const kept = Object.entries({ ...sectionOf(certificate, name), ...fields }).filter(
    ([, value]) => value !== undefined,
  );
  const next = { ...certificate, [name]: Object.fromEntries(kept) };
  if (kept.length === 0) delete next[name];
  return next;
}

/** Without the answers that don't apply. */
export const applyVisibility = (certificate: DorisCertificate): DorisCertificate =>
  withoutHidden(certificate, visibility(certificate, reportedAge(certificate)));

/**
 * The same while the certificate is being edited, but whatever the age hides stays: on its way from "3 months" to
 * "20 days" it passes through 20 months.
 */
export const applyVisibilityAtAnyAge = (certificate: DorisCertificate): DorisCertificate =>
  withoutHidden(certificate, visibility(certificate, undefined));

/** The lines are shared with the argument, so that they need not render again. */
function withoutHidden(certificate: DorisCertificate, shown: Visibility): DorisCertificate {
  let next = { ...certificate };
  const drop = (name: SectionName, ...fields: string[]) => {
    next = withFields(next, name, Object.fromEntries(fields.map((field) => [field, undefined])));
  };
  if (!shown.fetalOrInfant) delete next.FetalOrInfantDeath;
  else if (!shown.hoursSurvived) drop('FetalOrInfantDeath', 'DeathWithin24h');
  if (!shown.pregnancy) delete next.MaternalDeath;
  else if (!shown.pregnancyFollowup) drop('MaternalDeath', 'TimeFromPregnancy', 'PregnancyContribute');
  if (!shown.surgeryDetail) drop('Surgery', 'Date', 'Reason');
  if (!shown.autopsyFindings) drop('Autopsy', 'Findings');
  if (!shown.externalCause)
    drop(
      'MannerOfDeath',
      'DateOfExternalCauseOrPoisoning',
      'DescriptionExternalCause',
      'PlaceOfOccuranceExternalCause',
    );
  return next;
}

/** True for a certificate that was prefilled from the interview and never processed and saved. */
export const derivesAtLoad = (prefillProvenance: unknown, savedProcessing: unknown): boolean =>
  !savedProcessing && isRecord(prefillProvenance) && Object.keys(prefillProvenance).length > 0;

/** Fills the age from the dates, unless somebody entered one: any age other than `lastDerived`. */
export function deriveEstimatedAge(
  certificate: DorisCertificate,
  lastDerived?: string,
): { certificate: DorisCertificate; derived: string | undefined } {
  const { EstimatedAge, DateBirth, DateDeath } = sectionOf(certificate, 'AdministrativeData');
  const current = isText(EstimatedAge) ? EstimatedAge : '';
  if (current !== '' && current !== lastDerived) return { certificate, derived: undefined };
  const derived = ageFromDates(DateBirth, DateDeath);
  if ((derived ?? '') === current) return { certificate, derived };
  return { certificate: withFields(certificate, 'AdministrativeData', { EstimatedAge: derived }), derived };
}

/** After a date changed: the dates win over a typed age, when they give one. */
export function recomputeEstimatedAge(certificate: DorisCertificate): DorisCertificate {
  const { EstimatedAge, DateBirth, DateDeath } = sectionOf(certificate, 'AdministrativeData');
  const age = ageFromDates(DateBirth, DateDeath);
  return age && age !== EstimatedAge
    ? withFields(certificate, 'AdministrativeData', { EstimatedAge: age })
    : certificate;
}

export function unitTooLarge(unit: string, age: ReportedAge | undefined): boolean {
  if (!age || age.days <= 0 || !INTERVAL_UNITS.some(({ value }) => value === unit)) return false;
  return (UNIT_DAYS[unit] ?? 0) > age.days;
}

/** Year, month and day as far as they are known; no calendar check. */
const partialDate = (text: unknown): number[] =>
  isText(text) && /^\d{4}(-\d{2}){0,2}$/.test(text.trim()) ? text.trim().split('-').map(Number) : [];

/** Below 0 for "before", above 0 for "after"; 0 also when the dates are too vague to tell. */
function comparePartialDates(one: number[], other: number[]): number {
  for (let at = 0; at < Math.min(one.length, other.length); at++) {
    const difference = (one[at] ?? 0) - (other[at] ?? 0);
    if (difference !== 0) return difference;
  }
  return 0;
}

const isOutside = (value: unknown, least: number, most: number) =>
  typeof value === 'number' && (value < least || value > most);

function lineWarnings(certificate: DorisCertificate, age: ReportedAge | undefined): Warnings {
  const found: Warnings = {};
  // The age counts full units: who died at "1 year" may have been ill for 18 months, and at "0 days" for 3 hours.
  const { unit } = parseInterval(sectionOf(certificate, 'AdministrativeData').EstimatedAge);
  const exceedsAge = (days: number | undefined) =>
    days !== undefined && age !== undefined && days >= age.days + (UNIT_DAYS[unit] ?? 0);
  let above: number | undefined;
  (Array.isArray(certificate.Part1) ? certificate.Part1 : []).forEach((line, at) => {
    const days = lineInterval(line);
    if (days === undefined) return;
    if (exceedsAge(days)) found[`Part1.${at}`] = MSG.intervalLonger;
    else if (above !== undefined && days < above) found[`Part1.${at}`] = MSG.shorterThanAbove;
    above = days;
  });
  if (exceedsAge(lineInterval(certificate.Part2))) found.Part2 = MSG.intervalLonger;
  return found;
}

/** `today` is the local date as "YYYY-MM-DD". */
export function warnings(certificate: DorisCertificate, today: string): Warnings {
  const age = reportedAge(certificate);
  const shown = visibility(certificate, age);
  const found = lineWarnings(certificate, age);
  const warn = (key: string, message: string, raised: boolean) => {
    if (raised) found[key] = message;
  };

  const { DateBirth, DateDeath } = sectionOf(certificate, 'AdministrativeData');
  const [birthDay, deathDay] = [isoDay(DateBirth), isoDay(DateDeath)];
  const birth = partialDate(DateBirth);
  const death = deathDay === undefined ? [] : partialDate(DateDeath);
  warn('AdministrativeData.DateBirth', MSG.birthAfterDeath, comparePartialDates(birth, death) > 0);
  warn('AdministrativeData.DateDeath', MSG.deathFuture, comparePartialDates(death, partialDate(today)) > 0);
  if (age && birthDay !== undefined && deathDay !== undefined)
    warn(
      'AdministrativeData.EstimatedAge',
      MSG.ageMismatch,
      Math.abs(age.days - (deathDay - birthDay)) > DAYS_PER_YEAR,
    );

  if (shown.externalCause) {
    const injury = partialDate(sectionOf(certificate, 'MannerOfDeath').DateOfExternalCauseOrPoisoning);
    const outside = comparePartialDates(injury, birth) < 0 || comparePartialDates(injury, death) > 0;
    warn('MannerOfDeath.DateOfExternalCauseOrPoisoning', MSG.injuryRange, outside);
  }
  const surgeryDay = isoDay(sectionOf(certificate, 'Surgery').Date);
  if (shown.surgeryDetail && surgeryDay !== undefined && deathDay !== undefined)
    warn('Surgery.Date', MSG.surgeryRange, isOutside(deathDay - surgeryDay, 0, 28));
  if (shown.pregnancy && shown.pregnancyFollowup && age)
    warn('MaternalDeath.WasPregnant', MSG.pregnancyAge, isOutside(Math.floor(age.years), ...PREGNANCY_AGE_BAND));

  if (shown.fetalOrInfant) {
    const infant = sectionOf(certificate, 'FetalOrInfantDeath');
    warn('FetalOrInfantDeath.BirthWeight', MSG.birthWeight, isOutside(infant.BirthWeight, 200, 7000));
    warn('FetalOrInfantDeath.PregnancyWeeks', MSG.weeks, isOutside(infant.PregnancyWeeks, 20, 45));
    warn('FetalOrInfantDeath.AgeMother', MSG.motherAge, isOutside(infant.AgeMother, 10, 60));
    warn(
      'FetalOrInfantDeath.DeathWithin24h',
      MSG.hours,
      shown.hoursSurvived && isOutside(infant.DeathWithin24h, 0, 24),
    );
  }
  return found;
}

/** The sex of a SmartVA result. */
export function genderLabel(value: string | null | undefined): 'Male' | 'Female' | 'Missing' {
  const text = (value ?? '').trim();
  if (text === 'Male' || Number(text) === 1) return 'Male';
  return text === 'Female' || Number(text) === 2 ? 'Female' : 'Missing';
}
