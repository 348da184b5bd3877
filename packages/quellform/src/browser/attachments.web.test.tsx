import type { JpegEncoder } from '../engine/attachments';
import { jpeg, png } from '../testing/images';
import {
  cleanupOrphanedWebAttachments,
  createIndexedDbWebAttachmentStore,
  type WebAttachmentStore,
} from './attachmentStore';
import { processWebImageAttachment, storeWebPdfAttachment } from './attachments';
import { startWebAudioRecording } from './recording';

/**
 * The map is handed out beside the store, so a test can put blobs in or look at them without going
 * through the store's methods.
 */
function memoryStore() {
  const blobs = new Map<string, Blob>();
  const store: WebAttachmentStore = {
    save: async (id, blob) => void blobs.set(id, blob),
    load: async (id) => blobs.get(id),
    remove: async (id) => void blobs.delete(id),
    listIds: async () => [...blobs.keys()],
  };
  return { blobs, store };
}
const fullStore = { ...memoryStore().store, save: () => Promise.reject(new Error('disk full')) };
/**
 * Turns an outcome into one string: "stored" on success, otherwise the error's code, or its
 * message where it has no code.
 */
const codeOf = (work: Promise<unknown>) =>
  work.then(
    () => 'stored',
    (error) => error.code ?? error.message,
  );

/**
 * Answers with a JPEG of just the size asked for, so the stored value shows the size the engine
 * worked out. Passing it also keeps processWebImageAttachment off the path that decodes in the
 * browser.
 */
const transcoder: JpegEncoder = { encodeJpeg: async (_, { width, height }) => jpeg(width, height) };

test('an image is stored as a JPEG under its id', async () => {
  const { blobs, store } = memoryStore();
  const photo = new File([png(4000, 3000)], 'photo.png');
  const value = await processWebImageAttachment(photo, { store, transcoder, createId: () => 'id' });
  // The longer side shrinks from 4000 to 2048, a factor of 0.512, which takes 3000 to 1536.
  expect(value).toMatchObject({ uri: 'vir-ur-attachment:id', width: 2048, height: 1536, originalName: 'photo.png' });
  expect([blobs.get('id')?.type, blobs.get('id')?.size]).toEqual(['image/jpeg', value.size]);
  expect(await codeOf(processWebImageAttachment(photo, { store: fullStore, transcoder }))).toBe(
    'attachment-storage-failed',
  );
  // The name ends in .png but the content starts as a GIF: the content decides.
  expect(await codeOf(processWebImageAttachment(new File(['GIF89a'], 'a.png'), { store, transcoder }))).toBe(
    'image-type-not-allowed',
  );
});

// Either the type or the ending of the name is enough, but the first bytes must fit as well. The
// last file is one byte over 5 MiB and holds only zeros; it is refused for its size because that
// is checked before the content.
test.each<[name: string, type: string, outcome: string, content: BlobPart]>([
  ['A.PDF', '', 'stored', '%PDF-1.7'],
  ['scan', 'application/pdf', 'stored', '%PDF-1.7'],
  ['scan', '', 'pdf-type-not-allowed', '%PDF-1.7'],
  ['a.pdf', 'application/pdf', 'pdf-type-not-allowed', 'PK'],
  ['a.pdf', '', 'pdf-input-too-large', new Uint8Array(5 * 1024 * 1024 + 1)],
])('a document %s of type "%s" is %s', async (name, type, outcome, content) => {
  const file = new File([content], name, { type });
  expect(await codeOf(storeWebPdfAttachment(file, { store: memoryStore().store }))).toBe(outcome);
});

test('only what no answer refers to is cleaned up', async () => {
  const { blobs, store } = memoryStore();
  for (const id of ['photo', 'text', 'lost']) blobs.set(id, new Blob());
  // The id "lost" has no uri beside it, so it is no reference and its blob goes.
  const draft: Record<string, unknown> = { photos: [{ id: 'photo', uri: 'vir-ur-attachment:photo' }], id: 'lost' };
  // A value that contains itself would send the search round for ever if it did not remember the
  // objects it has seen.
  draft.self = draft;
  expect(await cleanupOrphanedWebAttachments([draft, 'vir-ur-attachment:text'], store)).toBe(1);
  expect([...blobs.keys()]).toEqual(['photo', 'text']);
});

test('without a database every use fails, and says why', async () => {
  // It has to be null: undefined would bring in the default, the page's own database. Creating the
  // store succeeds, and the failure comes with the first use.
  const store = createIndexedDbWebAttachmentStore(null as never);
  expect(await codeOf(store.load('id'))).toBe('IndexedDB is unavailable');
});

/**
 * Stands in for the browser's MediaRecorder. The newest instance is kept in a static field because
 * the session builds it itself, and a test needs it to deliver data or raise events.
 */
class FakeRecorder extends EventTarget {
  static current: FakeRecorder;
  /**
   * With MP4 as the one supported type, the recording ends up as audio/mp4 with a name in .m4a.
   */
  static isTypeSupported = (type: string) => type === 'audio/mp4';
  state = 'inactive';
  mimeType = '';
  constructor() {
    super();
    FakeRecorder.current = this;
  }
  start() {
    this.state = 'recording';
  }
  deliver(content: string) {
    this.dispatchEvent(Object.assign(new Event('dataavailable'), { data: new Blob([content]) }));
  }
  stop() {
    this.state = 'inactive';
    this.dispatchEvent(new Event('stop'));
  }
}

/**
 * Fake timers are set before the session starts, so that its clock and time limit follow them. The
 * limit of 10 bytes lets "voice" through with 5.
 */
async function record(policy = { maxDurationMs: 60_000, maxBytes: 10 }) {
  vi.useFakeTimers();
  const { blobs, store } = memoryStore();
  const stopTrack = vi.fn();
  const session = await startWebAudioRecording({
    store,
    policy,
    mediaDevices: { getUserMedia: async () => ({ getTracks: () => [{ stop: stopTrack }] }) as never },
    MediaRecorderClass: FakeRecorder as never,
  });
  return { session, recorder: FakeRecorder.current, blobs, store, stopTrack };
}

test('a recording that reaches its time limit is kept, and handed over when asked for', async () => {
  const { session, recorder, blobs, stopTrack } = await record();
  recorder.deliver('voice');
  // Ten seconds more than the limit pass, yet the state below stands at 60,000 ms. The blob is
  // already stored before stop is called.
  await vi.advanceTimersByTimeAsync(70_000);
  expect([recorder.state, stopTrack.mock.calls.length, blobs.size]).toEqual(['inactive', 1, 1]);
  expect(session.getState?.()).toEqual({ elapsedMs: 60_000, paused: false, limitMs: 60_000 });
  const value = await session.stop();
  expect(value).toMatchObject({
    mimeType: 'audio/mp4',
    size: 5,
    durationMs: 60_000,
    name: expect.stringMatching(/\.m4a$/),
  });
  // Once the value has been handed over, cancelling no longer takes the blob away, and another
  // stop gives the same object.
  await session.cancel();
  expect(await session.stop()).toBe(value);
  expect(blobs.size).toBe(1);

  const unwanted = await record();
  unwanted.recorder.deliver('voice');
  await vi.advanceTimersByTimeAsync(60_000);
  // Here nobody has asked for the recording yet, so cancelling removes the blob that the time
  // limit had stored.
  await unwanted.session.cancel();
  expect(unwanted.blobs.size).toBe(0);
});

test('a recording that the store refuses is held until it is stored or cancelled', async () => {
  const { session, recorder, blobs, store } = await record();
  const save = vi.spyOn(store, 'save').mockRejectedValue(new Error('disk full'));
  recorder.deliver('voice');
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await codeOf(session.stop())).toContain('could not be saved');
  expect(session.isHeld?.()).toBe(true);
  // With the store working again, a second stop saves the audio that was held; nothing has to be
  // recorded anew.
  save.mockRestore();
  const value = await session.stop();
  expect(value).toMatchObject({ size: 5, durationMs: 60_000 });
  expect([[...blobs.keys()], session.isHeld?.()]).toEqual([[value?.id], false]);

  const cancelled = await record();
  vi.spyOn(cancelled.store, 'save').mockRejectedValueOnce(new Error('disk full'));
  cancelled.recorder.deliver('voice');
  await codeOf(cancelled.session.stop());
  await cancelled.session.cancel();
  expect(await codeOf(cancelled.session.stop())).toContain('was cancelled');
  expect([cancelled.blobs.size, cancelled.session.isHeld?.()]).toEqual([0, false]);
});

// Each case acts between the start and the stop. "eleven bytes" is 12 characters long and so
// exceeds the limit of 10, and the broken recorder has already delivered usable data when its
// error arrives.
test.each<[string, (recorder: FakeRecorder, cancel: () => void) => void, string]>([
  ['too large', (recorder) => recorder.deliver('eleven bytes'), 'exceeded the configured size limit'],
  ['silent', () => {}, 'No audio was recorded'],
  ['cancelled', (_, cancel) => cancel(), 'was cancelled'],
  [
    'broken',
    (recorder) => {
      recorder.deliver('voice');
      recorder.dispatchEvent(new Event('error'));
    },
    'could not complete',
  ],
])('a recording that is %s leaves nothing behind', async (_, happen, message) => {
  const { session, recorder, blobs, stopTrack } = await record();
  happen(recorder, () => void session.cancel());
  expect(await codeOf(session.stop() as Promise<unknown>)).toContain(message);
  // The microphone track is stopped exactly once in each case, so the device is released after a
  // failure too.
  expect([blobs.size, stopTrack.mock.calls.length]).toEqual([0, 1]);
});
