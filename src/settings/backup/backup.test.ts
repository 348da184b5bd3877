import { readFileSync, writeFileSync } from 'node:fs';
import { loadAccounts } from '../../accounts/accounts';
import type { AccountRecord } from '../../model/account';
import type { StoreHandle } from '../../model/storeHandle';
import { createCaseSession } from '../../offline-coding/caseSession';
import { databasePath, openConnections, openDatabase } from '../../platform/database.node';
import { shown } from '../../platform/dialogs.node';
import { cacheFolder, deleteFile, fileExists, listFolder, readFileBytes, writeFile } from '../../platform/files';
import { resetSecureStore } from '../../platform/secureStore.node';
import { setUpStandaloneAccount } from '../../standalone/account';
import { lastBackupAt } from '../../standalone/backupReminder';
import { STANDALONE_ID_PREFIX } from '../../standalone/project';
import { runInTransaction } from '../../store/db/dbTransaction';
import { getMeta, setMeta } from '../../store/db/meta';
import { markCompleted } from '../../store/drafts/draftLifecycle';
import { createDraftStore } from '../../store/drafts/drafts';
import { saveOfflineCoding } from '../../store/drafts/offlineCodingRows';
import { saveAttachment } from '../../store/media/attachmentStore';
import { cacheFile } from '../../store/media/mediaFiles';
import { sweepExportLeftovers } from '../../store/media/sharedFiles';
import { PROFILE } from '../../testing/testLoading';
import { installEngines, removeEngines } from '../../testing/testLocalCase';
import { openTestStore, testCoding, testDraft } from '../../testing/testStore';
import { backupAndShare, writeBackup } from './backup';
import { type RestoreAnswers, restoreBackup } from './restore';

const OLD = `${STANDALONE_ID_PREFIX}old`;
const NEW = `${STANDALONE_ID_PREFIX}new`;
const SERVER_USER = '1001';
const PASSPHRASE = "twelve' char";
const NOW = new Date('2026-03-04T20:00:00.000Z');

let source: StoreHandle;
let target: StoreHandle;

beforeEach(async () => {
  [source, target] = [await openTestStore(), await openTestStore()];
  await deleteFile(cacheFolder());
  await writeFile(cacheFile('other'), '');
});
afterEach(() => Promise.all([source.closeAsync(), target.closeAsync()]));

async function interview(db: StoreHandle, projectId: string, id: string, updatedAt?: string) {
  await createDraftStore(db, { projectId, siteId: 'S' }).save(testDraft(id, { Id10017: 'कमला' }));
  if (updatedAt) await db.runAsync('UPDATE drafts SET updated_at = ? WHERE id = ?', [updatedAt, id]);
  const bytes = Uint8Array.from({ length: 200_000 }, (_, at) => at % 251);
  const file = { kind: 'image', mimeType: 'image/jpeg', ext: 'jpg', bytes } as const;
  await saveAttachment(db, { id: `photo-${id}`, draftId: id, projectId, question: 'md_im1', ...file });
  await saveOfflineCoding(db, testCoding(id, { ucod_code: 'BA41' }));
  await setMeta(db, `standaloneConsent:${id}`, { notice_text: 'सहमति' });
  await setMeta(db, `draft-config:${id}`, { projectId, locale: 'hi' });
  await setMeta(db, `offlineNote:${id}`, { content: 'ask the clinic' });
}

/** Everything in the store as text, but for the row ids of codings. */
async function contents(db: StoreHandle): Promise<string> {
  const codings = (await db.getAllAsync('SELECT * FROM offline_coding')).map((row) => ({ ...row, id: 0 }));
  const others = ['drafts ORDER BY id', 'meta ORDER BY key'].map((table) => db.getAllAsync(`SELECT * FROM ${table}`));
  const files = await db.getAllAsync('SELECT *, hex(data) AS data FROM attachments ORDER BY id');
  return JSON.stringify([codings, files, await Promise.all(others)]);
}

async function openApart(uri: string): Promise<StoreHandle> {
  writeFileSync(databasePath('apart.db'), await readFileBytes(uri));
  const connection = await openDatabase('apart.db');
  await connection.execAsync(`PRAGMA key = '${PASSPHRASE.replace("'", "''")}'`);
  return connection;
}

test("a standalone backup restores into another account, equal but for the project's id", async () => {
  for (const id of ['a', 'b']) await interview(source, OLD, id);
  const uri = await writeBackup(source, OLD, PASSPHRASE, NOW);
  expect(Buffer.from(await readFileBytes(uri)).includes('CREATE TABLE')).toBe(false);

  expect(await restoreBackup(target, NEW, uri, PASSPHRASE)).toEqual({ restored: 2, skipped: 0 });
  expect(await contents(target)).toBe((await contents(source)).replaceAll(OLD, NEW));
  expect(await listFolder(cacheFolder())).toEqual(['other']);
  const again = await writeBackup(source, OLD, PASSPHRASE, NOW);
  expect(await restoreBackup(target, NEW, again, PASSPHRASE)).toEqual({ restored: 0, skipped: 2 });
});

const answersOf = async (db: StoreHandle) =>
  Object.fromEntries(
    (
      await db.getAllAsync<{ id: string; name: string; cause: string | null; files: number }>(
        `SELECT d.id, json_extract(envelope, '$.data.Id10017') AS name, ucod_code AS cause,
          (SELECT COUNT(*) FROM attachments WHERE draft_id = d.id) AS files
        FROM drafts d LEFT JOIN offline_coding ON client_draft_id = d.id`,
      )
    ).map(({ id, name, cause, files }) => [id, `${name} ${cause} ${files}`]),
  );

test('nothing on the phone is replaced unasked, and what is replaced comes whole', async () => {
  const save = (db: StoreHandle, projectId: string, id: string, name: string, at: string) =>
    createDraftStore(db, { projectId, siteId: 'S' }).save(testDraft(id, { Id10017: name }, `2026-0${at}T08:00:00Z`));
  await interview(source, OLD, 'new');
  // Finished and coded after the last answer was given: only these two tell the versions apart.
  for (const db of [source, target]) await save(db, db === source ? OLD : NEW, 'finished', 'Asha', '1-01');
  await markCompleted(source, 'finished', { valid: true, issues: [] });
  await saveOfflineCoding(source, testCoding('finished', { ucod_code: 'BA41', updated_at: '2026-01-02T08:00:00Z' }));
  await interview(source, OLD, 'edited', '2026-01-01');
  await save(target, NEW, 'edited', 'Ravi', '2-01');

  const restore = async (answers?: RestoreAnswers) =>
    restoreBackup(target, NEW, await writeBackup(source, OLD, PASSPHRASE, NOW), PASSPHRASE, answers);
  const before = await contents(target);
  await expect(restore()).rejects.toMatchObject({ code: 'newer_in_file', count: 1 });
  const question = restore({ newer_in_file: false });
  await expect(question).rejects.toMatchObject({ code: 'newer_local', count: 1 });
  expect(await contents(target)).toBe(before);

  expect(await restore({ newer_in_file: false, newer_local: false })).toEqual({ restored: 1, skipped: 2 });
  const kept = { new: 'कमला BA41 1', finished: 'Asha null 0', edited: 'Ravi null 0' };
  expect(await answersOf(target)).toEqual(kept);
  expect(await restore({ newer_in_file: true, newer_local: false })).toEqual({ restored: 1, skipped: 2 });
  expect(await answersOf(target)).toEqual({ ...kept, finished: 'Asha BA41 0' });
  expect(await restore({ newer_local: true })).toEqual({ restored: 1, skipped: 2 });
  expect(await contents(target)).toBe((await contents(source)).replaceAll(OLD, NEW));
  expect(await restore()).toEqual({ restored: 0, skipped: 3 });

  // A remark that was corrected on the cause stands in no column of its own.
  await saveOfflineCoding(source, testCoding('finished', { ucod_code: 'BA41', updated_at: '2999-01-01T08:00:00Z' }));
  await expect(restore()).rejects.toMatchObject({ code: 'newer_in_file', count: 1 });
});

test('a case that is open for coding keeps the answers that the coder reads', async () => {
  installEngines();
  onTestFinished(removeEngines);
  onTestFinished(resetSecureStore);
  const { user_id: userId } = await setUpStandaloneAccount(PROFILE);
  const accounts = await loadAccounts();
  const session = createCaseSession({ db: target, userId, draftId: 'a' }, () => accounts[0] as AccountRecord);
  const restore = async () =>
    restoreBackup(target, userId, await writeBackup(source, OLD, PASSPHRASE, NOW), PASSPHRASE, { newer_local: true });
  await interview(source, OLD, 'a');
  await createDraftStore(target, { projectId: userId, siteId: 'S' }).save(testDraft('a', { Id10017: 'Ravi' }));
  await markCompleted(target, 'a', { valid: true, issues: [] });

  await session.openOfflineCase();
  expect(await restore()).toEqual({ restored: 0, skipped: 1, keptOpen: true });
  expect(await answersOf(target)).toEqual({ a: 'Ravi null 0' });
  session.close();
  expect(await restore()).toEqual({ restored: 1, skipped: 0 });
  expect(await answersOf(target)).toEqual({ a: 'कमला BA41 1' });
});

test("a server account's backup holds only unsent interviews, whatever other work rolls back meanwhile", async () => {
  await interview(source, 'RIVER', 'a');
  await setMeta(source, 'consent:draft:gone', 'x'.repeat(50_000));
  await source.runAsync("INSERT INTO cases VALUES ('d', 'RIVER', 0, ?)", ['x'.repeat(50_000)]);
  let done = false;
  const writing = writeBackup(source, SERVER_USER, PASSPHRASE, NOW).finally(() => {
    done = true;
  });
  while (!done) {
    await runInTransaction(source, () => Promise.reject(new Error('rolled back'))).catch(() => {});
    await new Promise(setImmediate);
  }
  const uri = await writing;

  const file = await openApart(uri);
  expect(await file.getAllAsync('SELECT * FROM cases')).toEqual([]);
  const keys = await file.getAllAsync('SELECT key FROM meta ORDER BY key');
  expect(keys).toEqual([{ key: 'draft-config:a' }, { key: 'standaloneConsent:a' }]);
  expect(await file.getFirstAsync('PRAGMA freelist_count')).toEqual({ freelist_count: 0 });
  await file.closeAsync();

  expect(await restoreBackup(target, SERVER_USER, uri, PASSPHRASE)).toEqual({ restored: 1, skipped: 0 });
  expect(await getMeta(target, 'draft-config:a')).toEqual({ projectId: 'RIVER', locale: 'hi' });
});

const spoil = (change: (bytes: Uint8Array) => Uint8Array) => async (uri: string) =>
  writeFile(uri, change(await readFileBytes(uri)));
const rewrite = (sql: string) => async (uri: string) => {
  const file = await openApart(uri);
  await file.execAsync(sql);
  await file.closeAsync();
  await writeFile(uri, readFileSync(databasePath('apart.db')));
};

test("a passphrase opens a backup however the phone's keyboard writes its letters", async () => {
  const [one, other] = ['पहा\u0921\u093c और नदी', 'पहा\u095c और नदी'];
  await interview(source, OLD, 'a');
  const restored = { restored: 1, skipped: 0 };
  expect(await restoreBackup(target, NEW, await writeBackup(source, OLD, other, NOW), one)).toEqual(restored);

  const older = await writeBackup(source, OLD, PASSPHRASE, NOW);
  await rewrite(`PRAGMA rekey = '${other}'`)(older);
  expect(await restoreBackup(target, NEW, older, other)).toEqual({ restored: 0, skipped: 1 });
});

const BAD = 'bad_passphrase_or_file';

test.each([
  { what: 'a wrong passphrase', passphrase: 'another passphrase', code: BAD },
  { what: 'a cut file', change: spoil((bytes) => bytes.slice(0, bytes.length / 2)), code: BAD },
  { what: 'an empty file', change: spoil(() => new Uint8Array()), code: BAD },
  { what: 'a damaged photo', change: spoil((bytes) => bytes.fill(7, 250_000, 250_010)), code: BAD },
  {
    what: 'an interview that is no JSON',
    change: rewrite("UPDATE drafts SET envelope = '{'"),
    code: BAD,
  },
  { what: 'a foreign database', change: rewrite('DROP TABLE backup_info'), code: BAD },
  {
    what: 'a newer format',
    change: rewrite("UPDATE backup_info SET value = 2 WHERE key = 'version'"),
    code: 'unsupported_backup',
  },
  { what: 'another kind of account', account: SERVER_USER, code: 'wrong_account' },
  { what: 'a full disk', change: () => target.execAsync('PRAGMA max_page_count = 1'), code: 'SQLITE_FULL' },
])('$what changes nothing and leaves no file', async ({ passphrase = PASSPHRASE, account = NEW, change, code }) => {
  await interview(source, OLD, 'a');
  const before = await contents(target);
  const uri = await writeBackup(source, OLD, PASSPHRASE, NOW);
  await change?.(uri);
  await expect(restoreBackup(target, account, uri, passphrase)).rejects.toMatchObject({ code });
  expect(await contents(target)).toBe(before);
  expect(await listFolder(cacheFolder())).toEqual(['other']);
  expect(await target.getAllAsync('PRAGMA database_list')).not.toContainEqual(expect.objectContaining({ name: 'bak' }));
});

test('a backup that cannot be read back is neither shared nor kept', async () => {
  const [connection] = [...openConnections].slice(-2);
  if (!connection) throw new Error('no open store');
  const { execAsync } = connection;
  connection.execAsync = async (sql) => {
    await execAsync(sql);
    if (!sql.startsWith('DETACH')) return;
    connection.execAsync = execAsync;
    await spoil((bytes) => bytes.slice(0, bytes.length / 2))(cacheFile('tamsel-backup-2026-03-04.tsbak'));
  };
  shown.length = 0;
  await expect(backupAndShare(source, OLD, PASSPHRASE, NOW)).rejects.toThrow('backup_unverified');
  expect([shown, await lastBackupAt(source), await listFolder(cacheFolder())]).toEqual([[], null, ['other']]);
});

test('a backup under way is neither swept by the next screen that opens nor spoilt by a second one', async () => {
  const [connection] = [...openConnections].slice(-2);
  if (!connection) throw new Error('no open store');
  const { execAsync } = connection;
  let second: Promise<void> | undefined;
  connection.execAsync = async (sql) => {
    await sweepExportLeftovers();
    second ??= backupAndShare(source, OLD, PASSPHRASE, NOW);
    await execAsync(sql);
  };
  shown.length = 0;
  await backupAndShare(source, OLD, PASSPHRASE, NOW);
  await second;
  expect([shown.length, await listFolder(cacheFolder())]).toEqual([2, ['other']]);
});

test('the time of a backup is recorded only once its file was shared', async () => {
  await expect(backupAndShare(source, OLD, PASSPHRASE.slice(1))).rejects.toThrow('passphrase_short');
  await source.execAsync('CREATE TABLE backup_info (taken)');
  await expect(backupAndShare(source, OLD, PASSPHRASE, NOW)).rejects.toThrow('already exists');
  expect([await lastBackupAt(source), await listFolder(cacheFolder())]).toEqual([null, ['other']]);

  await source.execAsync('DROP TABLE backup_info');
  await backupAndShare(source, OLD, PASSPHRASE, NOW);
  const uri = cacheFile('tamsel-backup-2026-03-04.tsbak');
  expect(shown.at(-1)).toEqual({ kind: 'share', what: uri });
  expect([await lastBackupAt(source), await fileExists(uri)]).toEqual([NOW.toISOString(), false]);
});
