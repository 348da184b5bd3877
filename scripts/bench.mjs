// `npm run bench [name]`: what users feel, in one table. Every module in bench/ that exports `run` takes part; each is
// bundled as an app would be, with the test platform's files, and runs in Node.
import { execFileSync } from 'node:child_process';
import { readdirSync, rmSync } from 'node:fs';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { build } from 'vite';

const root = fileURLToPath(new URL('..', import.meta.url));
const wanted = process.argv[2] ?? '';
const outDir = `${root}tmp/bench/${wanted || 'all'}`;
const files = readdirSync(`${root}bench`).filter(
  (file) => /\.tsx?$/.test(file) && file !== 'figure.ts' && file.includes(wanted),
);

rmSync(outDir, { recursive: true, force: true });
await build({
  root,
  configFile: false,
  logLevel: 'error',
  define: { __DEV__: 'false', 'process.env.NODE_ENV': '"production"' },
  resolve: {
    extensions: ['.node.tsx', '.node.ts', '.tsx', '.ts', '.mjs', '.web.js', '.js', '.json'],
    // What is drawn is drawn in a page, as in the phone preview.
    alias: [
      { find: /^react-native$/, replacement: 'react-native-web' },
      { find: /^@react-native\/assets-registry\/registry$/, replacement: 'react-native-web/asset-registry' },
    ],
  },
  ssr: { noExternal: true, external: ['better-sqlite3-multiple-ciphers', 'happy-dom', 'vite', '@playwright/test'] },
  build: {
    ssr: true,
    outDir,
    target: 'node24',
    rolldownOptions: { input: files.map((file) => `bench/${file}`), shimMissingExports: true },
  },
});

/** Chromium has been seen to stop in the middle of a page: better an error than a bench that never ends. */
const MOST_MS = 300_000;

/** In a process of its own: what one draws with would get in the way of the others. */
function figuresOf(file) {
  const url = pathToFileURL(`${outDir}/${file.replace(/\.tsx?$/, '.mjs')}`).href;
  const script = `const { run } = await import('${url}'); console.log(JSON.stringify(await run())); process.exit();`;
  const output = execFileSync(process.execPath, ['--input-type=module', '-e', script], {
    cwd: root,
    encoding: 'utf8',
    stdio: ['ignore', 'pipe', 'inherit'],
    timeout: MOST_MS,
  });
  return JSON.parse(output.trimEnd().split('\n').at(-1));
}

const rows = [];
for (const file of files) {
  for (const { name, size, median, p95, unit, limit } of figuresOf(file)) {
    const verdict = limit === undefined ? '' : median <= limit ? 'holds' : 'too slow';
    if (verdict === 'too slow') process.exitCode = 1;
    const shown = (value) => (value === undefined ? '' : `${value.toFixed(unit === 'ms' ? 3 : 0)} ${unit}`);
    rows.push({
      what: name,
      size,
      median: shown(median),
      p95: shown(p95),
      limit: limit === undefined ? '' : `${limit} ${unit}`,
      '': verdict,
    });
  }
}
console.table(rows);
