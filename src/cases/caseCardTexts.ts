// What case cards and case screens say in words: the warning that somebody else is at work on the interview.

import { formatDisplayTimestamp } from '../language/dateText';
import { t } from '../language/i18n';
import { parseTime } from '../lib/dates';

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
