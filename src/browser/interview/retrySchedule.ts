// When a failed write is tried again: after a growing delay, and as soon as the browser is online.
const FIRST_RETRY_MS = 2000;
const LONGEST_RETRY_MS = 60_000;

export class RetrySchedule {
  private readonly retry: () => void;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private failures = 0;
  private disposed = false;
  /** Why the last write failed. */
  error: unknown;

  constructor(retry: () => void) {
    this.retry = retry;
  }

  isArmed(): boolean {
    return this.timer !== undefined;
  }

  arm(error: unknown): void {
    this.error = error;
    this.cancel();
    if (this.disposed) return;
    this.timer = setTimeout(this.retry, Math.min(FIRST_RETRY_MS * 2 ** this.failures, LONGEST_RETRY_MS));
    this.failures += 1;
    globalThis.addEventListener?.('online', this.retry);
  }

  cancel(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    globalThis.removeEventListener?.('online', this.retry);
  }

  /** After a write that succeeded the delays begin anew. */
  reset(): void {
    this.failures = 0;
    this.error = undefined;
  }

  dispose(): void {
    this.disposed = true;
    this.cancel();
  }
}
