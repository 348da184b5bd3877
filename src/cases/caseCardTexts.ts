// What case cards and case screens say in words: times, and the warning that somebody else is at work on the interview.

import { dayAndTimeText, dayText } from '../language/dateText';
import { t } from '../language/i18n';
import { parseTime } from '../lib/dates';

const BARE_DAY = /^\d{4}-\d{2}-\d{2}$/;

/** A bare day stays the same day in every time zone; a text that is no date is shown as it is. */
export function formatDisplayTimestamp(value: string | null | undefined): string {
  const text = value?.trim() ?? '';
  const date = new Date(text);
  if (Number.isNaN(date.getTime())) return text;
  return BARE_DAY.test(text) ? dayText(date, 'UTC') : dayAndTimeText(date);
}

/** With the sync state, the texts say how old the news is. */
export function otherDraftWarning(
  startedAt: string | null | undefined,
  name?: string | null | undefined,
  sync?: { lastAt?: number | null | undefined } | undefined,
): string {
  const time = sync?.lastAt ? formatDisplayTimestamp(new Date(sync.lastAt).toISOString()) : t('syncChipNever');
  const key = sync ? 'otherDraftActive' : 'otherDraftLive';
  if (!startedAt || Number.isNaN(parseTime(startedAt))) return t(key, { time });
  const date = formatDisplayTimestamp(startedAt);
  return name ? t(`${key}ByAt`, { name, date, time }) : t(`${key}At`, { date, time });
}
