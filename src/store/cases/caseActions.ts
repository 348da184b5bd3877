// Contact attempts and planned visits, queued until the server has them.
import type { ActionContent, CaseAction, QueuedState } from '../../model/cases';
import type { StoreHandle } from '../../model/storeHandle';
import { runInTransaction } from '../db/dbTransaction';
import { metaMember } from '../db/meta';
import { META } from '../db/metaKeys';
import { clearSendError } from '../sendErrors';

/** In the order in which they are offered. */
export const CONTACT_OUTCOMES = ['reached', 'no_answer', 'wrong_number', 'moved', 'refused'] as const;

export type NewCaseAction = ActionContent & {
  /** The same id again replaces what was recorded. */
  client_id: string;
  project_id: string;
  death_id?: string | null | undefined;
  client_death_id?: string | null | undefined;
};

/** They are sent by their times, also when the phone's clock was set back between two of them. */
const AFTER_THE_LAST = `(SELECT strftime('%Y-%m-%dT%H:%M:%fZ', max(created_at), '+0.001 seconds') FROM case_actions)`;

export async function queueAction(db: StoreHandle, action: NewCaseAction): Promise<void> {
  const { client_id, project_id, kind, death_id, client_death_id, body } = action;
  const { changes } = await db.runAsync(
    `INSERT INTO case_actions (client_id, project_id, kind, death_id, client_death_id, body, state, created_at)
    VALUES (?, ?, ?, COALESCE(?, ${metaMember('death_id')}), ?, ?, 'pending', max(?, COALESCE(${AFTER_THE_LAST}, '')))
    ON CONFLICT (client_id) DO UPDATE SET body = excluded.body, state = 'pending'
    WHERE case_actions.project_id = excluded.project_id`,
    [
      client_id,
      project_id,
      kind,
      death_id ?? null,
      META.registeredCase + (client_death_id ?? ''),
      client_death_id ?? null,
      JSON.stringify(body),
      new Date().toISOString(),
    ],
  );
  if (changes === 0) throw new Error('project_mismatch');
  await clearSendError(db, client_id); // what the server had against it may be mended now
}

type StoredAction = Omit<CaseAction, 'body'> & { body: string };

const ACTION =
  'SELECT client_id, project_id, kind, death_id, client_death_id, body, state, created_at FROM case_actions';
const readAction = (row: StoredAction) => ({ ...row, body: JSON.parse(row.body) }) as CaseAction;

/** Oldest first. */
export const listActions = async (db: StoreHandle): Promise<CaseAction[]> =>
  (await db.getAllAsync<StoredAction>(`${ACTION} ORDER BY created_at, client_id`)).map(readAction);

/** Oldest first. */
export async function listActionsOfCase(db: StoreHandle, deathId: string): Promise<CaseAction[]> {
  const rows = await db.getAllAsync<StoredAction>(`${ACTION} WHERE death_id = ? ORDER BY created_at, client_id`, [
    deathId,
  ]);
  return rows.map(readAction);
}

export async function getAction(db: StoreHandle, clientId: string): Promise<CaseAction | undefined> {
  const row = await db.getFirstAsync<StoredAction>(`${ACTION} WHERE client_id = ?`, [clientId]);
  return row ? readAction(row) : undefined;
}

export async function setActionState(db: StoreHandle, clientId: string, state: QueuedState): Promise<void> {
  await db.runAsync('UPDATE case_actions SET state = ? WHERE client_id = ?', [state, clientId]);
}

export async function deleteAction(db: StoreHandle, clientId: string): Promise<void> {
  await db.runAsync('DELETE FROM case_actions WHERE client_id = ?', [clientId]);
  await clearSendError(db, clientId);
}

/** The server has it; one that was edited while it was being sent stays queued. */
export async function deleteSentAction(db: StoreHandle, { client_id, body }: CaseAction): Promise<void> {
  await db.runAsync('DELETE FROM case_actions WHERE client_id = ? AND body = ?', [client_id, JSON.stringify(body)]);
}

/**
 * For an action that a later one of its case overtakes: it takes the later one's date, so that it can't bring its own
 * back. Sent without any, it would clear the planned visit.
 */
export const setActionDate = (db: StoreHandle, clientId: string, date: string | null): Promise<void> =>
  runInTransaction(db, async (tx) => {
    const action = await getAction(tx, clientId);
    if (!action) return;
    const body =
      action.kind === 'visit'
        ? { next_visit_at: date }
        : { outcome: action.body.outcome, ...(date && action.body.outcome !== 'refused' && { next_visit_at: date }) };
    await tx.runAsync('UPDATE case_actions SET body = ? WHERE client_id = ?', [JSON.stringify(body), clientId]);
  });

/** Older plans say nothing new once a later action has arrived; one that was edited since then stays. */
export async function deleteOvertakenVisits(
  db: StoreHandle,
  clientIds: readonly string[],
  sent: CaseAction,
): Promise<void> {
  const body = JSON.stringify({ next_visit_at: sent.body.next_visit_at ?? null });
  for (const id of clientIds) {
    const { changes } = await db.runAsync(
      "DELETE FROM case_actions WHERE client_id = ? AND kind = 'visit' AND body = ?",
      [id, body],
    );
    if (changes > 0) await clearSendError(db, id);
  }
}
