// The replies to taking, releasing and saving a case.
import type { Checked } from '../../lib/check';
import { checks, optionalBoolean, optionalString } from './checks';

const { fail, lenient, nullable, shape, string } = checks;

const taken = shape({ va_sid: string, actiontype: optionalString, workflow_state: optionalString });
const held = shape({ va_sid: string, va_uniqueid_masked: lenient(string) });
/**
 * The allocation property must be there: null says that no case is held, while a reply without the
 * property fails.
 */
const current = shape({ allocation: nullable(held) });
const save = shape({
  va_sid: string,
  workflow_state: string,
  initial_assessment_id: optionalString,
  final_assessment_id: optionalString,
  odk_synced: optionalBoolean,
});
const write = shape({
  va_sid: string,
  workflow_state: optionalString,
  initial_assessment_id: optionalString,
  reviewer_initial_assessment_id: optionalString,
  final_assessment_id: optionalString,
  reviewer_final_assessment_id: optionalString,
});

/**
 * Joins two replies that each fill a part: taking a case gives no masked id, and asking for the
 * held one gives no action type or workflow state. Code that reads these must expect them to be
 * undefined.
 */
export type CodingAllocation = Checked<typeof taken> & Checked<typeof held>;
export type CodingSaveResult = Checked<typeof save>;
export type CodingWriteResult = Checked<typeof write>;

export const parseAllocation = (reply: unknown): CodingAllocation => taken(reply, 'allocation');

export const parseOptionalAllocation = (reply: unknown): CodingAllocation | null =>
  current(reply, 'allocation.response').allocation;

export const parseCodingSave = (reply: unknown): CodingSaveResult => save(reply, 'coding.save');

export function parseCodingWrite(reply: unknown): CodingWriteResult {
  const result = write(reply, 'coding.write');
  // The operator is || and not ??, so an empty id counts as missing and the search goes on. An
  // initial id of '' with a final id of '7' passes; four empty or missing ids fail.
  const assessmentId =
    result.initial_assessment_id ||
    result.reviewer_initial_assessment_id ||
    result.final_assessment_id ||
    result.reviewer_final_assessment_id;
  return assessmentId ? result : fail('coding.write.assessment_id');
}
