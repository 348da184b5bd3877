import { parseCertificate } from '../../coding/contracts/certificate';
import { shown } from '../../platform/dialogs.node';
import { cacheFolder, listFolder, writeFile } from '../../platform/files';
import { cacheFile, wipeMediaCache } from '../../store/media/mediaFiles';
import { certificateHtml, formatDate, formatWhen } from './certificateHtml';
import { sharePdf } from './sharePdf';

const pageOf = (reply: object) => certificateHtml(parseCertificate({ part1: [], part2: [], ...reply }));
const printed = () => listFolder(`${cacheFolder()}Print/`);

afterEach(() => {
  shown.length = 0;
});

test('no value of the server becomes markup', () => {
  const evil = '<img src=x onerror="1">';
  const names = ['project_name', 'case_id', 'age', 'sex', 'date_of_death', 'underlying_cause', 'coded_by'];
  const conditions = [{ text: evil, code: evil }];
  const page = pageOf({
    ...Object.fromEntries(
      [...names, 'deceased_name', 'address', 'place_of_death', 'respondent', 'real_id'].map((name) => [name, evil]),
    ),
    part1: [{ conditions, interval: evil }],
    part2: conditions,
  });
  expect(page).not.toContain('<img');
  expect(page).toContain('<title>COD form &lt;img src=x onerror=&quot;1&quot;&gt;</title>');
});

test('the form has at least four lines, and a newborn has an age', () => {
  const letters = (lines: number) =>
    pageOf({ part1: Array(lines).fill({}) })
      .match(/(?<=<b>\()\w/g)
      ?.join('');
  expect([letters(1), letters(6)]).toEqual(['abcd', 'abcdef']);
  expect(pageOf({ age: 0 })).toContain('<th>Age</th><td>0</td><th>Sex</th><td>—</td>');
});

test('dates', () => {
  expect(['2024-03-05T00:00:00Z', '05/03/2024', '2024-13-05', ''].map(formatDate)).toEqual([
    '05-Mar-2024',
    '05/03/2024',
    '2024-13-05',
    '—',
  ]);
  expect([new Date(2024, 2, 5, 14, 7, 9).toISOString(), 'soon'].map(formatWhen)).toEqual(['05-Mar-2024 14:07:09', '—']);
});

test('a certificate goes to the viewer under its own name, in place of an older one, and does not stay', async () => {
  await writeFile(`${cacheFolder()}Print/COD-form-KA_01_23.pdf`, 'left behind');
  await sharePdf('<p>New</p>', 'COD-form-KA 01/../23');
  expect(shown.at(-1)).toEqual({ kind: 'view', what: `${cacheFolder()}Print/COD-form-KA_01_23.pdf` });
  expect(await printed()).toEqual([]);
});

test('a certificate that cannot be named does not stay either', async () => {
  await expect(sharePdf('<p>New</p>', 'x'.repeat(300))).rejects.toThrow();
  expect(await printed()).toEqual([]);
});

test('locking removes the attachments that an interrupted app left behind, and the replies that an older one kept', async () => {
  await writeFile(cacheFile('attachment-1-100% sure.pdf'), 'left behind');
  await writeFile(`${cacheFile('http-cache')}/journal`, 'left behind');
  await wipeMediaCache();
  expect(await listFolder(cacheFolder())).toEqual([]);
});
