/** The edits of the certificate form. Each returns a new value and shares what it leaves alone. */
import {
  conditionsOf,
  type DorisCertificate,
  type DorisCondition,
  type DorisLine,
  linesOf,
  type SectionName,
  sectionOf,
} from '../../coding/icd11/certificate';
import { recomputeEstimatedAge, withFields } from '../../coding/icd11/certificateRules';

export const MAX_LINES = 5;
export const MAX_CONDITIONS = 8;

/** The index of a Part I line, or Part II. */
export type LinePlace = number | 'part2';

export type FieldValue = string | number | undefined;

export const emptyLine = (): DorisLine => ({ Conditions: [] });

export function setField(certificate: DorisCertificate, section: SectionName, field: string, value: FieldValue) {
  const next = withFields(certificate, section, { [field]: value === '' ? undefined : value });
  const datesChanged = section === 'AdministrativeData' && (field === 'DateBirth' || field === 'DateDeath');
  // A date that was only cut to its month or year tells nothing new, and would make a newborn months old.
  const isCut = String(sectionOf(certificate, section)[field]).startsWith(`${value}-`);
  return datesChanged && !isCut ? recomputeEstimatedAge(next) : next;
}

const lineKeys = new WeakMap<DorisLine, number>();
let lastKey = 0;

/** Stays with a line through edits and moves, so that the focus and a half-typed interval move with it. */
export function lineKey(line: DorisLine): number {
  const key = lineKeys.get(line) ?? ++lastKey;
  lineKeys.set(line, key);
  return key;
}

export function changeLine(
  certificate: DorisCertificate,
  place: LinePlace,
  change: (line: DorisLine) => DorisLine,
): DorisCertificate {
  if (place === 'part2') return { ...certificate, Part2: change(certificate.Part2 ?? emptyLine()) };
  const Part1 = linesOf(certificate).map((line, at) => {
    if (at !== place) return line;
    const changed = change(line);
    lineKeys.set(changed, lineKey(line));
    return changed;
  });
  return { ...certificate, Part1 };
}

export function insertLine(certificate: DorisCertificate, at: number): DorisCertificate {
  const lines = linesOf(certificate);
  return { ...certificate, Part1: [...lines.slice(0, at), emptyLine(), ...lines.slice(at)] };
}

export function removeLine(certificate: DorisCertificate, place: LinePlace): DorisCertificate {
  if (place !== 'part2') return { ...certificate, Part1: linesOf(certificate).filter((_, at) => at !== place) };
  const { Part2: _, ...rest } = certificate;
  return rest;
}

export function moveLine(certificate: DorisCertificate, from: number, delta: number): DorisCertificate {
  const Part1 = linesOf(certificate);
  const [moved, neighbour] = [Part1[from], Part1[from + delta]];
  if (!moved || !neighbour) return certificate;
  Part1[from] = neighbour;
  Part1[from + delta] = moved;
  return { ...certificate, Part1 };
}

/** The first condition's interval stands for its line. */
export const intervalOf = (line: DorisLine | undefined): string => String(conditionsOf(line)[0]?.Interval ?? '');

export function appendCondition(line: DorisLine, condition: DorisCondition): DorisLine {
  const Interval = conditionsOf(line)[0]?.Interval;
  return { ...line, Conditions: [...conditionsOf(line), { ...condition, ...(Interval && { Interval }) }] };
}

export const removeCondition = (line: DorisLine, index: number): DorisLine => ({
  ...line,
  Conditions: conditionsOf(line).filter((_, at) => at !== index),
});

export const withInterval = (line: DorisLine, Interval: string): DorisLine => ({
  ...line,
  Conditions: conditionsOf(line).map(({ Interval: _, ...condition }) =>
    Interval ? { ...condition, Interval } : condition,
  ),
});
