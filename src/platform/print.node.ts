// For tests: the "PDF" holds the page's HTML.
import { cacheFolder, writeFile } from './files.node';
import type { PrintedFile } from './types';

let printed = 0;

export async function printToFile(html: string): Promise<PrintedFile> {
  const uri = `${cacheFolder()}Print/${++printed}.pdf`;
  await writeFile(uri, html);
  return { uri, extension: 'pdf', mimeType: 'application/pdf' };
}
