// Scripted answers for tests.
import type { StyleProp, ViewStyle } from 'react-native';
import { askTestPermission, permissions } from './testPermission';
import type { Permission, PickedImage, ScannedPage } from './types';

export type { Permission, PickedImage } from './types';

/** What the next photo, pick or scan returns, and whether this phone's gallery asks for a permission. */
export const camera: {
  photo: PickedImage | null;
  page: Uint8Array | Error | null;
  pages: number;
  galleryAsks: boolean;
  showCode: ((text: string) => void) | null;
} = { photo: null, page: null, pages: 1, galleryAsks: false, showCode: null };

export const cameraPermission = async (): Promise<Permission> => permissions.now.camera;
export const askForCamera = (): Promise<Permission> => askTestPermission('camera');
export const galleryNeedsPermission = (): boolean => camera.galleryAsks;
export const galleryPermission = async (): Promise<Permission> => permissions.now.gallery;
export const askForGallery = (): Promise<Permission> => askTestPermission('gallery');
export const takePhoto = async (): Promise<PickedImage | null> => camera.photo;
export const pickPhoto = async (): Promise<PickedImage | null> => camera.photo;
export async function scanPage(): Promise<ScannedPage | null> {
  if (camera.page instanceof Error) throw camera.page;
  return camera.page && { bytes: camera.page, pages: camera.pages };
}

export function QrScanner({ onCode }: { onCode: (text: string) => void; style?: StyleProp<ViewStyle> }) {
  camera.showCode = onCode;
  return null;
}
