import type { Checked } from '../../lib/check';
import { isFilledText, isRecord } from '../../lib/guards';
import { checks, optionalString } from './checks';

const { array, nullableString, record, shape, string } = checks;

const result = shape({
  /** A result without a code can be shown but not chosen. */
  icd_code: nullableString,
  icd_to_display: string,
  title: optionalString,
  linearization_uri: optionalString,
  class_kind: optionalString,
  tier: optionalString,
});

export type IcdSearchResult = Checked<typeof result>;
export interface IcdSearchReply {
  results: IcdSearchResult[];
  /** Why the server left matches out. */
  excludedMessage?: string;
}

/** The server sends either the bare list or a record around it. */
export function parseIcdSearch(reply: unknown): IcdSearchReply {
  const { results, excluded } = Array.isArray(reply) ? { results: reply } : record(reply, 'icd.search');
  const message = isRecord(excluded) ? excluded.message : undefined;
  return { results: array(results, 'icd.search', result), ...(isFilledText(message) && { excludedMessage: message }) };
}
