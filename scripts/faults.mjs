// `npm run test:faults [seeds] [first seed]`: the fault-injection tests with that many seeds each, 300 by default.
import { spawnSync } from 'node:child_process';

const [seeds = '300', first = '1'] = process.argv.slice(2);
const tests = ['src/sync/faults', 'src/browser/interview/faults', 'src/settings/backup/faults'];
const { status } = spawnSync('npx', ['vitest', 'run', ...tests], {
  stdio: 'inherit',
  shell: process.platform === 'win32',
  env: { ...process.env, FAULT_SEEDS: seeds, FAULT_FIRST: first },
});
process.exitCode = status ?? 1;
