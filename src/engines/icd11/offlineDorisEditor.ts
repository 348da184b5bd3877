// What the certificate editor asks of the server, answered on the phone for one open case; its save included.
import type { DorisProcessReply } from '../../coding/contracts/doris';
import type { WorkspaceTransport } from '../../coding/workspaceApi';
import { localDateTimeWithOffset } from '../../lib/deviceTime';
import { isFilledText, isRecord, isText, type JsonObject } from '../../lib/guards';
import { ApiError } from '../../model/errors';
import { randomUUID, sha256Hex } from '../../platform/crypto';
import type { OfflineCodingRecord } from '../../store/drafts/offlineCodingRows';
import { appendWorkflowEvent, CODING_EVENTS, workflowTimeline } from '../../store/drafts/workflowTimeline';
import { canonicalJson } from './canonicalJson';
import { createDorisHandlers, type DorisHandlers } from './dorisHandlers';
import { GUIDANCE_ENDPOINTS } from './guidance';
import { judgeUnderlyingCause, type OfflineAllowability } from './underlyingCause';
import { createWhoEngineApi, ENGINE_PROVENANCE, WHO_RELEASE, type WhoEngine } from './whoEngineApi';
import { codePointLength } from './whoText';

export const OFFLINE_ICD11_RELEASE = WHO_RELEASE;

export interface OfflineCodingStore {
  get(clientDraftId: string): Promise<OfflineCodingRecord | null | undefined>;
  save(record: OfflineCodingRecord): Promise<void>;
}

interface Timelines {
  codingTimelineV1?: unknown;
  workflowTimelineV1?: unknown;
}

export interface OfflineSaveRequest extends Timelines {
  clientDraftId: string;
  /** As the certificate editor would post it to the server. */
  body: JsonObject;
  /** The case's last process reply. */
  reply: DorisProcessReply | null;
  deviceUuid: string | null;
  coderProfileUpdatedAt: string | null;
  answersSha256?: string | null | undefined;
}

export interface OfflineDorisEditor extends DorisHandlers {
  /** Whatever it refuses, it refuses before the store is written. */
  save(request: OfflineSaveRequest): Promise<OfflineCodingRecord>;
}

const ENGINE_STATUSES: unknown[] = ['completed', 'rejected', 'timeout', 'malformed_response', 'unavailable'];
const MAX_REMARK = 2000;

const invalidSave = () => new Error('offline_save_invalid');

/**
 * Keeps just `status` and `result`, so anything else in the posted value isn't stored. A missing
 * `result` is refused; it has to be null or a record.
 */
export const engineSavedEnvelope = (value: unknown) =>
  isRecord(value) && ENGINE_STATUSES.includes(value.status) && (value.result === null || isRecord(value.result))
    ? { status: value.status, result: value.result }
    : undefined;

/**
 * A remark that isn't text counts as empty. The length is taken after trimming, in code points, so
 * an emoji made of a surrogate pair counts once.
 */
function checkedRemark(value: unknown): string {
  const remark = isText(value) ? value.trim() : '';
  if (codePointLength(remark) <= MAX_REMARK) return remark;
  const error = `The remark must be at most ${MAX_REMARK} characters.`;
  throw new ApiError(400, 'invalid_cod', undefined, undefined, { error, messages: [error] });
}

function storedProvenance(stored: OfflineCodingRecord | null | undefined): JsonObject {
  let provenance: unknown;
  try {
    // A new draft, or one with empty provenance, starts from {}. Text that can't be parsed, or
    // parses to something other than a record, stops the save, so such a row isn't overwritten.
    provenance = JSON.parse(stored?.provenance || '{}');
  } catch {
    throw invalidSave();
  }
  if (!isRecord(provenance)) throw invalidSave();
  return provenance;
}

/** Of an event that both have, the first one's time stays. */
const mergedTimeline = (...sources: Timelines[]) =>
  workflowTimeline(
    sources.flatMap(({ codingTimelineV1, workflowTimelineV1 }) =>
      workflowTimeline(codingTimelineV1 ?? workflowTimelineV1),
    ),
  ).filter(({ event }) => CODING_EVENTS.includes(event));

/** The last reply may be of another processing than the one being saved, as after a restored draft. */
async function digestsOf({ body, reply }: OfflineSaveRequest, token: string) {
  if (reply?.process_token === token) {
    return { certificate_digest: reply.certificate_digest, result_digest: reply.result_digest };
  }
  // The certificate's digest can be worked out again from the body. The result's digest is taken
  // as posted, or is null when it isn't text.
  return {
    certificate_digest: await sha256Hex(canonicalJson(body.doris_certificate)),
    result_digest: isText(body.doris_result_digest) ? body.doris_result_digest : null,
  };
}

/** Without `allowability` no term is marked and no cause is judged. */
export function createOfflineDorisEditor(
  engine: WhoEngine,
  store: OfflineCodingStore,
  allowability?: OfflineAllowability,
): OfflineDorisEditor {
  const api = createWhoEngineApi(engine);
  const processToken = () => `local-${randomUUID().toLowerCase()}`;
  const handlers = createDorisHandlers(api, { digest: sha256Hex, processToken, allowability });
  // Filled by passed selection checks and read by `save`. It lives as long as this editor, so a
  // cause that wasn't checked in it is saved with a null URI.
  const checkedUris = new Map<string, string>();

  async function save(request: OfflineSaveRequest): Promise<OfflineCodingRecord> {
    const { clientDraftId, body, reply } = request;
    const draftId = isText(clientDraftId) ? clientDraftId.trim() : '';
    const doris = engineSavedEnvelope(body.doris_result);
    const codedit = engineSavedEnvelope(body.codedit_result);
    // The token in the body wins over that of the last reply, which is used only if the body's
    // isn't filled in.
    const token = isFilledText(body.doris_process_token) ? body.doris_process_token : reply?.process_token;
    if (!draftId || !isRecord(body.doris_certificate) || !doris || !codedit || !token) throw invalidSave();
    const cause = isFilledText(body.antecedent_cod) ? body.antecedent_cod : null;
    const remark = checkedRemark(body.remark);

    const stored = await store.get(draftId);
    // The stored timeline goes in before the request's, because the first source keeps its time
    // when both have the same event.
    const earlier = mergedTimeline(storedProvenance(stored), request);
    const now = localDateTimeWithOffset();
    const timeline = appendWorkflowEvent(earlier, 'initial_saved', now);
    // Skipped when there is no cause or no allowability. A blocked cause or an unconfirmed age
    // restriction throws here, ahead of `store.save`, so the stored row stays as it was.
    const verdict = allowability && cause ? await judgeUnderlyingCause(api, allowability, cause, body) : undefined;

    // Falsy values spread to nothing, so `provenance` has no timeline unless there is a verdict or
    // an earlier event, and no `remark` when it is empty. Of the engine statuses, `timeout`,
    // `malformed_response` and `unavailable` all give a `draft`.
    const record: OfflineCodingRecord = {
      client_draft_id: draftId,
      certificate: JSON.stringify(body.doris_certificate),
      result: JSON.stringify(doris),
      codedit_result: JSON.stringify(codedit),
      process_token: token,
      ...(await digestsOf(request, token)),
      ucod_code: cause,
      ucod_uri: (cause && checkedUris.get(cause)) ?? null,
      status: doris.status === 'completed' ? 'coded' : doris.status === 'rejected' ? 'rejected' : 'draft',
      coder_profile_updated_at: request.coderProfileUpdatedAt,
      device_uuid: request.deviceUuid,
      provenance: JSON.stringify({
        ...verdict,
        ...((verdict || earlier.length > 0) && { workflowTimelineV1: timeline, codingTimelineV1: timeline }),
        packVersions: ENGINE_PROVENANCE,
        ...(remark && { remark }),
      }),
      answers_sha256: request.answersSha256 ?? null,
      created_at: stored?.created_at ?? now,
      updated_at: now,
    };
    await store.save(record);
    return record;
  }

  return {
    ...handlers,
    async onSelectionCheck(code, uri) {
      const reply = await handlers.onSelectionCheck(code, uri);
      // Reached only if the check passed. The key is the code as the reply spells it, so `save`
      // finds the URI only for a cause in that same spelling.
      checkedUris.set(reply.item.code, reply.item.uri);
      return reply;
    },
    save,
  };
}

/** Stands in for the server's request function; only this draft's five guidance requests are answered. */
export const createGuidanceRequester =
  (
    editor: Pick<DorisHandlers, 'onGuidance'>,
    draftId: string,
    assertAllowed: () => Promise<unknown>,
  ): WorkspaceTransport =>
  async (path, options) => {
    // The whole path must match, with the draft id encoded: for draft 'a b' the details request
    // ends in `/details/a%20b`. A query string or another draft's id makes it fail.
    const endpoint = GUIDANCE_ENDPOINTS.find(
      (name) => path === `/api/v1/doris-clinical/${name}/${encodeURIComponent(draftId)}`,
    );
    if (!endpoint || options?.method !== 'POST') throw new Error('offline_server_unavailable');
    // Asked anew for each request, after the path test and before the guidance is looked up, so a
    // withdrawn permission stops the next request.
    await assertAllowed();
    return editor.onGuidance(endpoint, options.json);
  };
