// Runs DORIS and CoDEdit on a certificate and builds the reply that the server would give, but for its token.
import type { DorisEngineResult, DorisProcessReply, UcodPart } from '../../coding/contracts/doris';
import type { JsonRecord } from '../../lib/check';
import { isCount, isRecord, isText, type JsonObject } from '../../lib/guards';
import { canonicalJson } from './canonicalJson';
import { verifyCertificateCodes } from './certificateCodes';
import { allConditions, type NormalCertificate, normalizeCertificate, whoSafeCertificate } from './normalCertificate';
import {
  MAX_CODE_LENGTH,
  type ProcessorKind,
  WHO_RELEASE,
  type WhoEngineApi,
  WhoUnavailableError,
} from './whoEngineApi';
import { codePointLength } from './whoText';

/**
 * The certificate stays `unknown` here because `isProcessRequest` doesn't look into it;
 * `normalizeCertificate` does that afterwards. The revision is returned unchanged in the reply.
 */
export interface DorisProcessRequest {
  schema_version: 1;
  client_revision: number;
  certificate: unknown;
}

export class DorisRequestError extends Error {
  constructor() {
    super('The DORIS process request is invalid.');
    this.name = 'DorisRequestError';
  }
}

interface Digesting {
  digest(text: string): string | Promise<string>;
  /** Names the engine build and its rules, so that another engine gives another `result_digest`. */
  engineBinding: string;
}

/**
 * An answer that lacks one of these names is reported as malformed. Only presence counts, so a
 * field that is there but null passes.
 */
const REQUIRED_FIELDS: Record<ProcessorKind, string[]> = {
  doris: ['code', 'stemCode', 'uri', 'stemURI', 'report', 'tabularReport', 'reject', 'error', 'warning'],
  codedit: ['report', 'tabularReport', 'issueIds'],
};

const INTERNAL_ERROR_NOTE =
  "WHO's DORIS failed internally on this certificate. Check the dates, manner of death and external-cause fields for an inconsistency, or choose the cause without DORIS.";

/**
 * The sorted key list must equal these three names, so an extra field refuses the request just as
 * a missing one does.
 */
const isProcessRequest = (request: unknown): request is DorisProcessRequest =>
  isRecord(request) &&
  request.schema_version === 1 &&
  Object.keys(request).sort().join(',') === 'certificate,client_revision,schema_version' &&
  isCount(request.client_revision);

/**
 * Turns each answer into a status and doesn't throw for a failed run, so DORIS being unavailable
 * doesn't keep CoDEdit from being reported.
 */
export async function runEngine(
  engine: WhoEngineApi,
  kind: ProcessorKind,
  certificate: unknown,
): Promise<DorisEngineResult> {
  const answer = await engine.runProcessor(kind, certificate);
  if (answer.kind === 'unavailable') return { status: 'unavailable', result: null };
  const data = answer.kind === 'ok' ? answer.data : undefined;
  const isComplete = isRecord(data) && REQUIRED_FIELDS[kind].every((name) => name in data);
  // `reject` has to be a real boolean because it decides between "rejected" and "completed" below.
  // A text such as "false" would count as true there.
  if (!isComplete || (kind === 'doris' && typeof data.reject !== 'boolean')) {
    return { status: 'malformed_response', result: null };
  }
  // A rejected run keeps its result, so its warning and report still reach the reply.
  return { status: kind === 'doris' && data.reject ? 'rejected' : 'completed', result: data as JsonRecord };
}

/** The codes of the underlying cause, titled as on the certificate where they stand there. */
export async function ucodParts(
  engine: WhoEngineApi,
  result: JsonObject | null,
  certificate: NormalCertificate,
): Promise<UcodPart[]> {
  if (!isText(result?.code)) return [];
  // Roles follow from position. "A&B/C" splits into the rows "A&B" and "C": A is the stem, B the
  // extension because it isn't first in its row, and C is postcoordinated because its row isn't
  // the first. Blank pieces are dropped only after the roles are set.
  const pieces = result.code
    .split('/')
    .flatMap((segment, row) =>
      segment.split('&').map((piece, index) => {
        const role: UcodPart['role'] = index > 0 ? 'extension' : row > 0 ? 'postcoordinated' : 'stem';
        return { code: piece.trim(), role };
      }),
    )
    .filter(({ code }) => code);
  // URIs contain slashes themselves, so a slash or ampersand separates two of them only where a
  // new http or https address follows it.
  const uris = isText(result.uri) && result.uri.trim() ? result.uri.trim().split(/\s*[/&]\s*(?=https?:\/\/)/) : [];
  const conditions = allConditions(certificate).map(({ condition }) => condition);

  // Shared by the look-ups below. Once the engine proves unavailable, the remaining titles are
  // left empty without asking again. This needs the loop to await one code at a time.
  let isEngineDown = false;
  async function engineTitle(code: string): Promise<string> {
    if (isEngineDown || codePointLength(code) > MAX_CODE_LENGTH) return '';
    // Titles are an extra, so no error gets out of here. An error other than unavailability
    // empties this title only, and the next code is still tried.
    return engine.title(code).catch((error) => {
      isEngineDown = error instanceof WhoUnavailableError;
      return '';
    });
  }

  const parts: UcodPart[] = [];
  for (const [index, { code, role }] of pieces.entries()) {
    // The certificate's text wins over the engine's title. Because of `??`, even an empty text on
    // the certificate is kept and no look-up follows.
    const title = conditions.find(({ Code }) => Code === code)?.Text ?? (await engineTitle(code));
    // URIs are paired with codes by position, which holds only if there are equally many.
    // Otherwise each part gets null, as a wrong URI would be worse than none.
    parts.push({ code, title, role, uri: uris.length === pieces.length ? (uris[index] ?? null) : null });
  }
  return parts;
}

export async function processingExtras(
  engine: WhoEngineApi,
  { result }: DorisEngineResult,
  certificate: NormalCertificate,
): Promise<Pick<DorisProcessReply, 'who_notes' | 'ucod_parts'>> {
  const notes: string[] = [];
  // The second item that `whoSafeCertificate` returns lists the paths of the dates it left out.
  const dates = whoSafeCertificate(certificate)[1].map((path) => (path.endsWith('DateBirth') ? 'birth' : 'death'));
  if (dates.length > 0)
    notes.push(`Year-only dates left out of the WHO check: ${dates.join(', ')}. Your entries are kept.`);
  // With no result or no error this tests the text "undefined", which doesn't match.
  if (String(result?.error).startsWith('Internal system error')) notes.push(INTERNAL_ERROR_NOTE);
  return { who_notes: notes, ucod_parts: await ucodParts(engine, result, certificate) };
}

/** A DORIS or CoDEdit run that fails is a status in the reply; only a refusal or a failed code look-up rejects. */
export async function processCertificate(
  engine: WhoEngineApi,
  request: unknown,
  { digest, engineBinding }: Digesting,
): Promise<Omit<DorisProcessReply, 'process_token'>> {
  if (!isProcessRequest(request)) throw new DorisRequestError();
  const certificate = normalizeCertificate(request.certificate);
  // Runs before either processor, so a certificate whose codes don't verify rejects without a run.
  await verifyCertificateCodes(engine, certificate);
  // The processors get the reduced certificate. The reply, its digest and the titles use the full
  // normalized one, so the coder's entries stay as they were.
  const [safe] = whoSafeCertificate(certificate);
  const doris = await runEngine(engine, 'doris', safe);
  const codedit = await runEngine(engine, 'codedit', safe);
  // The two digests separate input from outcome: one covers the certificate, the other the
  // release, the engine binding and both results. The notes and cause parts are in neither.
  return {
    schema_version: 1,
    client_revision: request.client_revision,
    icd_release: WHO_RELEASE,
    certificate,
    certificate_digest: await digest(canonicalJson(certificate)),
    result_digest: await digest(canonicalJson({ icd_release: WHO_RELEASE, engine: engineBinding, doris, codedit })),
    doris,
    codedit,
    ...(await processingExtras(engine, doris, certificate)),
  };
}
