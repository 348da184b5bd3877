/*
 * Checks the browser's attachment elements by rendering them and acting on them as a user would,
 * and the lightbox's zoom directly, without a page. The helpers build stored paths and mount one
 * for a given case, so that each test states only what matters to it: the digit, the extension or
 * the case.
 */
import { fireEvent, render, screen, within } from '@testing-library/react';
import { AttachmentGallery } from './AttachmentGallery';
import { AttachmentMedia } from './AttachmentMedia';
import { AttachmentTrainingContext } from './browserMedia';
import { createLightboxZoom } from './lightboxZoom';

const stored = (digit: string, extension: string) => `/api/v1/attachments/${digit.repeat(32)}.${extension}`;
const media = (path: string, vaSid = 'one') => (
  <AttachmentMedia identity={{ vaSid, mode: 'coding' }} attachmentPath={path} />
);

// Of the three paths only the PDF yields a link. The last one ends in .pdf as well, which shows
// that a fitting ending alone is not enough.
test('only a plain attachment path gets into the page, marked as training where it is', () => {
  const { container } = render(
    <AttachmentTrainingContext value>
      {media(stored('a', 'pdf'))}
      {media(stored('a', 'txt'))}
      {media('javascript:alert(1)//.pdf')}
    </AttachmentTrainingContext>,
  );
  const links = Array.from(container.querySelectorAll('a'), (link) => link.getAttribute('href'));
  expect(links).toEqual([`${stored('a', 'pdf')}?training=1`]);
  expect(screen.getAllByText('Attachment unavailable.')).toHaveLength(2);
});

test('a recording that fails becomes a download, for that case only', () => {
  const { rerender } = render(media(stored('a', 'amr')));
  fireEvent.error(screen.getByLabelText('Attached audio'));
  screen.getByText('Download audio attachment');
  // The path stays the same and only the case changes, so the player can return only if the
  // failure was stored with the case.
  rerender(media(stored('a', 'amr'), 'two'));
  screen.getByLabelText('Attached audio');
});

test('the lightbox steps among the images only, and keeps the focus', () => {
  const items = [
    { label: 'Front', value: stored('a', 'jpg') },
    { label: 'Report', value: stored('b', 'pdf') },
    { label: 'Back', value: stored('c', 'png') },
  ];
  render(<AttachmentGallery items={items} label="Records" workspaceIdentity="one" />);
  fireEvent.click(screen.getByLabelText('Open Front full screen'));
  fireEvent.keyDown(document, { key: '+' });
  screen.getByText('125%');
  // Goes from Front straight to Back, past the PDF between them. The 100% read afterwards shows
  // that the step also cleared the zoom of 125%.
  fireEvent.keyDown(document, { key: 'ArrowRight' });
  const dialog = within(screen.getByRole('dialog', { name: 'Back full screen' }));
  dialog.getByText('100%');
  // Focus is on the close button, the first in the dialog, so going backwards must wrap round to
  // the last.
  fireEvent.keyDown(document, { key: 'Tab', shiftKey: true });
  expect(document.activeElement).toBe(dialog.getByLabelText('Next attachment'));
  fireEvent.keyDown(document, { key: 'Escape' });
  expect(screen.queryByRole('dialog')).toBeNull();
});

test('a gallery goes on where it was after a look at another tab', () => {
  const items = ['a', 'b'].map((digit) => ({ label: `Page ${digit}`, value: stored(digit, 'jpg') }));
  const show = () => render(<AttachmentGallery items={items} label="Records" workspaceIdentity="one" />);
  const first = show();
  fireEvent.click(screen.getByLabelText('Next attachment'));
  // The page has to count as hidden at the moment of unmounting, and as visible again before the
  // second render, as it does when a user looks at another tab and returns.
  const hidden = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
  first.unmount();
  hidden.mockRestore();
  show();
  screen.getByText('2 / 2');
});

test('the wheel zooms about the pointer, a drag pans when zoomed and swipes when not', () => {
  const swipes: number[] = [];
  const zoom = createLightboxZoom((step) => swipes.push(step));
  // One pointer goes down at the origin, moves once and is lifted at the same point, so x and y
  // are the whole distance of the drag.
  const drag = (x: number, y: number) => {
    zoom.down(1, { x: 0, y: 0 });
    zoom.move(1, { x, y });
    zoom.up(1, { x, y });
  };
  // Growing to 1.25 about x = 100 shifts the image by 100 - 100 * 1.25 = -25; the drag then adds
  // -60 and 5, which gives -85 and 5.
  zoom.wheel(1, { x: 100, y: 0 });
  drag(-60, 5);
  expect(zoom.get()).toEqual({ scale: 1.25, x: -85, y: 5 });
  zoom.wheel(-1, { x: 100, y: 0 });
  // Back at scale 1 these drags may only swipe. The first, 48 to the left, is too short, and the
  // second goes further down than sideways; the third, 49 left and 10 down, is the single step
  // forward that is expected.
  drag(-48, 0);
  drag(-49, 72);
  drag(-49, 10);
  expect([zoom.get(), swipes]).toEqual([{ scale: 1, x: 0, y: 0 }, [1]]);
});
