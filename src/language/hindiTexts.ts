/** The built-in Hindi texts. The phone has them in its script, and reads that part of it when Hindi is first shown. */
import { hindi } from './hindi';
import type { TextTable } from './strings';

export const hindiTexts = (_whenFetched?: () => void): TextTable => hindi;

export const loadHindiTexts = async (): Promise<void> => {};
