// What the server must say before an interview leaves the phone: that it has these very answers, for this very case. A
// reply that fails a check ends the upload run, because nothing that this server says can be relied on then.
import { isFilledText, isRecord, type JsonObject } from '../../lib/guards';
import type { CodingOutcome } from './codingReceipt';

export interface SubmissionAck {
  kept: 'incoming' | 'server';
  locked: boolean;
  /** Another interview of the case took this one's place. */
  superseded: boolean;
  canCodeNow: boolean;
  /** The case's reference; never blank when the server kept its own copy. */
  uniqueId: string | undefined;
  state: string | null;
  coding: Omit<CodingOutcome, 'draftId'> | undefined;
}

const CODING_STATUSES = ['pending', 'applied', 'refused'] as const;

function check(holds: boolean, message: string): asserts holds {
  if (!holds) throw new Error(message);
}

/** An interview without a case may have been given one; an interview of a case must not have moved to another. */
function checkedCase(
  reply: JsonObject,
  deathId: string | null,
): { uniqueId: string | undefined; state: string | null } {
  const acknowledged = reply.case;
  check(isRecord(acknowledged), 'invalid_case_ack');
  const { state: told, status = told } = acknowledged;
  const state = told ?? status;
  const mayBeNull = deathId === null;
  check(isFilledText(state) || (mayBeNull && state === null), 'invalid_case_ack');
  const { death_id, unique_id } = acknowledged;
  check(mayBeNull ? death_id === null || isFilledText(death_id) : death_id === deathId, 'invalid_case_ack');
  return { state, uniqueId: typeof unique_id === 'string' && unique_id.trim() !== '' ? unique_id : undefined };
}

function checkedCoding(value: unknown, codingSha256: string): Omit<CodingOutcome, 'draftId'> {
  check(isRecord(value), 'invalid_upload_ack');
  const { code, coding_sha256 } = value;
  const status = CODING_STATUSES.find((known) => known === value.status);
  check(status !== undefined && (code === null || typeof code === 'string'), 'invalid_upload_ack');
  check(coding_sha256 === codingSha256, 'invalid_upload_ack');
  return { status, code, codingSha256 };
}

export function checkSubmissionAck(
  reply: unknown,
  sent: { answersHash: string; deathId: string | null; codingHash: string | null },
): SubmissionAck {
  check(isRecord(reply), 'invalid_upload_ack');
  const { received_sha256, kept, locked, superseded } = reply;
  const isSame = typeof received_sha256 === 'string' && received_sha256.toLowerCase() === sent.answersHash;
  check(isSame, 'invalid_answers_ack');
  check(kept === 'incoming' || kept === 'server', 'invalid_upload_ack');
  check(typeof locked === 'boolean' && typeof superseded === 'boolean', 'invalid_upload_ack');
  check(!superseded || (kept === 'server' && locked), 'invalid_upload_ack');
  const { uniqueId, state } = checkedCase(reply, sent.deathId);
  const coding = sent.codingHash === null ? undefined : checkedCoding(reply.offline_coding, sent.codingHash);
  check(kept === 'incoming' || uniqueId !== undefined, 'invalid_case_ack');
  return { kept, locked, superseded, canCodeNow: reply.can_code_now === true, uniqueId, state, coding };
}
