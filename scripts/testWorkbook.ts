// Writes .xlsx workbooks for tests.
import { deflateRawSync } from 'node:zlib';

/** A zip archive as small as readers accept it. */
function zip(files: Record<string, string>): Buffer {
  // The archive is all file headers with their contents, then the directory, then the end record.
  // The directory needs each file's offset, so both lists grow in one loop.
  const parts: Buffer[] = [];
  const directory: Buffer[] = [];
  let offset = 0;
  for (const [name, text] of Object.entries(files)) {
    const content = deflateRawSync(text);
    // Method and sizes stay zero in this header; the directory entry below carries them, and unzip
    // in workbook.ts reads them there.
    const header = Buffer.alloc(30);
    header.writeUInt32LE(0x04034b50, 0);
    header.writeUInt16LE(name.length, 26);
    const entry = Buffer.alloc(46);
    entry.writeUInt32LE(0x02014b50, 0);
    entry.writeUInt16LE(8, 10);
    entry.writeUInt32LE(content.length, 20);
    entry.writeUInt16LE(name.length, 28);
    entry.writeUInt32LE(offset, 42);
    parts.push(header, Buffer.from(name), content);
    directory.push(entry, Buffer.from(name));
    // The length in characters equals that in bytes only for ASCII names, as all here are. A
    // 15-letter name with 100 compressed bytes moves the offset on by 30 + 15 + 100 = 145.
    offset += header.length + name.length + content.length;
  }
  const end = Buffer.alloc(22);
  end.writeUInt32LE(0x06054b50, 0);
  end.writeUInt16LE(Object.keys(files).length, 10);
  // After the loop the offset is the length of all parts, which is where the directory begins.
  end.writeUInt32LE(offset, 16);
  return Buffer.concat([...parts, ...directory, end]);
}

/**
 * The ampersand goes first; otherwise the one in a fresh "&lt;" would be escaped again.
 */
const escaped = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;');

/** Cells as spreadsheet programs write them: shared strings, and numbers as they are. */
export function workbook(sheets: Record<string, (string | number)[][]>): Buffer {
  // Filled by cell() while the sheets are rendered, so the sheets must be built before
  // sharedStrings.xml is written.
  const strings: string[] = [];
  const cell = (value: string | number, row: number, column: number) => {
    if (value === '') return '';
    // One letter only, so columns 0 to 25: column 2 in row 5 becomes "C5".
    const place = `r="${String.fromCharCode(65 + column)}${row}"`;
    if (typeof value === 'number') return `<c ${place}><v>${value}</v></c>`;
    strings.push(value);
    return `<c ${place} t="s"><v>${strings.length - 1}</v></c>`;
  };
  const names = Object.keys(sheets);
  const files = Object.fromEntries(
    Object.values(sheets).map((rows, sheet) => [
      `xl/worksheets/sheet${sheet + 1}.xml`,
      `<worksheet><sheetData>${rows
        .map((cells, row) => `<row r="${row + 1}">${cells.map((value, at) => cell(value, row + 1, at)).join('')}</row>`)
        .join('')}</sheetData></worksheet>`,
    ]),
  );
  // Each shared string is cut into two runs after two characters, "Cause" into "Ca" and "use", so
  // a reader has to join runs.
  return zip({
    'xl/workbook.xml': `<workbook><sheets>${names.map((name, at) => `<sheet name="${name}" sheetId="${at + 1}" r:id="rId${at + 1}"/>`).join('')}</sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': `<Relationships>${names.map((_, at) => `<Relationship Id="rId${at + 1}" Target="worksheets/sheet${at + 1}.xml"/>`).join('')}</Relationships>`,
    ...files,
    'xl/sharedStrings.xml': `<sst>${strings.map((text) => `<si><r><t>${escaped(text.slice(0, 2))}</t></r><r><t xml:space="preserve">${escaped(text.slice(2))}</t></r></si>`).join('')}</sst>`,
  });
}
