import { act, screen, waitFor } from '@testing-library/react';
import { AttachmentProcessingError } from '../engine/attachments';
import { ENGLISH_UI_MESSAGES } from '../engine/messages';
import type { AttachmentSelection, PlatformServices, ProcessedImageValue, RetainedPdfValue } from '../platformServices';
import { drawControl, part, press } from '../testing/controls';
import { question } from '../testing/questionnaire';
import { attachmentDetails, attachmentRecord } from './attachmentAnswer';
import { attachmentErrorMessage } from './attachmentCapture';
import { finishRecordings } from './pendingAnswers';

/**
 * Builds a stored picture that depends on the id alone, so two calls with the same id compare
 * equal under `toEqual`. The size must stay above zero, because a result of size 0 is refused as
 * invalid output. `originalName`, not `name`, is what the full-screen button reads out.
 */
const photo = (id: string): ProcessedImageValue => ({
  id,
  uri: `vir-ur-attachment:${id}`,
  name: `${id}.jpg`,
  originalName: 'page.png',
  mimeType: 'image/jpeg',
  size: 9,
  width: 3,
  height: 4,
  processed: true,
});
/**
 * Differs from a picture in that the original is kept and `processed` is false. The control shows
 * `certificate.pdf`, the original name, rather than `p.pdf`.
 */
const pdf: RetainedPdfValue = {
  id: 'p',
  uri: 'vir-ur-attachment:p',
  name: 'p.pdf',
  originalName: 'certificate.pdf',
  mimeType: 'application/pdf',
  size: 9,
  originalRetained: true,
  processed: false,
  serverSideValidationRequired: true,
};
/**
 * A freshly picked file without an id or a `processed` mark, so the control sends it through the
 * sharpness check and `processImage` before it can become an answer.
 */
const selection: AttachmentSelection = { uri: 'file:///1.png', name: '1.png', mimeType: 'image/png' };

const page = question('md_im3', { control: 'image' });
const upload = question('upload', { control: 'file', dataType: 'attachment', appearance: 'image-or-pdf' });
/**
 * Uses the `queryAll` form because it returns an empty list when there is no alert, where `getAll`
 * would throw. That lets a test assert silence with `[]`.
 */
const alerts = () => screen.queryAllByRole('alert').map((element) => element.textContent);

/** Services that note the order in which they are called. */
const services = (log: string[], members: PlatformServices = {}): PlatformServices => ({
  // The camera delivers a picture by default while the gallery returns undefined, as when the user
  // backs out. Tests that need a gallery picture must override `selectImage`.
  captureImage: async () => selection,
  selectImage: async () => undefined,
  checkSharpness: async (uri) => {
    log.push(`look at ${uri}`);
    // Reports a sharp picture, so processing follows at once without the question whether to
    // retake or keep it.
    return { score: 1, blurry: false };
  },
  processImage: async ({ uri }) => {
    log.push(`process ${uri}`);
    return photo('new');
  },
  removeAttachment: async ({ id }) => {
    log.push(`remove ${id}`);
  },
  ...members,
});

test('a new picture is stored before the old one goes, and is then the answer', async () => {
  const log: string[] = [];
  const { answers } = drawControl(page, { value: photo('old'), platform: services(log) });
  await press('Camera');
  // Comparing the whole log fixes the order: `remove old` comes last, after the new picture is
  // stored. Removing first would leave no picture at all if storing then failed.
  expect([log, answers]).toEqual([['look at file:///1.png', 'process file:///1.png', 'remove old'], [photo('new')]]);
  // The default `selectImage` yields undefined here, so the count of answers stays at 1 and no
  // alert appears.
  await press('Replace image');
  expect([answers.length, alerts()]).toEqual([1, []]);
});

test('the old picture stays when the new one cannot be stored, or the old one cannot go', async () => {
  // The queued results are used up first, in order, and then the base function runs. Press one is
  // rejected as too large, press two yields a picture of size 0, and press three stores correctly
  // but meets the failing `removeAttachment`. The three messages in the loop follow that same
  // order.
  const failing = vi
    .fn(async () => photo('new'))
    .mockRejectedValueOnce(new AttachmentProcessingError('image-output-too-large'))
    .mockResolvedValueOnce({ ...photo('new'), size: 0 });
  const removeAttachment = () => Promise.reject(new Error('locked'));
  const platform = services([], { processImage: failing, removeAttachment });
  const { answers } = drawControl(page, { value: photo('old'), platform });
  for (const message of ['imageOutputTooLarge', 'imageOutputInvalid', 'attachmentProcessingFailed'] as const) {
    await press('Camera');
    expect(alerts()).toEqual([ENGLISH_UI_MESSAGES[message]]);
  }
  // Even the third press records nothing, although its new picture was stored: as long as the old
  // one cannot be removed, the old answer stands.
  expect(answers).toEqual([]);
});

test('a picture that finds no room stays until it is stored, and whoever takes the form away waits for it', async () => {
  const full = new Error('database or disk is full');
  const storeAgain = vi.fn(async () => photo('new'));
  // The third argument is the function that tries to store the same picture again. Its first call
  // rejects with this very error, so the picture can still be retried after a failed second
  // attempt.
  const notStored = new AttachmentProcessingError('attachment-storage-failed', full, storeAgain);
  storeAgain.mockRejectedValueOnce(notStored);
  // Keeps processing open until the test rejects it, so `finishRecordings` can be called while the
  // picture is still being stored.
  const { promise, reject } = Promise.withResolvers<ProcessedImageValue>();
  const { answers } = drawControl(page, { platform: services([], { processImage: () => promise }) });
  await press('Camera');
  // The expectation is attached before the rejection happens and awaited afterwards, so the
  // rejection already has a handler. What comes out is the underlying `full` error, not the
  // `AttachmentProcessingError` around it.
  const leaving = expect(finishRecordings()).rejects.toBe(full);
  await act(async () => reject(notStored));
  await leaving;
  expect(alerts()).toEqual([ENGLISH_UI_MESSAGES.attachmentNotStored]);
  // Asking again makes another attempt at storing, which uses up the one queued rejection of
  // `storeAgain`. Only because of this does the press on `Save again` below reach the version that
  // succeeds.
  await act(() => expect(finishRecordings()).rejects.toBe(full));
  await press('Save again');
  // With the picture stored, nothing is pending any more and `finishRecordings` resolves to true.
  expect([answers, alerts(), await finishRecordings()]).toEqual([[photo('new')], [], true]);
});

test('a picture that waits for room outlives a look into the gallery', async () => {
  const full = new AttachmentProcessingError('attachment-storage-failed', undefined, async () => photo('new'));
  const { answers } = drawControl(page, { platform: services([], { processImage: () => Promise.reject(full) }) });
  await press('Camera');
  // The gallery returns nothing, and a cancelled choice must not push out the picture that is
  // still waiting: the alert stays, and `Save again` can still store it.
  await press('Choose image');
  expect([answers, alerts()]).toEqual([[], [ENGLISH_UI_MESSAGES.attachmentNotStored]]);
  await press('Save again');
  expect([answers, alerts()]).toEqual([[photo('new')], []]);
});

test('a picture that finds no room can be given up, so that the interview goes on', async () => {
  // The retry function refers to `full` itself. That works because it runs only after the constant
  // has been assigned, and it makes every retry fail the same way.
  const full = new AttachmentProcessingError('attachment-storage-failed', undefined, () => Promise.reject(full));
  const { answers } = drawControl(page, {
    value: photo('old'),
    platform: services([], { processImage: () => Promise.reject(full) }),
  });
  await press('Camera');
  // While a picture is waiting, removal applies to that one and not to the recorded answer. The
  // first round therefore clears the alert and the pending state but records nothing. Only the
  // second round, with nothing waiting, takes away `old` and records undefined.
  await press('Remove image');
  await press(part(page, '-confirm-yes'));
  expect([alerts(), await finishRecordings(), answers]).toEqual([[], true, []]);
  await press('Remove image');
  await press(part(page, '-confirm-yes'));
  expect(answers).toEqual([undefined]);
});

test('a scanner that fails leaves the page to the camera, a cancelled one does not', async () => {
  // The first call rejects and later ones resolve to undefined, so the two presses below cover a
  // broken scanner and a cancelled scan in turn.
  const scanDocument = vi.fn(async () => undefined).mockRejectedValueOnce(new Error('no scanner'));
  const captureImage = vi.fn(async () => photo('ready'));
  const log: string[] = [];
  const { answers } = drawControl(page, { platform: services(log, { scanDocument, captureImage }) });
  await press('Scan document');
  await press('Scan document');
  // One camera call for two presses shows that only the failure led to the camera. The log is
  // empty because `photo('ready')` is already processed and so skips both the sharpness check and
  // `processImage`.
  expect([answers, captureImage.mock.calls.length, log]).toEqual([[photo('ready')], 1, []]);
});

// All three rows get a working `scanDocument`, so the differences come from the question alone:
// `md_im` offers no scan, `imagenarr` does, and the signature appearance leaves a single button.
test.each([
  ['md_im', undefined, ['Camera', 'Choose image']],
  ['imagenarr', undefined, ['Scan document', 'Camera', 'Choose image']],
  ['imagenarr', 'draw signature', ['Sign']],
])('%s (%s) offers %j', (name, appearance, labels) => {
  const scanDocument = async () => undefined;
  // Spreading undefined adds no key, so rows without an appearance build a question that lacks the
  // property.
  drawControl(question(name, { control: 'image', ...(appearance && { appearance }) }), {
    platform: services([], { scanDocument }),
  });
  expect(screen.getAllByRole('button').map((button) => button.textContent)).toEqual(labels);
});

test('a blurry picture can be taken again, the same way', async () => {
  // A spy on the gallery, because `Retake` has to return to the source of the blurry picture and
  // not to the camera. Two calls, one per press, prove it.
  const selectImage = vi.fn(async () => selection);
  const checkSharpness = async () => ({ score: 0, blurry: true });
  drawControl(page, { platform: services([], { selectImage, checkSharpness }) });
  await press('Choose image');
  await press('Retake');
  expect(selectImage).toHaveBeenCalledTimes(2);
  // Keeping a blurry picture is allowed and raises no alert.
  await press('Keep');
  expect(alerts()).toEqual([]);
});

test('an attachment is removed once that is confirmed, even if the store fails', async () => {
  const removeAttachment = vi.fn(() => Promise.reject(new Error('locked')));
  const { answers } = drawControl(page, {
    value: 'vir-ur-attachment:old',
    platform: services([], { removeAttachment }),
  });
  await press('Remove image');
  // Calls off the first request. Together with the exactly-once check below, this shows that the
  // store is touched only after a confirmation.
  await press('Keep selected image');
  await press('Remove image');
  await press(part(page, '-confirm-yes'));
  expect(answers).toEqual([undefined]);
  // The starting value is a bare address, so the control has to take the id `old` from the part
  // after the scheme.
  expect(removeAttachment).toHaveBeenCalledExactlyOnceWith({ uri: 'vir-ur-attachment:old', id: 'old' });
  expect(alerts()).toEqual([]);
});

test('a picture opens on the full screen, turns, and gives its address back', async () => {
  const releaseAttachmentUri = vi.fn();
  const resolveAttachmentUri = async () => 'blob:1';
  const platform = services([], { resolveAttachmentUri, releaseAttachmentUri });
  const { unmount, answerElsewhere } = drawControl(page, { value: photo('a'), platform });
  // The address is resolved asynchronously, so the button has to be awaited.
  await press(await screen.findByRole('button', { name: 'View full screen: page.png' }));
  const turn = () => screen.getByTestId('photo-viewer-image').style.transform;
  const turns = [turn()];
  // Four quarter turns lead back to the start: the angles read 0, 90, 180, 270 and then 0 again,
  // not 360.
  for (let quarter = 0; quarter < 4; quarter += 1) {
    await press('Rotate');
    turns.push(turn());
  }
  expect(turns).toEqual([0, 90, 180, 270, 0].map((degrees) => `rotate(${degrees}deg)`));
  await press('Close');
  expect(screen.queryByRole('dialog')).toBeNull();

  // An answer set from outside replaces the picture, and that must release the address obtained
  // for the old one.
  answerElsewhere('https://x.org/b.jpg');
  expect(releaseAttachmentUri.mock.calls).toEqual([['blob:1']]);
  await press('View full screen: b.jpg');
  unmount();
  // The count stays at 1 after unmounting: `blob:1` is not released twice, and the web address is
  // not released at all.
  expect(releaseAttachmentUri).toHaveBeenCalledTimes(1);
});

test('an address that comes too late is given back at once', async () => {
  const releaseAttachmentUri = vi.fn();
  const { promise, resolve } = Promise.withResolvers<string>();
  const platform = services([], { resolveAttachmentUri: () => promise, releaseAttachmentUri });
  // Unmounts while the address is still outstanding. Nobody is left to use or release it later, so
  // it has to be given back as soon as it arrives.
  drawControl(page, { value: photo('a'), platform }).unmount();
  resolve('blob:1');
  await waitFor(() => expect(releaseAttachmentUri).toHaveBeenCalledWith('blob:1'));
});

test('a picture that is not here is a failure, unless the server has it', async () => {
  const missing = services([], { resolveAttachmentUri: () => Promise.reject(new Error('gone')) });
  const { unmount } = drawControl(page, { value: photo('a'), platform: missing });
  await waitFor(() => expect(alerts()).toEqual([ENGLISH_UI_MESSAGES.savedImageLoadFailed]));
  // Clears the first drawing, whose alert would otherwise still be on the screen for the final
  // check.
  unmount();

  // Resolving fails just as before; only the server's copy turns the alert into a plain note.
  const onServer = { ...missing, isAttachmentOnServer: () => true, savedOnServerLabel: 'Saved on server' };
  drawControl(page, { value: photo('a'), platform: onServer });
  await screen.findByText('Saved on server');
  expect(alerts()).toEqual([]);
});

// The last column has three meanings: an object is the expected answer, a string is the key of the
// expected message, and undefined means that neither an answer nor an alert appears. The picked
// `selection` turns into `photo('new')` because it passes through `processImage`, while a PDF is
// recorded as it is.
test.each<[string, string | undefined, PlatformServices['selectFile'], unknown]>([
  ['a PDF', undefined, async () => pdf, pdf],
  ['a picture where one is wanted', 'image-or-pdf', async () => selection, photo('new')],
  ['a picture where only a PDF is', undefined, async () => photo('x'), 'pdfProcessingUnavailable'],
  ['a text', 'image-or-pdf', async () => ({ ...selection, mimeType: 'text/plain' }), 'pdfProcessingUnavailable'],
  ['nothing', undefined, async () => undefined, undefined],
])('choosing %s', async (_what, appearance, selectFile, outcome) => {
  // The row's appearance must replace the one `upload` carries, or the rows that accept only a PDF
  // would accept pictures too.
  const file = { ...upload, ...(appearance ? { appearance } : { appearance: '' }) };
  const { answers } = drawControl(file, { platform: services([], { selectFile }) });
  await press(part(file));
  const failed = typeof outcome === 'string';
  expect(answers).toEqual(failed || !outcome ? [] : [outcome]);
  expect(alerts()).toEqual(failed ? [ENGLISH_UI_MESSAGES[outcome as 'pdf']] : []);
});

test('a document opens in a new window, which has a minute to read it', async () => {
  // Returning null matches what browsers do when a window is opened with `noopener`, so the
  // control cannot read null as a failure.
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  const releaseAttachmentUri = vi.fn();
  // The first request finds no address and leads to the alert; the second gets `blob:1`. The cast
  // widens the type so that undefined may be queued.
  const resolveAttachmentUri = vi.fn(async () => 'blob:1' as string | undefined).mockResolvedValueOnce(undefined);
  const platform = services([], { resolveAttachmentUri, releaseAttachmentUri, selectFile: async () => pdf });
  drawControl(upload, { value: pdf, platform });
  await press('Open attachment');
  expect(alerts()).toEqual([ENGLISH_UI_MESSAGES.savedImageLoadFailed]);
  // Has to be installed before the press that starts the release timer. Only `setTimeout` is
  // faked, and it keeps moving with real time, so waiting helpers do not hang.
  vi.useFakeTimers({ shouldAdvanceTime: true, toFake: ['setTimeout'] });
  await press('Open attachment');
  expect(open.mock.calls).toEqual([['blob:1', '_blank', 'noopener']]);
  // At 59 seconds the address must still be usable by the new window. One more second completes
  // the 60 after which it is released.
  vi.advanceTimersByTime(59_000);
  expect(releaseAttachmentUri).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1_000);
  expect(releaseAttachmentUri).toHaveBeenCalledWith('blob:1');
  open.mockRestore();
});

test('without services the buttons are disabled and say why', () => {
  drawControl(page);
  const camera = screen.getByRole('button', { name: 'Camera', description: ENGLISH_UI_MESSAGES.imageUnavailable });
  drawControl(upload, { value: pdf });
  // Found by its description alone, which also proves that the explanation is tied to the button
  // and not merely shown nearby.
  const choose = screen.getByRole('button', { description: ENGLISH_UI_MESSAGES.fileUnavailable });
  expect([camera, choose]).toMatchObject([{ disabled: true }, { disabled: true }]);
  expect(screen.getByText('certificate.pdf')).toBeTruthy();
});

test('an attachment that the server has asks for no other way to take it', () => {
  // Offers no way to capture, choose or record, so each control would normally explain what is
  // missing.
  const platform = { isAttachmentOnServer: () => true, savedOnServerLabel: 'Saved on server' };
  const story = question('story', { control: 'audio', dataType: 'attachment' });
  for (const [where, value] of [
    [page, photo('a')],
    [upload, pdf],
    [story, { ...photo('a'), mimeType: 'audio/mp4' }],
  ] as const) {
    const { unmount } = drawControl(where, { value, platform });
    screen.getByText('Saved on server');
    expect(screen.queryByText(/in the ODK app/)).toBeNull();
    // `getByText` throws when it finds more than one match, so each drawing must be gone before
    // the next.
    unmount();
  }
  // The counterpart: with no answer on the server, the same platform does bring up the
  // explanation.
  drawControl(story, { platform });
  screen.getByText(ENGLISH_UI_MESSAGES.audioUnavailable);
});

test('what an answer says about its attachment', () => {
  // None of these five yields a record: a scheme without an id, a web address, a list, an object
  // with an empty address, and null.
  expect(['vir-ur-attachment:', 'https://x.org/a.jpg', ['a'], { uri: '' }, null].map(attachmentRecord)).toEqual(
    Array(5).fill(undefined),
  );
  // Details are read more leniently than records. A path gives the part after the last slash as
  // its name, a list gives nothing, and a number as `uri` is dropped while the name beside it is
  // kept.
  expect([attachmentDetails('a/b.jpg'), attachmentDetails(['a']), attachmentDetails({ name: 'n', uri: 1 })]).toEqual([
    { uri: 'a/b.jpg', name: 'b.jpg' },
    {},
    { name: 'n' },
  ]);
  const failure = new AttachmentProcessingError('pdf-too-many-pages');
  expect(attachmentErrorMessage(failure, ENGLISH_UI_MESSAGES)).toBe(failure.userMessage);
});
