/** How wrong the phone's clock is, in words. */
import { t } from '../../language/i18n';
import type { PhoneClock } from '../../server/phoneClock';

export function clockSpan(seconds: number): string {
  const minutes = Math.floor(seconds / 60);
  const hours = Math.floor(minutes / 60);
  if (hours >= 24) return t('clockSpanDays', { days: Math.floor(hours / 24), hours: hours % 24 });
  return hours >= 1 ? t('clockSpanHours', { hours, minutes: minutes % 60 }) : t('clockSpanMinutes', { minutes });
}

export const clockMessage = ({ offsetSeconds }: Pick<PhoneClock, 'offsetSeconds'>): string =>
  t(offsetSeconds > 0 ? 'clockWrongAhead' : 'clockWrongBehind', { amount: clockSpan(Math.abs(offsetSeconds)) });
