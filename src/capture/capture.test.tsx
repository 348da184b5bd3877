/*
 * Puts pictures, PDFs, recordings, permission questions and the hook behind the form through their
 * paths, with a test store and the `.node` platform modules around them. A test sets the fields
 * those modules export (what the microphone hears, which photo the camera yields), calls the
 * capture code, then looks at the returned value, the rows in the store and the files left in the
 * cache. The modules' state is shared by the tests: the hook before each test renews part of it,
 * and tests that change `storage.free`, `camera.galleryAsks` or `camera.pages` put them back
 * themselves.
 */
import { type AttachmentSelection, WHO_VA_ATTACHMENT_POLICY } from '@corvelle/quellform/native';
import { renderHook, waitFor } from '@testing-library/react';
import { encode } from 'jpeg-js';
import type { StoreHandle } from '../model/storeHandle';
import { microphone } from '../platform/audio.node';
import { camera } from '../platform/camera.node';
import { sha256HexSync } from '../platform/crypto';
import { shown } from '../platform/dialogs.node';
import { documents } from '../platform/documents.node';
import { cacheFolder, fileExists, listFolder, storage, writeFile } from '../platform/files.node';
import { image, scaledTo } from '../platform/images.node';
import { setLifecycle } from '../platform/lifecycle.node';
import { screen } from '../platform/screen.node';
import { permissions, resetPermissions } from '../platform/testPermission';
import { createDraftStore } from '../store/drafts/drafts';
import { draftAttachments, getAttachmentBytes, setServerAttachments } from '../store/media/attachmentStore';
import { openTestStore, testDraft } from '../testing/testStore';
import { type DraftAttachmentContext, removeStored, resolveStored, storeImage, storePdf } from './attachmentStorage';
import { AUDIO_MAX_MS, startAudioRecording } from './audioRecording';
import { useAttachmentServices } from './nativeAttachmentServices';
import { preScale, scanDocument, selectImage } from './pictures';
import { jpegSharpness } from './sharpness';

const question = { name: 'Id10476' };
const MINUTE = 60_000;

/**
 * Some tests replace this with a copy whose database fails on demand, so helpers must read it when
 * they are called and not keep it.
 */
let context: DraftAttachmentContext;
/**
 * Counts on across the tests and is not reset, so no two picked files share a path in the cache
 * folder.
 */
let files = 0;

beforeEach(async () => {
  context = { db: await openTestStore(), draftId: 'd1', projectId: null };
  resetPermissions();
  permissions.now.microphone = { granted: true, canAskAgain: true };
  microphone.hears = new Uint8Array([1, 2, 3]);
  shown.length = 0;
});
// A test that fails while the app is in the background must not hand that state to the next one.
afterEach(() => setLifecycle('active'));

/**
 * Storing and shrinking remove the file they were given, so each attempt needs a fresh one from
 * here.
 */
async function pickedFile(content: Uint8Array): Promise<string> {
  files += 1;
  const uri = `${cacheFolder()}ImagePicker/${files}`;
  await writeFile(uri, content);
  return uri;
}
/**
 * One grey everywhere, which makes a valid JPEG without any contrast. The fill also sets the
 * fourth byte of each pixel, which JPEG does not keep.
 */
const photo = (width = 30, height = 20, grey = 128): Uint8Array =>
  new Uint8Array(encode({ width, height, data: new Uint8Array(width * height * 4).fill(grey) }, 90).data);

/** Presses a button of the alert that the phone shows. */
async function press(text: string): Promise<void> {
  // The alert appears only after the permission has been looked up asynchronously, so it may not
  // be there yet when the test gets here.
  await vi.waitFor(() => expect(shown.length).toBeGreaterThan(0));
  // Taking the alert off the list makes the next press wait for a new one instead of finding this
  // one again.
  const alert = shown.pop();
  if (alert?.kind === 'alert') alert.buttons.find((button) => button.text === text)?.onPress?.();
}

test('a photograph is stored encrypted, can be shown, and leaves no file behind', async () => {
  image.width = 30;
  image.height = 20;
  const uri = await pickedFile(photo());
  // A picker may give no name. The type does not allow that, hence the cast below; the stored
  // value must then be called image.jpg.
  const selection = { uri, name: undefined, mimeType: 'image/jpeg', width: 30, height: 20 };
  const stored = await storeImage(
    context,
    question,
    selection as unknown as AttachmentSelection,
    WHO_VA_ATTACHMENT_POLICY.image,
  );
  expect(stored).toMatchObject({ uri: `vir-ur-attachment:${stored.id}`, originalName: 'image.jpg', processed: true });
  expect(await draftAttachments(context.db, 'd1')).toMatchObject([{ question: 'Id10476', kind: 'image', ext: 'jpg' }]);
  expect(await fileExists(uri)).toBe(false);
  expect(await listFolder(`${cacheFolder()}ImageManipulator/`)).toEqual([]);

  // The store holds bytes, while a viewer needs a file: resolving yields the path of a readable
  // copy, and nothing once the attachment is removed.
  const copy = await resolveStored(context, stored);
  expect(copy && (await fileExists(copy))).toBe(true);
  await removeStored(context, stored);
  expect(await resolveStored(context, stored)).toBeUndefined();
});

// Removing an attachment that the saved draft still refers to must not delete it, or leaving the
// form without saving would lose the picture. The next save, which no longer names it, clears it
// away.
test('a replaced photograph stays until the interview is stored without it', async () => {
  const stored = async () => (await draftAttachments(context.db, 'd1')).length;
  const { image: policy } = WHO_VA_ATTACHMENT_POLICY;
  const picture = async () => ({
    uri: await pickedFile(photo()),
    name: 'a.jpg',
    mimeType: 'image/jpeg',
    width: 30,
    height: 20,
  });
  const store = createDraftStore(context.db, { projectId: 'RIVER', siteId: 'R1' });
  const old = await storeImage(context, question, await picture(), policy);
  // This save is what makes the old picture one the stored interview refers to; without it, the
  // removal below could delete it at once.
  await store.save(testDraft('d1', { Id10476: old }));
  const next = await storeImage(context, question, await picture(), policy);
  await removeStored(context, old);
  expect(await resolveStored(context, old)).toBeDefined();
  await store.save(testDraft('d1', { Id10476: next }));
  expect([await stored(), await resolveStored(context, old)]).toEqual([1, undefined]);
});

test('a photograph or document that finds no room can be stored later', async () => {
  const { db } = context;
  // Passes calls on to the real database except where a single failure is queued. The copy in the
  // context gets the wrapped method, while `db` itself stays as it was for reading back.
  const runAsync = vi.fn(db.runAsync);
  context = { ...context, db: { ...db, runAsync } };
  const { image: policy } = WHO_VA_ATTACHMENT_POLICY;
  const picture = { uri: await pickedFile(photo()), name: 'a.jpg', mimeType: 'image/jpeg', width: 30, height: 20 };
  const document = { uri: await pickedFile(new TextEncoder().encode('%PDF-1.7')), name: 'a.pdf' };
  for (const storing of [
    () => storeImage(context, question, picture, policy),
    () => storePdf(context, question, document),
  ]) {
    // Only the next write fails, so the second attempt through `storeAgain` meets a working
    // database.
    runAsync.mockRejectedValueOnce(new Error('database or disk is full'));
    // The rejection is turned into a value because the error itself carries the way to try again,
    // without the user having to pick the file anew.
    const failure = await storing().catch((error) => error);
    const stored = await failure.storeAgain();
    expect(await getAttachmentBytes(db, stored.id)).toHaveLength(stored.size);
  }
});

test('only a real PDF of a sensible size is kept, byte for byte', async () => {
  const pdf = (bytes: number, start = '%PDF-') => {
    const content = new Uint8Array(bytes);
    // Cut to the file's length, since `set` throws when the source is longer than the array, as it
    // would be for the file of 0 bytes.
    content.set(new TextEncoder().encode(start).subarray(0, bytes));
    return content;
  };
  const limit = 5 * 1024 * 1024;
  // The limit itself, 5,242,880 bytes, is still accepted and one byte more is not. An empty file
  // is refused with the same code as one too large, and the last case differs from a PDF only in
  // its fifth byte.
  const cases: [Uint8Array, string | undefined][] = [
    [pdf(limit), undefined],
    [pdf(limit + 1), 'pdf-input-too-large'],
    [pdf(0), 'pdf-input-too-large'],
    [pdf(20, '%PDF+'), 'pdf-type-not-allowed'],
  ];
  for (const [content, code] of cases) {
    const uri = await pickedFile(content);
    const storing = storePdf(context, question, { uri, name: 'Report.PDF' });
    if (code) await expect(storing).rejects.toMatchObject({ code });
    else expect(await storing).toMatchObject({ originalName: 'Report.PDF', size: limit, originalRetained: true });
    // The picked file goes whether it was stored or refused.
    expect(await fileExists(uri)).toBe(false);
  }
  // Of the four files just one may have left a row.
  const [row, ...others] = await draftAttachments(context.db, 'd1');
  expect(others).toEqual([]);
  const kept = (await getAttachmentBytes(context.db, row?.id ?? '')) ?? new Uint8Array();
  expect(sha256HexSync(kept)).toBe(sha256HexSync(pdf(limit)));
});

describe('a recording', () => {
  // `performance` has to be faked because recordings measure time with it, and the timeouts
  // because the limit is one. `Date` is faked so that a test can move the phone's clock on its
  // own.
  beforeEach(() => vi.useFakeTimers({ toFake: ['Date', 'performance', 'setTimeout', 'clearTimeout'] }));
  const rows = () => draftAttachments(context.db, 'd1');

  test('pauses when a call comes in, and keeps what was said', async () => {
    const session = await startAudioRecording(context, question);
    vi.advanceTimersByTime(2 * MINUTE);
    setLifecycle('background');
    await vi.waitFor(() => expect(session.getState().paused).toBe(true));
    // Longer than the 30 minutes a recording may last: had the pause not cleared the limit's
    // timer, the recording would have stored itself here.
    vi.advanceTimersByTime(60 * MINUTE);
    setLifecycle('active');
    // Coming back to the app does not resume the recording; the user has to. The hour in the
    // background is not counted.
    expect(session.getState()).toEqual({ elapsedMs: 2 * MINUTE, paused: true, limitMs: AUDIO_MAX_MS });
    await session.resume();
    vi.setSystemTime(Date.now() + 60 * MINUTE); // the phone has learned the right time
    vi.advanceTimersByTime(MINUTE);
    // Both calls share one promise, so they get the very same object and one row is written. Its
    // length is 2 minutes before the pause plus 1 after it, untouched by the jump of the clock.
    const [value, again] = await Promise.all([session.stop(), session.stop()]);
    expect(value).toMatchObject({ durationMs: 3 * MINUTE, size: 3, mimeType: 'audio/mp4' });
    expect(again).toBe(value);
    expect(await rows()).toMatchObject([{ kind: 'audio', duration_ms: 3 * MINUTE }]);
    expect(await listFolder(`${cacheFolder()}Audio/`)).toEqual([]);
    expect(microphone).toMatchObject({ recording: false, mode: false });
  });

  test('keeps the screen on while somebody talks: a dark phone hears nothing', async () => {
    const session = await startAudioRecording(context, question);
    // Read at once after each step, because the field only tells the present state; the last
    // reading follows the stop.
    const lit = [screen.keptOn];
    await session.pause();
    lit.push(screen.keptOn);
    await session.resume();
    lit.push(screen.keptOn);
    await session.stop();
    expect([...lit, screen.keptOn]).toEqual([true, false, true, false]);
  });

  test('stores itself after half an hour of talk, and goes when the user takes it back', async () => {
    const session = await startAudioRecording(context, question);
    vi.advanceTimersByTime(20 * MINUTE);
    await session.pause();
    vi.advanceTimersByTime(15 * MINUTE);
    await session.resume();
    // 20 minutes are used up and the 15 of the pause do not count, so resuming sets the timer to
    // the remaining 10 minutes. One millisecond before that the microphone must still be running.
    vi.advanceTimersByTime(10 * MINUTE - 1);
    expect(microphone.recording).toBe(true);
    vi.advanceTimersByTime(1);
    // The timer only starts the storing, which then takes several asynchronous steps.
    await vi.waitFor(async () => expect(await rows()).toHaveLength(1));
    vi.advanceTimersByTime(MINUTE);
    // No pause closed the last segment, so the raw sum would go on growing to 31 minutes; the
    // state caps it at the limit.
    expect(session.getState().elapsedMs).toBe(AUDIO_MAX_MS);
    // Stopping after the limit returns what was already stored, and cancelling after that has to
    // delete the row again.
    expect(await session.stop()).toMatchObject({ durationMs: AUDIO_MAX_MS });
    await session.cancel();
    expect(await rows()).toEqual([]);
  });

  test('that finds no room in the store can be stored later, and leaves no file meanwhile', async () => {
    const { db } = context;
    const runAsync = vi.fn(db.runAsync).mockRejectedValueOnce(new Error('database or disk is full'));
    context = { ...context, db: { ...db, runAsync } };
    const session = await startAudioRecording(context, question);
    vi.advanceTimersByTime(MINUTE);
    await expect(session.stop()).rejects.toThrow('disk is full');
    // The file was read into memory and removed before the store was tried, so the recording now
    // lives only in the session, which says so through `isHeld`.
    expect([session.isHeld(), await listFolder(`${cacheFolder()}Audio/`)]).toEqual([true, []]);
    vi.advanceTimersByTime(MINUTE);
    // The length was fixed at the first stop, so the minute spent waiting adds nothing.
    expect(await session.stop()).toMatchObject({ durationMs: MINUTE, size: 3 });
    expect([session.isHeld(), await rows()]).toMatchObject([false, [{ kind: 'audio', size_bytes: 3 }]]);
  });

  test('does not begin on a phone that has no room for it', async () => {
    // Below the 16,777,216 bytes that a recording asks for before it starts. The check comes
    // before the recorder, so the microphone must stay off.
    storage.free = 9_000_000;
    await expect(startAudioRecording(context, question)).rejects.toMatchObject({ code: 'device-full' });
    storage.free = Number.POSITIVE_INFINITY;
    expect(microphone.recording).toBe(false);
  });

  test('that is cancelled or came to nothing stores nothing', async () => {
    await (await startAudioRecording(context, question)).cancel();
    // No file at all, a file without content, and one a single byte over the limit of 26,214,400.
    // The last two are files that must be deleted although they are refused.
    for (const [hears, message] of [
      [null, 'audio_missing'],
      [new Uint8Array(), 'audio_empty'],
      [new Uint8Array(25 * 1024 * 1024 + 1), 'audio_too_large'],
    ] as const) {
      microphone.hears = hears;
      await expect((await startAudioRecording(context, question)).stop()).rejects.toThrow(message);
    }
    expect(await rows()).toEqual([]);
    expect(await listFolder(`${cacheFolder()}Audio/`)).toEqual([]);
  });
});

test('the app explains itself before the phone asks, and helps when it was refused for good', async () => {
  permissions.now.microphone = { granted: false, canAskAgain: true };
  // Not awaited here: the call cannot settle until a button of its alert is pressed.
  const declined = startAudioRecording(context, question);
  await press('Cancel');
  await expect(declined).rejects.toMatchObject({ name: 'NotAllowedError', message: 'microphone_declined' });

  // The user accepts the app's own explanation but refuses the system's question, which gives
  // another code than declining the explanation.
  permissions.agrees = false;
  const denied = startAudioRecording(context, question);
  await press('Continue');
  await expect(denied).rejects.toMatchObject({ name: 'NotAllowedError', message: 'microphone_denied' });
  // The offer of the settings does not hold up the rejection, so its alert is still open
  // afterwards.
  await press('Open settings');
  expect(shown).toContainEqual({ kind: 'settings', what: 'app' });

  camera.photo = { uri: await pickedFile(photo()), width: 30, height: 20 };
  expect(await selectImage()).toMatchObject({ name: 'image.jpg', width: 30 });
  // Above, the gallery needed no permission and opened without a question. Now it asks, and
  // declining gives no picture rather than an error.
  camera.galleryAsks = true;
  const picked = selectImage();
  await press('Cancel');
  expect(await picked).toBeUndefined();
  camera.galleryAsks = false;
});

test('pictures with too many pixels are made smaller first', async () => {
  const scaled = async (width: number, height: number) => {
    const uri = await pickedFile(photo());
    const next = await preScale({ uri, name: 'a.png', mimeType: 'image/png', width, height });
    // A picture left as it is keeps its file; a scaled one gets a new file and the old one is
    // removed.
    expect(await fileExists(uri)).toBe(next.uri === uri);
    return [next.width, next.height, next.mimeType];
  };
  expect(await scaled(8192, 1953)).toEqual([8192, 1953, 'image/png']);
  expect(await scaled(8193, 1000)).toEqual([4096, 500, 'image/jpeg']);
  // The longer side sets the factor: 4096 / 6000 × 4000 = 2730.67, rounded to 2731. In the next
  // case both sides are below 4096, but 16,257,024 pixels are too many, so the pixel count
  // decides.
  expect(await scaled(4000, 6000)).toEqual([2731, 4096, 'image/jpeg']);
  expect(await scaled(4032, 4032)).toEqual([4000, 4000, 'image/jpeg']);
});

test('a photograph chosen from the files keeps its shape, though its file has it lying on its side', async () => {
  Object.assign(image, { width: 20, height: 30 });
  // Without a width and height in the selection, the size must come from the image module, which
  // says 20 by 30, and not from the 30 by 20 of the encoded file.
  const picture = { uri: await pickedFile(photo(30, 20)), name: 'a.jpg', mimeType: 'image/jpeg' };
  await storeImage(context, question, picture, WHO_VA_ATTACHMENT_POLICY.image);
  expect(scaledTo.at(-1)).toMatchObject({ width: 20, height: 30 });
});

test('a scan becomes a picture; one that cannot be read fails, so that the camera takes over', async () => {
  camera.page = photo();
  expect(await scanDocument()).toMatchObject({ name: 'scan.jpg', width: image.width });
  // No page means that the user backed out, which is no error; a scanner that throws is one and
  // must reach the caller.
  camera.page = null;
  expect(await scanDocument()).toBeUndefined();
  camera.page = new Error('no scanner');
  await expect(scanDocument()).rejects.toThrow('no scanner');
});

test('who scans several pages for one question learns that only the first is kept', async () => {
  Object.assign(camera, { page: photo(), pages: 3 });
  await scanDocument();
  expect(shown).toMatchObject([{ kind: 'alert', title: 'Only the first page was kept' }]);
  camera.pages = 1;
});

test('a picture without contrast counts as blurred', () => {
  expect(jpegSharpness(photo(64, 64))).toEqual({ score: 0, blurry: true });
  expect(jpegSharpness(photo(64, 2))).toEqual({ score: 0, blurry: true });
  // Sixteen bytes are four pixels, and a row of 64 holds 16 such groups, so each row starts dark
  // again and the picture shows upright bars four pixels wide.
  const data = new Uint8Array(64 * 64 * 4).map((_, at) => (Math.floor(at / 16) % 2 === 0 ? 0 : 255));
  expect(jpegSharpness(new Uint8Array(encode({ width: 64, height: 64, data }, 90).data)).blurry).toBe(false);
  expect(() => jpegSharpness(photo(2000, 1001))).toThrow();
});

test('the form gets the services of its interview, and none without one', async () => {
  const id = '0b51c7a8-3c34-4e3e-9a5a-6c0e3d9b2f11';
  await setServerAttachments(context.db, 'd1', [id]);
  const { result, rerender } = renderHook(
    (input: { db: StoreHandle; draftId: string | null }) => useAttachmentServices(input),
    { initialProps: { db: context.db, draftId: 'd1' as string | null } },
  );
  // The reference is written in capitals while the list has small letters; both must count as the
  // same id.
  const onServer = () => result.current.isAttachmentOnServer?.({ uri: `vir-ur-attachment:${id.toUpperCase()}` });
  // The list is loaded in an effect after the first render, so the answer is no until it has
  // arrived.
  await waitFor(() => expect(onServer()).toBe(true));

  const ask = { name: 'doc' } as Parameters<NonNullable<typeof result.current.selectFile>>[0];
  // The picker reports a useless type, so only the ending, in capitals here, shows that this is a
  // PDF.
  documents.next = { uri: await pickedFile(new TextEncoder().encode('%PDF-1.7')), name: 'A.PDF', mimeType: 'x/y' };
  expect(await result.current.selectFile?.(ask, {}, ['application/pdf'])).toMatchObject({
    mimeType: 'application/pdf',
  });
  // The size of 9 is not the file's real one: it shows that the picker's figure is passed on
  // unchanged.
  documents.next = { uri: await pickedFile(photo()), name: 'a.jpg', mimeType: 'image/jpeg', size: 9 };
  expect(await result.current.selectFile?.(ask, {}, ['image/jpeg'])).toMatchObject({ name: 'a.jpg', size: 9 });

  rerender({ db: context.db, draftId: null });
  expect(result.current).toEqual({});
});
