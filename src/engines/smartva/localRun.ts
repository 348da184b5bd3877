// Runs SmartVA on an interview that is still on the phone. The result is advice, and is never sent.
// Scoring can take long, and meanwhile the interview may be sent, reopened or refused, or the right to code it taken
// away. That is why access and eligibility are checked again before the engine sees anything and before any write.
import { loadAccounts, loadActiveSlot } from '../../accounts/accounts';
import { isIcd11DorisEnabled } from '../../app-state/icd11Doris';
import { isSmartVaOptionsSnapshot, type SmartVaOptionsSnapshot } from '../../coding/smartvaOptions';
import { isSha256 } from '../../lib/guards';
import { singleFlight } from '../../lib/singleFlight';
import type { StoreHandle } from '../../model/storeHandle';
import { isOrvoVariant, mayFinishOfflineCoding } from '../../server/variant';
import { accountStoreIdentityIsInSelectedMode } from '../../store/db/accountSlots';
import { acquireLocalCodingEditor } from '../../store/drafts/localCodingLeases';
import { draftAnswersSha256 } from '../../sync/upload/submission';
import { offlineSmartvaEngine } from '../appEngines';
import { engineIdle } from '../engineIdle';
import {
  assertSmartVaEligible,
  caseMissing,
  draftSmartVaOptions,
  type LocalSmartVaCode,
  LocalSmartVaError,
  readEnvelope,
} from './eligibility';
import type { OfflineSmartvaEngine, SmartVaReply } from './engineWrapper';
import { cleanSmartVaInput, createSmartVaRequest } from './input';
import { projectSmartVaResult, type SmartVaProjection } from './projection';
import {
  getLocalSmartVa,
  isLocalSmartVaCurrent,
  type LocalSmartVaResult,
  MAX_SYMPTOMS,
  saveLocalSmartVaError,
  saveLocalSmartVaResult,
} from './resultStore';
import { isSymptomLabel } from './symptomLabels';

export interface LocalSmartVaRequest {
  db: StoreHandle;
  draftId: string;
  /** As JSON: the envelope that the caller shows. */
  envelope: string;
  options: SmartVaOptionsSnapshot;
  /** Of the draft's answers as they are now. */
  answersHash(): Promise<string | null>;
  engine: Pick<OfflineSmartvaEngine, 'score'>;
  assertAllowed(): Promise<unknown>;
  /** Answers to withhold besides the personal data. */
  sealedFields?: readonly string[] | undefined;
  now?: (() => string) | undefined;
}

export type LocalSmartVaStatus =
  | { status: 'skipped'; reason?: 'busy' }
  | { status: 'config_needed' | 'failed' }
  | { status: 'current' | 'ran'; row: LocalSmartVaResult };

interface LocalDraft {
  db: StoreHandle;
  userId: string;
  draftId: string;
}

/** These say that the run should not have happened, so they leave no trace. */
const NEVER_STORED: LocalSmartVaCode[] = [
  'icd11_doris_disabled',
  'offline_case_access_revoked',
  'options_unavailable',
  'offline_case_missing',
];

function safeEngineError({ error }: SmartVaReply): LocalSmartVaCode {
  if (error === 'bad_request') return 'input_invalid';
  const passedOn = ['icd11_doris_disabled', 'unavailable', 'init_failed', 'native_error'] as const;
  return passedOn.find((code) => code === error) ?? 'engine_error';
}

/** The projection without any symptom text that is not a known label. */
function safeReference(text: string): SmartVaProjection {
  try {
    const result = projectSmartVaResult(JSON.parse(text));
    return {
      ...result,
      key_symptoms: result.key_symptoms.map((symptom) => (isSymptomLabel(symptom) ? symptom : null)),
      symptoms: result.symptoms.filter(isSymptomLabel).slice(0, MAX_SYMPTOMS),
    };
  } catch {
    throw new LocalSmartVaError('engine_error');
  }
}

function contentOf(envelope: string): string {
  const { data, instrumentId, instrumentVersion } = readEnvelope(envelope);
  return JSON.stringify([data, instrumentId, instrumentVersion]);
}

/** One run, whatever is stored. The caller holds the draft's editing lease. Rejects with a `LocalSmartVaError`. */
export async function runLocalSmartVa(request: LocalSmartVaRequest): Promise<LocalSmartVaResult> {
  const { db, draftId, options, answersHash, now = () => new Date().toISOString() } = request;

  async function assertMayRun(): Promise<string> {
    try {
      await request.assertAllowed();
    } catch (error) {
      const isOff = error instanceof Error && error.message === 'icd11_doris_disabled';
      throw new LocalSmartVaError(isOff ? 'icd11_doris_disabled' : 'offline_case_access_revoked');
    }
    if (!isSmartVaOptionsSnapshot(options)) throw new LocalSmartVaError('options_unavailable');
    return assertSmartVaEligible(db, draftId, options);
  }

  const stored = await assertMayRun();
  if (contentOf(request.envelope) !== contentOf(stored)) throw caseMissing();
  const answersSha = await answersHash();
  if (!isSha256(answersSha)) throw caseMissing();
  const run = { draftId, answersSha, optionsDigest: options.optionsDigest, at: now() };

  async function assertSameAnswers(): Promise<void> {
    if ((await answersHash()) !== answersSha) throw new LocalSmartVaError('answers_changed');
  }

  try {
    const input = cleanSmartVaInput(readEnvelope(request.envelope).data, draftId, request.sealedFields);
    const engineRequest = createSmartVaRequest(input, options.options);
    await assertMayRun();
    const reply = await request.engine.score(engineRequest);
    if (!reply.ok || !reply.text) throw new LocalSmartVaError(safeEngineError(reply));
    if (!reply.version) throw new LocalSmartVaError('unavailable');
    const result = safeReference(reply.text);
    await assertSameAnswers();
    await assertMayRun();
    return await saveLocalSmartVaResult(db, { ...run, result, engineVersion: reply.version });
  } catch (error) {
    const code = error instanceof LocalSmartVaError ? error.code : 'input_invalid';
    if (NEVER_STORED.includes(code)) throw error;
    await assertMayRun();
    await assertSameAnswers();
    await saveLocalSmartVaError(db, { ...run, code, at: now() });
    throw new LocalSmartVaError(code);
  }
}

/** The check is bound to the slot that is selected now: a switch of slots fails it from then on. */
async function createAccessCheck({ db, userId, draftId }: LocalDraft): Promise<() => Promise<void>> {
  const slot = await loadActiveSlot();
  const isSameSlot = async () => (await loadActiveSlot()) === slot;

  async function isAllowed(): Promise<boolean> {
    if (!(await isSameSlot()) || !(await accountStoreIdentityIsInSelectedMode(userId))) return false;
    if (!(await isIcd11DorisEnabled())) return false;
    const account = (await loadAccounts(slot)).find(({ user_id }) => user_id === userId);
    const draft = await db.getFirstAsync<{ project_id: string | null }>('SELECT project_id FROM drafts WHERE id = ?', [
      draftId,
    ]);
    return Boolean(account && draft?.project_id && mayFinishOfflineCoding(account, draft.project_id)) && isSameSlot();
  }
  return async () => {
    if (!(await isAllowed())) throw new LocalSmartVaError('offline_case_access_revoked');
  };
}

async function runUnlessCurrent(draft: LocalDraft): Promise<LocalSmartVaStatus> {
  if (!isOrvoVariant()) return { status: 'skipped' };
  const { db, draftId } = draft;
  const assertAllowed = await createAccessCheck(draft);
  try {
    await assertAllowed();
  } catch {
    return { status: 'skipped' };
  }
  const options = await draftSmartVaOptions(db, draftId);
  if (!options) return { status: 'config_needed' };
  const envelope = await assertSmartVaEligible(db, draftId, options).catch(() => null);
  if (envelope === null) return { status: 'skipped' };

  const assertMayRun = () => assertAllowed().then(() => assertSmartVaEligible(db, draftId, options));
  const answersHash = () => draftAnswersSha256(db, draftId);
  const engine = offlineSmartvaEngine();
  // A run after a completed interview has no engine screen behind it; without this the engine would never be released.
  const done = engineIdle.focus();
  try {
    // A failed start doesn't end the run here: scoring fails in the same way, and that is stored.
    const start = await engine.init();
    await assertMayRun();
    const hash = await answersHash();
    const row = await getLocalSmartVa(db, draftId);
    await assertMayRun();
    const isCurrent =
      start.ok && row?.status === 'ready' && isLocalSmartVaCurrent(row, hash, options.optionsDigest, start.version);
    if (isCurrent && (await answersHash()) === hash) return { status: 'current', row };
    const request = { db, draftId, envelope, options, answersHash, engine, assertAllowed };
    return { status: 'ran', row: await runLocalSmartVa(request) };
  } finally {
    done();
  }
}

const runs = singleFlight<LocalSmartVaStatus>();

/** Reuses a stored result that is still current, else runs the engine under the draft's editing lease. Never rejects. */
export function ensureLocalSmartVa(draft: LocalDraft): Promise<LocalSmartVaStatus> {
  const key = `${draft.userId}\u0000${draft.draftId}`;
  const running = runs.running(key);
  if (running !== undefined) return running;
  const release = acquireLocalCodingEditor(draft.userId, draft.draftId);
  if (!release) return Promise.resolve({ status: 'skipped', reason: 'busy' });
  const failed = (): LocalSmartVaStatus => ({ status: 'failed' });
  return runs.run(() => runUnlessCurrent(draft).catch(failed).finally(release), key);
}
