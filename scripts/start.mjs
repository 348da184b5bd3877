// `npm start`: builds what is missing or older than the sources, then starts the practice server with both front ends.
import { spawn } from 'node:child_process';
import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { bundle } from './bundle.mjs';

/**
 * Gives the latest modification time, in milliseconds, of the files at any depth of a folder.
 * Folder times are left out, so only a file's own change counts.
 */
const newest = (folder) =>
  Math.max(
    ...readdirSync(folder, { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile() && !entry.parentPath.includes('node_modules'))
      .map((entry) => statSync(join(entry.parentPath, entry.name)).mtimeMs),
  );
/**
 * A missing index.html counts as time 0, older than any source, so an absent build and an outdated
 * one take the same path.
 */
const built = (folder) => statSync(join(folder, 'index.html'), { throwIfNoEntry: false })?.mtimeMs ?? 0;

const changed = Math.max(...['app', 'src', 'packages', 'assets'].map(newest), statSync('app.config.ts').mtimeMs);
for (const [name, folder] of [
  ['preview', 'dist-preview'],
  ['browser', 'dist-web'],
]) {
  if (built(folder) >= changed) continue;
  console.log(`Building the ${name === 'preview' ? 'phone preview' : 'browser front end'} …`);
  // A failed build ends here, before the server could start with an old or missing front end.
  if (!(await bundle(name))) process.exit(1);
}
spawn('tsx', ['practice-server/main.ts', ...process.argv.slice(2)], { stdio: 'inherit' }).on('exit', (code) =>
  process.exit(code ?? 0),
);
