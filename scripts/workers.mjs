// Bundles the preview's two workers into its export; Metro builds only the app itself.
import { copyFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { build } from 'vite';

const root = fileURLToPath(new URL('..', import.meta.url));

/**
 * The folder is taken relative to the repository root, both by Vite and by the copy at the end, so
 * pass a relative path.
 */
export async function buildWorkers(outDir) {
  for (const [name, entry] of [
    ['database-worker', 'src/platform/preview/databaseWorker.ts'],
    ['files-worker', 'src/platform/preview/filesWorker.ts'],
  ]) {
    // Each worker gets a build of its own and ends as one file with a fixed name. Without
    // emptyOutDir: false a build could clear the export and the worker built before it.
    await build({
      root,
      configFile: false,
      logLevel: 'error',
      publicDir: false,
      base: './',
      build: {
        outDir,
        emptyOutDir: false,
        target: 'esnext',
        assetsInlineLimit: 0,
        rolldownOptions: {
          input: entry,
          output: { entryFileNames: `${name}.js`, assetFileNames: '[name][extname]', codeSplitting: false },
        },
      },
    });
  }
  copyFileSync(
    fileURLToPath(new URL('../node_modules/@evolu/sqlite-wasm/sqlite-wasm/jswasm/sqlite3.wasm', import.meta.url)),
    `${root}/${outDir}/sqlite3.wasm`,
  );
}
