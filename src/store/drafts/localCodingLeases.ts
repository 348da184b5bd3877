// Keeps on-phone coding and sending (or reopening) off one interview at the same time. Lost when the app ends.
type LeaseKind = 'editor' | 'upload';

const leases = new Map<string, LeaseKind>();

function acquire(kind: LeaseKind, userId: string, draftId: string): (() => void) | null {
  const key = `${userId}\u0000${draftId}`;
  if (leases.has(key)) return null;
  leases.set(key, kind);
  let held = true;
  return () => {
    if (held) leases.delete(key);
    held = false;
  };
}

/** The function that gives the interview back, or null while somebody codes or sends it. */
export const acquireLocalCodingEditor = (userId: string, draftId: string) => acquire('editor', userId, draftId);
/** The same for a registered death, or for the contacts and plans of a case: an older one must not arrive after a newer. */
export const acquireItemUpload = (userId: string, id: string) => acquire('upload', userId, id);
export const acquireDraftUpload = (userId: string, draftId: string) => acquire('upload', userId, draftId);
