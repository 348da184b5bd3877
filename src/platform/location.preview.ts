import { askPermission, permissionState } from './preview/permissionPrompt';
import { onPhone, phoneSettings } from './preview/phone';
import type { Locator, Position } from './types';

export type { Locator, Position, PositionRequest } from './types';

/** A real receiver needs a moment too. */
const FIX_MS = 400;

const now = (): Position | null => {
  const { position } = phoneSettings();
  return position && { coords: position };
};

export const locator: Locator = {
  permission: async () => (permissionState('location').granted ? 'granted' : 'denied'),
  requestPermission: async () => ((await askPermission('location')).granted ? 'granted' : 'denied'),
  currentPosition: () =>
    new Promise((resolve, reject) => {
      setTimeout(() => {
        const position = now();
        if (position) resolve(position);
        else reject(new Error('Current location is unavailable'));
      }, FIX_MS);
    }),
  lastKnownPosition: async () => null,
  async watch(_request, onPosition) {
    const report = () => {
      const position = now();
      if (position) onPosition(position);
    };
    setTimeout(report, FIX_MS);
    return { remove: onPhone(report) };
  },
};
