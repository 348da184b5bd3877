// The state of the stand-in phone, which scenarios read and set.
import type { Host } from '../host';

/** The app's global object; the runner has put `host` there. */
// biome-ignore lint/suspicious/noExplicitAny: native globals have no types
export const globals = globalThis as Record<string, any>;
export const host: Host = globals.host;

export interface Alert {
  title?: string;
  message?: string;
  buttonPositive?: string;
  buttonNegative?: string;
  answer(action: string, button: number): void;
}

export const phone = {
  splashHidden: false,
  /** The app's build extras, such as its variant. Set them before the start. */
  extra: {} as Record<string, unknown>,
  alerts: [] as Alert[],
  /** What the date dialog answers, in milliseconds. */
  pickedDate: undefined as number | undefined,
  offline: false,
  /** The server accepts connections and never answers. */
  serverSilent: false,
  /** The files that other apps were given, the newest last. The document picker offers the newest again. */
  handedOver: [] as { name: string; bytes: Uint8Array }[],
  /** Whether an app is installed that shows PDF files. */
  hasPdfViewer: true,
  /** Players that would be heard now. */
  playing: new Set<object>(),
};

export const nothing = () => {};
export const sleep = (ms = 0) => new Promise<void>((resolve) => setTimeout(resolve, ms));
export const nativeError = (code: string, message: string) => Object.assign(new Error(message), { code });

export const deviceEvent = (name: string, event: object = {}): void =>
  globals.__rctDeviceEventEmitter.emit(name, event);

const AWAY_MS = 100;

/** Any other activity, even a permission prompt, sends the app to the background. Its result comes before the return. */
export async function inAnotherApp<Result>(work: () => Result): Promise<Result> {
  deviceEvent('appStateDidChange', { app_state: 'background' });
  await sleep(AWAY_MS);
  setTimeout(() => deviceEvent('appStateDidChange', { app_state: 'active' }));
  return work();
}

/** Whatever the module doesn't list is a function that does nothing. */
export const lenient = <Module extends object>(known: Module): Module =>
  new Proxy(known, {
    get: (module, name) =>
      name in module || typeof name !== 'string' || name === 'then' || name === '__esModule'
        ? Reflect.get(module, name)
        : nothing,
  });
