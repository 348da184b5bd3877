/*
 * Runs a named operation of the engine and wraps its outcome in a reply with a status. The name
 * picks a function from a table, which takes what it needs from the shared payload. An unknown
 * name gives 400, and a result is sent as JSON text.
 */
import type { Certificate } from './certificate';
import { checkCertificate } from './checks';
import { type SearchRequest, search } from './search';
import { selectUnderlyingCause } from './selection';
import { codeinfo, foundationEntity, mmsEntity } from './terms';

/** Each operation reads its own fields. */
type Payload = SearchRequest & { code: string; id: string; residual?: string; certificate: Certificate };

const OPERATIONS = new Map<string, (payload: Payload) => unknown>([
  ['search', search],
  ['codeinfo', ({ code }) => codeinfo(code)],
  ['entity', ({ id, residual }) => mmsEntity(id, residual)],
  ['foundation_entity', ({ id }) => foundationEntity(id)],
  ['doris', ({ certificate }) => selectUnderlyingCause(certificate)],
  ['codedit', ({ certificate }) => checkCertificate(certificate)],
]);

export function answer(op: string, payload: Payload): { ok: boolean; status: number; text?: string; error?: string } {
  const operation = OPERATIONS.get(op);
  if (!operation) return { ok: false, status: 400, error: 'unknown_op' };
  const result = operation(payload);
  // Undefined is how an operation says that it found nothing; an empty result object still counts
  // as an answer.
  if (result === undefined) return { ok: false, status: 404, error: 'not_found' };
  return { ok: true, status: 200, text: JSON.stringify(result) };
}
