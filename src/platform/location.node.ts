import { askTestPermission, permissions } from './testPermission';
import type { Locator, Position } from './types';

export type { Locator, Position, PositionRequest } from './types';

/** Where the phone of the test is; null when it cannot tell. */
export const place: { now: Position | null; last: Position | null } = { now: null, last: null };

const status = (granted: boolean) => (granted ? 'granted' : 'denied');

export const locator: Locator = {
  permission: async () => status(permissions.now.location.granted),
  requestPermission: async () => status((await askTestPermission('location')).granted),
  async currentPosition() {
    if (!place.now) throw new Error('Current location is unavailable');
    return place.now;
  },
  lastKnownPosition: async () => place.last,
  async watch(_request, onPosition) {
    if (place.now) onPosition(place.now);
    return { remove() {} };
  },
};
