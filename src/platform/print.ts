// Turning an HTML page into a file that can be handed over. The file lies in the cache's folder "Print".
import { printToFileAsync } from 'expo-print';
import type { PrintedFile } from './types';

/** In points. */
const A4 = { width: 595, height: 842 };

export async function printToFile(html: string): Promise<PrintedFile> {
  // Without a fixed zoom Android's web view would print in the phone's text size.
  const { uri } = await printToFileAsync({ html, ...A4, textZoom: 100 });
  return { uri, extension: 'pdf', mimeType: 'application/pdf' };
}
