// The worklist's last loaded lists, so that it can show them at once when it is opened again.
import type { StoreHandle } from '../model/storeHandle';
import { unlockedDb } from '../store/db/interviewerDb';

let held: { userId: string; db: StoreHandle; snapshot: unknown } | null = null;

export function holdWorklist(userId: string, db: StoreHandle, snapshot: unknown): void {
  held = { userId, db, snapshot };
}

/** Nothing once the store was locked, even if it is open again: the handle is another one then. */
export function heldWorklist<Snapshot>(userId: string): Snapshot | undefined {
  if (held?.userId !== userId || unlockedDb(userId) !== held.db) return undefined;
  return held.snapshot as Snapshot;
}

export function dropWorklist(): void {
  held = null;
}
