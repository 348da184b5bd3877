// Load it through import(): the pack is large, and few users ever open a case on the phone.
import { createDisplayPackIndex, type DisplayPackIndex, withUploadedCertificate } from './displayPack';
import pack from './displayPack.generated.json';

let index: Promise<DisplayPackIndex> | undefined;

/** Checked once per run; a refused pack stays refused. */
export function displayPackIndex(digest?: (text: string) => string): Promise<DisplayPackIndex> {
  index ??= createDisplayPackIndex(pack, digest).then(withUploadedCertificate);
  return index;
}
