import type { OfflineCodingCase, OfflineCodingRecord } from '../store/drafts/offlineCodingRows';
import type { OpenedOfflineCase } from './openedCase';

export const NOT_AVAILABLE = 'This case is not available for offline coding.';

const DATE_LENGTH = 'yyyy-mm-dd'.length;
const NONE = '—';

const STATUS_TEXTS = { coded: 'Coded', rejected: 'Rejected', draft: 'Draft (engine did not complete)' };

const statusText = (status: OfflineCodingRecord['status'] | null | undefined): string =>
  (status && STATUS_TEXTS[status]) || 'Not coded';

const dayOf = (time: string | null): string => (time && time.length >= DATE_LENGTH ? time.slice(0, DATE_LENGTH) : '');

export const caseLabel = (row: OfflineCodingCase): string =>
  [
    row.client_draft_id,
    dayOf(row.completed_at ?? row.updated_at),
    row.org_unit_id ?? NONE,
    statusText(row.offline_status),
  ].join(' · ');

export const caseFacts = ({ row, draft, coding }: OpenedOfflineCase): string[] => [
  `Org unit: ${row.org_unit_id ?? NONE}`,
  `Interview started: ${dayOf(row.started_at) || NONE}`,
  `Interview completed: ${dayOf(row.completed_at) || NONE}`,
  `Instrument: ${draft.instrumentId} ${draft.instrumentVersion}`,
  `Coding: ${statusText(coding?.status)}${coding?.ucod_code ? ` — ${coding.ucod_code}` : ''}`,
];
