import { DAY_MS } from '../../lib/dates';
import { memoryBacking } from '../../testing/testBrowser';
import { createIdbBacking } from './idbBacking';
import { AMR_MAX_BYTES, createBuffer, detectType, MAX_BYTES } from './uploadBuffer';
import { createUploader, type UploadEvent } from './uploader';

const bytes = (text: string) => Uint8Array.from(text, (character) => character.charCodeAt(0));
const pdf = (text = 'Ramesh Misal') => new Blob([`%PDF-${text}`]);

function start(statusOf: (id: string) => number = () => 201, code = 'why') {
  const backing = memoryBacking();
  const clock = { now: 0 };
  const bufferOf = (userId: string) => createBuffer({ userId, draftId: 'd1', backing, now: () => clock.now });
  const buffer = bufferOf('asha');
  const events: UploadEvent[] = [];
  const timers: { run(): void; ms: number }[] = [];
  const uploader = createUploader({
    buffer,
    apiBase: (id) => `/drafts/${id}`,
    csrf: () => 'token',
    fetchImpl: async (url) => Response.json({ code }, { status: statusOf(url.split('/').at(-1) ?? '') }),
    setTimer: (run, ms) => timers.push({ run, ms }) as never,
    onEvent: (event) => events.push(event),
  });
  return { backing, clock, buffer, bufferOf, uploader, events, timers };
}

test.each([
  ['\xff\xd8\xff\xe0', 'image/jpeg'],
  ['\x89PNG\r\n\x1a\n', 'image/png'],
  ['RIFF....WAVE', 'audio/wav'],
  ['\x1a\x45\xdf\xa3....webm', 'audio/webm'],
  ['\x1a\x45\xdf\xa3....matroska', undefined],
  ['....ftypisom', 'audio/mp4'],
  ['....ftypheic', undefined],
  ['\xff\xfb', 'audio/mpeg'],
  ['\xff\xe1', undefined],
  ['%PDF1', undefined],
])('%j begins a file of type %s', (head, type) => expect(detectType(bytes(head))).toBe(type));

test.each([
  ['%PDF-', MAX_BYTES + 1, 'too_large'],
  ['#!AMR', AMR_MAX_BYTES + 1, 'too_large'],
  ['', 0, 'empty'],
  ['hello', 5, 'bad_type'],
])('%j of %i bytes is refused as %s', async (head, size, code) => {
  const { buffer } = start();
  await expect(buffer.save('a', new Blob([head, new Uint8Array(size - head.length)]))).rejects.toMatchObject({ code });
  expect(await buffer.listIds()).toEqual([]);
});

test('files wait as ciphertext under one key that cannot be read, and go with their user', async () => {
  const { backing, buffer, bufferOf } = start();
  // Two tabs make their first key at the same moment.
  await Promise.all([buffer.save('a', pdf()), bufferOf('asha').save('b', pdf()), bufferOf('ravi').save('c', pdf())]);
  for (const id of ['a', 'b']) expect(await (await bufferOf('asha').load(id))?.text()).toBe('%PDF-Ramesh Misal');
  const record = await backing.get<{ data: ArrayBuffer }>('files', 'a');
  expect(new TextDecoder().decode(record?.data)).not.toMatch(/PDF|Ramesh/);
  expect(await backing.get('keys', 'asha')).toMatchObject({ extractable: false });

  expect(await buffer.load('c')).toBeUndefined();
  await buffer.wipeOthers();
  expect([await backing.allKeys('files'), await backing.allKeys('keys')]).toEqual([['a', 'b'], ['asha']]);
});

test.each([
  [6 * DAY_MS, 0, 0],
  [6 * DAY_MS + 1, 1, 0],
  [7 * DAY_MS, 1, 0],
  [7 * DAY_MS + 1, 0, 1],
])('after %i ms, %i file is expiring and %i expired', async (age, expiring, expired) => {
  const { buffer, clock } = start();
  await buffer.save('a', pdf());
  clock.now = age;
  expect(await buffer.sweep()).toMatchObject({ expiring: { length: expiring }, expired: { length: expired } });
});

test('a database that could not be opened, as on a full disk, is opened anew for the next try', async () => {
  const open = vi.fn(() => {
    const request = { error: new Error('disk full'), onerror: () => {} };
    setTimeout(() => request.onerror());
    return request;
  });
  const backing = createIdbBacking({ open } as unknown as IDBFactory);
  for (const tries of [1, 2]) {
    await expect(backing.allKeys('files')).rejects.toThrow('disk full');
    expect(open).toHaveBeenCalledTimes(tries);
  }
});

test('each reply decides about its own file, and an unreadable one holds up no other', async () => {
  const { backing, buffer, uploader, events, timers } = start(Number);
  for (const id of ['0', '201', '401', '409', '413']) await buffer.save(id, pdf());
  await backing.put('files', '0', { ...(await backing.get<object>('files', '0')), draftId: 'another' });
  await expect(uploader.flush()).rejects.toMatchObject({ name: 'OperationError' });
  expect(events.map(({ id, type, code }) => [id, type, code])).toEqual([
    ['201', 'confirmed', undefined],
    ['409', 'held', 'why'],
    ['413', 'rejected', 'why'],
  ]);
  expect([await buffer.listIds(), await uploader.pending('d1'), timers.length]).toEqual([['0', '401', '409'], 2, 1]);
});

test('a file keeps the mark of its own interview, wherever it is sent from', async () => {
  const backing = memoryBacking();
  const practice = createBuffer({ userId: 'asha', draftId: 'd1', training: true, backing });
  const real = createBuffer({ userId: 'asha', draftId: 'd2', backing });
  await practice.save('a', pdf());
  await real.save('b', pdf());
  for (const buffer of [practice, real]) {
    const sent: string[] = [];
    const fetchImpl = async (url: string) => Response.json({}, { status: sent.push(url) && 503 });
    const uploader = createUploader({
      buffer,
      apiBase: (id) => id,
      csrf: () => '',
      fetchImpl,
      setTimer: () => 0 as never,
    });
    await uploader.flush();
    expect(sent).toEqual(['d1/attachments/a?training=1', 'd2/attachments/b']);
  }
});

test('a file waits for the server while a proxy says that its interview is not there', async () => {
  const { buffer, uploader, events, timers } = start(() => 404, 'redirected_response');
  await buffer.save('a', pdf());
  await uploader.flush();
  expect([events, await buffer.listIds(), timers.length]).toEqual([[], ['a'], 1]);
});

test('retries wait longer and longer, up to five minutes, until a pass succeeds', async () => {
  let status = 503;
  const { buffer, uploader, timers } = start(() => status);
  const fire = () =>
    new Promise((resolve) => {
      const armed = timers.length;
      timers.at(-1)?.run();
      resolve(vi.waitFor(() => expect(timers.length).toBe(armed + 1), { interval: 1 }));
    });
  await buffer.save('a', pdf());
  await uploader.flush();
  for (let round = 0; round < 8; round += 1) await fire();
  status = 201;
  await uploader.flush();
  status = 503;
  await buffer.save('b', pdf());
  await fire();
  expect(timers.map(({ ms }) => ms / 1000)).toEqual([2, 4, 8, 16, 32, 64, 128, 256, 300, 2]);
});
