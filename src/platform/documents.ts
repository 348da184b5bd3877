import { getDocumentAsync } from 'expo-document-picker';
import { Directory, File, Paths } from 'expo-file-system';
import { randomUUID } from './crypto';
import type { PickedDocument } from './types';

export type { PickedDocument } from './types';

/** Lets the user choose one file of these types; it is copied into the app's cache. Null when they turned back. */
export async function pickDocument(mimeTypes: string[]): Promise<PickedDocument | null> {
  // The picker itself would copy on the main thread, and the app would hang for as long as a file comes from the cloud.
  const { canceled, assets } = await getDocumentAsync({
    type: mimeTypes,
    copyToCacheDirectory: false,
    multiple: false,
  });
  const asset = canceled ? undefined : assets?.[0];
  if (!asset) return null;
  const folder = new Directory(Paths.cache, 'DocumentPicker');
  folder.create({ intermediates: true, idempotent: true });
  const copy = new File(folder, randomUUID() + (/\.\w+$/.exec(asset.name)?.[0] ?? ''));
  await new File(asset.uri).copy(copy);
  return { uri: copy.uri, name: asset.name, mimeType: asset.mimeType, size: asset.size };
}
