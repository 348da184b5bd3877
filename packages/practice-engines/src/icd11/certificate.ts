// A certificate as the selection rules and the checks read it.
import { type Term, termsOfExpression } from './terms';

interface Condition {
  Text?: string;
  Code?: string | null;
  LinearizationURI?: string | null;
  Interval?: string | null;
}

export interface Certificate {
  AdministrativeData?: { Sex?: number; EstimatedAge?: string; DateBirth?: string; DateDeath?: string };
  Part1?: { Conditions?: Condition[] }[];
  Part2?: { Conditions?: Condition[] } | null;
  MannerOfDeath?: { MannerOfDeath?: number };
  FetalOrInfantDeath?: { Stillborn?: number };
  MaternalDeath?: { WasPregnant?: number; PregnancyContribute?: number };
}

/** The line number of Part II: below every line of Part I. */
export const PART_2 = Number.POSITIVE_INFINITY;

export type Entry = Condition & { line: number };

/** A condition whose code we know. */
export interface Mention {
  /** The whole expression. */
  code: string;
  stem: Term;
  line: number;
}

export const entriesOf = ({ Part1 = [], Part2 }: Certificate): Entry[] =>
  [...Part1, Part2].flatMap((line, index) =>
    (line?.Conditions ?? []).map((condition) => ({ ...condition, line: index < Part1.length ? index : PART_2 })),
  );

export function mentionOf({ Code, line }: Entry): Mention | undefined {
  const [stem] = termsOfExpression(Code ?? '') ?? [];
  return stem && Code ? { code: Code, stem, line } : undefined;
}

export const mentionsOf = (certificate: Certificate): Mention[] =>
  entriesOf(certificate).flatMap((entry) => mentionOf(entry) ?? []);

const DAY_MS = 86_400_000;
const DAYS_PER_UNIT = [365.25, 30.4375, 7, 1, 1 / 24, 1 / 1440, 1 / 86_400];
const elements = (letters: string) => [...letters].map((letter) => `(?:([\\d.]+)${letter})?`).join('');
export const DURATION = new RegExp(`^P${elements('YMWD')}(?:T${elements('HMS')})?$`);

/** The least and the most days that a duration can mean: "P3Y" is anything short of four years. */
export function spanOf(duration: string | null | undefined): { least: number; most: number } | undefined {
  const amounts = DURATION.exec(duration ?? '')?.slice(1) ?? [];
  const given = DAYS_PER_UNIT.flatMap((unit, index) =>
    amounts[index] ? [{ unit, days: unit * Number(amounts[index]) }] : [],
  );
  const least = given.reduce((sum, { days }) => sum + days, 0);
  const finest = given.at(-1);
  return finest && { least, most: least + finest.unit };
}

/** Negative when the birth is dated after the death. */
export function daysBetweenDates({ AdministrativeData: data }: Certificate): number | undefined {
  const days = (Date.parse(data?.DateDeath ?? '') - Date.parse(data?.DateBirth ?? '')) / DAY_MS;
  return Number.isNaN(days) ? undefined : days;
}

export function ageOf(certificate: Certificate): { least: number; most: number } | undefined {
  const days = daysBetweenDates(certificate) ?? -1;
  return (
    spanOf(certificate.AdministrativeData?.EstimatedAge) ?? (days >= 0 ? { least: days, most: days + 1 } : undefined)
  );
}

export const isStillbirth = (certificate: Certificate): boolean => certificate.FetalOrInfantDeath?.Stillborn === 1;
