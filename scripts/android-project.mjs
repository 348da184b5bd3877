// Generates the native Android project in tmp/ and checks what our config plugins make of it. Gradle is not run.
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { cpSync, readFileSync, rmSync } from 'node:fs';

const folder = 'tmp/android-project';
rmSync(folder, { recursive: true, force: true });
for (const name of ['app.config.ts', 'package.json', 'assets', 'plugins'])
  cpSync(name, `${folder}/${name}`, { recursive: true });

const expo = (args, env) =>
  execFileSync('npx', ['expo', ...args.split(' ')], {
    cwd: folder,
    env: { ...process.env, EXPO_OFFLINE: '1', EXPO_NO_TELEMETRY: '1', CI: '1', ...env },
  });
const read = (path) => readFileSync(`${folder}/android/app/${path}`, 'utf8');

expo('prebuild --platform android --no-install');

const manifest = read('src/main/AndroidManifest.xml');
const asked = [...manifest.matchAll(/<uses-permission android:name="android\.permission\.(\w+)"([^>]*)>/g)];
const permissions = asked.filter(([, , rest]) => !rest.includes('"remove"')).map(([, name]) => name);
// A new one here is a decision: users see the list before they install.
assert.deepEqual(permissions.sort(), [
  'ACCESS_COARSE_LOCATION',
  'ACCESS_FINE_LOCATION',
  'CAMERA',
  'INTERNET',
  'MODIFY_AUDIO_SETTINGS',
  'READ_EXTERNAL_STORAGE',
  'RECORD_AUDIO',
  'USE_BIOMETRIC',
  'USE_FINGERPRINT',
  'WRITE_EXTERNAL_STORAGE',
]);
assert.match(manifest, /allowBackup="false"/);
assert.match(manifest, /usesCleartextTraffic="false"/);
assert.match(read('src/debug/AndroidManifest.xml'), /usesCleartextTraffic="true".*replace="android:usesCleartext/);
assert.match(read('../gradle.properties'), /useSQLCipher=true/);
assert.match(read('src/main/res/values/styles.xml'), /colorAccent/);

const gradle = read('build.gradle');
assert.equal([...gradle.matchAll(/signingConfig[ =]+signingConfigs\.(\w+)/g)].at(-1)[1], 'release');
assert.match(gradle, /splits \{\s+abi/);

const { extra } = JSON.parse(expo('config --type public --json', { TAMSEL_VARIANT: 'orvo' }));
assert.equal(extra.appVariant, 'orvo');
