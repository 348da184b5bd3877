import { readFileSync } from 'node:fs';
import { transformAsync } from '@babel/core';
import { defineConfig, type Plugin } from 'vitest/config';

const { dependencies } = JSON.parse(readFileSync(new URL('package.json', import.meta.url), 'utf8'));
// The date picker ships Flow sources, the database worker has no form for tests, ours is read as source.
const notBundled = [
  '@react-native-community/datetimepicker',
  '@evolu/sqlite-wasm',
  '@corvelle/quellform',
  '@noble/hashes',
];
const plain = ['.tsx', '.ts', '.mjs', '.js', '.json'];
const ours = (id: string) => !id.includes('/node_modules/');

// Packages are bundled once, for the browser as Metro does; a picture among them becomes its path.
const assets = {
  name: 'assets',
  resolveId: (id: string) => (/\.(png|jpe?g|gif|ttf|otf|wasm)$/.test(id) ? { id: `\0asset:${id}.js` } : null),
  load: (id: string) => (id.startsWith('\0asset:') ? `module.exports = ${JSON.stringify(id.slice(7, -3))}` : null),
};
const packages = {
  enabled: true,
  include: [
    'react/jsx-runtime',
    'react/jsx-dev-runtime',
    'react-dom/client',
    '@testing-library/react',
    '@testing-library/user-event',
    ...Object.keys(dependencies).filter((name) => !notBundled.includes(name)),
  ],
  rolldownOptions: {
    plugins: [assets],
    shimMissingExports: true, // expo-modules-core imports types as if they were values
    resolve: { extensions: [...plain.slice(0, 4).map((end) => `.web${end}`), ...plain] },
  },
};

// Reanimated's hooks need their Babel plugin.
const worklets: Plugin = {
  name: 'worklets',
  enforce: 'pre',
  async transform(code, id) {
    if (!ours(id) || !/from 'react-native-(reanimated|worklets)'/.test(code)) return null;
    const out = await transformAsync(code, {
      filename: id,
      babelrc: false,
      configFile: false,
      sourceMaps: true,
      plugins: ['react-native-worklets/plugin'],
      parserOpts: { plugins: ['typescript', 'jsx'] },
    });
    return out && { code: out.code ?? '', map: out.map as never };
  },
};

// Metro's require.context('../app', true, /…/, 'sync').
const contexts: Plugin = {
  name: 'contexts',
  enforce: 'pre',
  transform: (code, id) =>
    !ours(id) || !code.includes('require.context(')
      ? null
      : code.replace(
          /require\.context\('([^']+)', true, (\/.+\/)(?:, '\w+')?\)/g,
          (_, dir, pattern) => `await (async () => {
            const files = {};
            for (const [path, load] of Object.entries(import.meta.glob('${dir}/**/*.{ts,tsx}'))) {
              const key = path.replace('${dir}', '.');
              if (${pattern}.test(key)) files[key] = await load();
            }
            return Object.assign((key) => files[key], { keys: () => Object.keys(files), resolve: (key) => key, id: '${dir}' });
          })()`,
        ),
};

const screens = (name: string, variants: string[], setup: string[], include: string[], exclude: string[] = []) => ({
  plugins: [worklets, contexts],
  define: { __DEV__: 'true' },
  resolve: {
    extensions: [...variants, ...plain],
    mainFields: ['browser', 'module', 'main'],
    alias: [
      { find: /^react-native$/, replacement: 'react-native-web' },
      { find: /^@react-native\/assets-registry\/registry$/, replacement: 'react-native-web/asset-registry' },
    ],
  },
  test: {
    name,
    include,
    exclude,
    environment: 'happy-dom',
    env: { EXPO_OS: 'web' },
    setupFiles: ['test/setup.ts', ...setup],
    deps: { optimizer: { client: packages } },
  },
});

export default defineConfig({
  test: {
    globals: true,
    globalSetup: ['test/temporaryFiles.ts', 'test/generatedFiles.mjs'],
    pool: 'threads',
    isolate: false, // ten times faster; a vi.mock would leak into other files
    retry: process.env.CI ? 1 : 0, // as with Playwright: a busy machine gets a second try
    testTimeout: 30_000, // a slow machine is no fault
    hookTimeout: 30_000,
    fsModuleCache: false, // it overlooks a new x.preview.ts beside x.ts
    projects: [
      {
        resolve: { extensions: ['.node.ts', ...plain] },
        test: {
          name: 'logic',
          setupFiles: ['test/clock.ts', 'test/files.ts'],
          include: ['{src,packages,practice-server,scripts}/**/*.test.ts'],
        },
      },
      // Never in app/, where each .tsx file is a route.
      screens(
        'phone',
        ['.node.tsx', '.node.ts', '.preview.tsx', '.preview.ts'],
        ['test/files.ts'],
        ['{src,packages}/**/*.test.tsx'],
        ['**/*.web.test.tsx'],
      ),
      screens('web', ['.web.tsx', '.web.ts'], [], ['{src,packages}/**/*.web.test.tsx']),
    ],
  },
});
