import { practiceRequest } from './practiceHosts';
import { phoneNetwork } from './preview/phone';

export async function httpFetch(url: string, init: RequestInit = {}): Promise<Response> {
  if (phoneNetwork() === 'offline') throw new TypeError('Network request failed');
  const request = practiceRequest(url, init, location.origin) ?? { url, init };
  // A signed-in browser front end beside the preview must not lend it its session.
  return fetch(request.url, { credentials: 'omit', ...request.init });
}
