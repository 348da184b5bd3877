import { defineConfig } from '@playwright/test';
import { chromiumOptions } from './scripts/chromium';

const PORT = Number(process.env.E2E_PORT ?? 4101);

export default defineConfig({
  testDir: 'e2e',
  testMatch: '**/*.e2e.ts',
  outputDir: 'tmp/e2e',
  fullyParallel: true,
  workers: 3,
  // For a busy machine; on an idle one a test takes some seconds.
  timeout: 120_000,
  expect: { timeout: 15_000 },
  retries: process.env.CI ? 1 : 0, // as with the unit tests; `npm test` says how many needed it
  reporter: [['line'], ['json', { outputFile: 'tmp/e2e-report.json' }]],
  use: {
    baseURL: `http://localhost:${PORT}`,
    launchOptions: chromiumOptions(),
    actionTimeout: 60_000,
    screenshot: 'only-on-failure',
    // A trace of every step takes as long again: ask for one with --trace on.
  },
  webServer: {
    command: 'tsx practice-server/main.ts',
    env: { PORT: String(PORT) },
    url: `http://localhost:${PORT}/phone/app/`,
    reuseExistingServer: false,
  },
  projects: [
    {
      name: 'phone',
      testMatch: 'phone/**/*.e2e.ts',
      use: { viewport: { width: 411, height: 891 }, isMobile: true, hasTouch: true, deviceScaleFactor: 2 },
    },
    { name: 'browser', testMatch: 'browser/**/*.e2e.ts', use: { viewport: { width: 1280, height: 800 } } },
  ],
});
