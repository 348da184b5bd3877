import type { Context } from 'hono';

export type Cell = string | number | boolean | null | undefined;

function field(cell: Cell): string {
  let text = String(cell ?? '');
  // A spreadsheet runs a cell that begins like a formula, and names and answers are typed by anybody.
  if (/^(\s*[=+\-@]|[\t\r\n])/.test(text) && !/^-\d+(\.\d+)?$/.test(text)) text = `'${text}`;
  // Some locales split at semicolons, which would begin a new cell.
  return /[",;\t\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}

/** A download. The byte order mark makes spreadsheets read it as UTF-8. */
export function csvReply(c: Context, fileName: string, header: readonly string[], rows: readonly Cell[][]): Response {
  const lines = [header, ...rows].map((row) => `${row.map(field).join(',')}\r\n`);
  return c.body(`\ufeff${lines.join('')}`, 200, {
    'Content-Type': 'text/csv; charset=utf-8',
    'Content-Disposition': `attachment; filename="${fileName}"`,
    'Cache-Control': 'no-store',
  });
}
