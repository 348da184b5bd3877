// The consent decisions of respondents, and what they mean for interviews and registrations. An interview has a decision
// of its own or takes over that of its registration or case.
import type { ConsentConfig, ConsentEnvelope, ConsentGate, ConsentRecord } from '../../model/consent';
import type { StoreHandle } from '../../model/storeHandle';
import { caseOfRegistration } from '../cases/registrations';
import { runInTransaction } from '../db/dbTransaction';
import { deleteMeta, getMeta, metaByPrefix, setMeta } from '../db/meta';
import { META } from '../db/metaKeys';
import { clearRefusedDraftInTransaction, reopenDraft } from '../drafts/draftLifecycle';
import { CONSENT_QUESTION } from './consentAnswers';
import { isSupportedRefusal } from './consentConfig';
import { INFORMANT_PII_FIELDS, selectActiveNoticeVersion } from './noticeDigest';

/** Registration fields and answers that stay closed where no notice says which. */
export const DEFAULT_COVERED_FIELDS: readonly string[] = [
  ...INFORMANT_PII_FIELDS,
  'father_name',
  'mother_name',
  'Id10007',
  'Id10055',
  'Id10057',
  'Id10061',
  'Id10062',
];

const ALL_CONSENT = 'consent:';
const CONFIG = 'consentConfig';

/** What a lookup needs to know of an interview. */
export interface ConsentSubject {
  id: string;
  client_death_id?: string | null | undefined;
  death_id?: string | null | undefined;
}

export interface FoundConsent {
  record: ConsentRecord;
  /** The interview's own decision, as opposed to one that it took over. */
  own: boolean;
}

export const coveredFieldsOf = (config: ConsentConfig | null | undefined): string[] => [
  ...(selectActiveNoticeVersion(config)?.covered_fields ?? DEFAULT_COVERED_FIELDS),
];

export const saveConsentConfig = (db: StoreHandle, projectId: string, config: ConsentConfig): Promise<void> =>
  setMeta(db, CONFIG, config, projectId);

/** As last fetched from the server. */
export const getConsentConfig = (db: StoreHandle, projectId: string): Promise<ConsentConfig | undefined> =>
  getMeta(db, CONFIG, projectId);

/** Must the respondent be asked before an interview? */
export function interviewConsentGate(config: ConsentConfig | null | undefined): ConsentGate {
  const known = config && isSupportedRefusal(config.refusal_behaviour);
  if (known && !config.consent_required) return { state: 'off' };
  return known && selectActiveNoticeVersion(config)
    ? { state: 'ask', config }
    : { state: 'unavailable', covered: [...DEFAULT_COVERED_FIELDS] };
}

/** Can the informant be asked at a registration? Whether a decision is needed is for the screen to say. */
export const registrationConsentGate = (config: ConsentConfig | null | undefined): ConsentGate =>
  config && isSupportedRefusal(config.refusal_behaviour) && selectActiveNoticeVersion(config)
    ? { state: 'ask', config }
    : { state: 'unavailable' };

/** The decision with what the notice covers that was shown. */
export function storedConsent(envelope: ConsentEnvelope, config: ConsentConfig, userId: string): ConsentRecord {
  const notice = config.notice_versions.find((version) => version.notice_version_id === envelope.notice_version_id);
  return {
    envelope,
    project_id: config.project_id,
    covered_fields: [...(notice?.covered_fields ?? DEFAULT_COVERED_FIELDS)],
    recorded_by: userId,
  };
}

/** A refusal empties the interview; a grant opens one that was held for a refusal. */
export const saveDraftConsent = (db: StoreHandle, draftId: string, record: ConsentRecord): Promise<void> =>
  runInTransaction(db, async (tx) => {
    await setMeta(tx, META.draftConsent + draftId, record);
    await deleteMeta(tx, [META.inheritedRefusal + draftId]);
    const { decision } = record.envelope;
    if (decision === 'refused') await clearRefusedDraftInTransaction(tx, draftId);
    if (decision !== 'granted') return;
    await deleteMeta(tx, [META.serverRefusedConsent + draftId]);
    await tx.runAsync(
      `UPDATE drafts SET upload_issue = NULL, completed = 0, completion = NULL
      WHERE id = ? AND upload_issue = 'consent_refused'`,
      [draftId],
    );
  });

/** The server says that the respondent refused: the interview is emptied and not sent until somebody asks again. */
export const holdServerRefusal = (db: StoreHandle, draftId: string): Promise<void> =>
  runInTransaction(db, async (tx) => {
    await setMeta(tx, META.serverRefusedConsent + draftId, true);
    await clearRefusedDraftInTransaction(tx, draftId);
    await tx.runAsync("UPDATE drafts SET upload_issue = 'consent_refused' WHERE id = ?", [draftId]);
  });

/** The registration's interviews, each with the decision of its own, if it has one. */
async function draftsOfRegistration(tx: StoreHandle, clientDeathId: string) {
  const rows = await tx.getAllAsync<{ id: string; answer: string | null }>(
    `SELECT id, json_extract(envelope, '$.data.${CONSENT_QUESTION}') AS answer FROM drafts WHERE client_death_id = ?`,
    [clientDeathId],
  );
  const drafts = [];
  for (const { id, answer } of rows) {
    const own = await getMeta<ConsentRecord>(tx, META.draftConsent + id);
    drafts.push({ id, decision: own?.envelope.decision ?? (answer === 'no' ? 'refused' : undefined) });
  }
  return drafts;
}

/**
 * Inside the caller's transaction: removes the registration's stored refusal, never a grant. An interview that was saved
 * as a refusal on the strength of it alone is reopened, or it would be sent as a finished one without answers.
 */
export async function withdrawRegistrationRefusal(tx: StoreHandle, clientDeathId: string): Promise<void> {
  if ((await getRegistrationConsent(tx, clientDeathId))?.envelope.decision !== 'refused') return;
  await deleteMeta(tx, [META.registrationConsent + clientDeathId]);
  for (const { id, decision } of await draftsOfRegistration(tx, clientDeathId)) {
    if (!decision) await reopenDraft(tx, id);
  }
}

/**
 * A refusal empties the registration's interviews, except those whose respondent agreed. Only one with a refusal of its
 * own stays completed.
 */
export const saveRegistrationConsent = (db: StoreHandle, clientDeathId: string, record: ConsentRecord): Promise<void> =>
  runInTransaction(db, async (tx) => {
    await withdrawRegistrationRefusal(tx, clientDeathId);
    await setMeta(tx, META.registrationConsent + clientDeathId, record);
    if (record.envelope.decision !== 'refused') return;
    for (const { id, decision } of await draftsOfRegistration(tx, clientDeathId)) {
      if (decision !== 'granted') await clearRefusedDraftInTransaction(tx, id);
      if (!decision) await reopenDraft(tx, id);
    }
  });

export const getRegistrationConsent = (db: StoreHandle, clientDeathId: string): Promise<ConsentRecord | undefined> =>
  getMeta(db, META.registrationConsent + clientDeathId);

/** Every stored decision by its key, for looking up many interviews at once. Holds some other consent entries, too. */
export async function loadConsents(db: StoreHandle): Promise<Map<string, unknown>> {
  const consents = new Map<string, unknown>();
  for (const { key, value } of await metaByPrefix(db, ALL_CONSENT)) {
    try {
      consents.set(key, JSON.parse(value));
    } catch {
      // An unreadable entry counts as none.
    }
  }
  return consents;
}

export function consentFor(consents: ReadonlyMap<string, unknown>, draft: ConsentSubject): FoundConsent | undefined {
  const keys = [
    META.draftConsent + draft.id,
    draft.client_death_id && META.registrationConsent + draft.client_death_id,
    draft.death_id && META.caseConsent + draft.death_id,
  ];
  const index = keys.findIndex((key) => key && consents.get(key));
  const record = consents.get(keys[index] ?? '') as ConsentRecord | undefined;
  return record && { record, own: index === 0 };
}

export async function consentForDraft(db: StoreHandle, draft: ConsentSubject): Promise<FoundConsent | undefined> {
  const found = consentFor(await loadConsents(db), draft);
  if (found || draft.death_id || !draft.client_death_id) return found;
  // The registration that the interview began from may have reached the server meanwhile, and its consent the case.
  const registered = await caseOfRegistration(db, draft.client_death_id);
  return registered && consentFor(await loadConsents(db), { ...draft, death_id: registered.death_id });
}

export const deleteDraftConsent = (db: StoreHandle, draftId: string): Promise<void> =>
  deleteMeta(db, [META.draftConsent + draftId]);

/** The server does not take the decision that the interview took over: it needs one of its own. */
export const markInheritedConsentRefused = (db: StoreHandle, draftId: string): Promise<void> =>
  setMeta(db, META.inheritedRefusal + draftId, true);

export const inheritedConsentRefused = async (db: StoreHandle, draftId: string): Promise<boolean> =>
  (await getMeta(db, META.inheritedRefusal + draftId)) === true;

/** The very same record when it holds nothing covered, so that callers can tell. */
export function withoutCovered<T extends object>(values: T, covered: readonly string[]): T {
  if (!covered.some((name) => Object.hasOwn(values, name))) return values;
  return Object.fromEntries(Object.entries(values).filter(([name]) => !covered.includes(name))) as T;
}
