// Pictures from the camera, the gallery and the document scanner, on their way to the question that asked for them.
import { type AttachmentSelection, WHO_VA_ATTACHMENT_POLICY } from '@corvelle/quellform/native';
import { t } from '../language/i18n';
import { pickPhoto, scanPage, takePhoto } from '../platform/camera';
import { randomUUID } from '../platform/crypto';
import { showAlert } from '../platform/dialogs';
import { encodeJpeg, imageSize } from '../platform/images';
import type { PickedImage } from '../platform/types';
import { removeFile, writeCaptureFile } from '../store/media/mediaFiles';
import { ensureCamera, ensureGallery } from './permissions';

const PRE_SCALED_SIDE = 4096;
const PRE_SCALED_QUALITY = 0.9;

/**
 * A size the picker did not give is left out altogether instead of being set to undefined;
 * `preScale` then passes the picture on as it is.
 */
export const selectionOf = ({ uri, name, mimeType, width, height }: PickedImage): AttachmentSelection => ({
  uri,
  name: name ?? 'image.jpg',
  mimeType: mimeType ?? 'image/jpeg',
  ...(width !== undefined && { width }),
  ...(height !== undefined && { height }),
});

/** Pictures of more pixels than an attachment may have are made smaller instead of being refused. */
export async function preScale(selection: AttachmentSelection): Promise<AttachmentSelection> {
  // The result may point to a new file, in which case the one passed in is gone: callers must go
  // on with the returned `uri`.
  const { uri, width, height } = selection;
  if (!width || !height) return selection;
  const { maxInputWidthOrHeight, maxPixels } = WHO_VA_ATTACHMENT_POLICY.image;
  const longer = Math.max(width, height);
  if (longer <= maxInputWidthOrHeight && width * height <= maxPixels) return selection;
  // An almost square picture can have too many pixels even then.
  const withinPixels = Math.sqrt(maxPixels / (width * height));
  const factor = Math.min(1, PRE_SCALED_SIDE / longer, withinPixels);
  // Rounding up could lead back over the pixel limit. With a limit of 16,000,000, a picture of
  // 4100 by 4000 comes to 4049.7 by 3950.9: rounded that is 16,001,550 pixels, cut off 15,993,550.
  const round = factor === withinPixels ? Math.floor : Math.round;
  const size = { width: Math.max(1, round(width * factor)), height: Math.max(1, round(height * factor)) };
  try {
    const scaled = await encodeJpeg(uri, { ...size, quality: PRE_SCALED_QUALITY });
    return { ...selection, uri: scaled, mimeType: 'image/jpeg', ...size };
  } finally {
    // Also when encoding fails, so a picture that could not be scaled leaves no file behind.
    await removeFile(uri);
  }
}

const selected = async (picture: PickedImage | null): Promise<AttachmentSelection | undefined> =>
  picture ? preScale(selectionOf(picture)) : undefined;

/**
 * Undefined stands both for a refused permission and for a user who took no picture.
 */
export const captureImage = async (): Promise<AttachmentSelection | undefined> =>
  (await ensureCamera()) ? selected(await takePhoto()) : undefined;

export const selectImage = async (): Promise<AttachmentSelection | undefined> =>
  (await ensureGallery()) ? selected(await pickPhoto()) : undefined;

export async function scanDocument(): Promise<AttachmentSelection | undefined> {
  const scan = await scanPage();
  if (!scan) return undefined;
  // The scanner hands over bytes, but measuring and scaling work on a file.
  const uri = await writeCaptureFile(randomUUID(), scan.bytes);
  try {
    const page = await preScale({ uri, name: 'scan.jpg', mimeType: 'image/jpeg', ...(await imageSize(uri)) });
    if (scan.pages > 1) showAlert(t('scanOnePageTitle'), t('scanOnePageMessage'), [{ text: t('ok') }]);
    return page;
  } catch (error) {
    // Needed when measuring fails, because `preScale` has then not run and nobody else knows of
    // the file.
    await removeFile(uri);
    throw error;
  }
}
