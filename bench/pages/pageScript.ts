/*
 * Bundles one page of this folder with Vite and returns it as a single string of script. Nothing
 * is written to disk, and the `iife` format lets the string run in an ordinary script tag with no
 * module loading.
 */
import { build } from 'vite';

/** The script of a page in this folder, made as for the phone preview. */
export async function pageScript(name: string): Promise<string> {
  const built = await build({
    configFile: false,
    logLevel: 'error',
    define: {
      __DEV__: 'false',
      'process.env.NODE_ENV': '"production"',
      'process.env.EXPO_OS': '"web"',
      'process.env.APP_MANIFEST': '{}',
    },
    resolve: {
      extensions: ['.preview.tsx', '.preview.ts', '.tsx', '.ts', '.mjs', '.web.js', '.js', '.json'],
      alias: [
        { find: /^react-native$/, replacement: 'react-native-web' },
        { find: /^@react-native\/assets-registry\/registry$/, replacement: 'react-native-web/asset-registry' },
      ],
    },
    build: {
      write: false,
      lib: { entry: `bench/pages/${name}.tsx`, formats: ['iife'], name },
      rolldownOptions: { shimMissingExports: true },
    },
  });
  // Vite returns one result or a list of them. `flat` makes a list of either, and a watcher, which
  // has no `output`, is refused below.
  const [output] = [built].flat();
  if (!output || !('output' in output)) throw new Error('The page was not built');
  return output.output[0].code;
}
