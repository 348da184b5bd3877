/** Whether the draft is saved. Kept apart from the form's own state, so that a save renders only what shows it. */
import { useSyncExternalStore } from 'react';

type DraftStatus = 'idle' | 'saving' | 'saved' | 'error';

export interface DraftStatusSource {
  read: () => DraftStatus;
  subscribe: (listener: () => void) => () => void;
}

export const createDraftStatus = () => {
  let status: DraftStatus = 'idle';
  const listeners = new Set<() => void>();
  const source: DraftStatusSource = {
    read: () => status,
    subscribe: (listener) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
  const set = (next: DraftStatus) => {
    if (next === status) return;
    status = next;
    for (const listener of listeners) listener();
  };
  return { source, set };
};

export const useDraftStatus = ({ read, subscribe }: DraftStatusSource): DraftStatus =>
  useSyncExternalStore(subscribe, read, read);
