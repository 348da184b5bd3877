import { getDocumentAsync } from 'expo-document-picker';
import type { PickedDocument } from './types';

export type { PickedDocument } from './types';

/** Lets the user choose one file of these types; it is copied into the app's cache. Null when they turned back. */
export async function pickDocument(mimeTypes: string[]): Promise<PickedDocument | null> {
  const { canceled, assets } = await getDocumentAsync({ type: mimeTypes, copyToCacheDirectory: true, multiple: false });
  const asset = canceled ? undefined : assets?.[0];
  return asset ? { uri: asset.uri, name: asset.name, mimeType: asset.mimeType, size: asset.size } : null;
}
