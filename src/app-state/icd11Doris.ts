/** The phone-wide switch for coding with ICD-11 and DORIS on the phone itself. Without a stored choice it is on. */
import { useEffect } from 'react';
import { createStore, useStore } from '../lib/createStore';
import { createTaskChain } from '../lib/taskChain';
import { getSecureItem, setSecureItem } from '../platform/secureStore';

const KEY = 'tamsel.icd11-doris-enabled.v1';

interface Icd11DorisPreference {
  /** The stored choice has been read. */
  readonly ready: boolean;
  /** Nobody need be asked (any more). */
  readonly answered: boolean;
  readonly enabled: boolean;
}

const UNREAD: Icd11DorisPreference = { ready: false, answered: false, enabled: false };

const preference = createStore(UNREAD);
let loading: Promise<void> | undefined;
const inTurn = createTaskChain();

const publish = (enabled: boolean) => preference.set({ ready: true, answered: true, enabled });

function load(): Promise<void> {
  loading ??= getSecureItem(KEY)
    .catch(() => null)
    .then((stored) => publish(stored !== 'disabled'));
  return loading;
}

export async function isIcd11DorisEnabled(): Promise<boolean> {
  await load();
  return preference.get().enabled;
}

export async function assertIcd11DorisEnabled(): Promise<void> {
  if (!(await isIcd11DorisEnabled())) throw new Error('icd11_doris_disabled');
}

/** Fails when the choice cannot be stored; it then stays as it was. */
export const setIcd11DorisEnabled = (enabled: boolean): Promise<void> =>
  inTurn(async () => {
    // Otherwise the first reading could come after this choice and undo it.
    await load();
    await setSecureItem(KEY, enabled ? 'enabled' : 'disabled');
    publish(enabled);
  });

export function useIcd11DorisPreference(): Icd11DorisPreference {
  useEffect(() => void load(), []);
  return useStore(preference);
}

/** Forgets what this process knows, as a restart does. */
export function resetIcd11DorisPreference(): void {
  preference.set(UNREAD);
  loading = undefined;
}
