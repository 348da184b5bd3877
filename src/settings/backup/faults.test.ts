// Two phones without a server exchange their interviews through backups. Each interview stays whole, with its photo, its
// cause and its note, and nobody's work is replaced unasked. Part of `npm run test:faults`.
import type { StoreHandle } from '../../model/storeHandle';
import { readFileBytes, writeFile } from '../../platform/files';
import { STANDALONE_ID_PREFIX } from '../../standalone/project';
import { setMeta } from '../../store/db/meta';
import { META } from '../../store/db/metaKeys';
import { markCompleted } from '../../store/drafts/draftLifecycle';
import { createDraftStore } from '../../store/drafts/drafts';
import { saveOfflineCoding } from '../../store/drafts/offlineCodingRows';
import { holdDraftOpen } from '../../store/drafts/openDrafts';
import { REFERENCE_PREFIX, saveAttachment } from '../../store/media/attachmentStore';
import { cacheFile } from '../../store/media/mediaFiles';
import { createRandom, faultSeeds, withFakeTime } from '../../testing/testFaults';
import { openTestStore, testCoding, testDraft } from '../../testing/testStore';
import { writeBackup } from './backup';
import { isRestoreQuestion, type RestoreAnswers, restoreBackup } from './restore';

const STEPS = 40;
const INTERVIEWS = ['i1', 'i2', 'i3'];
const PASSPHRASE = 'two rivers and a hill';

interface Version {
  /** The id of the photo that answers its only question. */
  photo: string;
  completed: number;
  /** The remark on the cause. A corrected one is a new version, although the cause is the same. */
  remark: string | null;
  note: string | null;
}
interface Work extends Version {
  changedAt: number;
}
interface Phone {
  userId: string;
  db: StoreHandle;
  work: Map<string, Work>;
}
interface Backup {
  bytes: Uint8Array;
  work: Map<string, Work>;
}

const versionOf = ({ photo, completed, remark, note }: Version): Version => ({ photo, completed, remark, note });

/** A note that only one of them has is no difference: the other takes it over. */
const differ = (one: Work, other: Work) =>
  one.photo !== other.photo ||
  one.completed !== other.completed ||
  one.remark !== other.remark ||
  (one.note !== null && other.note !== null && one.note !== other.note);

async function storedWork({ db }: Phone) {
  const rows = await db.getAllAsync<Version & { id: string; files: string }>(
    `SELECT d.id, substr(json_extract(envelope, '$.data.md_im1'), ${REFERENCE_PREFIX.length + 1}) AS photo, completed,
      json_extract(provenance, '$.remark') AS remark, json_extract(note.value, '$.content') AS note,
      (SELECT group_concat(id) FROM attachments WHERE draft_id = d.id) AS files
    FROM drafts d LEFT JOIN offline_coding ON client_draft_id = d.id
      LEFT JOIN meta note ON note.key = '${META.codingNote}' || d.id`,
  );
  // Photos that were taken anew stay until the interview is completed.
  for (const { photo, completed, files } of rows) expect(completed ? [files] : files.split(',')).toContain(photo);
  return new Map(rows.map((row) => [row.id, versionOf(row)]));
}

withFakeTime();

test.each(faultSeeds)('seed %i: a restore mixes no versions and replaces none unasked', async (seed) => {
  const random = createRandom(seed);
  const openPhone = async (name: string): Promise<Phone> => ({
    userId: STANDALONE_ID_PREFIX + name,
    db: await openTestStore(),
    work: new Map(),
  });
  const phones = [await openPhone('a'), await openPhone('b')];
  const backups: Backup[] = [];

  async function answer({ userId: projectId, db, work }: Phone, id: string): Promise<void> {
    if (work.get(id)?.completed) return;
    const photo = random.uuid();
    const file = { kind: 'image', mimeType: 'image/jpeg', ext: 'jpg', bytes: Uint8Array.of(1) } as const;
    await saveAttachment(db, { id: photo, draftId: id, projectId, question: 'md_im1', ...file });
    const answers = { md_im1: REFERENCE_PREFIX + photo };
    await createDraftStore(db, { projectId, siteId: 'S' }).save(testDraft(id, answers, new Date().toISOString()));
    const completed = random.below(2);
    if (completed) await markCompleted(db, id, { valid: true, issues: [] });
    work.set(id, { photo, completed, remark: null, note: null, changedAt: Date.now() });
  }

  async function code({ db, work }: Phone, id: string): Promise<void> {
    const known = work.get(id);
    if (!known?.completed) return;
    const [text, updated_at] = [random.uuid(), new Date().toISOString()];
    const field = random.pick(['remark', 'note'] as const);
    if (field === 'note') await setMeta(db, META.codingNote + id, { content: text, updated_at });
    else await saveOfflineCoding(db, testCoding(id, { provenance: JSON.stringify({ remark: text }), updated_at }));
    work.set(id, { ...known, [field]: text, changedAt: Date.now() });
  }

  async function backUp({ userId, db, work }: Phone): Promise<void> {
    const uri = await writeBackup(db, userId, PASSPHRASE, new Date());
    backups.push({ bytes: await readFileBytes(uri), work: new Map(work) });
  }

  async function restore({ userId, db, work }: Phone, openId: string): Promise<void> {
    const backup = random.pick(backups);
    if (!backup) return;
    const replaces = { newer_in_file: random() < 0.5, newer_local: random() < 0.5 };
    const questions: Record<string, number> = {};
    for (const [id, theirs] of backup.work) {
      const ours = work.get(id);
      if (!ours) work.set(id, theirs);
      else if (!differ(ours, theirs)) {
        const { note, changedAt } = ours.note === null ? theirs : ours;
        work.set(id, { ...ours, note, changedAt: Math.max(ours.changedAt, changedAt) });
      } else {
        const question = theirs.changedAt > ours.changedAt ? 'newer_in_file' : 'newer_local';
        questions[question] = (questions[question] ?? 0) + 1;
        if (replaces[question] && id !== openId) work.set(id, theirs);
      }
    }

    const uri = cacheFile('picked');
    await writeFile(uri, backup.bytes);
    const close = holdDraftOpen(openId);
    const asked: Record<string, number> = {};
    const answers: RestoreAnswers = {};
    const attempt = (): Promise<unknown> =>
      restoreBackup(db, userId, uri, PASSPHRASE, answers).catch((error) => {
        if (!isRestoreQuestion(error)) throw error;
        asked[error.code] = error.count;
        answers[error.code] = replaces[error.code];
        return attempt();
      });
    await attempt().finally(close);
    expect(asked).toEqual(questions);
  }

  try {
    for (let step = 0; step < STEPS; step++) {
      vi.advanceTimersByTime(60_000);
      const phone = random.pick(phones);
      await random.pick([answer, answer, code, code, code, backUp, restore, restore])(phone, random.pick(INTERVIEWS));
      const expected = [...phone.work].map(([id, work]) => [id, versionOf(work)] as const);
      expect(await storedWork(phone)).toEqual(new Map(expected));
    }
  } finally {
    for (const { db } of phones) await db.closeAsync();
  }
});
