// The HTTP client. Callers sort its failures in src/server/network.
import { asAbortError } from '../model/errors';
import { practiceRequest } from './practiceHosts';

/** The developer's machine, after `adb reverse tcp:8080 tcp:8080`. */
const PRACTICE_ORIGIN = 'http://localhost:8080';

export async function httpFetch(url: string, init: RequestInit = {}): Promise<Response> {
  const request = (__DEV__ && practiceRequest(url, init, PRACTICE_ORIGIN)) || { url, init };
  try {
    return await fetch(request.url, request.init);
  } catch (error) {
    throw init.signal?.aborted ? asAbortError(error) : error;
  }
}
