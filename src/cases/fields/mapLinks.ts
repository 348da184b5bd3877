// Addresses that open a place in a map.
import type { PlatformName } from '../../platform/types';

const WEB_MAP = 'https://www.google.com/maps';

export const mapsUrl = (latitude: number, longitude: number): string =>
  `${WEB_MAP}/search/?api=1&query=${latitude},${longitude}`;

/**
 * A call without a platform gets the Android form; other names than the two below fall to the web
 * address. Latitude 12.5 and longitude 77.25 give geo:12.5,77.25?q=12.5,77.25 on Android.
 */
export function directionsUrl(latitude: number, longitude: number, platform: PlatformName = 'android'): string {
  const place = `${latitude},${longitude}`;
  switch (platform) {
    case 'ios':
      return `maps://?daddr=${place}`;
    case 'android':
      return `geo:${place}?q=${place}`;
    default:
      return `${WEB_MAP}/dir/?api=1&destination=${place}`;
  }
}
