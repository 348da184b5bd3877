/*
 * Checks in a real browser that a recording outlives a page load and is deleted once no draft
 * refers to it. The package is bundled in memory and put as a script into an otherwise empty page,
 * so neither a server nor the app takes part. The test records, loads the page anew, and then
 * cleans up twice, first with a draft that holds the recording and then with none.
 */
import { build, type Rolldown } from 'vite';
import { expect, test } from './browser';
import { connectMicrophone } from './interviewing';

/**
 * Types only: the object itself exists in the page, where the bundled script defines it under this
 * name.
 */
declare const quellform: typeof import('../../packages/quellform/src/browser/defaults');

const EMPTY_PAGE = '/attachments-test';

/** The questionnaire package's own services, for a page that has no server and no app around the form. */
async function bundlePackage(): Promise<string> {
  const entry = 'packages/quellform/src/browser/defaults.ts';
  const bundles = await build({
    configFile: false,
    logLevel: 'error',
    publicDir: false,
    build: { write: false, lib: { entry, formats: ['iife'], name: 'quellform' } },
  });
  // One entry in one format gives one bundle, whose first output is the code.
  const [bundle] = bundles as Rolldown.RolldownOutput[];
  return bundle?.output[0].code ?? '';
}

test('the questionnaire package keeps recordings in the browser until no draft refers to them', async ({ page }) => {
  await connectMicrophone(page);
  await page.route(EMPTY_PAGE, (route) => route.fulfill({ contentType: 'text/html', body: '<!doctype html>' }));
  const code = await bundlePackage();
  // A page load discards the script and everything in memory, so the script is added again each
  // time. What is still found afterwards must have been stored by the browser.
  const open = async () => {
    await page.goto(EMPTY_PAGE);
    await page.addScriptTag({ content: code });
  };
  await open();
  const recording = await page.evaluate(async () => {
    const { startAudioRecording } = quellform.createInsecureWhoVaBrowserDefaults().platform;
    const session = await startAudioRecording?.({} as never, {});
    await new Promise((resolve) => setTimeout(resolve, 500));
    return session?.stop();
  });
  if (!recording) throw new Error('Nothing was recorded');

  await open();
  // Cleans up with these drafts as the only ones and then tries to load the recording: its size if
  // it was kept, undefined if it was deleted.
  const sizeIn = (drafts: unknown[]) =>
    page.evaluate(
      async ([values, reference]) => {
        await quellform.cleanupWhoVaWebAttachments(values);
        return (await quellform.loadWhoVaWebAttachmentBlob(reference))?.size;
      },
      [drafts, recording] as const,
    );
  // This has to come before the empty list, which deletes the recording for good.
  expect(await sizeIn([{ Id10476_audio: recording }])).toBe(recording.size);
  expect(await sizeIn([])).toBeUndefined();
});
