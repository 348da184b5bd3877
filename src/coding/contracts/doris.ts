// The replies of the ICD-11 term search, the code look-up, and of processing a certificate with DORIS and CoDEdit.
import type { Check, Checked, JsonRecord } from '../../lib/check';
import { isFilledText, isRecord, isText, listOrEmpty } from '../../lib/guards';
import { checks, filledString, onlyTrue } from './checks';

const { boolean, json, jsonRecord, lenient, listOf, nonNegativeInteger, nullable, nullableString } = checks;
const { oneOf, record, shape, string } = checks;

/**
 * Shared by the term, code and processing replies: a reply that carries any other version number
 * is refused.
 */
const schema_version = oneOf(1);
/**
 * A plain set of checks, not a shape, so that it can be spread into both the search term and the
 * code look-up and the two agree on these four fields.
 */
const entity = { code: string, title: string, uri: string, release: string };

const term = shape({
  ...entity,
  matching_text: string,
  postcoordination: boolean,
  /** 0: none, 1: possible, 2: required. */
  postcoordination_availability: json,
  related_maternal: boolean,
  related_perinatal: boolean,
  has_coding_note: boolean,
  age_restricted: onlyTrue,
  restriction_note: lenient(filledString),
  extension: lenient(boolean),
  leaf: lenient(boolean),
});
const terms = shape({ schema_version, next_cursor: nullableString, items: listOf(term), truncated: boolean });

export type DorisTerm = Checked<typeof term>;
export type DorisTermsReply = Checked<typeof terms>;

export const parseDorisTerms = (reply: unknown): DorisTermsReply => terms(reply, 'doris.terms');

/**
 * The facts about a code that must hold before its record is accepted; codeItem adds the remaining
 * keys of the reply to them.
 */
const codeFacts = shape({ ...entity, postcoordination: boolean });

/** Holds whatever else the service sent, too. */
export type DorisCodeItem = Checked<typeof codeFacts> & JsonRecord;

/**
 * The checked facts are spread last, so for their five keys the checked value replaces the raw
 * copy. Every other key comes from the first spread and has been checked as JSON but not for its
 * type.
 */
const codeItem: Check<DorisCodeItem> = (value, path) => ({
  ...jsonRecord(value, path),
  ...codeFacts(value, path),
});
const codeInfo = shape({ schema_version, item: codeItem });

export type DorisCodeInfoReply = Checked<typeof codeInfo>;

export const parseDorisCodeInfo = (reply: unknown): DorisCodeInfoReply => codeInfo(reply, 'doris.codeinfo');

/** One code of the underlying cause's cluster. */
export interface UcodPart {
  code: string;
  /**
   * Empty when the entry's title was not text, so an entry with a usable code is kept without one.
   */
  title: string;
  /**
   * An unknown or absent role is read as "stem": `{ code: '1A00', role: 'x' }` becomes code
   * "1A00", title "", role "stem" and uri null.
   */
  role: 'stem' | 'extension' | 'postcoordinated';
  uri: string | null;
}

/** Never fails: what can't be used is dropped. */
export const parseUcodParts = (value: unknown): UcodPart[] =>
  listOrEmpty(value)
    .filter(isRecord)
    .flatMap(({ code, title, role, uri }): UcodPart[] =>
      isFilledText(code)
        ? [
            {
              code,
              title: isText(title) ? title : '',
              role: role === 'extension' || role === 'postcoordinated' ? role : 'stem',
              uri: isText(uri) ? uri : null,
            },
          ]
        : [],
    );

/** A value that is broken inside is reported before a value of the wrong kind. */
const copiedRecord: Check<JsonRecord> = (value, path) => record(json(value, path), path) as JsonRecord;

/**
 * Both engines report in this form. The status and the result are checked apart from each other,
 * so a reader has to handle a null result whatever the status says.
 */
const engineResult = shape({
  status: oneOf('completed', 'rejected', 'timeout', 'malformed_response', 'unavailable'),
  result: nullable(copiedRecord),
});
/**
 * The digests and the token are checked as text and nothing is recomputed here. A broken
 * `ucod_parts` list does not refuse the reply, because its parser drops bad entries instead of
 * failing.
 */
const processed = shape({
  schema_version,
  client_revision: nonNegativeInteger,
  icd_release: string,
  certificate: copiedRecord,
  certificate_digest: string,
  result_digest: string,
  doris: engineResult,
  codedit: engineResult,
  process_token: string,
  ucod_parts: parseUcodParts,
  // Entries that aren't text are dropped and the others keep their order, so one bad note does not
  // cost the whole result.
  who_notes: (value) => listOrEmpty(value).filter(isText),
});

export type DorisEngineResult = Checked<typeof engineResult>;
export type DorisProcessReply = Checked<typeof processed>;

export const parseDorisProcess = (reply: unknown): DorisProcessReply => processed(reply, 'doris.process');
