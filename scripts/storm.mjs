// `npm run storm [seeds] [first seed]`: sends a full queue, and two phones at work on the same interviews,
// through that many storms each; 300 when nothing is said.
import { spawnSync } from 'node:child_process';

const [seeds = '300', first = '1'] = process.argv.slice(2);
const { status } = spawnSync('npx', ['vitest', 'run', 'src/sync/storm'], {
  stdio: 'inherit',
  shell: process.platform === 'win32',
  env: { ...process.env, STORM_SEEDS: seeds, STORM_FIRST: first },
});
process.exitCode = status ?? 1;
