// Whether SmartVA may run on a draft: completed and valid, still only on this phone, with consent and frozen options.

import { isSmartVaOptionsSnapshot, type SmartVaOptionsSnapshot } from '../../coding/smartvaOptions';
import { isRecord, type JsonObject } from '../../lib/guards';
import type { Answers } from '../../model/draft';
import type { StoreHandle } from '../../model/storeHandle';
import { isRefused } from '../../store/consent/consentAnswers';
import { consentForDraft, getConsentConfig, inheritedConsentRefused } from '../../store/consent/consentStore';
import { getMeta } from '../../store/db/meta';
import { META } from '../../store/db/metaKeys';
import { getOfflineCodingCase } from '../../store/drafts/offlineCodingRows';

/**
 * The eligibility check itself throws only `offline_case_missing` and `options_unavailable`.
 */
export type LocalSmartVaCode =
  | 'offline_case_missing'
  | 'offline_case_access_revoked'
  | 'icd11_doris_disabled'
  | 'options_unavailable'
  | 'unavailable'
  | 'init_failed'
  | 'native_error'
  | 'input_invalid'
  | 'engine_error'
  | 'answers_changed';

/**
 * The message is the code itself, so callers should branch on `code` and word their own text for
 * the user.
 */
export class LocalSmartVaError extends Error {
  readonly code: LocalSmartVaCode;
  constructor(code: LocalSmartVaCode) {
    super(code);
    this.name = 'LocalSmartVaError';
    this.code = code;
  }
}

/**
 * Exactly the columns that `assertSmartVaEligible` selects; the whole row is also what the consent
 * lookup takes.
 */
interface DraftRow {
  id: string;
  project_id: string | null;
  death_id: string | null;
  client_death_id: string | null;
  completion: string | null;
}

/**
 * One code stands for an absent draft, an unfinished or invalid one and a lack of consent, so a
 * caller can't tell these apart.
 */
export const caseMissing = () => new LocalSmartVaError('offline_case_missing');

/**
 * Only the outer shape is checked: the envelope and its `data` must be objects, while the single
 * answers are taken as they are. Text that isn't JSON throws the parser's own error, not a
 * `LocalSmartVaError`.
 */
export function readEnvelope(text: string): JsonObject & { data: Answers } {
  const envelope: unknown = JSON.parse(text);
  if (!isRecord(envelope) || !isRecord(envelope.data)) throw caseMissing();
  return { ...envelope, data: envelope.data as Answers };
}

/** The options that were frozen with the draft; null when it has none. */
export async function draftSmartVaOptions(db: StoreHandle, draftId: string): Promise<SmartVaOptionsSnapshot | null> {
  // A stored config whose `smartva` is null or of another shape counts the same as no config.
  const config = await getMeta(db, META.draftConfig + draftId);
  return isRecord(config) && isSmartVaOptionsSnapshot(config.smartva) ? config.smartva : null;
}

/**
 * Every refusal is looked for before any permission, so a single refusal outweighs a local grant.
 */
async function hasConsent(db: StoreHandle, draft: DraftRow, projectId: string, answers: Answers): Promise<boolean> {
  const consent = await consentForDraft(db, draft);
  const decision = consent?.record.envelope.decision;
  // The answer must be exactly `yes`; a missing one blocks the run too.
  if (answers.Id10013 !== 'yes' || isRefused(answers, decision)) return false;
  if ((await getMeta(db, META.serverRefusedConsent + draft.id)) === true) return false;
  // Asked only for a consent that was found and isn't the draft's own. Without any consent `own`
  // is undefined and this step is passed over.
  if (consent?.own === false && (await inheritedConsentRefused(db, draft.id))) return false;
  // Without a grant, the project must say outright that it needs no consent. A missing config
  // gives undefined, which is not false, so the result is no.
  return decision === 'granted' || (await getConsentConfig(db, projectId))?.consent_required === false;
}

/** Resolves to the draft's envelope as stored. */
export async function assertSmartVaEligible(
  db: StoreHandle,
  draftId: string,
  snapshot: SmartVaOptionsSnapshot,
): Promise<string> {
  const draft = await db.getFirstAsync<DraftRow>(
    'SELECT id, project_id, death_id, client_death_id, completion FROM drafts WHERE id = ?',
    [draftId],
  );
  const localCase = await getOfflineCodingCase(db, draftId);
  if (!draft?.project_id || !draft.completion || !localCase) throw caseMissing();
  // `completion` holds JSON, and only a literal `valid: true` passes; the text `null` is handled
  // by the optional chaining.
  if (JSON.parse(draft.completion)?.valid !== true) throw caseMissing();
  if (!(await hasConsent(db, draft, draft.project_id, readEnvelope(localCase.envelope).data))) throw caseMissing();
  const frozen = await draftSmartVaOptions(db, draftId);
  // Compared as text, so the order of the keys counts as well as their values. A snapshot taken
  // from `draftSmartVaOptions` keeps the stored order.
  if (!frozen || JSON.stringify(frozen) !== JSON.stringify(snapshot))
    throw new LocalSmartVaError('options_unavailable');
  // The same text whose answers were just judged for consent, still unparsed.
  return localCase.envelope;
}
