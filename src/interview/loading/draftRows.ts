// What the interview screen reads of a stored draft besides its row, and the one change it makes to its answers itself.

import { isRecord } from '../../lib/guards';
import type { Answers, DraftEnvelope } from '../../model/draft';
import type { StoreHandle } from '../../model/storeHandle';
import { CONSENT_QUESTION } from '../../store/consent/consentAnswers';

export const readStandaloneDraftRow = (
  db: StoreHandle,
  draftId: string,
): Promise<{ envelope: string; prefill: string | null } | null> =>
  db.getFirstAsync('SELECT envelope, prefill FROM drafts WHERE id = ?', [draftId]);

async function envelopeText(db: StoreHandle, draftId: string): Promise<string | undefined> {
  const row = await db.getFirstAsync<{ envelope: string }>('SELECT envelope FROM drafts WHERE id = ?', [draftId]);
  return row?.envelope;
}

/** What a draft says of itself beyond its text is for whoever uses it to check. */
export async function readLocalEnvelope(db: StoreHandle, draftId: string): Promise<Partial<DraftEnvelope>> {
  const text = await envelopeText(db, draftId);
  if (text === undefined) throw new Error('draft_missing');
  const envelope: unknown = JSON.parse(text);
  if (!isRecord(envelope)) throw new Error('invalid_draft_envelope');
  return envelope;
}

/** The same for a draft that came from a server. */
export async function readServerBasedEnvelope(db: StoreHandle, draftId: string): Promise<Partial<DraftEnvelope>> {
  try {
    return await readLocalEnvelope(db, draftId);
  } catch (error) {
    throw error instanceof SyntaxError ? new Error('invalid_draft_envelope') : error;
  }
}

export async function readStoredAnswers(db: StoreHandle, draftId: string): Promise<Answers | undefined> {
  const text = await envelopeText(db, draftId);
  return text === undefined ? undefined : (JSON.parse(text) as DraftEnvelope).data;
}

/**
 * Opens a refused interview again: it starts over with the one answer that the respondent agrees. False when there is no
 * such draft. To be called in the transaction that writes the rest of the change.
 */
export async function resetEnvelopeToWhoYes(tx: StoreHandle, draftId: string): Promise<boolean> {
  const text = await envelopeText(tx, draftId);
  if (text === undefined) return false;
  const envelope = { ...(JSON.parse(text) as DraftEnvelope), data: { [CONSENT_QUESTION]: 'yes' } };
  const { changes } = await tx.runAsync(
    `UPDATE drafts SET envelope = ?, completed = 0, completion = NULL, upload_issue = NULL, draft_sync_dirty = 1
    WHERE id = ? AND envelope = ?`,
    [JSON.stringify(envelope), draftId, text],
  );
  if (changes !== 1) throw new Error('draft_conflict');
  return true;
}
