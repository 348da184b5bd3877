// Refusals in the form that the server's DORIS endpoints give them, so that the panels can't tell who answered.
import type { JsonObject } from '../../lib/guards';
import { ApiError } from '../../model/errors';
import type { FieldRefusal } from './certificateFields';
import type { PiiBoundaryError } from './piiBoundary';

function inEnvelope(status: number, code: string, message: string, more: JsonObject): ApiError {
  // `more` is spread into `error`, beside `code` and `message`, so extra details never sit at the
  // top level of the payload.
  const payload = { schema_version: 1, error: { code, message, ...more } };
  // The message is set on the finished error too, so that `error.message` and
  // `payload.error.message` hold the same text.
  return Object.assign(new ApiError(status, code, undefined, undefined, payload), { message });
}

/**
 * Only a missing list leaves `fields` out of the payload; an empty one is still sent as `[]`.
 */
export const dorisError = (status: number, code: string, message: string, fields?: FieldRefusal[]): ApiError =>
  inEnvelope(status, code, message, fields ? { fields } : {});

export const invalidInput = (message: string, fields?: FieldRefusal[]): ApiError =>
  dorisError(422, 'INVALID_INPUT', message, fields);

/**
 * `reason` is what tells this refusal from other `INVALID_INPUT` ones with status 422. A given
 * `path` replaces the one where the violation was found.
 */
export const personalData = (violation: PiiBoundaryError, message: string, path = violation.path): ApiError =>
  inEnvelope(422, 'INVALID_INPUT', message, { fields: [{ path, message: violation.message }], reason: 'pii_boundary' });

export const engineRefusal = (message = 'WHO ICD-11 service unavailable.'): ApiError =>
  dorisError(503, 'WHO_API_UNAVAILABLE', message);
