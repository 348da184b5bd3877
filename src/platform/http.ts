// The HTTP client. Callers sort its failures in src/server/network.
import { asAbortError } from '../model/errors';
import { phoneRequest } from './practiceHosts';

export async function httpFetch(url: string, init: RequestInit = {}): Promise<Response> {
  const request = phoneRequest(url, init);
  try {
    return await fetch(request.url, request.init);
  } catch (error) {
    throw init.signal?.aborted ? asAbortError(error) : error;
  }
}
