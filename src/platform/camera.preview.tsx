import { useEffect } from 'react';
import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { cacheFolder, writeFile } from './files.preview';
import { askPermission, permissionState } from './preview/permissionPrompt';
import { awayFromApp, held, onCodeSeen } from './preview/phone';
import { testPicture } from './preview/pictures';
import { showSheet } from './preview/sheet';
import type { Permission, PickedImage, ScannedPage } from './types';

export type { Permission, PickedImage } from './types';

export const cameraPermission = async (): Promise<Permission> => permissionState('camera');
export const askForCamera = (): Promise<Permission> => askPermission('camera');
export const galleryNeedsPermission = (): boolean => false;
export const galleryPermission = async (): Promise<Permission> => permissionState('gallery');
export const askForGallery = (): Promise<Permission> => askPermission('gallery');

/** Shows what is before the lens and waits for the shutter; null when the tester turns back. */
async function shoot(title: string, shutter: string): Promise<Blob | null> {
  const picture = held.picture ?? (await testPicture());
  const image = document.createElement('img');
  image.src = URL.createObjectURL(picture);
  image.alt = 'What is before the camera';
  const taken = await awayFromApp(() =>
    showSheet(
      title,
      '',
      [
        { label: 'Cancel', value: false },
        { label: shutter, value: true, strong: true },
      ],
      { content: image },
    ),
  );
  URL.revokeObjectURL(image.src);
  return taken ? picture : null;
}

async function pictureFile(picture: Blob | null, folder: string): Promise<PickedImage | null> {
  if (!picture) return null;
  const bitmap = await createImageBitmap(picture);
  const { width, height } = bitmap;
  bitmap.close();
  const extension = picture.type === 'image/png' ? 'png' : 'jpg';
  const name = `${crypto.randomUUID()}.${extension}`;
  const uri = `${cacheFolder()}${folder}/${name}`;
  await writeFile(uri, new Uint8Array(await picture.arrayBuffer()));
  return { uri, name, mimeType: picture.type || 'image/jpeg', width, height };
}

export const takePhoto = async (): Promise<PickedImage | null> =>
  pictureFile(await shoot('Camera', 'Take photo'), 'ImagePicker');
export const pickPhoto = async (): Promise<PickedImage | null> =>
  pictureFile(await shoot('Photos', 'Choose'), 'ImagePicker');

export async function scanPage(): Promise<ScannedPage | null> {
  const picture = await shoot('Document scanner', 'Scan page');
  return picture && { bytes: new Uint8Array(await picture.arrayBuffer()), pages: 1 };
}

export function QrScanner({ onCode, style }: { onCode: (text: string) => void; style?: StyleProp<ViewStyle> }) {
  useEffect(() => onCodeSeen(onCode), [onCode]);
  return (
    <View style={[styles.finder, style]} accessibilityLabel="Camera">
      <View style={styles.frame} />
      <Text style={styles.hint}>Show a code with the panel beside the phone</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  finder: { backgroundColor: '#20262a', alignItems: 'center', justifyContent: 'center', gap: 12 },
  frame: { width: 130, height: 130, borderWidth: 3, borderColor: '#ffffffb0', borderRadius: 16 },
  hint: { color: '#ffffff', fontSize: 13 },
});
