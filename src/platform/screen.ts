// The phone's screen: capture block, staying lit, orientation, splash picture, the system's high-contrast text setting.
import { requireNativeModule, requireOptionalNativeModule } from 'expo';
import { lockAsync, OrientationLock } from 'expo-screen-orientation';
import * as SplashScreen from 'expo-splash-screen';
import { AccessibilityInfo, Platform } from 'react-native';

interface ScreenCapture {
  preventScreenCapture(): Promise<void>;
  allowScreenCapture(): Promise<void>;
}

// Its JavaScript would pass a block on only once, and a new activity has a new window that isn't blocked yet.
const screenCapture = () => requireNativeModule<ScreenCapture>('ExpoScreenCapture');

export const blockScreenCapture = async (): Promise<void> => screenCapture().preventScreenCapture();
export const allowScreenCapture = async (): Promise<void> => screenCapture().allowScreenCapture();

/** Part of every Expo app. */
interface KeepAwake {
  activate(tag: string): Promise<unknown>;
  deactivate(tag: string): Promise<unknown>;
}

const AWAKE_TAG = 'tamsel';

/** Whether the screen stays lit though nobody touches it. It does as long as any tag wants it. */
export async function keepScreenOn(on: boolean, tag = AWAKE_TAG): Promise<void> {
  const keepAwake = requireOptionalNativeModule<KeepAwake>('ExpoKeepAwake');
  await (on ? keepAwake?.activate(tag) : keepAwake?.deactivate(tag));
}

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
