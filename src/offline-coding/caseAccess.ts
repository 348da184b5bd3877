// Whether a case may be coded on this phone right now. Nothing is cached: rights and consent change under an open case.
import { loadAccounts, loadActiveSlot } from '../accounts/accounts';
import { assertIcd11DorisEnabled } from '../app-state/icd11Doris';
import type { DraftEnvelope } from '../model/draft';
import type { StoreHandle } from '../model/storeHandle';
import { mayFinishOfflineCoding } from '../server/variant';
import { isRefused } from '../store/consent/consentAnswers';
import { consentForDraft } from '../store/consent/consentStore';
import { accountStoreIdentityIsInSelectedMode } from '../store/db/accountSlots';
import { getMeta } from '../store/db/meta';
import { META } from '../store/db/metaKeys';

/** One interview in one account's store. Its draft id serves wherever the workspace expects a case id. */
export interface LocalCase {
  db: StoreHandle;
  userId: string;
  draftId: string;
}

interface CaseRow {
  id: string;
  project_id: string | null;
  site_id: string | null;
  death_id: string | null;
  client_death_id: string | null;
  envelope: string;
}

export const caseMissing = () => new Error('offline_case_missing');
export const accessRevoked = () => new Error('offline_case_access_revoked');

export const caseRow = ({ db, draftId }: LocalCase): Promise<CaseRow | null> =>
  db.getFirstAsync('SELECT id, project_id, site_id, death_id, client_death_id, envelope FROM drafts WHERE id = ?', [
    draftId,
  ]);

/** Resolves to the draft's row and the consent that applies to it, if any. */
export async function assertConsentNotRefused(local: LocalCase) {
  const row = await caseRow(local);
  if (!row) throw caseMissing();
  const consent = (await consentForDraft(local.db, row))?.record;
  const { data = {} }: Partial<DraftEnvelope> = JSON.parse(row.envelope);
  const refusedOnServer = (await getMeta(local.db, META.serverRefusedConsent + row.id)) === true;
  if (refusedOnServer || isRefused(data, consent?.envelope.decision)) throw new Error('consent_refused');
  return { row, consent };
}

/** Runs at the start of every operation, and again right before every write. */
export async function assertAllowed(local: LocalCase): Promise<void> {
  const projectId = (await assertConsentNotRefused(local)).row.project_id;
  await assertIcd11DorisEnabled();
  const slot = await loadActiveSlot();
  if (!(await accountStoreIdentityIsInSelectedMode(local.userId))) throw accessRevoked();
  const account = (await loadAccounts(slot)).find(({ user_id }) => user_id === local.userId);
  const mayCode = account && projectId && mayFinishOfflineCoding(account, projectId);
  if (!mayCode || (await loadActiveSlot()) !== slot) throw accessRevoked();
}
