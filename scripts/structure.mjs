// Checks the structure: known folders only, no import from a higher layer, no import cycle between files or folders,
// and nothing of the practice engines in a release.
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));

/** The folders of src/, from the lowest layer up. */
const LAYERS = [
  ['model', 'lib', 'platform'],
  ['language', 'server', 'kit'],
  ['definitions', 'store'],
  ['accounts'],
  ['coding'],
  ['app-state', 'sync', 'capture', 'engines'],
  // biome-ignore format: the screens
  ['shell', 'entry', 'interview', 'cases', 'standalone', 'queue', 'workspace', 'offline-coding', 'supervision', 'settings', 'browser', 'reports', 'admin'],
  ['boot', 'gallery', 'testing'],
];
const ROUTE_FILES = LAYERS.length;
const PACKAGE = -1;
const MAX_DEPTH = 2;

/** "src/cases", "packages/quellform" or "app". */
const folderOf = (file) => (file.startsWith('app/') ? 'app' : file.split('/').slice(0, 2).join('/'));

function layerOf(file) {
  if (file.startsWith('packages/')) return PACKAGE;
  if (file.startsWith('app/')) return ROUTE_FILES;
  const layer = LAYERS.findIndex((folders) => folders.includes(file.split('/')[1]));
  return layer === -1 ? undefined : layer;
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

// A made-up rule must never name a real person's cause of death. So what a release is built from imports neither the
// practice engines nor any file that may import them.
const PRACTICE_ONLY = /practice-(engines|server|terms)|\.(preview|node)(\.tsx?)?$|^src\/platform\/preview\//;
const ANY_IMPORT =
  /^(?:import|export)\b(?! type\b)[^;'"]*?from '([^']*)'|^import '([^']*)'|\b(?:import|require)\('([^']*)'\)/gm;

const practiceImports = (file, text) =>
  [...text.matchAll(ANY_IMPORT)]
    .map((match) => match[1] ?? match[2] ?? match[3])
    .map((name) => (name.startsWith('.') ? join(dirname(file), name) : name))
    .filter((path) => PRACTICE_ONLY.test(path) || isTest(`${path}.ts`));

const fileImports = new Map();
/** By folder: the folders that it imports from, each with one import as an example. */
const folderImports = new Map();
const problems = [];
for (const file of sources) {
  const here = layerOf(file);
  if (here === undefined) problems.push(`${file} lies in no known folder: see LAYERS in scripts/structure.mjs`);
  if (file.startsWith('src/') && file.split('/').length > MAX_DEPTH + 2) problems.push(`${file} is nested too deeply`);
  if (isTest(file)) continue;
  const text = readFileSync(join(root, file), 'utf8');
  if (!PRACTICE_ONLY.test(file))
    for (const path of practiceImports(file, text)) problems.push(`${file} would bring ${path} into a release`);
  const imports = [...text.matchAll(IMPORT)];
  const targetsOf = (matches) => matches.flatMap((match) => targets(file, match[1] ?? match[2] ?? match[3]));
  fileImports.set(file, targetsOf(imports.filter(([all]) => !all.startsWith('import('))));
  const folders = folderImports.get(folderOf(file)) ?? new Map();
  folderImports.set(folderOf(file), folders);
  for (const target of targetsOf([...imports, ...text.matchAll(TYPE_IMPORT)])) {
    if (layerOf(target) > here) problems.push(`${file} imports from a higher layer: ${target}`);
    else folders.set(folderOf(target), `${file} imports ${target}`);
  }
}

/** Depth first; a node met again on the current path closes a cycle. */
function cycles(nodes, importsOf) {
  const found = [];
  const done = new Set();
  function visit(node, path) {
    if (done.has(node)) return;
    if (path.includes(node)) return void found.push([...path.slice(path.indexOf(node)), node]);
    for (const next of importsOf(node)) if (next !== node) visit(next, [...path, node]);
    done.add(node);
  }
  for (const node of nodes) visit(node, []);
  return found;
}

for (const cycle of cycles(sources, (file) => fileImports.get(file) ?? []))
  problems.push(`import cycle: ${cycle.join(' → ')}`);
for (const cycle of cycles(folderImports.keys(), (folder) => folderImports.get(folder)?.keys() ?? [])) {
  const examples = cycle.slice(1).map((folder, at) => `\n  ${folderImports.get(cycle[at]).get(folder)}`);
  problems.push(`import cycle between folders: ${cycle.join(' → ')}${examples.join('')}`);
}

for (const problem of new Set(problems)) console.error(problem);
process.exitCode = problems.length > 0 ? 1 : 0;
