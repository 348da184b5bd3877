import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';

export const onPath = (name: string): string | undefined =>
  (process.env.PATH ?? '')
    .split(delimiter)
    .map((folder) => join(folder, name))
    .find((file) => existsSync(file));

/** How the end-to-end tests, the benchmarks and the pictures start Chromium. */
export function chromiumOptions(): { executablePath?: string } {
  // The tests take a third less time in the headless shell than in the whole browser.
  const executablePath = process.env.CHROMIUM_PATH || onPath('chromium-headless-shell') || onPath('chromium');
  // Without a path Playwright takes the one that `playwright install` has brought.
  return executablePath ? { executablePath } : {};
}
