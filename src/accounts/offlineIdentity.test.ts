import { build, resetBuild } from '../platform/build.node';
import { setSecureItem } from '../platform/secureStore';
import { resetSecureStore, secureItems } from '../platform/secureStore.node';
import { getOrCreateOrvoDeviceIdentity } from './offlineIdentity';

beforeEach(resetSecureStore);
afterEach(() => {
  resetBuild();
  resetSecureStore();
});

test('one identity per installation, on phones of the Orvo variant only', async () => {
  expect(await getOrCreateOrvoDeviceIdentity()).toBeNull();
  build.extras = { appVariant: 'orvo' };
  build.platform = 'web';
  expect(await getOrCreateOrvoDeviceIdentity()).toBeNull();
  expect(secureItems()).toEqual({});

  build.platform = 'ios';
  const [first, second] = await Promise.all([getOrCreateOrvoDeviceIdentity(), getOrCreateOrvoDeviceIdentity()]);
  expect(first?.uuid).toMatch(/^[0-9a-f-]{36}$/);
  expect([second, await getOrCreateOrvoDeviceIdentity()]).toEqual([first, first]);

  await setSecureItem('offline_device_identity', '{"uuid":""}');
  expect((await getOrCreateOrvoDeviceIdentity())?.uuid).not.toBe(first?.uuid);
});
