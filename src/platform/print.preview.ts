// A page has no PDF renderer: the HTML itself is handed over.
import { cacheFolder, writeFile } from './files.preview';
import type { PrintedFile } from './types';

export async function printToFile(html: string): Promise<PrintedFile> {
  const uri = `${cacheFolder()}Print/${crypto.randomUUID()}.html`;
  await writeFile(uri, html);
  return { uri, extension: 'html', mimeType: 'text/html' };
}
