// The working copy of a death that is being registered, written while the interviewer types: whatever interrupts the work,
// the form comes back as it was.

import { isRecord } from '../../lib/guards';
import type { RegistrationFields } from '../../model/cases';
import type { StoreHandle } from '../../model/storeHandle';
import { deleteMeta, getMeta, projectMetaKey, setMeta } from '../../store/db/meta';
import type { LocationFix } from '../fields/locationFix';
import type { BirthMode } from './registrationFields';

interface RegistrationCopy {
  clientDeathId: string;
  projectId?: string | undefined;
  siteId?: string | undefined;
  orgUnitId?: string | null | undefined;
  fields: RegistrationFields;
  location?: LocationFix | null | undefined;
  birthMode?: BirthMode | undefined;
  ageConfirmationPending?: boolean | undefined;
  ageConfirmationStartAfter?: boolean | undefined;
}

const KEY = 'registration-in-progress';
const WAIT_MS = 400;

/** A practice death has a copy of its own, so that it never comes up in the place of a real one. */
export const registrationCopyKey = (trainingId?: string): string =>
  trainingId ? projectMetaKey(trainingId, KEY) : KEY;

export async function readRegistrationCopy(db: StoreHandle, key: string): Promise<RegistrationCopy | undefined> {
  const copy = await getMeta(db, key);
  const isSound = isRecord(copy) && typeof copy.clientDeathId === 'string' && isRecord(copy.fields);
  return isSound ? (copy as unknown as RegistrationCopy) : undefined;
}

/** For an account that can register real deaths now: one that it began while it could only practise is none of them. */
export async function sortOutPractice(db: StoreHandle, trainingId: string): Promise<void> {
  const copy = await readRegistrationCopy(db, KEY);
  if (copy?.projectId !== trainingId) return;
  await setMeta(db, registrationCopyKey(trainingId), copy);
  await deleteMeta(db, [KEY]);
}

export function createCopyKeeper(db: StoreHandle, key: string) {
  /** Null: there is nothing worth keeping. */
  let pending: RegistrationCopy | null | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let writes = Promise.resolve();
  /** Why the form holds more than the store. */
  let failure: unknown;

  /** One write after the other, so that an older copy never replaces a newer one. */
  function write(copy: RegistrationCopy | null): Promise<void> {
    writes = writes
      .then(() => (copy ? setMeta(db, key, copy) : deleteMeta(db, [key])))
      .then(() => {
        failure = undefined;
      })
      .catch((error: unknown) => {
        failure = copy && error;
        const name = error instanceof Error ? error.name : 'error';
        // biome-ignore lint/suspicious/noConsole: the form still holds everything; this is for whoever reads the log
        console.warn(`registration copy not saved: ${name}`);
      });
    return writes;
  }

  function forget(): void {
    clearTimeout(timer);
    pending = undefined;
  }

  function flush(): Promise<void> {
    const copy = pending;
    forget();
    return copy === undefined ? writes : write(copy);
  }

  return {
    key,
    keep(copy: RegistrationCopy | null): void {
      forget();
      pending = copy;
      timer = setTimeout(() => void flush(), WAIT_MS);
    },
    flush,
    failure: () => failure,
    clear(): Promise<void> {
      forget();
      return write(null);
    },
  };
}
