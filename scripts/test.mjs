// `npm test`: everything that has to hold. Each check and each test counts; the last line adds them up.
import { spawn } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs';

const QUICK = process.argv.includes('--quick');
/** A plain unit run gives the fault tests two seeds, this one ten. */
process.env.FAULT_SEEDS ??= '10';

let passed = 0;
let failed = 0;

function run(command, args) {
  return new Promise((resolve) => {
    const child = spawn(command, args, { stdio: ['ignore', 'pipe', 'pipe'] });
    let output = '';
    child.stdout.on('data', (data) => (output += data));
    child.stderr.on('data', (data) => (output += data));
    child.on('error', (error) => resolve({ ok: false, output: String(error) }));
    child.on('exit', (code) => resolve({ ok: code === 0, output }));
  });
}

async function check(name, command, ...args) {
  const started = Date.now();
  const { ok, output } = await run(command, args);
  if (ok) passed++;
  else failed++;
  console.log(`${ok ? '✓' : '✗'} ${name} (${((Date.now() - started) / 1000).toFixed(1)} s)`);
  if (!ok) console.log(output);
  return ok;
}

/** Runs a test runner and adds up what its JSON report says; a run without a report is one failure. */
async function tests(name, report, count, command, ...args) {
  const started = Date.now();
  rmSync(report, { force: true });
  const { ok, output } = await run(command, args);
  const result = existsSync(report) ? count(JSON.parse(readFileSync(report, 'utf8'))) : { passed: 0, failed: 1 };
  if (!ok && result.failed === 0) result.failed = 1;
  passed += result.passed;
  failed += result.failed;
  const seconds = ((Date.now() - started) / 1000).toFixed(1);
  const again = result.flaky ? `, ${result.flaky} of them only at the second try` : '';
  console.log(`${ok ? '✓' : '✗'} ${name}: ${result.passed} passed${again}, ${result.failed} failed (${seconds} s)`);
  if (!ok) console.log(output);
}

const checks = () =>
  Promise.all([
    check('types', 'tsc', '--noEmit'),
    check('types of the phone preview', 'tsc', '--noEmit', '-p', 'tsconfig.preview.json'),
    check('types of the browser front end', 'tsc', '--noEmit', '-p', 'tsconfig.web.json'),
    check('types of the test platform', 'tsc', '--noEmit', '-p', 'tsconfig.node.json'),
    check('native modules', 'node', 'scripts/native-modules.mjs'),
    check('lint', 'biome', 'check', '.'),
    check('layers and import cycles', 'node', 'scripts/structure.mjs'),
  ]);

const unitTests = () =>
  tests(
    'unit and screen tests',
    'tmp/unit-report.json',
    ({ numPassedTests, numFailedTests, numFailedTestSuites }) => ({
      passed: numPassedTests,
      failed: Math.max(numFailedTests, numFailedTestSuites > 0 ? 1 : 0),
    }),
    'vitest',
    'run',
    '--reporter=default',
    '--reporter=json',
    '--outputFile.json=tmp/unit-report.json',
  );

const endToEndTests = () =>
  tests(
    'end-to-end tests',
    'tmp/e2e-report.json',
    ({ stats }) => ({ passed: stats.expected + stats.flaky, failed: stats.unexpected, flaky: stats.flaky }),
    'playwright',
    'test',
  );

const bundle = (name) => check(`bundle: ${name}`, 'node', 'scripts/bundle.mjs', name);

async function checksAndUnitTests() {
  await checks();
  await unitTests();
}

/** One after the other: they share a cache that only one of them may fill. */
async function frontEnds() {
  const preview = await bundle('preview');
  return (await bundle('browser')) && preview;
}

async function android() {
  await bundle('phone');
  await check('what each bundle holds', 'node', 'scripts/bundle-contents.mjs');
  await check('Android bundle on a stand-in phone', 'tsx', 'e2e/android/run.ts');
  await check('Android project', 'node', 'scripts/android-project.mjs');
}

mkdirSync('tmp', { recursive: true });
if (QUICK) await checksAndUnitTests();
else if (await check('a Chromium that starts', 'tsx', 'scripts/get-chromium.ts')) {
  const [built] = await Promise.all([frontEnds(), checksAndUnitTests()]);
  // The end-to-end tests leave room for the Android build, which none of them needs.
  await Promise.all([built && endToEndTests(), android()]);
}
console.log(`${passed} passed, ${failed} failed`);
process.exitCode = failed > 0 ? 1 : 0;
