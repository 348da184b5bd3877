// Which interviews a form has open. The form holds their answers in memory and will write them back, so nobody may put
// other answers into the store under it: the next save would silently undo them. Lost when the app ends.
const forms = new Map<string, number>();

/** Returns the function that gives the interview back. */
export function holdDraftOpen(draftId: string): () => void {
  forms.set(draftId, (forms.get(draftId) ?? 0) + 1);
  let held = true;
  return () => {
    if (!held) return;
    held = false;
    const others = (forms.get(draftId) ?? 1) - 1;
    if (others > 0) forms.set(draftId, others);
    else forms.delete(draftId);
  };
}

/** To be asked right before writing, with nothing awaited in between. */
export const isDraftOpen = (draftId: string): boolean => forms.has(draftId);
