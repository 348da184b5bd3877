import { uiLanguageTag } from '../language/i18n';

/** Date and time of a timestamp in the UI language; empty when there is none or it cannot be read. */
export function formatWhen(time: string | null | undefined): string {
  const date = new Date(time ?? Number.NaN);
  if (Number.isNaN(date.getTime())) return '';
  return date.toLocaleString(uiLanguageTag(), {
    day: 'numeric',
    month: 'short',
    year: 'numeric',
    hour: 'numeric',
    minute: '2-digit',
  });
}
