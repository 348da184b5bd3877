import { createPracticeIcd11 } from '@corvelle/practice-engines';
import type { DorisProcessReply } from '../../src/coding/contracts/doris';
import { type CodingContext, createAllowabilityIndex } from '../../src/coding/icd11/allowability';
import { allowabilityPack } from '../../src/coding/packs/allowabilityPack';
import { canonicalJson } from '../../src/engines/icd11/canonicalJson';
import { dorisError, invalidInput } from '../../src/engines/icd11/dorisErrors';
import { createDorisHandlers, type DorisHandlers, INVALID_REQUEST } from '../../src/engines/icd11/dorisHandlers';
import { createOfflineEngine } from '../../src/engines/icd11/engineWrapper';
import { GUIDANCE_ENDPOINTS, hasExactly } from '../../src/engines/icd11/guidance';
import { judgeUnderlyingCause } from '../../src/engines/icd11/underlyingCause';
import { createWhoEngineApi } from '../../src/engines/icd11/whoEngineApi';
import { ApiError } from '../../src/model/errors';
import { isRecord, type Json } from '../checks';
import { sha256 } from '../practice';

// The DORIS calls, answered by the phone's own handlers over the practice engine.

interface Answer {
  status: number;
  body: Json;
}

const engine = createOfflineEngine(createPracticeIcd11());
const api = createWhoEngineApi(engine);
const index = createAllowabilityIndex(allowabilityPack);

/** `context` marks the terms that don't fit the deceased's age. */
export async function practiceDoris(caseId = '', context: CodingContext = {}): Promise<DorisHandlers> {
  await engine.init();
  return createDorisHandlers(api, {
    digest: sha256,
    // Needs no secret and no record: a save is verified by processing its certificate again.
    processToken: ({ certificate_digest, result_digest }) =>
      sha256(canonicalJson([caseId, certificate_digest, result_digest])),
    allowability: { index, context },
  });
}

/** Rejects with an `OfflineAllowabilityError` when the cause can't be the underlying one, or needs a confirmation. */
export async function judgeCause(cause: string, context: CodingContext, save: Json): Promise<void> {
  await engine.init();
  await judgeUnderlyingCause(api, { index, context, confirmedBy: '' }, cause, save);
}

function dispatch(doris: DorisHandlers, endpoint: string, body: unknown): Promise<object> {
  const guidance = GUIDANCE_ENDPOINTS.find((name) => name === endpoint);
  if (guidance) return doris.onGuidance(guidance, body);

  const request = (name: keyof typeof INVALID_REQUEST, ...fields: string[]): Json => {
    if (!hasExactly(body, fields)) throw invalidInput(INVALID_REQUEST[name]);
    return body;
  };
  switch (endpoint) {
    case 'terms': {
      const optional = ['limit', 'subtree_uris'].filter((name) => isRecord(body) && name in body);
      const { query, limit, subtree_uris } = request(endpoint, 'query', ...optional);
      return doris.onTerms(query, limit, subtree_uris);
    }
    case 'codeinfo':
      return doris.onCodeInfo(request(endpoint, 'code').code);
    case 'selection-check': {
      const { code, uri } = request(endpoint, 'code', 'uri');
      return doris.onSelectionCheck(code, uri);
    }
    case 'process': {
      const { role, client_revision, certificate } = request(endpoint, 'role', 'client_revision', 'certificate');
      if (role !== 'coder' && role !== 'reviewer') throw invalidInput(INVALID_REQUEST.process);
      return doris.onProcess(client_revision, certificate);
    }
    default:
      throw dorisError(404, 'NOT_FOUND', 'There is no such DORIS call.');
  }
}

function refusalOf(error: unknown): Answer {
  if (!(error instanceof ApiError)) throw error;
  return { status: error.status, body: error.payload ?? {} };
}

/** One of the nine calls. The caller has checked that the user may work on the case. */
export async function answerDoris(
  endpoint: string,
  body: unknown,
  caseId: string,
  context?: CodingContext,
): Promise<Answer> {
  try {
    return { status: 200, body: { ...(await dispatch(await practiceDoris(caseId, context), endpoint, body)) } };
  } catch (error) {
    return refusalOf(error);
  }
}

/**
 * Whether the token, digest and results that a save carries are those of its certificate and case. If not, the refusal
 * holds the results that the certificate really has, for the coder to confirm.
 */
export async function verifyProcessing(
  caseId: string,
  save: Json,
): Promise<{ ok: true; processing: DorisProcessReply } | ({ ok: false } & Answer)> {
  let processing: DorisProcessReply;
  try {
    processing = await (await practiceDoris(caseId)).onProcess(save.doris_client_revision, save.doris_certificate);
  } catch (error) {
    return { ok: false, ...refusalOf(error) };
  }
  const sent = [save.doris_process_token, save.doris_result_digest, save.doris_result, save.codedit_result];
  const real = [processing.process_token, processing.result_digest, processing.doris, processing.codedit];
  if (canonicalJson(sent) === canonicalJson(real)) return { ok: true, processing };
  const error = { code: 'DORIS_CERTIFICATE_CHANGED', message: 'The certificate has changed since it was processed.' };
  return { ok: false, status: 409, body: { schema_version: 1, code: error.code, error, processing } };
}
