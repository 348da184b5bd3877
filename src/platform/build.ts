// The running build and the device it runs on.
import Constants from 'expo-constants';
import { getLocales } from 'expo-localization';
import { requireOptionalNativeModule } from 'expo-modules-core';
import { Dimensions, Platform } from 'react-native';
import type { DeviceModel, PlatformName } from './types';

export type { DeviceModel, PlatformName } from './types';

export const platformName = (): PlatformName =>
  Platform.OS === 'ios' ? 'ios' : Platform.OS === 'web' ? 'web' : 'android';

export const isPad = (): boolean => Platform.OS === 'ios' && Platform.isPad;

/** The version that the platform reports for the running app. */
export const runningVersion = (): string | undefined => Constants.expoConfig?.version;

export const androidPackageId = (): string | undefined => Constants.expoConfig?.android?.package;

/** Fields that a build added to its configuration record. */
export const buildExtras = (): Record<string, unknown> => Constants.expoConfig?.extra ?? {};

/** One of the system's own native modules; null where this build has none of that name. */
export const nativeModule = <T>(name: string): T | null => requireOptionalNativeModule<T>(name);

/** Language tags in the order in which the user prefers them, for instance "hi-IN". */
export const deviceLocales = (): string[] => getLocales().map(({ languageTag }) => languageTag);

export function deviceModel(): DeviceModel {
  if (Platform.OS === 'android') {
    const { Brand, Model, Release } = Platform.constants;
    return { name: Constants.deviceName, brand: Brand, model: Model, release: Release };
  }
  return {
    name: Constants.deviceName,
    brand: 'Apple',
    model: isPad() ? 'iPad' : 'iPhone',
    release: String(Platform.Version),
  };
}

/** Size of the whole screen, not of the app's window, in density-independent units. */
export function physicalScreen(): { width: number; height: number } {
  const { width, height } = Dimensions.get('screen');
  return { width, height };
}
