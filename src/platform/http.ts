// The HTTP client. Callers sort its failures in src/server/network.
import { asAbortError } from '../model/errors';
import { phoneRequest } from './practiceHosts';

export async function httpFetch(url: string, init: RequestInit = {}): Promise<Response> {
  const headers = new Headers(init.headers);
  // Expo's fetch ignores `cache`, and Android would keep every reply, names and all, unencrypted in the cache folder.
  if (init.cache === 'no-store') headers.set('Cache-Control', 'no-store');
  const request = phoneRequest(url, { ...init, headers });
  try {
    return await fetch(request.url, request.init);
  } catch (error) {
    throw init.signal?.aborted ? asAbortError(error) : error;
  }
}
