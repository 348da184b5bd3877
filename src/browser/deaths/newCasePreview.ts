/** The last row that a list has loaded for each death. It goes with the session object that it was loaded for. */
import type { ClientBootstrap } from '../../server/browser/intakeRequests';
import type { CaseListRow } from './deathRows';

/**
 * Keys are compared by identity, so an equal copy of a session object finds no rows.
 */
const previews = new WeakMap<ClientBootstrap, Map<string, CaseListRow>>();

export function rememberCasePreviews(bootstrap: ClientBootstrap, rows: readonly CaseListRow[]): void {
  const known = previews.get(bootstrap) ?? new Map<string, CaseListRow>();
  for (const row of rows) known.set(row.death_id, row);
  previews.set(bootstrap, known);
}

export const getCasePreview = (bootstrap: ClientBootstrap, deathId: string): CaseListRow | undefined =>
  previews.get(bootstrap)?.get(deathId);

/**
 * Gives undefined and stores nothing for a death that no list has loaded.
 */
export function updateCasePreview(
  bootstrap: ClientBootstrap,
  deathId: string,
  change: Pick<CaseListRow, 'state' | 'status' | 'next_visit_at' | 'last_contact_at'>,
): CaseListRow | undefined {
  const known = getCasePreview(bootstrap, deathId);
  if (!known) return undefined;
  // `state` wins over `status`, and the result goes into both fields, so readers of either agree.
  const state = change.state ?? change.status;
  // A missing last contact keeps the known one, whereas a missing next visit clears it: a change
  // of only `status: 'refused'` leaves `next_visit_at` null.
  const last_contact_at = change.last_contact_at ?? known.last_contact_at ?? null;
  const row = { ...known, state, status: state, next_visit_at: change.next_visit_at ?? null, last_contact_at };
  rememberCasePreviews(bootstrap, [row]);
  return row;
}
