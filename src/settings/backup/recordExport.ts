// A standalone account's interviews as one readable, unencrypted file.
import { PII_FIELD_IDS } from '../../engines/smartva/input';
import { utcIsoDay } from '../../lib/dates';
import type { AccountRecord } from '../../model/account';
import type { DraftEnvelope } from '../../model/draft';
import type { SqlValue, StoreHandle } from '../../model/storeHandle';
import { writeFile } from '../../platform/files';
import { isStandaloneId, standaloneProjectId } from '../../standalone/project';
import { getStandaloneConsent } from '../../store/consent/standaloneConsent';
import { cacheFile, removeFile } from '../../store/media/mediaFiles';
import { shareAndDelete } from '../../store/media/sharedFiles';

export type ExportFormat = 'csv' | 'json';

type Row = Record<string, SqlValue>;

export interface ExportRecord {
  id: string;
  completed: boolean;
  started_at: string | null;
  completed_at: string | null;
  updated_at: string;
  answers: Record<string, unknown>;
  consent: Row[];
  coding: Row | null;
}

interface StoredDraft {
  id: string;
  completed: number;
  updated_at: string;
  envelope: string;
}

const PAGE_SIZE = 200;
const CODING_COLUMNS = `client_draft_id, status, ucod_code, ucod_uri, result, provenance, device_uuid, process_token,
  certificate_digest, result_digest, coder_profile_updated_at, created_at, updated_at`;

export const dataActionsAllowed = (account: AccountRecord | undefined): boolean => account?.standalone === true;

async function consentRows(db: StoreHandle, draftId: string): Promise<Row[]> {
  const consent = (await getStandaloneConsent(db, draftId))?.envelope;
  if (!consent) return [];
  return [
    {
      client_draft_id: draftId,
      decision: consent.decision,
      purposes_json: JSON.stringify(consent.purposes),
      notice_version_id: consent.notice_version_id,
      notice_language: consent.notice_language,
      notice_sha256: consent.notice_sha256,
      mode: consent.mode,
      witness_present: consent.witness_present === true ? 1 : 0,
      recorded_at: consent.recorded_at,
    },
  ];
}

/** In the order of their ids. */
export async function collectRecords(
  db: StoreHandle,
  accountId: string,
  omitIdentifiers = true,
): Promise<ExportRecord[]> {
  if (!isStandaloneId(accountId)) throw new Error('export_standalone_only');
  const records: ExportRecord[] = [];
  for (;;) {
    const page = await db.getAllAsync<StoredDraft>(
      'SELECT id, completed, updated_at, envelope FROM drafts WHERE project_id = ? AND id > ? ORDER BY id LIMIT ?',
      [standaloneProjectId(accountId), records.at(-1)?.id ?? '', PAGE_SIZE],
    );
    if (page.length === 0) return records;
    const codings = await db.getAllAsync<Row>(
      `SELECT ${CODING_COLUMNS} FROM offline_coding WHERE client_draft_id IN (${page.map(() => '?').join(', ')})`,
      page.map(({ id }) => id),
    );
    const codingOf = new Map(codings.map((coding) => [coding.client_draft_id, coding]));
    for (const { id, completed, updated_at, envelope } of page) {
      const { startedAt, completedAt, data } = JSON.parse(envelope) as Partial<DraftEnvelope>;
      const answers = Object.entries(data ?? {}).filter(([name]) => !(omitIdentifiers && PII_FIELD_IDS.has(name)));
      records.push({
        id,
        completed: completed === 1,
        started_at: startedAt ?? null,
        completed_at: completedAt ?? null,
        updated_at,
        answers: Object.fromEntries(answers),
        consent: await consentRows(db, id),
        coding: codingOf.get(id) ?? null,
      });
    }
  }
}

const FIXED_COLUMNS = Object.entries<(record: ExportRecord) => unknown>({
  id: ({ id }) => id,
  completed: ({ completed }) => completed,
  started_at: ({ started_at }) => started_at,
  completed_at: ({ completed_at }) => completed_at,
  updated_at: ({ updated_at }) => updated_at,
  consent_decision: ({ consent }) => consent.at(-1)?.decision,
  consent_notice_version_id: ({ consent }) => consent.at(-1)?.notice_version_id,
  consent_notice_sha256: ({ consent }) => consent.at(-1)?.notice_sha256,
  consent_mode: ({ consent }) => consent.at(-1)?.mode,
  consent_recorded_at: ({ consent }) => consent.at(-1)?.recorded_at,
  coding_status: ({ coding }) => coding?.status,
  ucod_code: ({ coding }) => coding?.ucod_code,
  coding_device_uuid: ({ coding }) => coding?.device_uuid,
  coding_process_token: ({ coding }) => coding?.process_token,
});

function csvCell(value: unknown): string {
  if (value === undefined || value === null) return '';
  const plain = typeof value === 'object' ? JSON.stringify(value) : String(value);
  // A spreadsheet would run such a cell as a formula.
  const text = /^[=+\-@\t\r]/.test(plain) && !/^-\d+(\.\d+)?$/.test(plain) ? `'${plain}` : plain;
  return /[",\n\r]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}

export function toCsv(records: readonly ExportRecord[]): string {
  const questions = [...new Set(records.flatMap(({ answers }) => Object.keys(answers)))].sort();
  const header = [...FIXED_COLUMNS.map(([name]) => name), ...questions.map((name) => `a_${name}`)];
  const lines = records.map((record) => [
    ...FIXED_COLUMNS.map(([, read]) => read(record)),
    ...questions.map((name) => record.answers[name]),
  ]);
  return [header, ...lines].map((cells) => `${cells.map(csvCell).join(',')}\r\n`).join('');
}

export function buildExport(
  records: readonly ExportRecord[],
  format: ExportFormat,
  identifiersOmitted: boolean,
  now: Date = new Date(),
): { name: string; mime: string; text: string } {
  const stem = `tamsel-records-${utcIsoDay(now)}`;
  if (format === 'csv') return { name: `${stem}.csv`, mime: 'text/csv', text: toCsv(records) };
  const file = {
    format: 'tamsel-collect-export',
    version: 1,
    exported_at: now.toISOString(),
    identifiers_omitted: identifiersOmitted,
    records,
  };
  return { name: `${stem}.json`, mime: 'application/json', text: JSON.stringify(file, null, 2) };
}

/** How many records were shared; without any, no file is made. */
export async function exportAndShare(
  db: StoreHandle,
  accountId: string,
  format: ExportFormat,
  omitIdentifiers = true,
  now: Date = new Date(),
): Promise<number> {
  const records = await collectRecords(db, accountId, omitIdentifiers);
  if (records.length === 0) return 0;
  const { name, mime, text } = buildExport(records, format, omitIdentifiers, now);
  const uri = cacheFile(name);
  try {
    await writeFile(uri, text);
    await shareAndDelete(uri, mime);
  } finally {
    await removeFile(uri);
  }
  return records.length;
}
