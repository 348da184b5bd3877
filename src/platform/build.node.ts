/*
 * Answers questions about the build and the phone from one mutable object that tests change. The
 * getters read it on each call, so a change takes effect at once; the version and the package id
 * are fixed.
 */
import { version } from '../../package.json';
import type { DeviceModel, PlatformName } from './types';

export type { DeviceModel, PlatformName } from './types';

/**
 * A function, so that each reset gets new nested objects and nothing a test put into `extras` or
 * `modules` survives.
 */
const start = () => ({
  platform: 'android' as PlatformName,
  isPad: false,
  extras: {} as Record<string, unknown>,
  modules: {} as Record<string, unknown>,
  locales: ['en-IN'],
  device: { name: 'Test phone', brand: 'Test', model: 'Phone', release: '14' } as DeviceModel,
  screen: { width: 411, height: 891 },
});

/** The build and phone of the test; tests change it and call `resetBuild` afterwards. */
export const build = start();
/**
 * Assigns into the same object, because tests and getters hold on to it.
 */
export const resetBuild = () => Object.assign(build, start());

export const platformName = (): PlatformName => build.platform;
export const isPad = (): boolean => build.isPad;
export const runningVersion = (): string | undefined => version;
export const androidPackageId = (): string | undefined => 'example.tamsel.test';
export const buildExtras = (): Record<string, unknown> => build.extras;
export const nativeModule = <T>(name: string): T | null => (build.modules[name] as T | undefined) ?? null;
export const deviceLocales = (): string[] => build.locales;
export const deviceModel = (): DeviceModel => build.device;
export const physicalScreen = (): { width: number; height: number } => build.screen;
