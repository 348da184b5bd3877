// Applies each access summary that arrives to the user's store, as soon as that store is open.
import type { AccessSummary } from '../model/access';
import { StoreLockedError } from '../model/errors';
import { stableAccessJson } from '../server/variant';
import { isUnlocked, openInterviewerDb } from '../store/db/interviewerDb';
import type { SyncServices } from './services';

interface Pending {
  access: AccessSummary;
  receivedAt: number;
}

export function createAccessChanges(work: {
  services: Pick<SyncServices, 'rememberCollectionGate' | 'reconcileReferenceAccess'>;
  saveOpenWork(): Promise<void>;
  dataChanged(): void;
  reload(): Promise<void>;
}) {
  const pending = new Map<string, Pending>();
  /** The summary that each store last took up, without the server's clock. */
  const applied = new Map<string, string>();

  async function apply(userId: string, access: AccessSummary, receivedAt = Date.now()): Promise<void> {
    pending.set(userId, { access, receivedAt });
    if (!isUnlocked(userId)) return;
    try {
      await takeUp(userId, { access, receivedAt });
    } catch (error) {
      if (!(error instanceof StoreLockedError)) throw error;
      // Locked meanwhile: the next unlock takes it up, or a newer one.
      if (!pending.has(userId)) pending.set(userId, { access, receivedAt });
    }
  }

  async function takeUp(userId: string, { access, receivedAt }: Pending): Promise<void> {
    const db = await openInterviewerDb(userId);
    pending.delete(userId);
    await work.services.rememberCollectionGate(db, access, receivedAt);
    const fingerprint = stableAccessJson(access);
    if (applied.get(userId) === fingerprint) return;
    await work.saveOpenWork();
    await work.services.reconcileReferenceAccess(db, access).catch((error) => {
      // None of the projects on the phone is left to the user. A sync brings the new ones, and begins with this summary.
      if (!(error instanceof Error && error.message === 'instrument_incompatible')) throw error;
    });
    applied.set(userId, fingerprint);
    work.dataChanged();
    await work.reload();
  }

  return {
    apply,
    /** Takes up what arrived while its user's store was locked. */
    replay: () =>
      Promise.all(
        [...pending]
          .filter(([userId]) => isUnlocked(userId))
          .map(([userId, { access, receivedAt }]) => apply(userId, access, receivedAt)),
      ),
    /** After a lock the next summary counts as changed. */
    forgetApplied: () => applied.clear(),
  };
}
