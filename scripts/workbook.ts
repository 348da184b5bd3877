/** Reads the cells of an .xlsx workbook: a zip archive of XML files. */
import { inflateRawSync } from 'node:zlib';

/** Texts of a sheet's cells by row number (from 1) and column letters. */
export type Sheet = Map<number, Map<string, string>>;

const END_OF_DIRECTORY = 0x06054b50;
const DEFLATED = 8;

function unzip(archive: Buffer): Map<string, Buffer> {
  // The end record takes 22 bytes, but a comment of any length may follow it, so the search runs
  // backwards from the last place where it fits.
  let end = archive.length - 22;
  while (end >= 0 && archive.readUInt32LE(end) !== END_OF_DIRECTORY) end--;
  if (end < 0) throw new Error('This file is no .xlsx workbook');
  const files = new Map<string, Buffer>();
  let entry = archive.readUInt32LE(end + 16);
  for (let left = archive.readUInt16LE(end + 10); left > 0; left--) {
    const [nameLength, extraLength, commentLength] = [28, 30, 32].map((at) => archive.readUInt16LE(entry + at)) as [
      number,
      number,
      number,
    ];
    const name = archive.toString('utf8', entry + 46, entry + 46 + nameLength);
    // The file's own header repeats name and extra data, which may differ in length from the directory's.
    const header = archive.readUInt32LE(entry + 42);
    const start = header + 30 + archive.readUInt16LE(header + 26) + archive.readUInt16LE(header + 28);
    // The compressed size comes from the directory, since the file's own header may leave it zero.
    // Content that is not deflated is handed on as a view into the archive.
    const content = archive.subarray(start, start + archive.readUInt32LE(entry + 20));
    files.set(name, archive.readUInt16LE(entry + 10) === DEFLATED ? inflateRawSync(content) : content);
    entry += 46 + nameLength + extraLength + commentLength;
  }
  return files;
}

const ENTITIES: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" };

/**
 * Replaces in a single pass, so "&amp;lt;" ends as "&lt;" and not as "<". Unknown names stay as
 * they stand.
 */
const decoded = (xml: string) =>
  xml.replace(/&(?:#x([0-9a-f]+)|#(\d+)|(\w+));/gi, (whole, hex, decimal, name) => {
    if (name) return ENTITIES[name] ?? whole;
    return String.fromCodePoint(hex ? Number.parseInt(hex, 16) : Number(decimal));
  });

/**
 * Finds elements by pattern, without a parser: a name matches whole, so "sheet" skips "<sheets>",
 * but an element nested in one of the same name would end it too early. Self-closing elements have
 * empty content, and a missing attribute reads as an empty text.
 */
function elements(xml: string, name: string) {
  const pattern = new RegExp(`<${name}((?:\\s[^>]*?)?)(?:/>|>([\\s\\S]*?)</${name}>)`, 'g');
  return [...xml.matchAll(pattern)].map(([, attributes = '', content = '']) => ({
    content,
    attribute: (key: string) => decoded(new RegExp(`\\s${key}="([^"]*)"`).exec(attributes)?.[1] ?? ''),
  }));
}

/** The text of a cell or shared string, whose formatted runs are separate elements. */
const textOf = (xml: string) =>
  elements(xml.replace(/<rPh[\s\S]*?<\/rPh>/g, ''), 't')
    .map(({ content }) => decoded(content))
    .join('')
    .replaceAll('_x000D_', '');

/**
 * Follows each sheet from its name in workbook.xml over its relationship id to its file. A part
 * that the archive lacks reads as empty text, so its sheet has no rows.
 */
export function readWorkbook(archive: Buffer): Map<string, Sheet> {
  const files = unzip(archive);
  const read = (name: string) => files.get(name)?.toString('utf8') ?? '';
  const shared = elements(read('xl/sharedStrings.xml'), 'si').map(({ content }) => textOf(content));
  // Targets may be relative or absolute: "worksheets/sheet1.xml" and "/xl/worksheets/sheet1.xml"
  // both become "xl/worksheets/sheet1.xml", the name in the archive.
  const targets = new Map(
    elements(read('xl/_rels/workbook.xml.rels'), 'Relationship').map(({ attribute }) => [
      attribute('Id'),
      attribute('Target').replace(/^\/?(xl\/)?/, 'xl/'),
    ]),
  );
  // Type "s" holds an index into the shared strings, "inlineStr" its own text; anything else,
  // numbers included, gives the stored value as text.
  const cellText = ({ content, attribute }: ReturnType<typeof elements>[number]) => {
    const value = decoded(elements(content, 'v')[0]?.content ?? '');
    if (attribute('t') === 's') return shared[Number(value)] ?? '';
    return attribute('t') === 'inlineStr' ? textOf(content) : value;
  };
  return new Map(
    elements(read('xl/workbook.xml'), 'sheet').map(({ attribute }) => {
      // Cell "C5" is filed under "C" in row 5. Rows and cells that the file leaves out are absent
      // from the maps, not empty.
      const rows = elements(read(targets.get(attribute('r:id')) ?? ''), 'row');
      const sheet: Sheet = new Map(
        rows.map((row) => [
          Number(row.attribute('r')),
          new Map(elements(row.content, 'c').map((cell) => [cell.attribute('r').replace(/\d+$/, ''), cellText(cell)])),
        ]),
      );
      return [attribute('name'), sheet];
    }),
  );
}
