// The phone's screen: capture block, orientation, splash picture, the system's high-contrast text setting.
import { allowScreenCaptureAsync, preventScreenCaptureAsync } from 'expo-screen-capture';
import { lockAsync, OrientationLock } from 'expo-screen-orientation';
import * as SplashScreen from 'expo-splash-screen';
import { AccessibilityInfo, Platform } from 'react-native';

export const blockScreenCapture = (): Promise<void> => preventScreenCaptureAsync();
export const allowScreenCapture = (): Promise<void> => allowScreenCaptureAsync();

/** Screen readers on a phone find out the language of a text by themselves. */
export function showLanguage(_code: string): void {}

export const lockPortrait = (): Promise<void> => lockAsync(OrientationLock.PORTRAIT_UP);

export async function keepSplash(): Promise<void> {
  await SplashScreen.preventAutoHideAsync();
}
export const hideSplash = (): Promise<void> => SplashScreen.hideAsync();

export async function highTextContrast(): Promise<boolean> {
  return Platform.OS === 'android'
    ? AccessibilityInfo.isHighTextContrastEnabled()
    : AccessibilityInfo.isDarkerSystemColorsEnabled();
}

export function onHighTextContrast(listener: (enabled: boolean) => void): () => void {
  const event = Platform.OS === 'android' ? 'highTextContrastChanged' : 'darkerSystemColorsChanged';
  const subscription = AccessibilityInfo.addEventListener(event, listener);
  return () => subscription.remove();
}
