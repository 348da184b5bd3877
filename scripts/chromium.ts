import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';

/** The executable that started when `get-chromium.ts` last tried them all; empty for Playwright's own. */
const STARTED = 'tmp/chromium';

export const onPath = (name: string): string | undefined =>
  (process.env.PATH ?? '')
    .split(delimiter)
    .map((folder) => join(folder, name))
    .find((file) => existsSync(file));

// The tests take a third less time in the headless shell than in the whole browser.
const installed = () => ['chromium-headless-shell', 'chromium'].map(onPath).filter((path) => path !== undefined);

/** Without a path Playwright takes the one that `playwright install` has brought. */
export const launchOptions = (executablePath: string): { executablePath?: string } =>
  executablePath ? { executablePath } : {};

export const chromiumsToTry = (): string[] =>
  process.env.CHROMIUM_PATH ? [process.env.CHROMIUM_PATH] : [...installed(), ''];

export function rememberStarted(executablePath: string): void {
  mkdirSync('tmp', { recursive: true });
  writeFileSync(STARTED, executablePath);
}

/** How the end-to-end tests, the benchmarks and the pictures start Chromium. */
export function chromiumOptions() {
  const started = existsSync(STARTED) ? readFileSync(STARTED, 'utf8') : installed()[0];
  return launchOptions(process.env.CHROMIUM_PATH || started || '');
}
