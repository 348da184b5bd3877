import { useEffect, useState } from 'react';
import { type DraftContext, MAX_NOTE_LENGTH, readPendingNote, savePendingNote } from '../../coding/browserDraft';
import type { WorkspaceIdentity } from '../../coding/contracts/workspace';
import type { CaseApi } from '../../coding/workspaceApi';
import { errorText } from '../../kit/errorText';
import { useAction } from '../../kit/useAction';
import { useLoad } from '../../lib/useLoad';
import { useStableCallback } from '../../lib/useStableCallback';
import { isAllocationLost } from '../allocationLost';
import { NOTE, useCaseMemory } from '../keptEntries';

export interface PrivateNoteInput {
  identity: WorkspaceIdentity;
  api: Pick<CaseApi, 'getNote' | 'saveNote'>;
  onAllocationLost: () => void;
  draftContext?: DraftContext | undefined;
}

export function usePrivateNote({ identity: { vaSid, mode }, api, onAllocationLost, draftContext }: PrivateNoteInput) {
  const saving = useAction();
  const { entries } = useCaseMemory();
  const [lost, setLost] = useState(false);
  const lose = useStableCallback(() => {
    setLost(true);
    onAllocationLost();
  });

  const loaded = useLoad(
    lost ? null : [api, vaSid, mode, entries, draftContext?.fingerprint],
    async (isCurrent) => {
      saving.setMessage('');
      try {
        const note = await api.getNote(vaSid, mode);
        // Reading for an outdated context would discard the current one's draft.
        const pending = isCurrent() ? readPendingNote(draftContext) : undefined;
        const saved = note.content ?? '';
        const text = pending ?? (entries.get(NOTE) as string | undefined) ?? saved;
        return { note, text, restored: text !== saved, isCurrent };
      } catch (error) {
        if (isCurrent() && isAllocationLost(error)) lose();
        throw error;
      }
    },
    { dropInBackground: true, errorText },
  );
  const { note = null, text = '', restored = false, isCurrent } = loaded.data ?? {};

  const keepPending = useStableCallback(() => {
    if (!note) return;
    const isSaved = text === (note.content ?? '');
    savePendingNote(draftContext, isSaved ? undefined : text);
    if (isSaved) entries.delete(NOTE);
    else entries.set(NOTE, text);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the draft follows every edit and every save
  useEffect(keepPending, [note, text]);

  function save() {
    if (text.trim() === '') return saving.setMessage('Enter a note before saving.');
    if (text.length > MAX_NOTE_LENGTH) return saving.setMessage('Notes are limited to 20,000 characters.');
    void saving.run(async () => {
      saving.setMessage('');
      try {
        const saved = await api.saveNote(vaSid, mode, text);
        if (entries.get(NOTE) === text) entries.delete(NOTE);
        if (!isCurrent?.()) return;
        // What was typed while the save ran stays in the editor.
        loaded.update((now) => ({
          ...now,
          note: saved,
          text: now.text === text ? (saved.content ?? '') : now.text,
          restored: false,
        }));
      } catch (error) {
        if (!isCurrent?.()) return;
        if (isAllocationLost(error)) lose();
        else saving.setMessage(errorText(error));
      }
    });
  }

  return {
    note,
    text,
    /** Typed before the panel left the screen, and not saved. */
    restored,
    error: loaded.error?.text ?? (note ? saving.message : ''),
    saving: saving.busy,
    edit: (next: string) => loaded.update((now) => ({ ...now, text: next })),
    save,
    retry: loaded.reload,
  };
}
