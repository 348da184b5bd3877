// Makes sure that the end-to-end tests find a Chromium that starts: `npm test` runs this first.
import { spawnSync } from 'node:child_process';
import { chromium } from '@playwright/test';
import { chromiumsToTry, launchOptions, onPath, rememberStarted } from './chromium';

/**
 * Shows only what the command writes to its error output. A command that can't be started has a
 * null status and so counts as failed, which lets callers chain alternatives with `||`.
 */
function succeeds(command: string, ...args: string[]): boolean {
  const { status } = spawnSync(command, args, {
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    shell: process.platform === 'win32',
    stdio: ['ignore', 'ignore', 'inherit'],
  });
  return status === 0;
}

/** Undefined as soon as one starts; the tests then take that one. */
async function whyNot(): Promise<unknown> {
  const reasons: unknown[] = [];
  for (const path of chromiumsToTry()) {
    try {
      await (await chromium.launch(launchOptions(path))).close();
      return rememberStarted(path);
    } catch (error) {
      reasons.push(error);
    }
  }
  return reasons[0];
}

const isRoot = process.getuid?.() === 0;
/**
 * With `-n` sudo fails instead of asking for a password, so an unattended run can't hang here.
 */
const mayInstallPackages = () => Boolean(onPath('apt-get')) && (isRoot || succeeds('sudo', '-n', 'true'));
const apt = (...args: string[]) =>
  isRoot ? succeeds('apt-get', '-qq', ...args) : succeeds('sudo', '-n', 'apt-get', '-qq', ...args);
const installPackages = (...names: string[]) => apt('install', '-y', '--no-install-recommends', ...names);

/** Without it Hindi is a row of boxes. Only Linux may lack one. */
const lacksHindiFont = () =>
  process.platform === 'linux' && !spawnSync('fc-list', [':lang=hi'], { encoding: 'utf8' }).stdout?.trim();

async function main(): Promise<void> {
  const isMissing = Boolean(await whyNot());
  if ((isMissing || lacksHindiFont()) && mayInstallPackages()) {
    apt('update');
    installPackages('fontconfig', 'fonts-liberation', 'fonts-lohit-deva');
    // The full browser is installed only if the smaller headless package can't be. A missing font
    // alone installs neither.
    if (isMissing) installPackages('chromium-headless-shell') || installPackages('chromium');
  }
  // Looks again first, because apt may just have supplied a browser; Playwright's own download is
  // the last resort.
  if (isMissing && (await whyNot())) succeeds('npx', 'playwright', 'install', '--only-shell', 'chromium');
  const reason = await whyNot();
  // Only a browser that won't start fails the run. A font that is still missing doesn't.
  if (!reason) return;
  console.error(`${reason}

The end-to-end tests need Chromium, and it could not be installed here. Install it yourself (on Debian the packages
"chromium" and "fonts-lohit-deva"), or name one in CHROMIUM_PATH. \`npm run check\` runs everything that needs no browser.`);
  process.exitCode = 1;
}

void main();
