import { cleanup } from '@testing-library/react';
import { afterEach, vi } from 'vitest';

// The files share one page and its module state; each test leaves them as it found them.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
  localStorage.clear();
  sessionStorage.clear();
});
