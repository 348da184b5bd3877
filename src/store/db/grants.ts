// What a user may do for a short while after proving the account's password to the server. Lost when the app ends.
export const PIN_RESET_WINDOW_MS = 300_000;
export const PROFILE_DELETE_WINDOW_MS = 120_000;

type Grants = Map<string, number>;
const pinResets: Grants = new Map();
const profileDeletes: Grants = new Map();

function has(grants: Grants, userId: string, now: number): boolean {
  const expiry = grants.get(userId);
  if (expiry === undefined) return false;
  if (expiry >= now) return true;
  grants.delete(userId);
  return false;
}

function clear(grants: Grants, userId: string | undefined): void {
  if (userId === undefined) grants.clear();
  else grants.delete(userId);
}

export function allowPinReset(userId: string, now = Date.now()): void {
  pinResets.set(userId, now + PIN_RESET_WINDOW_MS);
}

export const hasPinResetGrant = (userId: string, now = Date.now()): boolean => has(pinResets, userId, now);

/** Uses the grant up, whatever the answer. */
export function takePinResetGrant(userId: string, now = Date.now()): boolean {
  const granted = has(pinResets, userId, now);
  pinResets.delete(userId);
  return granted;
}

/** Without a user: everybody's. */
export const clearPinResetGrant = (userId?: string): void => clear(pinResets, userId);

export function allowProfileDelete(userId: string, now = Date.now()): void {
  profileDeletes.set(userId, now + PROFILE_DELETE_WINDOW_MS);
}

export const hasProfileDeleteGrant = (userId: string, now = Date.now()): boolean => has(profileDeletes, userId, now);
export const clearProfileDeleteGrant = (userId?: string): void => clear(profileDeletes, userId);
