// `npm run test:android [scenario…]` runs the real Android bundle without a phone, in `node:vm`.
//
// Real: our phone-only files, React Native's renderer, the router, the JavaScript of the Expo modules, the encrypted
// database and the practice server. Stand-ins (device/): the native half. They know nothing of layout, keyboard or
// Kotlin, and refuse only what they were taught from the modules' Android sources.
import { execFileSync, spawn } from 'node:child_process';
import { mkdirSync, readdirSync, readFileSync } from 'node:fs';
import { createContext, runInContext } from 'node:vm';
import { build } from 'vite';
import { main as entryFile } from '../../package.json';
import { createHost } from './host';

const OUT = 'tmp/android';
const APP = `${OUT}/app.js`;
const DEVICE = `${OUT}/device.js`;
const FRAME_MS = 16;

function bundleApp(): void {
  const options = `--platform android --dev false --minify false --entry-file ${entryFile} --bundle-output ${APP}`;
  execFileSync('npx', ['expo', 'export:embed', ...options.split(' '), '--assets-dest', `${OUT}/res`], {
    env: { ...process.env, EXPO_OFFLINE: '1', EXPO_NO_TELEMETRY: '1' },
  });
}

/** The stand-ins run inside the app's context, so that their arrays and errors are the app's own kind. */
const bundleDevice = () =>
  build({
    configFile: false,
    logLevel: 'error',
    publicDir: false,
    build: {
      outDir: OUT,
      emptyOutDir: false,
      minify: false,
      target: 'esnext',
      lib: { entry: 'e2e/android/device/main.ts', formats: ['iife'], name: 'device', fileName: () => 'device.js' },
    },
  });

/** React Native's timers give numbers, Node's objects. */
function timers() {
  const running = new Map<number, NodeJS.Timeout>();
  const starter =
    (start: (work: (...args: unknown[]) => void, ms: number, ...args: unknown[]) => NodeJS.Timeout) =>
    (work: (...args: unknown[]) => void, ms = 0, ...args: unknown[]) =>
      running.set(running.size + 1, start(work, ms, ...args)).size;
  const clear = (id: number) => clearTimeout(running.get(id));
  return {
    setTimeout: starter(setTimeout),
    setInterval: starter(setInterval),
    requestAnimationFrame: (work: (now: number) => void) => starter(setTimeout)(() => work(Date.now()), FRAME_MS),
    clearTimeout: clear,
    clearInterval: clear,
    cancelAnimationFrame: clear,
  };
}

async function play(scenario: string): Promise<boolean> {
  const host = createHost();
  process.on('unhandledRejection', (error: Error) => host.fault(`unhandled rejection: ${error?.stack ?? error}`));
  process.on('uncaughtException', (error) => host.fault(`crash: ${error.stack}`));
  const context = createContext({ host, ...timers(), TextDecoder, atob, btoa });
  const run = (filename: string) => runInContext(readFileSync(filename, 'utf8'), context, { filename });
  run(DEVICE);
  const playScenario = context.device.prepare(scenario);
  run(APP);
  await playScenario();
  return host.faults.size === 0;
}

/** Each scenario gets a process, and with it a new phone and a new server. */
const playApart = (scenario: string) =>
  new Promise<boolean>((resolve) => {
    const args = ['--import', 'tsx', 'e2e/android/run.ts', '--play', scenario];
    spawn(process.execPath, args, { stdio: 'inherit' }).on('exit', (code) => {
      console.log(`${code === 0 ? '✓' : '✗'} ${scenario}`);
      resolve(code === 0);
    });
  });

async function main(args: string[]): Promise<boolean> {
  if (args[0] === '--play') return play(args[1] ?? '');
  mkdirSync(OUT, { recursive: true });
  if (!args.includes('--no-bundle')) bundleApp();
  await bundleDevice();
  const named = args.filter((arg) => !arg.startsWith('--'));
  const all = readdirSync('e2e/android/scenarios').map((file) => file.replace('.ts', ''));
  return (await Promise.all((named.length > 0 ? named : all).map(playApart))).every(Boolean);
}

void main(process.argv.slice(2)).then((passed) => process.exit(passed ? 0 : 1));
