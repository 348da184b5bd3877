import { act, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { Text } from 'react-native';
import type { StoreHandle } from '../model/storeHandle';
import { cacheFolder, listFolder } from '../platform/files';
import { setLifecycle } from '../platform/lifecycle.node';
import { type NewAttachment, saveAttachment } from '../store/media/attachmentStore';
import { openTestStore } from '../testing/testStore';
import { LocalAttachmentMedia } from './LocalAttachmentMedia';

let db: StoreHandle;
beforeEach(async () => {
  db = await openTestStore();
});
afterEach(async () => {
  setLifecycle('active');
  await db.closeAsync();
});

async function attach(kind: NewAttachment['kind'], draftId = 'ours'): Promise<string> {
  const id = crypto.randomUUID();
  const file = { kind, mimeType: kind, ext: kind, bytes: Uint8Array.of(1) };
  await saveAttachment(db, { id, draftId, projectId: 'p', question: 'q', ...file });
  return id;
}

const allowed = async () => {};
const asText = (uri: string) => <Text>{uri}</Text>;
const copies = () => listFolder(`${cacheFolder()}va-media/`).catch(() => []);
const expectCopies = (...kinds: string[]) =>
  waitFor(async () => expect((await copies()).map((name) => name.split('.')[1])).toEqual(kinds));
const openOne = () => fireEvent.click(screen.getAllByRole('button', { name: 'Open attachment' })[0] as HTMLElement);

test('only the one open attachment has a copy, and only in the foreground', async () => {
  const references = [await attach('image'), await attach('audio')];
  const { unmount } = render(
    references.map((id) => (
      <LocalAttachmentMedia key={id} db={db} draftId="ours" reference={id} assertAllowed={allowed} />
    )),
  );
  openOne();
  await expectCopies('image');
  openOne();
  await screen.findByRole('button', { name: 'Play' });
  await expectCopies('audio');
  act(() => setLifecycle('background'));
  await expectCopies();
  act(() => setLifecycle('active'));
  await expectCopies('audio');
  unmount();
  await expectCopies();
});

test('an attachment that is closed at any moment of its loading leaves no copy', async () => {
  const reference = await attach('image');
  for (let ticks = 0; ticks < 40; ticks++) {
    const { unmount } = render(
      <LocalAttachmentMedia
        db={db}
        draftId="ours"
        reference={reference}
        assertAllowed={allowed}
        renderImage={asText}
      />,
    );
    await act(async () => {
      for (let tick = 0; tick < ticks; tick++) await Promise.resolve();
      unmount();
    });
    await expectCopies();
  }
});

test.each([
  ['of another interview', () => attach('image', 'theirs'), allowed, 'Attachment unavailable.'],
  ['that is no reference', async () => 'photo.jpg', allowed, 'Attachment unavailable.'],
  ['without access', () => attach('image'), () => Promise.reject(new Error('revoked')), 'Attachment unavailable.'],
  ['that is a document', () => attach('document'), allowed, 'A document is attached; it is not shown here.'],
])('an attachment %s is never copied', async (_, make, assertAllowed, text) => {
  const source = { db, draftId: 'ours', reference: await make(), assertAllowed };
  render(<LocalAttachmentMedia {...source} renderImage={asText} />);
  await screen.findByText(text);
  expect(await copies()).toEqual([]);
});
