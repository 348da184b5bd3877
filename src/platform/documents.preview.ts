import { cacheFolder, writeFile } from './files.preview';
import { awayFromApp, held } from './preview/phone';
import { showSheet } from './preview/sheet';
import type { PickedDocument } from './types';

export type { PickedDocument } from './types';

/** One empty page, for a phone whose storage holds nothing else. */
const EMPTY_PDF = `%PDF-1.4
1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj
2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj
3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 400]>>endobj
trailer<</Root 1 0 R>>
%%EOF`;

export async function pickDocument(_mimeTypes: string[]): Promise<PickedDocument | null> {
  const file = held.file ?? new File([EMPTY_PDF], 'practice.pdf', { type: 'application/pdf' });
  const chosen = await awayFromApp(() =>
    showSheet('Files', file.name, [
      { label: 'Cancel', value: false },
      { label: 'Choose', value: true, strong: true },
    ]),
  );
  if (!chosen) return null;
  const uri = `${cacheFolder()}DocumentPicker/${crypto.randomUUID()}-${encodeURIComponent(file.name)}`;
  await writeFile(uri, new Uint8Array(await file.arrayBuffer()));
  return { uri, name: file.name, mimeType: file.type || undefined, size: file.size };
}
