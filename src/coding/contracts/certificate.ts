/*
 * Turns the server's reply for a printed certificate into a record with a fixed set of properties.
 * parseCertificate first insists on the two parts, then reads every other property leniently, so a
 * defect in one blanks that property and not the whole form. The lines of part 1 and the entries
 * of part 2 go through the same reader of conditions.
 */
import { isRecord, recordsOf, textOrEmpty, textOrNull } from '../../lib/guards';
import { WorkspaceContractError } from './checks';

export interface CertificateCondition {
  text: string;
  code: string;
}

export interface CertificateLine {
  conditions: CertificateCondition[];
  interval: string;
}

/** The cause-of-death certificate of a coded case, as the server assembles it for printing. */
export interface CertificateRecord {
  /**
   * The type tells how a blank arrives: a property that is a plain string falls back to '', and
   * one that allows null falls back to null.
   */
  project_name: string;
  case_id: string | null;
  age: string | number | null;
  sex: string | null;
  date_of_death: string;
  part1: CertificateLine[];
  part2: CertificateCondition[];
  underlying_cause: string | null;
  outcome: string;
  coded_at: string | null;
  generated_at: string | null;
  coded_by: string | null;
  reviewed_by: string | null;
  deceased_name: string | null;
  address: string | null;
  place_of_death: string | null;
  respondent: string | null;
  real_id: string | null;
}

/**
 * Entries that are not records are skipped, and a value that is no list gives no conditions. An
 * entry with an unusable code stays, with an empty one.
 */
const conditions = (value: unknown) =>
  recordsOf(value).map((entry) => ({ text: textOrEmpty(entry.text), code: textOrEmpty(entry.code) }));

/** Only a reply without its two parts fails; any other defect leaves a blank on the form. */
export function parseCertificate(reply: unknown): CertificateRecord {
  // Both parts must be lists, but they may be empty.
  if (!isRecord(reply) || !Array.isArray(reply.part1) || !Array.isArray(reply.part2)) {
    throw new WorkspaceContractError('certificate');
  }
  return {
    project_name: textOrEmpty(reply.project_name),
    case_id: textOrNull(reply.case_id),
    age: typeof reply.age === 'number' ? reply.age : textOrNull(reply.age),
    sex: textOrNull(reply.sex),
    date_of_death: textOrEmpty(reply.date_of_death),
    part1: recordsOf(reply.part1).map((line) => ({
      conditions: conditions(line.conditions),
      interval: textOrEmpty(line.interval),
    })),
    part2: conditions(reply.part2),
    underlying_cause: textOrNull(reply.underlying_cause),
    outcome: textOrEmpty(reply.outcome),
    coded_at: textOrNull(reply.coded_at),
    generated_at: textOrNull(reply.generated_at),
    coded_by: textOrNull(reply.coded_by),
    reviewed_by: textOrNull(reply.reviewed_by),
    deceased_name: textOrNull(reply.deceased_name),
    address: textOrNull(reply.address),
    place_of_death: textOrNull(reply.place_of_death),
    respondent: textOrNull(reply.respondent),
    real_id: textOrNull(reply.real_id),
  };
}
