import { showPrintDialog } from '../../platform/printDialog';

/** The browser's print dialog can save a PDF, and names it itself. */
export const sharePdf = (html: string, _baseName: string): Promise<void> => showPrintDialog(html);
