// Builds the three bundles from the one source tree: `npm run bundle [phone] [browser] [preview]`.
import { spawnSync } from 'node:child_process';
import { buildWorkers } from './workers.mjs';

const builds = {
  phone: { args: ['-p', 'android', '--output-dir', 'dist-phone'], env: {} },
  browser: { args: ['-p', 'web', '--output-dir', 'dist-web'], env: {} },
  preview: { args: ['-p', 'web', '--output-dir', 'dist-preview'], env: { EXPO_PUBLIC_PHONE_PREVIEW: '1' } },
};

export async function bundle(name) {
  const { args, env } = builds[name];
  const started = Date.now();
  const { status, stdout, stderr } = spawnSync('npx', ['expo', 'export', ...args], {
    env: { ...process.env, EXPO_OFFLINE: '1', EXPO_NO_TELEMETRY: '1', CI: '1', ...env },
    encoding: 'utf8',
  });
  if (status !== 0) {
    console.error(stdout, stderr);
    return false;
  }
  if (name === 'preview') await buildWorkers('dist-preview');
  console.log(`bundle ${name}: ${((Date.now() - started) / 1000).toFixed(1)} s`);
  return true;
}

if (import.meta.filename === process.argv[1]) {
  const names = process.argv.slice(2);
  for (const name of names.length > 0 ? names : Object.keys(builds)) if (!(await bundle(name))) process.exitCode = 1;
}
