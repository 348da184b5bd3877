// The native half of Expo's fetch.
import { SharedObject } from './expoCore';
import { host, nativeError, phone, sleep } from './phone';

type Reply = Awaited<ReturnType<typeof host.fetch>>;
type Init = Parameters<typeof host.fetch>[1];

const isRedirect = (status: number) => [300, 301, 302, 303, 307, 308].includes(status);
const replies = new WeakMap<object, Reply & { url: string }>();

class NativeResponse extends SharedObject {
  get status() {
    return replies.get(this)?.status ?? 0;
  }
  get _rawHeaders() {
    return replies.get(this)?.headers;
  }
  /** Describes only the last response: false after a redirect that was followed. */
  get redirected() {
    return isRedirect(this.status);
  }
  get url() {
    return replies.get(this)?.url;
  }
  async text() {
    return new TextDecoder().decode(replies.get(this)?.bytes);
  }
  async arrayBuffer() {
    return new Uint8Array(replies.get(this)?.bytes ?? []).buffer;
  }
}

class NativeRequest extends SharedObject {
  private readonly response: NativeResponse;
  private reject: ((error: Error) => void) | undefined;
  constructor(response: NativeResponse) {
    super();
    this.response = response;
  }
  start(url: string, init: Init, body: Uint8Array | null) {
    const headers = new Headers(init.headers);
    if (headers.has('Authorization')) {
      if (init.redirect === 'follow') host.fault(`a redirect of ${url} would be followed unnoticed`);
      const isKept = init.method === 'GET' && headers.get('Cache-Control') !== 'no-store';
      if (isKept) host.fault(`the reply of ${url} would be kept in the cache folder`);
    }
    return new Promise<void>((resolve, reject) => {
      this.reject = reject;
      if (phone.serverSilent) return;
      if (phone.offline) return reject(nativeError('ERR_UNEXPECTED', 'java.net.UnknownHostException'));
      sleep()
        .then(() => host.fetch(url, init, body))
        .then((reply) => resolve(void replies.set(this.response, { ...reply, url })), reject);
    });
  }
  cancel() {
    this.reject?.(nativeError('ERR_FETCH_REQUEST_CANCELED', 'Fetch request has been canceled'));
  }
}

export const networkModules = {
  ExpoFetchModule: { NativeResponse, NativeRequest },
  ExpoNetwork: {
    getNetworkStateAsync: async () => ({ type: 'CELLULAR', isConnected: true, isInternetReachable: true }),
  },
};
