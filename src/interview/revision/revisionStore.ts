import type { DraftEnvelope } from '../../model/draft';
import { createRevisionDraftStore } from '../../sync/drafts/revisions';
import type { EditableRevision } from './openRevision';
import { normalizeEnvelope, withOwnTimes } from './revisionRules';

/** The form's draft store for one open revision. There must be only one: two would overtake each other's writes. */
export function createOpenRevisionStore({ db, row, instrument }: EditableRevision, isCurrent: () => boolean) {
  const store = createRevisionDraftStore(db, row.draft_id, row.project_id);
  let lastSave: Promise<void> = Promise.resolve();
  let isSealed = false;
  let latest: DraftEnvelope | undefined;

  return {
    async load(id: string): Promise<DraftEnvelope | undefined> {
      const envelope = await store.load(id);
      return envelope && isCurrent() ? normalizeEnvelope(envelope, instrument) : undefined;
    },
    async save(draft: DraftEnvelope): Promise<void> {
      if (isSealed) return;
      if (!isCurrent()) throw new Error('revision_access_changed');
      latest = draft;
      lastSave = store.save(draft);
      await lastSave;
    },
    remove: store.remove,

    /**
     * Any later save, as on a timer or when the form goes, would take the queued revision out of the queue again.
     * `isFinished`: the revision finishes an interview that was sent unfinished.
     */
    async seal(isFinished: boolean, queue: () => Promise<unknown>): Promise<void> {
      isSealed = true;
      try {
        await lastSave;
        const sent = row.original_answers ?? row.envelope.data;
        if (latest) await store.save({ ...latest, data: withOwnTimes(latest.data, sent, instrument, isFinished) });
        await queue();
      } catch (error) {
        isSealed = false;
        throw error;
      }
    },
  };
}
