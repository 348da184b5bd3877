// The interviews of a standalone account, as its home screen lists them.
import type { UploadIssue } from '../model/draftHolds';
import type { StoreHandle } from '../model/storeHandle';
import { CONSENT_QUESTION } from '../store/consent/consentAnswers';
import { META } from '../store/db/metaKeys';
import type { OfflineCodingRecord } from '../store/drafts/offlineCodingRows';
import { isStandaloneId } from './project';

interface DeceasedIdentity {
  /** Empty when the interview has no name yet. */
  name: string;
  age_years: number | null;
  sex: string | null;
}

export interface StandaloneRecord extends DeceasedIdentity {
  id: string;
  completed: boolean;
  updated_at: string;
  started_at: string | null;
  completed_at: string | null;
  /** Without consent there is nothing to code. */
  refused: boolean;
  coding_status: OfflineCodingRecord['status'] | null;
  /** Why the interview is held back from sending. */
  upload_issue: UploadIssue | null;
  /** The server's code for its refusal. */
  refusal_code: string | null;
}

export type RecordStatus = 'progress' | 'pending' | 'coded';

const MAX_RECORDS = 200;

interface DeceasedAnswers {
  given: unknown;
  surname: unknown;
  sex: unknown;
  age_in_years: unknown;
  age_in_years2: unknown;
}

const textOf = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value).trim() : '';

export function deceasedIdentity({
  given,
  surname,
  sex,
  age_in_years,
  age_in_years2,
}: DeceasedAnswers): DeceasedIdentity {
  const age = [age_in_years, age_in_years2]
    .map(textOf)
    .filter((text) => text !== '')
    .map(Number)
    .find((years) => Number.isFinite(years) && years >= 0);
  return {
    name: [given, surname].map(textOf).filter(Boolean).join(' '),
    age_years: age === undefined ? null : Math.floor(age),
    sex: textOf(sex) || null,
  };
}

export const recordStatus = ({
  completed,
  coding_status,
}: Pick<StandaloneRecord, 'completed' | 'coding_status'>): RecordStatus => {
  if (!completed) return 'progress';
  return coding_status === 'coded' ? 'coded' : 'pending';
};

/** Lists and objects would come as JSON text; they are no answers to these questions. */
const answer = (name: string) =>
  `CASE WHEN json_type(d.envelope, '$.data.${name}') IN ('text', 'integer', 'real')
    THEN json_extract(d.envelope, '$.data.${name}') END`;

const LIST = `SELECT d.id, d.completed, d.updated_at,
    json_extract(d.envelope, '$.startedAt') AS started_at,
    json_extract(d.envelope, '$.completedAt') AS completed_at,
    c.status AS coding_status, d.upload_issue, json_extract(e.value, '$.code') AS refusal_code,
    COALESCE(${answer(CONSENT_QUESTION)} = 'no', 0)
      OR COALESCE(json_extract(r.value, '$.envelope.decision') = 'refused', 0) AS refused,
    ${answer('Id10017')} AS given, ${answer('Id10018')} AS surname, ${answer('Id10019')} AS sex,
    ${answer('ageInYears')} AS age_in_years, ${answer('ageInYears2')} AS age_in_years2
  FROM drafts d
    LEFT JOIN offline_coding c ON c.client_draft_id = d.id
    LEFT JOIN meta e ON e.key = ? || d.id
    LEFT JOIN meta r ON r.key = ? || d.id
  WHERE d.project_id = ? ORDER BY d.updated_at DESC LIMIT ${MAX_RECORDS}`;

type ListedRow = Omit<StandaloneRecord, keyof DeceasedIdentity | 'completed' | 'refused'> &
  DeceasedAnswers & { completed: number; refused: number };

/** The last changed first. */
export async function listStandaloneRecords(db: StoreHandle, projectId: string): Promise<StandaloneRecord[]> {
  if (!isStandaloneId(projectId)) return [];
  const rows = await db.getAllAsync<ListedRow>(LIST, [META.sendError, META.draftConsent, projectId]);
  return rows.map(({ given, surname, sex, age_in_years, age_in_years2, completed, refused, ...row }) => ({
    ...row,
    completed: completed === 1,
    refused: refused === 1,
    ...deceasedIdentity({ given, surname, sex, age_in_years, age_in_years2 }),
  }));
}
