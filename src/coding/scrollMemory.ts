// How far the views of a case were scrolled, in the browser tab's session storage. Nothing here throws.
import { quietly } from '../lib/quietly';
import type { WorkspaceMode } from './contracts/workspace';

const PREFIX = 'tamsel.scroll.v1:';

type Store = Storage | undefined;

const casePrefix = (mode: WorkspaceMode, caseId: string) => `${PREFIX}${mode}:${caseId}:`;

export function readScroll(store: Store, mode: WorkspaceMode, caseId: string, view: string): number {
  const offset = Number(quietly(() => store?.getItem(casePrefix(mode, caseId) + view)));
  return Number.isFinite(offset) && offset > 0 ? Math.round(offset) : 0;
}

export function saveScroll(store: Store, mode: WorkspaceMode, caseId: string, view: string, offset: number): void {
  quietly(() => store?.setItem(casePrefix(mode, caseId) + view, String(Math.max(0, Math.round(offset)))));
}

function clearKeys(store: Store, prefix: string): void {
  if (!store) return;
  quietly(() => {
    // Removing a key renumbers the others, so all are collected first.
    const keys = Array.from({ length: store.length }, (_, index) => store.key(index));
    for (const key of keys) if (key?.startsWith(prefix)) store.removeItem(key);
  });
}

export const clearScroll = (store: Store, mode: WorkspaceMode, caseId: string): void =>
  clearKeys(store, casePrefix(mode, caseId));

export const clearAllScroll = (store: Store): void => clearKeys(store, PREFIX);

/** Whether the content has grown tall enough to scroll to the remembered place. */
export const canRestoreScroll = (offset: number, content: number, viewport: number): boolean =>
  offset > 0 && content - viewport >= offset;
