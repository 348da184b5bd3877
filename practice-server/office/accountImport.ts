import type { Context } from 'hono';
import { csvRows } from '../../scripts/packs/csv';
import { readWorkbook } from '../../scripts/workbook';
import { anyText, fields, text } from '../checks';
import { bodyOf, newId, type Practice, Refused, type Routes } from '../practice';
import { newUser } from '../seed';
import { adminOffice, ownerOf, readPhone } from './accountRecords';

// Accounts from a spreadsheet with the columns name, email and phone. An account that exists is never changed.

const MOST_ROWS = 1000;

/** The cells by row number and column. */
function readSheet(filename: string, bytes: Buffer): [number, Map<string | number, string>][] {
  try {
    if (/\.xlsx$/i.test(filename)) return [...([...readWorkbook(bytes).values()][0] ?? [])];
    return csvRows(bytes.toString('utf8')).map((cells, at) => [at + 1, new Map(cells.entries())]);
  } catch {
    throw new Refused(422, 'unreadable_file');
  }
}

function judge(practice: Practice, filename: string, content: string) {
  const [header, ...body] = readSheet(filename, Buffer.from(content, 'base64'));
  const columns = new Map([...(header?.[1] ?? [])].map(([column, title]) => [title.trim().toLowerCase(), column]));
  const filled = body.filter(([, cells]) => [...cells.values()].some((cell) => cell.trim()));
  if (!columns.has('name') || !columns.has('email')) throw new Refused(422, 'missing_columns');
  if (filled.length > MOST_ROWS) throw new Refused(422, 'too_many_rows');

  /** The addresses and numbers of the new rows so far. */
  const taken = new Set<string>();
  return filled.map(([row, cells]) => {
    const cell = (title: string) => cells.get(columns.get(title) ?? '')?.trim() ?? '';
    const name = cell('name');
    const email = cell('email').toLowerCase();
    const phone = readPhone(cell('phone'));
    const existing = ownerOf(practice, email);
    const phone_clash = !!phone && (taken.has(phone) || (ownerOf(practice, phone) ?? existing) !== existing);
    const reason = [
      !name && 'The name is missing',
      !/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email) && 'Not an email address',
      cell('phone') && !phone && 'Not a 10-digit mobile number',
      taken.has(email) && 'The email is in an earlier row',
    ].find(Boolean);
    const status = reason ? 'invalid' : existing ? 'exists' : 'new';
    if (status === 'new') for (const identifier of [email, phone ?? email]) taken.add(identifier);
    const remark = reason || (status === 'new' && phone_clash ? 'The number is left out' : null);
    return { row, name, email, phone: phone ?? cell('phone'), status, reason: remark, phone_clash };
  });
}

export const addAccountImport: Routes = (app, practice) => {
  async function preview(c: Context) {
    adminOffice(c, practice);
    const { filename, content } = await bodyOf(c, fields({ filename: text(), content: anyText }));
    const rows = judge(practice, filename, content);
    const countOf = (status: string) => rows.filter((row) => row.status === status).length;
    return { rows, counts: { new: countOf('new'), exists: countOf('exists'), invalid: countOf('invalid') } };
  }

  app.post('/api/v1/users/import/preview', async (c) => c.json(await preview(c)));
  app.post('/api/v1/users/import/apply', async (c) => {
    const result = await preview(c);
    for (const { status, name, email, phone, phone_clash } of result.rows) {
      if (status !== 'new') continue;
      const person = { userId: newId(), name, email, ...(phone && !phone_clash && { phone }) };
      const fresh = { created_at: practice.stamp(), email_unverified: true, terms_required: true };
      practice.state.users.set(person.userId, newUser(person, null, [], fresh));
    }
    return c.json({ ...result, created: result.counts.new });
  });
};
