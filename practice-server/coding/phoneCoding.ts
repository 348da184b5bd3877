/*
 * Stores a coding that arrived in a phone's submission as the final coder assessment of that
 * interview, signed by the interviewer. Optional parts of the body that have the wrong type become
 * null instead of causing a refusal.
 */
import { isRecord, type Json } from '../checks';
import type { Practice } from '../practice';
import type { Interview } from '../state';
import { gradesOf } from './quality';
import { codeOf, saveFinal } from './workflow';

const recordOrNull = (value: unknown) => (isRecord(value) ? value : null);
const textOrNull = (value: unknown) => (typeof value === 'string' ? value : null);

/** A coding that came with its interview counts like one made at the desk. */
export function applyPhoneCoding(practice: Practice, interview: Interview, body: Json, at: string): void {
  const certificate = recordOrNull(body.certificate);
  const act = { at, user_id: interview.user_id, role: 'coder', reason: 'coded_on_phone' } as const;
  const grades = recordOrNull(body.narrative_qa);
  // `gradesOf` throws before the grades are stored, so a body with bad grades leaves them as they
  // were and never reaches `saveFinal`.
  if (grades) {
    const { cannot_grade, values } = gradesOf(grades);
    interview.work.coder.narrative_qa = { cannot_grade, values };
  }
  // Without a certificate the whole `doris` part is null, even if the body has results.
  saveFinal(practice.state, interview, act, {
    conclusive_cod: codeOf(String(body.conclusive_cod)),
    remark: textOrNull(body.remark),
    doris: certificate && {
      certificate,
      result: recordOrNull(body.result),
      codedit: recordOrNull(body.codedit_result),
      result_digest: textOrNull(body.result_digest),
    },
  });
}
