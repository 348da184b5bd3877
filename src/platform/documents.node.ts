import type { PickedDocument } from './types';

export type { PickedDocument } from './types';

/** What the next pick returns. */
export const documents: { next: PickedDocument | null | Promise<PickedDocument> } = { next: null };

export const pickDocument = async (_mimeTypes: string[]): Promise<PickedDocument | null> => documents.next;
