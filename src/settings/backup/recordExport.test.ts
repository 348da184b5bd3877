import { STANDALONE_ID_PREFIX } from '../../standalone/project';
import { setMeta } from '../../store/db/meta';
import { createDraftStore } from '../../store/drafts/drafts';
import { saveOfflineCoding } from '../../store/drafts/offlineCodingRows';
import { openTestStore, testCoding, testDraft } from '../../testing/testStore';
import { buildExport, collectRecords, type ExportRecord, exportAndShare, toCsv } from './recordExport';

const USER = `${STANDALONE_ID_PREFIX}user`;

test('every interview is exported with its consent and coding, by default without identifiers', async () => {
  const db = await openTestStore();
  expect(await exportAndShare(db, USER, 'csv')).toBe(0);
  const store = createDraftStore(db, { projectId: USER, siteId: 'S' });
  for (let at = 100; at <= 300; at++) await store.save(testDraft(`d${at}`, { Id10017: 'कमला', Id10476: 'बुखार' }));
  await saveOfflineCoding(db, testCoding('d300', { ucod_code: 'BA41', certificate: '{"private":1}' }));
  await setMeta(db, 'standaloneConsent:d300', { envelope: { decision: 'granted', mode: 'spoken', purposes: [] } });

  const records = await collectRecords(db, USER);
  expect(records).toHaveLength(201);
  expect(toCsv(records).split('\r\n').at(-2)).toMatch(/^d300,false,.*,granted,,,spoken,,coded,BA41,,token,बुखार$/);
  expect(buildExport(records, 'json', true).text).not.toMatch(/कमला|private/);
  expect((await collectRecords(db, USER, false))[0]?.answers).toEqual({ Id10017: 'कमला', Id10476: 'बुखार' });
  await expect(collectRecords(db, '1001')).rejects.toThrow('export_standalone_only');
  await db.closeAsync();
});

test.each([
  ['-1.5', '-1.5'],
  ['- none', "'- none"],
  ['=SUM(A1,A2)', `"'=SUM(A1,A2)"`],
  ['@x', "'@x"],
  ['\r+1', `"'\r+1"`],
  ['two\nlines', '"two\nlines"'],
  [['a', 'b'], '"[""a"",""b""]"'],
  [0, '0'],
])('the answer %j is the cell %j', (answer, cell) => {
  const record = { id: 'd', answers: { q: answer }, consent: [] } as unknown as ExportRecord;
  expect(toCsv([record]).endsWith(`,${cell}\r\n`)).toBe(true);
});
