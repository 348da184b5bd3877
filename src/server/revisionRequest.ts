// The request that carries a revision snapshot, the same from the phone and from the browser.
import { localDateTimeWithOffset } from '../lib/deviceTime';
import { isRecord } from '../lib/guards';
import type { RevisionSnapshot } from '../model/revision';
import { INTAKE_API } from './api';

export const REVISION_TIMEOUT_MS = 120_000;

export const revisionsPath = (vaSid: string): string =>
  `${INTAKE_API}/submissions/${encodeURIComponent(vaSid)}/revisions`;

/** `clock`: what the phone knows of its clock's offset. */
export const revisionBody = (snapshot: RevisionSnapshot, clock: { clockOffsetSeconds?: number } = {}) => ({
  reason_code: snapshot.reasonCode,
  answers_json: snapshot.answersJson,
  answers_sha256: snapshot.answersSha256,
  completion: snapshot.completion,
  draft: { ...snapshot.draft, deviceClockAt: localDateTimeWithOffset(), ...clock },
});

/** Whether the reply confirms exactly this snapshot. */
export const acknowledges = (reply: unknown, { vaSid, answersSha256 }: RevisionSnapshot): boolean =>
  isRecord(reply) &&
  typeof reply.changed === 'boolean' &&
  reply.va_sid === vaSid &&
  reply.answers_sha256 === answersSha256;
