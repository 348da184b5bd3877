import { APP_VERSION } from '../../platform/appVersion';
import { build, resetBuild } from '../../platform/build.node';
import { answerRequestsWith } from '../../platform/http.node';
import { resetSecureStore } from '../../platform/secureStore.node';
import {
  checkForUpdate,
  checkForUpdateDaily,
  checkServerCompatibility,
  newestRelease,
  versionCode,
} from './updateCheck';

const SERVER = 'https://practice.tamsel.example';
const URL = 'https://files.example/app.apk';
const HOUR = 3_600_000;
let asked = 0;

const answer = (body: unknown) =>
  answerRequestsWith(async () => {
    asked += 1;
    return Response.json(body);
  });

afterEach(() => {
  answerRequestsWith(null);
  resetBuild();
  resetSecureStore();
});

test('versions grow from release to release, not from build to build', () => {
  expect(['0.3.31', '1.2.3-orvo', '1.2.3-orvo.5', '0.4', '1.2.3-beta'].map(versionCode)).toEqual([
    331,
    10_203,
    10_203,
    null,
    null,
  ]);
});

test.each([
  [{ version: '99.0.0', version_code: 1, url: URL }, 'available'],
  [{ version: APP_VERSION, version_code: 1, url: URL, variant: 'normal' }, 'current'],
  [{ version: '99.0', version_code: 1, url: URL }, 'unknown'],
  [{ version: '99.0.0', version_code: 1, url: 'http://files.example/app.apk' }, 'unknown'],
  [{ version: '99.0.0', version_code: 1, url: URL, variant: 'orvo' }, 'unknown'],
  [{ version: '99.0.0', url: URL }, 'unknown'],
])('the server offers %j: %s', async (reply, status) => {
  answer(reply);
  expect((await checkForUpdate(SERVER)).status).toBe(status);
});

test('a 32-bit phone takes nothing from the server', async () => {
  answer({ version: '99.0.0', version_code: 1, url: URL });
  build.modules.TamselDeviceInfo = { supports64Bit: () => false };
  expect(await checkForUpdate(SERVER)).toEqual({ status: 'unknown' });
});

test('the public list gives the newest release with a package for this phone and build', () => {
  const release = (tag: string, names: string[], more = {}) => ({
    tag_name: tag,
    draft: false,
    prerelease: false,
    assets: names.map((name) => ({ name, browser_download_url: `https://x.example/${name}` })),
    ...more,
  });
  const list = [
    release('android-v1.2.9', ['a-arm64.apk'], { draft: true }),
    release('android-v1.2.4', ['a-arm64.apk'], { prerelease: true }),
    release('android-v1.2.2', ['orvo-arm64.apk', 'A-ARM64.APK', 'a-armeabi-v7a.apk']),
    release('android-v1.2.3', ['notes.txt']),
    release('collect-orvo-v1.2.3-orvo.2', ['x-orvo-arm64.apk'], { prerelease: true }),
    release('collect-orvo-v1.2.3-orvo.5', ['y-orvo-arm64.apk'], { prerelease: true }),
    release('collect-orvo-v1.2.4-orvo.1', ['z-orvo-arm64.apk'], { assets: [{ name: 'z-orvo-arm64.apk' }] }),
  ];
  expect(newestRelease(list, 'arm64', false)).toEqual({ version: '1.2.2', url: 'https://x.example/A-ARM64.APK' });
  expect(newestRelease(list, 'armeabi-v7a', false)?.url).toBe('https://x.example/a-armeabi-v7a.apk');
  expect(newestRelease(list, 'arm64', true)).toEqual({
    version: '1.2.3-orvo.5',
    url: 'https://x.example/y-orvo-arm64.apk',
  });
  expect(newestRelease({ message: 'rate limit' }, 'arm64', false)).toBeUndefined();
});

test('the automatic check runs once a day, or again after one without an answer', async () => {
  const now = Date.UTC(2026, 5, 1);
  asked = 0;
  expect(await checkForUpdateDaily(SERVER, now)).toEqual({ status: 'unknown' });
  answer({ version: APP_VERSION, version_code: 1, url: URL });
  const at = async (time: number) => (await checkForUpdateDaily(SERVER, time))?.status;
  expect([await at(now), await at(now + 23 * HOUR), await at(now + 25 * HOUR)]).toEqual([
    'current',
    undefined,
    'current',
  ]);
  // The clock was set back since.
  expect(await at(now)).toBe('current');
  expect(asked).toBe(3);
});

test.each([
  [{ api_compatibility: 1, build_revision: null }, 'compatible'],
  [{ api_compatibility: 2, build_revision: 'a'.repeat(40) }, 'mismatch'],
  [{ api_compatibility: 1 }, 'unknown'],
  [{ api_compatibility: 0, build_revision: null }, 'unknown'],
])('a server that says %j is %s', async (reply, status) => {
  answer(reply);
  expect((await checkServerCompatibility(`${SERVER}/`)).status).toBe(status);
});
