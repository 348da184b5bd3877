// In the preview the app believes it runs on an Android phone, in the variant that the panel has chosen.

import Constants from 'expo-constants';
import { practiceEngines } from './engines.preview';
import { standInModules } from './preview/nativeModules';
import { phoneSettings } from './preview/phone';
import type { DeviceModel, PlatformName } from './types';

export type { DeviceModel, PlatformName } from './types';

/**
 * Read on each call, so the getters below follow a variant that is switched later.
 */
const orvo = () => phoneSettings().variant === 'orvo';

export const platformName = (): PlatformName => 'android';
export const isPad = (): boolean => false;
export const runningVersion = (): string | undefined => Constants.expoConfig?.version;
export const androidPackageId = (): string | undefined => 'example.tamsel.preview';
export const buildExtras = (): Record<string, unknown> => (orvo() ? { appVariant: 'orvo' } : {});
export const nativeModule = <T>(name: string): T | null =>
  orvo() ? ((practiceEngines[name] ?? standInModules[name]?.() ?? null) as T | null) : null;
/**
 * Copied because the browser's list is read-only and callers get a plain array.
 */
export const deviceLocales = (): string[] => [...navigator.languages];
export const deviceModel = (): DeviceModel => ({
  name: 'Phone preview',
  brand: 'Tamsel',
  model: 'Preview',
  release: '14',
});
export const physicalScreen = (): { width: number; height: number } => ({ width: 411, height: 891 });
