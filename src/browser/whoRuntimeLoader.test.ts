/*
 * Counts how often the loader calls its importer, using a fake whose first call rejects and whose
 * later calls deliver both parts.
 */
import { createWhoRuntimeLoader } from './whoRuntimeLoader';

test('the runtime is loaded once for both parts, and again only after a failure', async () => {
  const runtime = { core: 'core', web: 'web' };
  const importer = vi.fn(async () => runtime).mockRejectedValueOnce(new Error('offline'));
  const { loadWhoCoreRuntime, loadWhoWebRuntime } = createWhoRuntimeLoader(importer);
  const failed = await Promise.allSettled([loadWhoCoreRuntime(), loadWhoWebRuntime()]);
  expect([failed.map(({ status }) => status), importer.mock.calls.length]).toEqual([['rejected', 'rejected'], 1]);
  expect(await Promise.all([loadWhoCoreRuntime(), loadWhoWebRuntime()])).toEqual(['core', 'web']);
  await loadWhoWebRuntime();
  // The failed import and one retry; the load just above reused the result of the retry.
  expect(importer).toHaveBeenCalledTimes(2);
});
