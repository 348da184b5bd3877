/** The trimmed cells of a CSV text. */
export function csvRows(text: string): string[][] {
  const rows: string[][] = [[]];
  // A spreadsheet program puts a byte order mark before what it saves.
  const source = `${text.replace(/^\uFEFF/, '').trimEnd()}\n`;
  let read = 0;
  for (const [whole, quoted, plain = '', end] of source.matchAll(/(?:"((?:[^"]|"")*)"|([^",\r\n]*))(,|\r?\n)/gy)) {
    rows.at(-1)?.push((quoted?.replaceAll('""', '"') ?? plain).trim());
    if (end !== ',') rows.push([]);
    read += whole.length;
  }
  if (read < source.length) throw new Error(`row ${rows.length} has a stray quotation mark`);
  return rows.slice(0, -1);
}

/** The rows of a CSV text with a header row, which must have these columns. */
export function readCsv<Column extends string>(text: string, columns: readonly Column[]): Record<Column, string>[] {
  const [header = [], ...body] = csvRows(text);
  const missing = columns.filter((column) => !header.includes(column));
  if (missing.length > 0) throw new Error(`the column ${missing.join(', ')} is missing`);
  return body.map((cells, at) => {
    if (cells.length !== header.length) throw new Error(`row ${at + 2} has ${cells.length} of ${header.length} fields`);
    return Object.fromEntries(columns.map((column) => [column, cells[header.indexOf(column)]])) as Record<
      Column,
      string
    >;
  });
}

/** The items of a field that lists several. */
export const listOf = (field: string): string[] =>
  field
    .split(';')
    .map((item) => item.trim())
    .filter(Boolean);
