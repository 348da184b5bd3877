/** Backup, restore and export of a standalone phone that has been at work for a long time. */
import { randomBytes } from 'node:crypto';
import { performance } from 'node:perf_hooks';
import { keyDerivation, openDatabase } from '../src/platform/database.node';
import { backupAndShare, writeBackup } from '../src/settings/backup/backup';
import { exportAndShare } from '../src/settings/backup/recordExport';
import { restoreBackup } from '../src/settings/backup/restore';
import { STANDALONE_ID_PREFIX } from '../src/standalone/project';
import { guardHandle } from '../src/store/db/dbTransaction';
import { migrate } from '../src/store/db/schema';
import { createDraftStore } from '../src/store/drafts/drafts';
import { saveOfflineCoding } from '../src/store/drafts/offlineCodingRows';
import { saveAttachment } from '../src/store/media/attachmentStore';
import { testCoding } from '../src/testing/testStore';
import { type Figure, middle } from './figure';
import { draft } from './store';

const INTERVIEWS = 500;
const PHOTO_BYTES = 200_000;
/**
 * With three times, `middle` gives the second as the median and the slowest as p95: floor(3 × 0.5)
 * = 1 and floor(3 × 0.95) = 2.
 */
const ROUNDS = 3;
const PASSPHRASE = 'a passphrase for the bench';

/**
 * Numbers the phones of a run, so that each has its own user id and its own database file.
 */
let phones = 0;
async function newPhone() {
  const userId = `${STANDALONE_ID_PREFIX}${phones++}`;
  const connection = await openDatabase(`${userId}.db`);
  // The key has to come before `migrate`: an encrypted database must be keyed before anything
  // reads or writes it.
  await connection.execAsync(`PRAGMA key = '${randomBytes(32).toString('hex')}'`);
  await migrate(connection);
  return { userId, db: guardHandle(connection) };
}

/** `prepare` gives the step to be timed. */
async function times(prepare: () => Promise<() => Promise<unknown>>) {
  const taken: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    // Awaited before the clock starts, so whatever a round has to set up is not part of its time.
    const step = await prepare();
    const begun = performance.now();
    await step();
    taken.push(performance.now() - begun);
  }
  return middle(taken);
}

export async function run(): Promise<Figure[]> {
  // This setting sits on an object that the whole process shares, so it is set ahead of every
  // backup and restore below.
  keyDerivation.rounds = 256_000;
  const { userId, db } = await newPhone();
  const store = createDraftStore(db, { projectId: userId, siteId: 'S' });
  for (let at = 0; at < INTERVIEWS; at++) {
    const draftId = `draft-${at}`;
    await store.save(draft(draftId));
    await saveOfflineCoding(db, testCoding(draftId));
    // Random bytes do not compress, so the photos keep their full weight: 500 of 200,000 bytes are
    // the 100 MB that the size names.
    const file = { kind: 'image', mimeType: 'image/jpeg', ext: 'jpg', bytes: randomBytes(PHOTO_BYTES) } as const;
    await saveAttachment(db, { id: `photo-${at}`, draftId, projectId: userId, question: 'md_im1', ...file });
  }

  const backup = await times(async () => () => backupAndShare(db, userId, PASSPHRASE));
  const restore = await times(async () => {
    // Each round restores a new backup into an empty phone, as the phone of the round before is
    // already filled. Both are ready before the clock starts.
    const [uri, phone] = [await writeBackup(db, userId, PASSPHRASE, new Date()), await newPhone()];
    return () => restoreBackup(phone.db, phone.userId, uri, PASSPHRASE);
  });
  const csv = await times(async () => () => exportAndShare(db, userId, 'csv'));
  const size = `${INTERVIEWS} interviews, ${(INTERVIEWS * PHOTO_BYTES) / 1e6} MB of photos`;
  return [
    { name: 'back up and read back', size, unit: 'ms', limit: 8000, ...backup },
    { name: 'restore', size, unit: 'ms', limit: 8000, ...restore },
    { name: 'export as CSV', size: `${INTERVIEWS} interviews`, unit: 'ms', limit: 1000, ...csv },
  ];
}
