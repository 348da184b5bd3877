// Deaths registered on the phone: queued until the server knows them, then handed over to the case with everything that
// hung on them. Also where a new interview belongs.
import type { CaseDetail, DraftHost, QueuedState, RegistrationFields, RegistrationRecord } from '../../model/cases';
import type { ConsentRecord } from '../../model/consent';
import type { DraftBinding, DraftRow, RegisteredDeceased } from '../../model/draft';
import { holdOf } from '../../model/draftHolds';
import type { StoreHandle } from '../../model/storeHandle';
import { runInTransaction } from '../db/dbTransaction';
import { copyMeta, deleteMeta, getMeta, setMeta } from '../db/meta';
import { META } from '../db/metaKeys';
import { deleteDraftForGood } from '../drafts/draftLifecycle';
import { getDraftPrefill, getDraftRow } from '../drafts/draftLists';
import { clearSendError } from '../sendErrors';
import { deleteCase, getCase, isCaseDetail, upsertCase } from './cases';
import { isActiveCaseState } from './deathActions';
import { followRegistration } from './followRegistration';
import { type IdentifierValues, identifiersToSend } from './identifiers';
import { normalisePhone } from './phoneNumbers';
import { prefillFromCase, prefillFromRegistration, registeredDeceased, registeredInCase } from './registrationPrefill';

/** Identifier code to the server's reason for refusing it. */
export type RegistrationRefusal = Record<string, string>;

const PHONES: readonly string[] = ['informant_phone', 'informant_phone_2'];

interface StoredRegistration extends Omit<RegistrationRecord, 'project_id' | 'fields'> {
  project_id: string | null;
  fields: string;
}

function readRecord({ project_id, fields, ...row }: StoredRegistration): RegistrationRecord {
  if (!project_id) throw new Error('project_id_required');
  return { ...row, project_id, fields: JSON.parse(fields) as RegistrationFields };
}

const RECORD = 'SELECT client_death_id, project_id, site_id, org_unit_id, fields, state, created_at FROM registrations';

/** Queues a registration, or the corrected one in its old place. */
export async function saveRegistration(
  db: StoreHandle,
  record: Pick<RegistrationRecord, 'client_death_id' | 'project_id' | 'site_id' | 'fields'> & {
    org_unit_id?: string | null | undefined;
  },
): Promise<void> {
  const { client_death_id, project_id, site_id, org_unit_id, fields } = record;
  const { changes } = await db.runAsync(
    `INSERT INTO registrations (client_death_id, project_id, site_id, org_unit_id, fields, state, created_at)
    VALUES (?, ?, ?, ?, ?, 'pending', ?)
    ON CONFLICT (client_death_id) DO UPDATE SET fields = excluded.fields, state = 'pending'
    WHERE registrations.project_id = excluded.project_id`,
    [client_death_id, project_id, site_id, org_unit_id ?? null, JSON.stringify(fields), new Date().toISOString()],
  );
  if (changes === 0) throw new Error('project_mismatch');
  // What the server had against it may be mended now.
  await deleteMeta(db, [META.registrationRefusal + client_death_id, META.sendError + client_death_id]);
}

/** What is registered of the deceased now; a correction that waits on the phone is newer than the case. */
export async function registeredFor(
  db: StoreHandle,
  { client_death_id, death_id }: Pick<DraftRow, 'client_death_id' | 'death_id'>,
): Promise<RegisteredDeceased | undefined> {
  const queued = client_death_id ? await getRegistration(db, client_death_id) : undefined;
  if (queued) return registeredDeceased(queued.fields);
  const detail = death_id ? await getCase(db, death_id) : undefined;
  return detail && registeredInCase(detail);
}

/** The unfinished interviews that were begun for a registration follow its correction. */
export async function correctBegunInterviews(
  tx: StoreHandle,
  clientDeathId: string,
  fields: RegistrationFields,
): Promise<void> {
  const begun = await tx.getAllAsync<{ id: string }>('SELECT id FROM drafts WHERE client_death_id = ?', [
    clientDeathId,
  ]);
  for (const { id } of begun) await followRegistration(tx, id, registeredDeceased(fields));
}

/** Oldest first. */
export async function listRegistrations(db: StoreHandle): Promise<RegistrationRecord[]> {
  return (await db.getAllAsync<StoredRegistration>(`${RECORD} ORDER BY created_at`)).map(readRecord);
}

export async function getRegistration(db: StoreHandle, clientDeathId: string): Promise<RegistrationRecord | undefined> {
  const row = await db.getFirstAsync<StoredRegistration>(`${RECORD} WHERE client_death_id = ?`, [clientDeathId]);
  return row ? readRecord(row) : undefined;
}

export async function setRegistrationState(db: StoreHandle, clientDeathId: string, state: QueuedState): Promise<void> {
  await db.runAsync('UPDATE registrations SET state = ? WHERE client_death_id = ?', [state, clientDeathId]);
}

export const setRegistrationRefusal = (
  db: StoreHandle,
  clientDeathId: string,
  refusal: RegistrationRefusal,
): Promise<void> => setMeta(db, META.registrationRefusal + clientDeathId, refusal);

export const getRegistrationRefusal = async (db: StoreHandle, clientDeathId: string): Promise<RegistrationRefusal> =>
  (await getMeta<RegistrationRefusal>(db, META.registrationRefusal + clientDeathId)) ?? {};

/** The consent that was taken with the registration holds for every interview of the case. */
async function keepRegistrationConsentForCase(tx: StoreHandle, clientDeathId: string, deathId: string): Promise<void> {
  const key = META.registrationConsent + clientDeathId;
  await copyMeta(tx, key, META.caseConsent + deathId);
  await deleteMeta(tx, [key]);
}

type RegisteredDeath = Pick<CaseDetail, 'death_id' | 'unique_id' | 'project_id'>;

/**
 * The server knows the death: interviews and contacts that hang on the registration belong to the case from now on, and
 * the registration goes. With `sentFields`, one that was edited while it was being sent stays queued. For transactions.
 */
export async function settleRegistration(
  tx: StoreHandle,
  clientDeathId: string,
  { death_id, unique_id, project_id }: RegisteredDeath,
  sentFields?: RegistrationFields,
): Promise<void> {
  const ofRegistration = 'WHERE project_id = ? AND client_death_id = ?';
  const binding = [project_id, clientDeathId];
  await tx.runAsync(`UPDATE drafts SET death_id = ?, unique_id = ? ${ofRegistration}`, [
    death_id,
    unique_id,
    ...binding,
  ]);
  await tx.runAsync(`UPDATE case_actions SET death_id = ? ${ofRegistration}`, [death_id, ...binding]);
  // For what is begun from the registration now and stored later, such as an interview whose consent is being asked for.
  await setMeta(tx, META.registeredCase + clientDeathId, { death_id, unique_id, project_id });
  const { changes } = await tx.runAsync(
    `DELETE FROM registrations WHERE client_death_id = ? ${sentFields ? 'AND fields = ?' : ''}`,
    sentFields ? [clientDeathId, JSON.stringify(sentFields)] : [clientDeathId],
  );
  if (sentFields && changes === 0) return;
  await deleteMeta(tx, [META.registrationRefusal + clientDeathId]);
  await keepRegistrationConsentForCase(tx, clientDeathId, death_id);
}

/** The server accepted the registration and gives the case to interview. */
export async function acknowledgeRegistration(
  db: StoreHandle,
  clientDeathId: string,
  detail: unknown,
  sentFields?: RegistrationFields,
): Promise<void> {
  if (!isCaseDetail(detail)) throw new Error('invalid_case_detail');
  const { death_id, project_id, state } = detail;
  // All or nothing: the app may be killed on the way, and the consent must not stay behind with no registration.
  await runInTransaction(db, async (tx) => {
    const queued = await getRegistration(tx, clientDeathId);
    if (queued?.project_id !== project_id) throw new Error('project_mismatch');
    await settleRegistration(tx, clientDeathId, detail, sentFields);
  });
  if (isActiveCaseState(state)) await upsertCase(db, detail);
  else await deleteCase(db, project_id, death_id);
}

/** The case that a registration of this phone has become. */
export const caseOfRegistration = (db: StoreHandle, clientDeathId: string): Promise<RegisteredDeath | undefined> =>
  getMeta<RegisteredDeath>(db, META.registeredCase + clientDeathId);

/** An interview that waits for the registration could never be sent without it, and goes too only where that is asked for. */
export const discardRegistration = (db: StoreHandle, clientDeathId: string, withInterviews = false): Promise<void> =>
  runInTransaction(db, async (tx) => {
    const waiting = await tx.getAllAsync<{ id: string }>(
      'SELECT id FROM drafts WHERE client_death_id = ? AND death_id IS NULL',
      [clientDeathId],
    );
    for (const { id } of withInterviews ? waiting : []) await deleteDraftForGood(tx, id);
    // When the server has the death, only a late change of it is discarded: its interviews still need the consent.
    const registered = await caseOfRegistration(tx, clientDeathId);
    const consent = await getMeta<ConsentRecord>(tx, META.registrationConsent + clientDeathId);
    if (registered && consent?.envelope.decision === 'granted') {
      await keepRegistrationConsentForCase(tx, clientDeathId, registered.death_id);
    }
    await tx.runAsync('DELETE FROM case_actions WHERE client_death_id = ? AND death_id IS NULL', [clientDeathId]);
    await tx.runAsync('DELETE FROM registrations WHERE client_death_id = ?', [clientDeathId]);
    await deleteMeta(tx, [META.registrationConsent + clientDeathId, META.registrationRefusal + clientDeathId]);
    await clearSendError(tx, clientDeathId);
  });

/** The form's fields as they are stored and sent: trimmed, without what is empty. */
export function cleanRegistration(fields: object): RegistrationFields {
  const cleaned = Object.entries(fields).map(([name, value]: [string, unknown]): [string, unknown] => {
    if (name === 'identifiers') {
      return [name, value && typeof value === 'object' ? identifiersToSend(value as IdentifierValues) : undefined];
    }
    const text = typeof value === 'string' ? value.trim() : '';
    return [name, PHONES.includes(name) ? (normalisePhone(text) ?? text) : text];
  });
  return Object.fromEntries(cleaned.filter(([, value]) => value)) as RegistrationFields;
}

/** The place where an interview belongs: its own once it is stored, else that of its case, registration or site. */
export async function resolveDraftHost(
  db: StoreHandle,
  draftId: string,
  request: {
    projectId: string;
    siteId?: string | null | undefined;
    orgUnitId?: string | null | undefined;
    deathId?: string | null | undefined;
    clientDeathId?: string | null | undefined;
  },
): Promise<'completed' | DraftHost | undefined> {
  const { projectId, siteId, orgUnitId, deathId, clientDeathId } = request;
  const host = (site: string, unit: string | null | undefined, binding: DraftBinding): DraftHost => ({
    projectId,
    siteId: site,
    ...(unit && { orgUnitId: unit }),
    binding,
    ...(binding.prefill !== undefined && { prefill: binding.prefill }),
  });

  const draft = await getDraftRow(db, draftId);
  if (draft) {
    if (draft.completed && holdOf(draft.upload_issue)?.solvedBy !== 'consent') return 'completed';
    if (!draft.project_id) throw new Error('project_id_required');
    if (draft.project_id !== projectId) throw new Error('project_mismatch');
    const prefill = await getDraftPrefill(db, draftId);
    return {
      ...host(draft.site_id, draft.org_unit_id, {
        projectId,
        ...(draft.death_id && { deathId: draft.death_id }),
        ...(draft.unique_id && { uniqueId: draft.unique_id }),
        ...(draft.client_death_id && { clientDeathId: draft.client_death_id }),
      }),
      ...(prefill !== undefined && { prefill }),
    };
  }
  if (deathId) {
    const detail = await getCase(db, deathId);
    if (detail?.project_id !== projectId) return undefined;
    const prefill = prefillFromCase(detail);
    return host(detail.site_id, detail.org_unit_id, { projectId, deathId, uniqueId: detail.unique_id, prefill });
  }
  if (!clientDeathId) return siteId ? host(siteId, orgUnitId, { projectId }) : undefined;
  const registration = await getRegistration(db, clientDeathId);
  if (registration?.project_id !== projectId) return undefined;
  const prefill = prefillFromRegistration(registration.fields);
  return host(registration.site_id, registration.org_unit_id, { projectId, clientDeathId, prefill });
}
