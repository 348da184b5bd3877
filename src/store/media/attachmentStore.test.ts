import { cacheFolder, documentFolder, fileExists, writeFile } from '../../platform/files';
import { openTestStore } from '../../testing/testStore';
import * as paths from './attachmentPaths';
import * as attachments from './attachmentStore';
import * as media from './mediaFiles';

const A = 'aaaaaaaa-2222-4333-8444-555555555555';
const B = 'bbbbbbbb-2222-4333-8444-555555555555';
const { REFERENCE_PREFIX } = attachments;

test('attachments are sent as long as an answer names them; what is gone is reported missing', async () => {
  const db = await openTestStore();
  const bytes = new Uint8Array([0, 255, 7]);
  const file = { draftId: 'd1', projectId: null, question: 'audio', mimeType: 'audio/mp4', ext: 'm4a', bytes };
  await attachments.saveAttachment(db, { ...file, id: A, kind: 'audio', durationMs: 900 });
  await attachments.saveAttachment(db, { ...file, id: B, kind: 'audio' });
  expect(await attachments.getAttachmentBytes(db, A)).toEqual(bytes);
  expect(await attachments.getAttachmentMeta(db, A)).toMatchObject({ size_bytes: 3, duration_ms: 900 });

  const gone = 'cccccccc-2222-4333-8444-555555555555';
  const answers = {
    audio: { id: A.toUpperCase() },
    scan: REFERENCE_PREFIX + gone,
    note: B,
    list: [REFERENCE_PREFIX + B],
  };
  const { files, missing } = await attachments.sendableAttachments(db, 'd1', answers);
  expect([files.map(({ id }) => id), missing]).toEqual([[A], [gone]]);
  await attachments.pruneUnreferencedAttachments(db, 'd1', undefined);
  expect(await attachments.draftAttachments(db, 'd1')).toHaveLength(2);
  await attachments.pruneUnreferencedAttachments(db, 'd1', answers);
  expect(await attachments.draftAttachments(db, 'd1')).toHaveLength(1);
});

test('the list of what the server holds is empty once nothing is on it', async () => {
  const db = await openTestStore();
  await attachments.setServerAttachments(db, 'd1', [A.toUpperCase()]);
  expect(await attachments.getServerAttachments(db, 'd1')).toEqual([A]);
  await attachments.setServerAttachments(db, 'd1', []);
  expect(await attachments.getServerAttachments(db, 'd1')).toEqual([]);
});

test.each<[unknown, string | undefined]>([
  [REFERENCE_PREFIX + A.toUpperCase(), A],
  [{ uri: REFERENCE_PREFIX + A }, A],
  [{ id: null, uri: A }, A],
  [{ id: 7, uri: A }, undefined],
  [`other:${A}`, undefined],
  [[A], undefined],
])('the reference %j', (value, id) => {
  expect(attachments.referenceId(value)).toBe(id);
});

test('only files inside the private cache are ever removed', async () => {
  const copy = await media.writePlaybackCopy('call', 'm4a', new Uint8Array([1, 2]));
  expect(await media.fileSize(copy)).toBe(2);
  const outside = `${documentFolder()}letter.pdf`;
  await writeFile(outside, 'x');
  const cache = copy.slice(0, copy.indexOf('va-media'));
  for (const uri of [outside, `${cache}va-media/../../documents/letter.pdf`, `${cache}%2e%2e/documents/letter.pdf`]) {
    expect(media.inPrivateCache(uri)).toBe(false);
    await media.removeFile(uri);
  }
  expect(await fileExists(outside)).toBe(true);
  for (const uri of [cache, `${cache}va-media/..`, `${cache}a%5Cb`, `${cache}%`, cache.replace(/\/$/, '-other/a')]) {
    expect(media.inPrivateCache(uri)).toBe(false);
  }
  await media.removeFile(`${copy}?now`);
  expect(media.inPrivateCache(copy)).toBe(true);
});

test('no attachment, wherever it came from, is copied to another place than the media cache', async () => {
  const copy = await media.writePlaybackCopy('../a', 'x/../../../documents/letter.pdf', new Uint8Array([1]));
  expect(copy.slice(cacheFolder().length)).toMatch(/^va-media\/[^/]+$/);
  expect(await fileExists(copy)).toBe(true);
});

const HASH = '0123456789abcdef'.repeat(2);
test.each([
  [`${HASH}.JPG`, 'jpg'],
  [`${HASH}.pdf`, 'pdf'],
  ['legacy/2019/scan%20one.png', 'png'],
  [`${HASH}.jpg/`, null],
  [`${HASH}.exe`, null],
  [`${HASH}.jpg?x`, null],
  ['legacy/scan.png', null],
  ['legacy/a%2Fb/scan.png', null],
  ['legacy/a/%252e%252e.png', null],
  ['legacy/../scan.png', null],
  ['legacy/a/scan..png', null],
  ['legacy/a/%00.png', null],
])('the server path %s', (name, extension) => {
  expect(paths.attachmentMediaExtension(`/api/v1/attachments/${name}`)).toBe(extension);
});

test('paths are found in answers of any shape, up to a limit', () => {
  const audio = `/api/v1/attachments/${HASH}.mp3`;
  const shared: Record<string, unknown> = { voice_note: [audio, 'tamsel-local-attachment:a1'] };
  shared.self = shared;
  expect(paths.collectPaths([{ value: shared, label: '' }], true)).toEqual({
    attachments: [
      { path: audio, label: 'voice note', kind: 'audio' },
      { path: 'tamsel-local-attachment:a1', label: 'voice note', kind: 'local' },
    ],
    truncated: false,
  });
  const many = [...Array.from({ length: 299 }, () => ''), audio];
  expect(paths.collectPaths([{ value: many, label: 'x' }])).toEqual({ attachments: [], truncated: true });
});
