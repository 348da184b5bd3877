/*
 * Takes the stem codes of the cause chapters out of a workbook and refuses one that doesn't have
 * the expected form. The heading row of the first sheet tells which columns to read; the rows are
 * then filtered by chapter and their codes checked. Any failure throws, so a caller never gets
 * part of a list.
 */
import { STEM_CODE } from '../../src/coding/icd11/codeSyntax';
import { readWorkbook } from '../workbook';

/** Chapter 26, the functioning section and the extension codes hold no causes of death. */
const CAUSE_CHAPTERS = Array.from({ length: 25 }, (_, at) => String(at + 1).padStart(2, '0'));

/** The stem codes of WHO's "Simple Tabulation" of ICD-11 MMS. */
export function listedCodes(workbook: Buffer): string[] {
  const refuse = (why: string) => new Error(`This is not WHO's "Simple Tabulation" of ICD-11 MMS: ${why}`);
  let sheets: ReturnType<typeof readWorkbook>;
  try {
    sheets = readWorkbook(workbook);
  } catch {
    throw refuse('it is no .xlsx workbook');
  }
  const [sheet] = sheets.values();
  // The columns are found by their headings in row 1, so they may stand anywhere in the sheet.
  const [codeColumn, chapterColumn] = ['Code', 'ChapterNo'].map(
    (heading) => [...(sheet?.get(1) ?? [])].find(([, text]) => text.trim() === heading)?.[0],
  );
  if (!sheet || !codeColumn || !chapterColumn) throw refuse('its first sheet has no columns "Code" and "ChapterNo"');

  const codes = new Set<string>();
  const missingChapters = new Set(CAUSE_CHAPTERS);
  for (const [row, cells] of sheet) {
    const code = cells.get(codeColumn)?.trim();
    // A chapter given as "1" is matched as "01". The heading row drops out below because its text
    // is no chapter number.
    const chapter = (cells.get(chapterColumn) ?? '').trim().padStart(2, '0');
    if (!code || !CAUSE_CHAPTERS.includes(chapter)) continue;
    if (!STEM_CODE.test(code)) throw refuse(`"${code}" in row ${row} is no stem code`);
    codes.add(code);
    missingChapters.delete(chapter);
  }
  if (missingChapters.size > 0) throw refuse(`it has no codes of chapter ${[...missingChapters].join(', ')}`);
  return [...codes];
}
