// Checks of a certificate's completeness and plausibility, reported as CoDEdit reports them. The app shows every line of
// the report as a finding, so it holds nothing else.
import {
  ageOf,
  type Certificate,
  DURATION,
  daysBetweenDates,
  type Entry,
  entriesOf,
  isStillbirth,
  mentionOf,
  mentionsOf,
  PART_2,
  spanOf,
} from './certificate';
import { EXTERNAL, INJURY, ONLY_FEMALE, ONLY_MALE, within } from './relations';
import { childrenOf, uriOfExpression } from './terms';

/** The number of one of CoDEdit's messages with its parameters, or a sentence of ours. */
type Finding = [number, ...string[]] | string;

/**
 * The keys are the certificate's numbers for sex, and each value holds the ranges that do not fit
 * that sex.
 */
const NOT_FOR_SEX: Record<number, string> = { 1: ONLY_FEMALE, 2: ONLY_MALE };

function* personFindings(certificate: Certificate): Generator<Finding> {
  if (certificate.AdministrativeData?.Sex === undefined) yield [2];
  // A missing date counts as 0 days here, so it is not mistaken for a birth after the death.
  // Reversed dates give message 5 alone, and a stillbirth needs no age.
  if ((daysBetweenDates(certificate) ?? 0) < 0) yield [5];
  else if (!ageOf(certificate) && !isStillbirth(certificate)) yield [3];
}

function* codeFindings(entry: Entry, certificate: Certificate): Generator<Finding> {
  if (!entry.Code) return;
  const { code, stem } = mentionOf(entry) ?? {};
  // A code that cannot be read ends the checks of this entry, since the ones below need its stem.
  if (!code || !stem) return yield [8, entry.Code];
  if (entry.LinearizationURI && entry.LinearizationURI !== uriOfExpression(code))
    yield [9, code, entry.LinearizationURI];
  if (childrenOf(stem).length > 0) yield [10, stem.id];
  // A missing sex looks up 9, which has no ranges, so nothing is reported against it.
  const otherSexOnly = NOT_FOR_SEX[certificate.AdministrativeData?.Sex ?? 9];
  if (otherSexOnly && within(stem.id, otherSexOnly))
    yield `${stem.id} (${stem.title}) does not fit the sex of the deceased.`;
}

/**
 * An interval is too long only when its least length reaches the most that the other span allows.
 * "P3Y" is at least 1095.75 days: against an age of "P2Y", which ends at 1095.75, it is reported,
 * but against "P3Y", which ends at 1461, it is not.
 */
function* intervalFindings(entry: Entry, lowest: Entry | undefined, certificate: Certificate): Generator<Finding> {
  const { Interval, Text = '', line } = entry;
  if (Interval && !DURATION.test(Interval)) yield [7, Interval];
  // A missing or unreadable interval counts as 0 days and so exceeds nothing.
  const days = spanOf(Interval)?.least ?? 0;
  const exceeds = (span: { most: number } | undefined) => span !== undefined && days >= span.most;
  if (!isStillbirth(certificate) && exceeds(ageOf(certificate))) yield [21, Text];
  // Part II has an infinite line number, so its entries are not compared with the lowest line of
  // Part I.
  if (lowest && line < lowest.line && exceeds(spanOf(lowest.Interval))) yield [22, Text];
}

function* findingsOf(certificate: Certificate): Generator<Finding> {
  const entries = entriesOf(certificate);
  const mentions = mentionsOf(certificate);
  const injury = mentions.find(({ stem }) => within(stem.id, INJURY));
  // Joined codes are split so that an external cause counts even when it is attached to another
  // code: "NA07/PA00" gives NA07 and PA00.
  const codes = mentions.flatMap(({ code }) => code.split(/[&/]/));
  if (injury && !codes.some((code) => within(code, EXTERNAL))) yield [1, injury.code];
  yield* personFindings(certificate);
  if (entries.length === 0) yield [4];
  const lowest = entries.filter(({ line }) => line !== PART_2).at(-1);
  for (const entry of entries) {
    yield* codeFindings(entry, certificate);
    yield* intervalFindings(entry, lowest, certificate);
  }
  // The length is tested because every() is true for an empty list.
  if (mentions.length > 0 && mentions.every(({ stem }) => stem.illDefined)) {
    yield 'Only ill-defined conditions are reported. Name the disease behind them if it is known.';
  }
}

export function checkCertificate(certificate: Certificate) {
  const report: string[] = [];
  const table: string[] = [];
  const ids = new Set<string>();
  for (const finding of findingsOf(certificate)) {
    if (typeof finding === 'string') {
      report.push(finding);
      continue;
    }
    const [number, ...parameters] = finding;
    // The key counts table rows, not findings, so a sentence between two numbered findings leaves
    // no gap: they are still finding-1 and finding-2.
    const [id, key] = [`BER-CE-${number}`, `finding-${table.length + 1}`];
    ids.add(id);
    report.push(key);
    // Semicolons and line breaks separate the table's cells and rows.
    table.push(
      [`${table.length + 1},${key},${id}`, ...parameters.map((text) => text.replace(/[;\n]/g, ','))].join(';'),
    );
  }
  return { report: report.join('\n'), tabularReport: table.join('\n'), issueIds: [...ids].join(',') };
}
