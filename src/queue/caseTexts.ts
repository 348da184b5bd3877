// What a case's card says.
import { dateOnly, formatDisplayTimestamp } from '../language/dateText';
import { t } from '../language/i18n';
import { parseTime } from '../lib/dates';
import { APP_VERSION } from '../platform/appVersion';
import { ErrorCode } from '../server/errorCodes';
import { isInternalPlaceholderUnit } from '../server/orgUnits';
import type { QueueRow } from './queueRules';

type Part = string | false | null | undefined;
const present = (parts: Part[]) => parts.filter((part): part is string => Boolean(part));
export const dotted = (...parts: Part[]): string => present(parts).join(' · ');

export const shortCaseNumber = (masked: string | null | undefined): string | undefined =>
  /-(\d{4,})_\d+$/.exec(masked ?? '')?.[1];

export function caseLabel({ va_uniqueid_masked }: QueueRow): string {
  const number = shortCaseNumber(va_uniqueid_masked);
  return number ? t('queueCaseNumber', { number }) : va_uniqueid_masked;
}

export const placeLine = ({ project_id, site_id, va_submission_date }: QueueRow): string =>
  dotted(project_id, !isInternalPlaceholderUnit(site_id) && site_id, dateOnly(va_submission_date));

function facts(item: QueueRow) {
  const fact = (name: string, value: unknown) => String(value ?? '').trim() && `${name}: ${value}`;
  return {
    age: fact('Age', item.va_deceased_age),
    sex: fact('Sex', item.va_deceased_gender),
    interviewer: item.va_data_collector && t('queueInterviewer', { name: item.va_data_collector }),
    form: fact('Form', item.va_form_id),
    coded: fact('Coded', dateOnly(item.va_coding_date?.trim())),
    reviewed: fact('Reviewed', dateOnly(item.va_reviewed_at?.trim())),
  };
}

export const caseFacts = (item: QueueRow): string[] => present(Object.values(facts(item)));

export function codingServerStatusText({ needs_recode, server_status, server_code }: QueueRow): string | null {
  if (needs_recode) return t('codingStaleRecode');
  if (server_status === 'pending') return t('codingServerPending');
  if (server_status !== 'refused') return null;
  const code = server_code ?? '';
  if (code === ErrorCode.CODED_VERSION_SUPERSEDED) return t('codingStaleRecode');
  const key = `codingRefused_${code}`;
  const isKnown = /^[a-z_]+$/.test(code) && t(key) !== key;
  return t('codingServerRefused', { reason: isKnown ? t(key) : t('codingRefused_unknown', { code: code || '?' }) });
}

export function recodeDeadlineText({ recode_until, recodeable }: QueueRow, now = Date.now()): string | null {
  if (!recode_until) return null;
  if (recodeable) return t('codingRecodeUntil', { date: formatDisplayTimestamp(recode_until) });
  return parseTime(recode_until) <= now ? t('codingRecodeClosed') : null;
}

/** For a message to the help desk. */
export function codedCaseSupportText(item: QueueRow, now = Date.now()): string {
  const { age, sex, form, coded } = facts(item);
  return present([
    `Case ${item.va_uniqueid_masked}`,
    placeLine(item),
    dotted(age, sex, form, coded),
    dotted(item.va_code_status, item.recodeable && 'Recodeable'),
    codingServerStatusText(item),
    item.server_status === 'refused' && item.server_code && `Code: ${item.server_code}`,
    recodeDeadlineText(item, now),
    `App ${APP_VERSION}`,
  ]).join('\n');
}
