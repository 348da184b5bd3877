/** What the form tells about the values that came from the interview. */
import type { DorisWorkspaceState } from '../../coding/contracts/workspace';
import { recordOf, sectionOf } from '../../coding/icd11/certificate';
import { SHORT_MONTHS } from '../../coding/icd11/datePrecision';
import { parseInterval, UNKNOWN_UNIT } from '../../coding/icd11/interval';
import { isFilledText, isText } from '../../lib/guards';

/** `path` is "Section.Field". */
export function provenanceBadge(provenance: unknown, path: string): string | undefined {
  const { sources, note } = recordOf(recordOf(provenance)[path]);
  const items = Array.isArray(sources) ? sources.filter(isText) : [];
  return items.length > 0 ? `from interview (${items.join(', ')}${isFilledText(note) ? `; ${note}` : ''})` : undefined;
}

/** After a save the initial certificate is the coder's, and only the reset certificate is still the interview's. */
export function interviewValue(doris: DorisWorkspaceState, field: 'EstimatedAge' | 'DateDeath'): string | undefined {
  const provenance = doris.reset_prefill_provenance ?? doris.prefill_provenance;
  if (!provenanceBadge(provenance, `AdministrativeData.${field}`)) return undefined;
  const prefilled = doris.reset_certificate ?? (doris.saved_processing ? undefined : doris.initial_certificate);
  const value = sectionOf(prefilled, 'AdministrativeData')[field];
  return isFilledText(value) ? value : undefined;
}

const UNIT_WORDS: Record<string, string> = {
  Y: 'year',
  M: 'month',
  W: 'week',
  D: 'day',
  H: 'hour',
  MI: 'minute',
  S: 'second',
};

export function intervalInWords(interval: string): string {
  const { value, unit } = parseInterval(interval);
  if (unit === UNKNOWN_UNIT) return 'unknown';
  const word = UNIT_WORDS[unit];
  return value && word ? `${value} ${word}${Number(value) === 1 ? '' : 's'}` : interval;
}

export function dateInWords(date: string): string {
  const [year, month, day] = date.slice(0, 10).split('-');
  const name = SHORT_MONTHS[Number(month) - 1];
  return day && name ? `${day} ${name} ${year}` : date;
}
