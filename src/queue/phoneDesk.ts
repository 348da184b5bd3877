// What the phone's coding screens stand on: an account's API and its history cache.
import { useMemo } from 'react';
import { canGoOnline, loadActiveSlot, loadDevice } from '../accounts/accounts';
import type { WorkspaceMode } from '../coding/contracts/workspace';
import { createNativeWorkspaceTransport } from '../coding/nativeTransport';
import { getBundledVaDefinition } from '../coding/packs/bundledVaDefinitions';
import { createWorkspaceApi, type WorkspaceApi } from '../coding/workspaceApi';
import { isSha256 } from '../lib/guards';
import { useLoad } from '../lib/useLoad';
import { useStableCallback } from '../lib/useStableCallback';
import type { AccountRecord } from '../model/account';
import { openInterviewerDb } from '../store/db/interviewerDb';
import { type CodingHistoryIdentity, createNativeCodingHistoryCache } from './historyCache';
import type { TrainingQueue } from './queueRules';

/**
 * Access must be exactly true, so an account that does not state it keeps no history. The
 * fingerprint is checked here too, because the cache could not store anything without a valid one.
 */
const keepsHistory = (account: AccountRecord): boolean =>
  canGoOnline(account) &&
  account.coding_access === true &&
  !account.signed_out &&
  !account.access_removed &&
  isSha256(account.coding_history_access);

async function openHistoryCache({ user_id, server = '', coding_history_access }: AccountRecord) {
  const slot = await loadActiveSlot();
  const device = await loadDevice(slot);
  const serverOrigin = new URL(server).origin;
  // The active slot's device has to belong to the account's server, or there is no cache. Origins
  // are compared, so a different path on the same server does not matter.
  if (!device || new URL(device.server).origin !== serverOrigin) return undefined;
  const identity: CodingHistoryIdentity = {
    mode: slot === 'demo' ? 'demo' : 'enrolled',
    serverOrigin,
    userId: user_id,
  };
  const db = await openInterviewerDb(user_id);
  return { identity, cache: await createNativeCodingHistoryCache(db, identity, coding_history_access) };
}

/** Plain ICD-11 codes need no request, and a saved case leaves the history cache. */
function withPhoneOperations(api: WorkspaceApi, onChanged: (vaSid: string) => void): WorkspaceApi {
  // Wraps an operation on one case so that onChanged runs once it has succeeded. If it rejects,
  // the error passes through and the cached history stays.
  const changing =
    <Rest extends unknown[], Result>(operation: (vaSid: string, ...rest: Rest) => Promise<Result>) =>
    async (vaSid: string, ...rest: Rest) => {
      const result = await operation(vaSid, ...rest);
      onChanged(vaSid);
      return result;
    };
  return {
    ...api,
    getVaDefinitionForIcd(code, classification) {
      // ICD-10 codes go to the server. An ICD-11 code without a slash is answered from the bundle;
      // one with a slash asks the server first and falls back to the bundle on any failure.
      if (classification === 'icd10') return api.getVaDefinitionForIcd(code, classification);
      if (!code.includes('/')) return getBundledVaDefinition(code);
      return api.getVaDefinitionForIcd(code, 'icd11').catch(() => getBundledVaDefinition(code));
    },
    saveInitial: changing(api.saveInitial),
    saveFinal: changing(api.saveFinal),
    saveNotCodeable: changing(api.saveNotCodeable),
    recode: changing(api.recode),
  };
}

/** `queue` is given in training only. */
export function usePhoneDesk(account: AccountRecord, mode: WorkspaceMode, queue: TrainingQueue | undefined) {
  const { user_id: userId, server, coding_history_access } = account;
  const training = queue !== undefined;
  const hasCache = mode === 'coding' && !training && keepsHistory(account);
  // A null key means that nothing is loaded. Otherwise another user, server or access fingerprint
  // opens the cache anew.
  const history = useLoad(hasCache ? [userId, server, coding_history_access] : null, () => openHistoryCache(account));
  // Stable, so that a cache that opens later does not rebuild the API and reload the case.
  const forget = useStableCallback((vaSid: string) => {
    // Nobody waits for this, and its failure is swallowed: the case is already saved by then, and
    // trouble with the cache must not look like a failed save.
    history.data?.cache.invalidateCase(history.data.identity, vaSid).catch(() => {});
  });
  const request = useMemo(() => createNativeWorkspaceTransport(userId, training), [userId, training]);
  // The history is not among the dependencies; `forget` reads it at the time of the call, so the
  // API stays the same object when the cache opens.
  const api = useMemo(
    () => withPhoneOperations(createWorkspaceApi(request, { training, queue }), forget),
    [request, training, queue, forget],
  );
  return { request, api, history: history.data, isOpeningCache: history.loading };
}
