/*
 * Checks how attachments are fetched, shown and cleaned up, with a signed-in test interviewer and
 * simulated requests, audio, dialogs and lifecycle. The simulated parts record what happens in
 * shared lists: players for recordings, shown for opened viewers, and the cache folder for copies
 * of files. Each test sets the answers to requests, acts through the buttons, then reads those
 * lists. Since they outlive a single test, they are emptied afterwards or counted from a starting
 * length.
 */
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { PRACTICE, PROJECT_SERVER } from '../../../practice-server/accounts';
import { refresh } from '../../accounts/authedRequest';
import { players } from '../../platform/audio.node';
import { shown } from '../../platform/dialogs.node';
import { cacheFolder, listFolder } from '../../platform/files';
import { answerRequestsWith } from '../../platform/http.node';
import { setLifecycle } from '../../platform/lifecycle.node';
import { signInTestInterviewer } from '../../testing/testInterviewer';
import { testItem } from '../../testing/testWorkspace';
import { AttachmentGallery } from './AttachmentGallery';
import { AttachmentMedia } from './AttachmentMedia';

const pathOf = (extension: string) => `/api/v1/attachments/${'a'.repeat(32)}.${extension}`;
/**
 * Finds the copies by the prefix of their names, so other files in the cache folder don't disturb
 * the counts.
 */
const copies = async () => (await listFolder(cacheFolder())).filter((name) => name.startsWith('attachment-'));
/**
 * The state of a player that is doing nothing; a test spreads it and adds only what matters.
 */
const STOPPED = { playing: false, position: 0, duration: 0, finished: false };
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));
/**
 * Serves both as an element to render directly and as the renderMedia of a gallery, which passes
 * it just the path.
 */
const media = (path: string) => (
  <AttachmentMedia
    identity={{ vaSid: 's1', mode: 'coding' }}
    attachmentPath={path}
    userId={PRACTICE.coder.userId}
    training
  />
);

let phone: Awaited<ReturnType<typeof signInTestInterviewer>>;
beforeEach(async () => {
  phone = await signInTestInterviewer(PRACTICE.coder);
  // The default answer for each test. A test that needs a failure, a delay or the practice server
  // replaces it with another call.
  answerRequestsWith(async () => new Response('bytes'));
});
// A test may end in the background or with an entry in shown, so both are reset for the next one.
// The list is emptied in place because it is the imported array itself that the tests read.
afterEach(async () => {
  setLifecycle('active');
  shown.length = 0;
  await phone.end();
});

// Going to the background has to remove the copy and bring back the loading text; returning
// fetches it anew. The checks right after the background and the unmount don't wait for a
// condition, so the removal must be prompt.
test('the copy of an image lasts only while it is shown', async () => {
  const { unmount } = render(media(pathOf('jpg')));
  await waitFor(async () => expect(await copies()).toHaveLength(1));
  act(() => setLifecycle('background'));
  screen.getByText('Loading attachment…');
  expect(await copies()).toEqual([]);
  act(() => setLifecycle('active'));
  await waitFor(async () => expect(await copies()).toHaveLength(1));
  unmount();
  expect(await copies()).toEqual([]);
});

test('a recording is streamed with the token, and stops when the gallery goes on', async () => {
  // Players of earlier tests are still in the list, so only the growth from here on is counted.
  const earlier = players.length;
  const items = [testItem('Story', pathOf('m4a')), testItem('Report', pathOf('pdf'))];
  render(<AttachmentGallery items={items} label="Papers" workspaceIdentity="one" renderMedia={media} />);
  await waitFor(() => expect(players).toHaveLength(earlier + 1));
  const player = players.at(-1);
  expect(player).toMatchObject({
    uri: expect.stringMatching(/\.m4a\?training=1$/),
    headers: { Authorization: expect.stringMatching(/^Bearer ./) },
  });
  // From the first of two attachments, going back leads round to the second, the report. That
  // unmounts the recording, and release must be the only thing its player was told.
  press('Previous attachment');
  screen.getByText('Report 2 / 2');
  expect(player?.did).toEqual(['release']);
});

// The first failure comes after the token was replaced, so a second player with other headers is
// expected. The second failure comes with no newer token, and then the message appears instead of
// a third player.
test('a recording can be played on when its token was replaced meanwhile', async () => {
  const earlier = players.length;
  const fail = () => act(async () => players.at(-1)?.tell({ ...STOPPED, failed: true }));
  render(media(pathOf('m4a')));
  await waitFor(() => expect(players).toHaveLength(earlier + 1));
  // Refreshing the token needs real replies from the practice server; the plain bytes of the
  // default answer would not do.
  answerRequestsWith(phone.server.fetch);
  await refresh(phone.userId, PROJECT_SERVER);
  await fail();
  await waitFor(() => expect(players).toHaveLength(earlier + 2));
  expect(players.at(-1)?.headers).not.toEqual(players.at(-2)?.headers);
  await fail();
  await screen.findByText('Attachment unavailable.');
});

// The first gallery is unmounted in the background and its position is taken up again. The second
// is unmounted while the app is active, as on a change of category, so the third starts at the
// first attachment.
test('a gallery goes on where it was after a PDF in another app, but not after another category', () => {
  const items = [testItem('Story', pathOf('m4a')), testItem('Report', pathOf('pdf'))];
  const show = () =>
    render(<AttachmentGallery items={items} label="Papers" workspaceIdentity="one" renderMedia={media} />);
  const first = show();
  press('Next attachment');
  setLifecycle('background');
  first.unmount();
  setLifecycle('active');
  const second = show();
  screen.getByText('Report 2 / 2');
  second.unmount();
  show();
  screen.getByText('Story 1 / 2');
});

// Covers the whole round: a 404 shows the message, the button then returns to "Open PDF", and a
// second press succeeds. The extension in capitals must be recognised as well.
test('a PDF that could not be fetched can be tried again, and is gone after its viewer', async () => {
  answerRequestsWith(async () => new Response('', { status: 404 }));
  render(media(pathOf('PDF')));
  press('Open attached PDF');
  await screen.findByText('Attachment unavailable.');
  answerRequestsWith(async () => new Response('bytes'));
  await screen.findByText('Open PDF');
  press('Open attached PDF');
  await waitFor(() => expect(shown).toMatchObject([{ kind: 'view' }]));
  // The button's text returns once the viewer is done, so waiting for it comes before looking for
  // leftover copies.
  await screen.findByText('Open PDF');
  expect(await copies()).toEqual([]);
});

// The reply is held back until the component is gone. A used body proves that the late file was
// really read, so the empty folder and the empty list of viewers afterwards are not just the
// result of looking too early.
test('a PDF that arrives after the case was left is not shown', async () => {
  const slow = Promise.withResolvers<Response>();
  const asked = vi.fn(() => slow.promise);
  answerRequestsWith(asked);
  const { unmount } = render(media(pathOf('pdf')));
  press('Open attached PDF');
  await waitFor(() => expect(asked).toHaveBeenCalled());
  unmount();
  const reply = new Response('bytes');
  slow.resolve(reply);
  await waitFor(() => expect(reply.bodyUsed).toBe(true));
  await waitFor(async () => expect(await copies()).toEqual([]));
  expect(shown).toEqual([]);
});

// Comparing the text of the whole page, rather than looking for the message, also proves that no
// button to open the file is there.
test('a path that only looks like a PDF of the server offers nothing', () => {
  render(media('/api/v1/attachments/legacy/%/../x.pdf'));
  expect(document.body.textContent).toBe('Attachment unavailable.');
});
