// The phone's position. `locator` has the operations as a form needs them, so that a test can hand in its own.
import {
  Accuracy,
  getCurrentPositionAsync,
  getForegroundPermissionsAsync,
  getLastKnownPositionAsync,
  type LocationObject,
  requestForegroundPermissionsAsync,
  watchPositionAsync,
} from 'expo-location';
import type { Locator, Position, PositionRequest } from './types';

export type { Locator, Position, PositionRequest } from './types';

const levels = { high: Accuracy.High, balanced: Accuracy.Balanced };
const options = ({ accuracy, settingsDialog }: PositionRequest) => ({
  accuracy: levels[accuracy],
  ...(settingsDialog !== undefined && { mayShowUserSettingsDialog: settingsDialog }),
});
const status = ({ granted }: { granted: boolean }) => (granted ? 'granted' : 'denied');
const positionOf = ({ coords }: LocationObject): Position => ({ coords });

export const locator: Locator = {
  permission: async () => status(await getForegroundPermissionsAsync()),
  requestPermission: async () => status(await requestForegroundPermissionsAsync()),
  currentPosition: async (request) => positionOf(await getCurrentPositionAsync(options(request))),
  async lastKnownPosition({ maxAgeMs, requiredAccuracy }) {
    const found = await getLastKnownPositionAsync({ maxAge: maxAgeMs, requiredAccuracy });
    return found && positionOf(found);
  },
  watch: (request, onPosition, onError) =>
    watchPositionAsync(
      { ...options(request), timeInterval: request.intervalMs, distanceInterval: request.distance },
      (found) => onPosition(positionOf(found)),
      onError,
    ),
};
