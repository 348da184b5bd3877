import { globals, host, nothing } from './phone';

const typedArray = Object.getPrototypeOf(Uint8Array.prototype);
const MISSING: [owner: object, names: string][] = [
  [globalThis, 'console WebAssembly Atomics SharedArrayBuffer'],
  [Intl, 'PluralRules RelativeTimeFormat ListFormat DisplayNames Segmenter Locale DurationFormat supportedValuesOf'],
  [Array.prototype, 'toSorted'],
  [Array, 'fromAsync'],
  [RegExp, 'escape'],
  [typedArray, 'toSorted toReversed with'],
  [ArrayBuffer.prototype, 'transfer resize'],
];

/** Takes from V8 what Hermes lacks. */
export function actLikeHermes(): void {
  for (const [owner, names] of MISSING) for (const name of names.split(' ')) Reflect.deleteProperty(owner, name);
  globals.HermesInternal = {
    hasPromise: () => true,
    enablePromiseRejectionTracker: nothing,
    getRuntimeProperties: () => ({}),
  };
  globals.TextEncoder = class {
    encode = (text: string) => new Uint8Array(host.utf8(text));
  };
}
