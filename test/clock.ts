import { afterEach, vi } from 'vitest';

// The files share one process: whoever changed the clock gives it back.
afterEach(() => {
  vi.useRealTimers();
});
