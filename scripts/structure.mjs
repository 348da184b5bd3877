// Holds the house together: no room imports from a floor above it, no two files need each other.
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));

/** From the ground up; a room that is not named here is one of the screens' rooms. */
const FLOORS = [
  ['src/model', 'src/platform'],
  ['src/language', 'src/server', 'src/kit'],
  ['src/definitions', 'src/store'],
  ['src/accounts'],
  ['src/app-state', 'src/sync', 'src/capture'],
];
const SCREEN_ROOMS = FLOORS.length;
const SCREENS_MAP = SCREEN_ROOMS + 1;
const DOORS = SCREENS_MAP + 1;
const PACKAGE = -1;

function floorOf(file) {
  if (file.startsWith('packages/')) return PACKAGE;
  if (file.startsWith('app/')) return DOORS;
  if (!file.slice('src/'.length).includes('/')) return SCREENS_MAP;
  const floor = FLOORS.findIndex((rooms) => rooms.some((room) => file.startsWith(`${room}/`)));
  return floor === -1 ? SCREEN_ROOMS : floor;
}

const sources = ['app', 'src', 'packages'].flatMap((folder) =>
  readdirSync(join(root, folder), { recursive: true })
    .map((name) => join(folder, name))
    .filter((name) => /\.tsx?$/.test(name) && !/node_modules|\.d\.ts$/.test(name)),
);
const IMPORT = /^(?:import|export)\b(?! type\b)[^;'"]*?from '(\.[^']*)'|^import '(\.[^']*)'|\bimport\('(\.[^']*)'\)/gm;
const TYPE_IMPORT = /^(?:import|export) type\b[^;'"]*?from '(\.[^']*)'/gm;
const VARIANTS = ['', '.web', '.preview', '.node'];

/** The files that an import can mean: one per build. */
function targets(from, name) {
  const path = relative(root, resolve(root, dirname(from), name));
  const found = VARIANTS.flatMap((variant) => ['.ts', '.tsx', '/index.ts'].map((end) => `${path}${variant}${end}`));
  return found.filter((file) => existsSync(join(root, file)));
}

const isTest = (file) => /\.test\.tsx?$|\/testing\/|\/test[A-Z]\w*\.tsx?$/.test(file);
const needs = new Map();
const problems = [];
for (const file of sources) {
  const text = readFileSync(join(root, file), 'utf8');
  const named = [...text.matchAll(IMPORT)]
    .filter(([all]) => !/^import\(/.test(all))
    .map((match) => match[1] ?? match[2]);
  const all = [...text.matchAll(IMPORT), ...text.matchAll(TYPE_IMPORT)].map(
    (match) => match[1] ?? match[2] ?? match[3],
  );
  needs.set(file, isTest(file) ? [] : named.filter(Boolean).flatMap((name) => targets(file, name)));
  if (isTest(file)) continue;
  for (const target of all.flatMap((name) => targets(file, name))) {
    const [here, there] = [floorOf(file), floorOf(target)];
    if (here === PACKAGE ? there !== PACKAGE : there > here)
      problems.push(`${file} imports from a floor above: ${target}`);
  }
}

/** Depth first; a file met again on the current path closes a circle. */
const state = new Map();
function visit(file, path) {
  if (state.get(file) === 'done') return;
  if (state.get(file) === 'open') {
    problems.push(`circle: ${[...path.slice(path.indexOf(file)), file].join(' → ')}`);
    return;
  }
  state.set(file, 'open');
  for (const next of needs.get(file) ?? []) if (next !== file) visit(next, [...path, file]);
  state.set(file, 'done');
}
for (const file of sources) visit(file, []);

for (const problem of new Set(problems)) console.error(problem);
process.exitCode = problems.length > 0 ? 1 : 0;
