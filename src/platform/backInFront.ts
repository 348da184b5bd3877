import { lifecycle, onLifecycle } from './lifecycle';

const SETTLE_MS = 1500;

/**
 * Resolves once the app has stayed in front for a moment. An app that opens in a task of its own answers Android's
 * intent at once, before it has read the file it was given, and ours may flicker to the front meanwhile.
 */
export function backInFront(): Promise<void> {
  return new Promise((resolve) => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const watch = () => {
      clearTimeout(timer);
      if (lifecycle() !== 'active') return;
      timer = setTimeout(() => {
        stop();
        resolve();
      }, SETTLE_MS);
    };
    const stop = onLifecycle(watch);
    watch();
  });
}
