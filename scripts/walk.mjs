// `npm run walk [seed] [steps]`: a long random walk through the phone preview; 3000 steps when nothing is said. The same
// seed makes the same choices from the same controls; a slow machine may show others. An even seed walks without a
// server. At the end stand the screens that it has seen. Needs `npm run bundle preview`.
import { spawnSync } from 'node:child_process';

const [seed = String(Date.now() % 100_000), steps = '3000'] = process.argv.slice(2);
console.log(`seed ${seed}, ${steps} steps`);
const { status } = spawnSync('npx', ['playwright', 'test', '--project=phone', '--reporter=list', 'phone/walk.e2e'], {
  stdio: 'inherit',
  shell: process.platform === 'win32',
  env: { ...process.env, WALK_SEED: seed, WALK_STEPS: steps },
});
process.exitCode = status ?? 1;
