// `npm run test:monkey [seed] [steps]`: a long monkey test of the phone preview, 3000 steps by default. A seed makes the
// same choices from the same controls, but a slow machine may show others. An even seed runs without a server. It ends
// with a list of the screens that it saw. Needs `npm run bundle preview`.
import { spawnSync } from 'node:child_process';

const [seed = String(Date.now() % 100_000), steps = '3000'] = process.argv.slice(2);
console.log(`seed ${seed}, ${steps} steps`);
const { status } = spawnSync('npx', ['playwright', 'test', '--project=phone', '--reporter=list', 'phone/monkey.e2e'], {
  stdio: 'inherit',
  shell: process.platform === 'win32',
  env: { ...process.env, MONKEY_SEED: seed, MONKEY_STEPS: steps },
});
process.exitCode = status ?? 1;
