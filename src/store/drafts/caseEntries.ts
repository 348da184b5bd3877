// What coders have entered into server or local cases and not saved yet. It outlives the case's screen and a lock, and is
// kept in memory only.

/** By the name of the panel that it was entered in. */
export type CaseEntries = Map<string, unknown>;

export interface EntriesOwner {
  userId: string;
  /** Within one role the user works on one case at a time: opening another drops the entries of the one before. */
  role: string;
}

interface OpenedCase extends EntriesOwner {
  vaSid: string;
  /** Names the allocation and the interview's version: entries never pass from one to another. */
  version: string;
}

let cases: (OpenedCase & { entries: CaseEntries })[] = [];

export function entriesOfCase({ userId, role, vaSid, version }: OpenedCase): CaseEntries {
  const ofRole = cases.filter((one) => one.userId === userId && one.role === role);
  const own = ofRole.find((one) => one.vaSid === vaSid && one.version === version);
  const entries = own?.entries ?? new Map<string, unknown>();
  cases = [...cases.filter((one) => !ofRole.includes(one)), { userId, role, vaSid, version, entries }];
  return entries;
}

/** Those of a case that can no longer be opened, as far as there are any. */
export const entriesLeftOf = ({ userId, role, vaSid }: EntriesOwner & { vaSid: string }): CaseEntries | undefined =>
  cases.find((one) => one.userId === userId && one.role === role && one.vaSid === vaSid)?.entries;

export const hasEntries = (): boolean => cases.some(({ entries }) => entries.size > 0);

/** Drops the entries of every case that has all of these properties. */
export function forgetEntries(wanted: Partial<EntriesOwner & { vaSid: string }>): void {
  const properties = Object.entries(wanted);
  cases = cases.filter((one) => !properties.every(([name, value]) => one[name as keyof typeof wanted] === value));
}

/** Somebody else uses the browser tab now. */
export function forgetEntriesOfOthers(userId: string): void {
  cases = cases.filter((one) => one.userId === userId);
}
