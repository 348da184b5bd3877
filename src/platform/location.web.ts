// The browser's position. It has no last known position apart from a cached one, and asks for permission by locating.
import type { Locator, Position } from './types';

export type { Locator, Position, PositionRequest } from './types';

const PERMISSION_DENIED = 1;

const locate = (options: PositionOptions) =>
  new Promise<Position>((resolve, reject) => navigator.geolocation.getCurrentPosition(resolve, reject, options));

export const locator: Locator = {
  // The time limit starts only once the user has answered the browser's question.
  requestPermission: () =>
    locate({ maximumAge: Number.POSITIVE_INFINITY, timeout: 0 }).then(
      () => 'granted',
      (error: GeolocationPositionError) => (error.code === PERMISSION_DENIED ? 'denied' : 'granted'),
    ),
  currentPosition: ({ accuracy }) => locate({ enableHighAccuracy: accuracy === 'high' }),
  lastKnownPosition: ({ maxAgeMs, requiredAccuracy }) =>
    locate({ maximumAge: maxAgeMs, timeout: 0 }).then(
      (found) => ((found.coords.accuracy ?? 0) <= requiredAccuracy ? found : null),
      () => null,
    ),
};
