import { buildExtras, isPad as onPad, type PlatformName } from '../platform/build';

/** The on-phone coding engines exist on phones only. */
export const offlineEnginePlatform = (platform: PlatformName = 'android'): boolean =>
  platform === 'android' || platform === 'ios';

/** Names a device that reports no name of its own. */
export function deviceFamilyLabel(platform: PlatformName = 'android', isPad = onPad()): string {
  if (platform === 'ios') return isPad ? 'iPad' : 'iPhone';
  return platform === 'web' ? 'Web' : 'Android';
}

export function iosAppStoreId(extra: Record<string, unknown> = buildExtras()): string | undefined {
  const id = extra.tamselIosAppStoreId;
  return typeof id === 'string' && /^\d+$/.test(id) ? id : undefined;
}
