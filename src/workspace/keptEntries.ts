// State for what a user enters into an open case. Its panels leave the screen with every look at another category, tab or
// app; mounted again, they go on where they were.
import { createContext, useContext, useEffect, useState } from 'react';
import { type CaseMemory, emptyMemory } from '../store/drafts/caseEntries';

export const MemoryContext = createContext<CaseMemory | undefined>(undefined);

/** A panel that stands in no open case, as in the demo, keeps all for itself. */
export function useCaseMemory(): CaseMemory {
  const [own] = useState(emptyMemory);
  return useContext(MemoryContext) ?? own;
}

export const DRAFT_RESTORED = 'Unsaved draft restored.';

interface Held<Value> {
  entries: CaseMemory['entries'];
  source: string;
  value: Value;
  restored: boolean;
}

export const contentOf = (value: unknown) =>
  JSON.stringify(value, (_, part) => (part instanceof Map ? [...part] : part));

/** `saved` is what the state starts from, also whenever `source` changes: that names the record behind it. */
export function useKeptState<Value>(name: string, saved: Value, source = '') {
  const { entries } = useCaseMemory();
  function start(): Held<Value> {
    const kept = entries.get(name) as Pick<Held<Value>, 'source' | 'value'> | undefined;
    return kept?.source === source
      ? { ...kept, entries, restored: true }
      : { entries, source, value: saved, restored: false };
  }
  const [held, setHeld] = useState(start);
  const state = held.source === source && held.entries === entries ? held : start();
  if (state !== held) setHeld(state);

  const differs = contentOf(state.value) !== contentOf(saved);
  useEffect(() => {
    if (differs) entries.set(name, { source: state.source, value: state.value });
    else entries.delete(name);
  }, [entries, name, state, differs]);

  return {
    value: state.value,
    /** It was entered before the panel left the screen, and is not saved. */
    restored: state.restored,
    change: (next: (before: Value) => Value) => setHeld((before) => ({ ...before, value: next(before.value) })),
  };
}

/** Why a case can't be coded, until that is reported. */
export function useNotCodeableReason() {
  const { value, restored, change } = useKeptState('not codeable', { reason: '', other: '' });
  return {
    ...value,
    restored,
    setReason: (reason: string) => change((before) => ({ ...before, reason })),
    setOther: (other: string) => change((before) => ({ ...before, other })),
  };
}

/** The private note, while it differs from the saved one. */
export const NOTE = 'note';
/** Whether the note is in sight. */
export const NOTES_AREA = 'notes area';
