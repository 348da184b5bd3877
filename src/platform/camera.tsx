// Camera, photo gallery and document scanner. What they return is a file in the app's private cache.
import { Camera, CameraView } from 'expo-camera';
import {
  getMediaLibraryPermissionsAsync,
  type ImagePickerOptions,
  type ImagePickerResult,
  launchCameraAsync,
  launchImageLibraryAsync,
  requestMediaLibraryPermissionsAsync,
} from 'expo-image-picker';
import { Platform, type StyleProp, type ViewStyle } from 'react-native';
import { deleteFile, readFileBytes } from './files';
import type { Permission, PickedImage, ScannedPage } from './types';

export type { Permission, PickedImage } from './types';

/** Android 13 and later lets the user pick photos without any permission. */
const PICKER_WITHOUT_PERMISSION = 33;

export const cameraPermission = (): Promise<Permission> => Camera.getCameraPermissionsAsync();
export const askForCamera = (): Promise<Permission> => Camera.requestCameraPermissionsAsync();

export const galleryNeedsPermission = (): boolean =>
  Platform.OS !== 'android' || Number(Platform.Version) < PICKER_WITHOUT_PERMISSION;
export const galleryPermission = (): Promise<Permission> => getMediaLibraryPermissionsAsync();
export const askForGallery = (): Promise<Permission> => requestMediaLibraryPermissionsAsync();

const FULL_QUALITY: ImagePickerOptions = { mediaTypes: ['images'], quality: 1, exif: false };

function picked({ canceled, assets }: ImagePickerResult): PickedImage | null {
  const asset = canceled ? undefined : assets?.[0];
  if (!asset) return null;
  const { uri, fileName, mimeType, width, height } = asset;
  return { uri, name: fileName ?? undefined, mimeType, width: width || undefined, height: height || undefined };
}

/** Null when the user turned back without a picture. */
export const takePhoto = async (): Promise<PickedImage | null> => picked(await launchCameraAsync(FULL_QUALITY));
export const pickPhoto = async (): Promise<PickedImage | null> => picked(await launchImageLibraryAsync(FULL_QUALITY));

/** Scans a page, cropped to its edges; null when the user turned back. The scanner lets them go on with more pages. */
export async function scanPage(): Promise<ScannedPage | null> {
  // Without Google's services the library answers as if the user had cancelled; a failure makes the form use the camera.
  if (!CameraView.isDocumentScannerAvailable) throw new Error('scanner_unavailable');
  const pages = (await CameraView.scanDocumentAsync({ quality: 0.9 }))?.pages ?? [];
  const [page] = pages;
  if (page === undefined) return null;
  try {
    return { bytes: await readFileBytes(page), pages: pages.length };
  } finally {
    for (const uri of pages) await deleteFile(uri).catch(() => {});
  }
}

/** Shows the back camera and reports the text of each QR code it sees, the same one again and again. */
export function QrScanner({ onCode, style }: { onCode: (text: string) => void; style?: StyleProp<ViewStyle> }) {
  return (
    <CameraView
      style={style}
      facing="back"
      barcodeScannerSettings={{ barcodeTypes: ['qr'] }}
      onBarcodeScanned={({ data }) => onCode(data)}
    />
  );
}
