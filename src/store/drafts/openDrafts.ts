// Which interviews a form has open. The form holds their answers in memory and will write them back, so nobody may put
// other answers into the store under it: the next save would silently undo them. Lost when the app ends.
interface OpenForm {
  draftId: string;
  projectId?: string | undefined;
}

const forms = new Set<OpenForm>();

/** Returns the function that gives the interview back. */
export function holdDraftOpen(draftId: string, projectId?: string): () => void {
  const form = { draftId, projectId };
  forms.add(form);
  return () => {
    forms.delete(form);
  };
}

const isOpen = (name: keyof OpenForm, id: string): boolean => [...forms].some((form) => form[name] === id);

/** To be asked right before writing, with nothing awaited in between. */
export const isDraftOpen = (draftId: string): boolean => isOpen('draftId', draftId);

/** Whether an interview or a registration of the project is open: without the project's data it could not be finished. */
export const isProjectOpen = (projectId: string): boolean => isOpen('projectId', projectId);
