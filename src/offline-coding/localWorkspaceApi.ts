// The workspace's API for one local case. No server is contacted; replies and refusals have the server's form.
import type { DorisProcessReply } from '../coding/contracts/doris';
import { extractIcd11CodeExpression, isCluster } from '../coding/icd11/codeSyntax';
import { getBundledVaDefinition } from '../coding/packs/bundledVaDefinitions';
import type { CaseApi } from '../coding/workspaceApi';
import type { OfflineDorisEditor } from '../engines/icd11/offlineDorisEditor';
import { OfflineAllowabilityError } from '../engines/icd11/underlyingCause';
import { localDateTimeWithOffset } from '../lib/deviceTime';
import { isRecord, isText, type JsonObject, textOrNull } from '../lib/guards';
import type { AccountRecord } from '../model/account';
import { ApiError } from '../model/errors';
import { ErrorCode } from '../server/errorCodes';
import { getMeta, setMeta } from '../store/db/meta';
import { META } from '../store/db/metaKeys';
import {
  getOfflineNqa,
  NARRATIVE_QA_FIELDS,
  NARRATIVE_QA_MAX_SCORE,
  narrativeAnswers,
  narrativeSaved,
  saveOfflineNqa,
} from '../store/drafts/narrativeQuality';
import { draftAnswersSha256 } from '../sync/upload/submission';
import { assertAllowed, caseMissing, type LocalCase } from './caseAccess';
import { resolveOfflineSaveContext } from './caseEditor';
import { type CaseState, currentSmartVa, isViewing, requiresNarrativeQuality } from './caseState';
import { recordEvent, storedTimeline } from './caseTimeline';
import { buildLocalWorkspace } from './openedCase';

const NARRATIVE_CATEGORY = 'vanarrationanddocuments';
const NARRATIVE_QA_MISSING = 'Narrative Quality Assessment must be completed before submitting the final COD.';
const MAX_NOTE_LENGTH = 20_000;

/** Read whenever an operation is called, so that one API serves for as long as the screen lives. */
export interface CaseHost {
  state(): CaseState;
  account(): AccountRecord;
  /** Throws while no case is open. */
  editor(): OfflineDorisEditor;
  /** Starts the ICD-11 engine if it has stopped. A start that fails shows in the operation that follows. */
  wakeEngine(): Promise<void>;
}

export const noteKey = (draftId: string): string => META.codingNote + draftId;

const serverOnly = () => Promise.reject(new Error('offline_server_unavailable'));

const refusal = (status: number, code: string, error: string, more: JsonObject = { messages: [error] }) =>
  new ApiError(status, code, undefined, undefined, { error, ...more });

function asRefusal(error: unknown): never {
  if (!(error instanceof OfflineAllowabilityError)) throw error;
  const { kind, message, restriction } = error;
  throw kind === 'age_confirm'
    ? refusal(422, 'AGE_RESTRICTION_CONFIRMATION_REQUIRED', message, { age_restriction: { ...restriction } })
    : refusal(400, 'invalid_cod', message);
}

export function localWorkspaceApi(local: LocalCase, host: CaseHost): CaseApi {
  const { db, draftId: va_sid } = local;
  let lastReply: DorisProcessReply | null = null;

  const answersHash = () => draftAnswersSha256(db, va_sid);
  const needsQuality = () => requiresNarrativeQuality(host.state(), host.account());
  const lacksQuality = async () => needsQuality() && !(await storedQuality());
  const storedQuality = async () => getOfflineNqa(db, va_sid, (await answersHash()) ?? '');

  async function opened() {
    await assertAllowed(local);
    const { opened: current } = host.state();
    if (!current) throw caseMissing();
    return current;
  }

  async function startedEditor(): Promise<OfflineDorisEditor> {
    await assertAllowed(local);
    await host.wakeEngine();
    return host.editor();
  }

  function noteReply(note: unknown) {
    const { content, updated_at } = isRecord(note) ? note : {};
    return { va_sid, content: textOrNull(content), updated_at: textOrNull(updated_at) };
  }

  return {
    async getWorkspace() {
      const current = await opened();
      const viewing = isViewing(host.state(), host.account());
      const workspace = buildLocalWorkspace(current, currentSmartVa(host.state()), viewing);
      if (viewing || !needsQuality()) return workspace;
      const stored = await storedQuality();
      return {
        ...workspace,
        case: { ...workspace.case, narrative_qa_enabled: true },
        narrative_qa: {
          fields: NARRATIVE_QA_FIELDS.map((field) => ({ ...field, options: [...field.options] })),
          max_score: NARRATIVE_QA_MAX_SCORE,
          saved: stored && narrativeSaved(stored),
        },
      };
    },

    async getCategory(_, code) {
      const category = (await opened()).view.category(code);
      const isBlocked = code === NARRATIVE_CATEGORY && (await lacksQuality());
      return isBlocked ? { ...category, blocked_by: ['narrative_qa'] } : category;
    },

    async getSmartvaStatus() {
      await opened();
      return { va_sid, status: currentSmartVa(host.state()) ? 'done' : 'not_requested', can_run: false };
    },

    async saveNarrativeQuality(_, fields) {
      if (!needsQuality()) return serverOnly();
      await opened();
      const answers = narrativeAnswers(fields as JsonObject);
      const hash = await answersHash();
      if (!hash) throw caseMissing();
      await assertAllowed(local);
      await saveOfflineNqa(db, va_sid, hash, answers);
      const { score, rating } = narrativeSaved(answers);
      return { saved: true, score, rating };
    },

    async getNote() {
      await opened();
      return noteReply(await getMeta(db, noteKey(va_sid)));
    },

    async saveNote(_, _mode, content) {
      if (!isText(content) || !content.trim() || content.length > MAX_NOTE_LENGTH) {
        throw new Error('offline_note_invalid');
      }
      await opened();
      const note = { content, updated_at: localDateTimeWithOffset() };
      await setMeta(db, noteKey(va_sid), note);
      return noteReply(note);
    },

    async getWorkflowEvents(_, { limit = 50 } = {}) {
      await opened();
      const events = (await storedTimeline(local)).map(({ event, at }) => ({
        event_id: `${event}:${at}`,
        transition_id: event,
        previous_state: null,
        current_state: event,
        actor_kind: 'user',
        actor_role: 'coder',
        transition_reason: null,
        event_created_at: at,
      }));
      return { va_sid, events, limit, next_cursor: null };
    },

    searchDorisTerms: async (_, query, options) =>
      (await startedEditor()).onTerms(query, options?.limit, options?.subtreeUris),
    getDorisCodeInfo: async (_, code) => (await startedEditor()).onCodeInfo(code),
    checkDorisSelection: async (_, code, uri) => (await startedEditor()).onSelectionCheck(code, uri),

    async getVaDefinitionForIcd(code) {
      const expression = extractIcd11CodeExpression(code);
      if (expression && isCluster(expression)) {
        return getBundledVaDefinition(expression, await (await startedEditor()).primaryStem(expression));
      }
      await assertAllowed(local);
      return getBundledVaDefinition(code);
    },

    async processDoris(_, _role, clientRevision, certificate) {
      const reply = await (await startedEditor()).onProcess(clientRevision, certificate);
      lastReply = reply;
      if (reply.doris.status === 'completed') {
        await assertAllowed(local);
        await recordEvent(local, 'doris_processed');
      }
      return reply;
    },

    async saveInitial(_, given) {
      const body = given as JsonObject;
      await assertAllowed(local);
      if (await lacksQuality()) throw refusal(422, ErrorCode.FINAL_BLOCKED, NARRATIVE_QA_MISSING);
      // Only a cluster is judged with the engine's help.
      if (isText(body.antecedent_cod) && isCluster(body.antecedent_cod)) await host.wakeEngine();
      const request = {
        clientDraftId: va_sid,
        body,
        reply: lastReply,
        ...(await resolveOfflineSaveContext()),
        answersSha256: await answersHash(),
        codingTimelineV1: await storedTimeline(local),
      };
      await assertAllowed(local);
      await host.editor().save(request).catch(asRefusal);
      return { va_sid };
    },

    searchIcd: serverOnly,
    runSmartva: serverOnly,
    saveSocialAutopsy: serverOnly,
    saveFinal: serverOnly,
    saveNotCodeable: serverOnly,
  };
}
