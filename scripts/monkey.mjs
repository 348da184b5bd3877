// `npm run test:monkey [seed] [steps] [role]`: long monkey tests of the phone preview and the browser front end, by default
// 1000 steps in each role of e2e/phone/monkeyRoles.ts and e2e/browser/monkey.e2e.ts. A seed makes the same choices from
// the same controls, but a slow machine may show others. Each role ends with a list of the screens that it saw. Needs
// `npm run bundle`.
import { spawnSync } from 'node:child_process';

const [seed = String(Date.now() % 100_000), steps = '1000', role = ''] = process.argv.slice(2);
console.log(`seed ${seed}, ${steps} steps`);
const { status } = spawnSync('npx', ['playwright', 'test', '--reporter=list', 'monkey.e2e'], {
  stdio: 'inherit',
  shell: process.platform === 'win32',
  env: { ...process.env, MONKEY_SEED: seed, MONKEY_STEPS: steps, MONKEY_ROLE: role },
});
process.exitCode = status ?? 1;
