import { cleanup, configure } from '@testing-library/react';
import { afterEach, vi } from 'vitest';
import { setUiLocale } from '../src/language/i18n';
import { forgetClientSession } from '../src/server/clientSession';

// A slow machine is no fault.
configure({ asyncUtilTimeout: 10_000 });

// The files share one page and its module state; each test leaves them as it found them.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
  setUiLocale('en');
  localStorage.clear();
  sessionStorage.clear();
  forgetClientSession();
});
