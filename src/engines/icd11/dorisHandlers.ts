// The nine DORIS calls of the coding panels, answered from an engine. The practice server runs this too, so it takes
// the platform's digest and random as arguments.
import type { DorisCodeInfoReply, DorisProcessReply, DorisTerm, DorisTermsReply } from '../../coding/contracts/doris';
import { type AllowabilityIndex, type CodingContext, checkAllowability } from '../../coding/icd11/allowability';
import { extractIcd11CodeExpression, firstStem, icd11PrimaryStem, isCluster } from '../../coding/icd11/codeSyntax';
import { isCount, isText, type JsonObject } from '../../lib/guards';
import { DorisCertificateError } from './certificateFields';
import { dorisError, engineRefusal, invalidInput, personalData } from './dorisErrors';
import { createGuidance, type GuidanceEndpoint, INVALID_GUIDANCE_REQUEST } from './guidance';
import { PostcoordinationError } from './guidanceReader';
import { MAX_EXPRESSION_LENGTH, MAX_URI_LENGTH } from './normalCertificate';
import { assertNoPii, assertNoPiiInText, PiiBoundaryError } from './piiBoundary';
import { DorisRequestError, processCertificate } from './processing';
import { codeinfoItem, MAX_TERMS, searchTerms, selectionRefusal, validSubtreeUris } from './terms';
import { ENGINE_PROVENANCE, type WhoEngineApi, WhoUnavailableError } from './whoEngineApi';
import { codePointLength } from './whoText';

/** Arguments are `unknown`: the handlers check them, as a server would. All reject with an `ApiError`. */
export interface DorisHandlers {
  onTerms(query: unknown, limit?: unknown, subtreeUris?: unknown): Promise<DorisTermsReply>;
  onCodeInfo(code: unknown): Promise<DorisCodeInfoReply>;
  onSelectionCheck(code: unknown, uri: unknown): Promise<DorisCodeInfoReply>;
  onProcess(clientRevision: unknown, certificate: unknown): Promise<DorisProcessReply>;
  onGuidance(endpoint: GuidanceEndpoint, json: unknown): Promise<JsonObject>;
  /** The stem by which a cause is judged and mapped to a VA cause. */
  primaryStem(code: string): Promise<string>;
}

interface HandlerOptions {
  /** SHA-256 of a text, in hex. */
  digest(text: string): string | Promise<string>;
  /**
   * Gets the whole reply except the token itself, so the token can be derived from all the other
   * fields.
   */
  processToken(reply: Omit<DorisProcessReply, 'process_token'>): string;
  /** Marks the terms that don't fit the deceased's age. */
  allowability?: { index: AllowabilityIndex; context: CodingContext } | undefined;
}

export const INVALID_REQUEST = {
  terms: 'The terminology request is invalid.',
  codeinfo: 'The code request is invalid.',
  'selection-check': 'The selected ICD-11 code is invalid.',
  process: 'The DORIS process request is invalid.',
} as const;

export const SELECT_A_CODE = 'Select a valid ICD-11 code.';
const INVALID_CERTIFICATE = 'The DORIS certificate is invalid.';
/**
 * Both limits apply after trimming: " a " has length 1 and is refused.
 */
const QUERY_LENGTH = { least: 2, most: 80 };

const { icd11_engine, doris_engine, doris_rules } = ENGINE_PROVENANCE;
/**
 * Handed to `processCertificate` with each certificate. A change of any of the three versions
 * gives a different text.
 */
const ENGINE_BINDING = `icd11-engine-${icd11_engine}+doris-${doris_engine}+rules-${doris_rules}`;

/** Empty for anything but a text whose trimmed length is within the limit. */
const trimmedWithin = (value: unknown, most: number): string =>
  isText(value) && codePointLength(value.trim()) <= most ? value.trim() : '';

interface Wording {
  /** For a request that holds personal data. */
  invalid: string;
  /**
   * Takes the place of the violation's own path in the refusal. Without it the caller is told the
   * exact field.
   */
  invalidPath?: string;
  /**
   * Left undefined, it lets the default message of `engineRefusal` apply.
   */
  unavailable?: string;
}

/** Turns the failures of the layers below into the server's refusals. */
async function refusing<Reply>({ invalid, invalidPath, unavailable }: Wording, work: () => Promise<Reply>) {
  try {
    // The `await` is needed: if the promise were returned as it is, its rejection would bypass the
    // `catch` and reach the caller untranslated.
    return await work();
  } catch (error) {
    if (error instanceof WhoUnavailableError) throw engineRefusal(unavailable);
    if (error instanceof PiiBoundaryError) throw personalData(error, invalid, invalidPath);
    if (error instanceof DorisCertificateError) throw invalidInput(error.message, error.fields);
    if (error instanceof DorisRequestError) throw invalidInput(error.message);
    if (error instanceof PostcoordinationError) throw dorisError(error.status, error.code, error.message);
    // Refusals that `work` has thrown as an `ApiError`, such as those from `invalidInput`, pass
    // through here unchanged, and so does an error of a kind not listed above.
    throw error;
  }
}

export function createDorisHandlers(api: WhoEngineApi, options: HandlerOptions): DorisHandlers {
  const { digest, processToken, allowability } = options;
  // Made once for this set of handlers, because the count of running guidance requests lives
  // inside it. One made per call would never see a second request and so never answer "busy".
  const guidance = createGuidance(api);

  function ageMarked(term: DorisTerm): DorisTerm {
    // Without the sex: a code of the other sex is refused at the save, not marked here.
    const verdict =
      allowability && checkAllowability(allowability.index, term.code, { ageGroup: allowability.context.ageGroup });
    // Without `allowability` the verdict is undefined, and the term goes back unmarked. Any other
    // status also leaves it as it is, so a term is never removed from the list here.
    if (verdict?.status !== 'age_confirm') return term;
    const { restriction_note } = verdict.restriction;
    // Marks a copy, not the term that the search returned. An empty or missing note adds no
    // `restriction_note` key at all.
    return { ...term, age_restricted: true, ...(restriction_note && { restriction_note }) };
  }

  return {
    onTerms: (givenQuery, givenLimit, subtreeUris) =>
      refusing({ invalid: INVALID_REQUEST.terms }, async () => {
        // Anything that is no text, or is too long, becomes an empty string here. Its length of 0
        // then fails the test for the least length below, so one check covers all of these cases.
        const query = trimmedWithin(givenQuery, QUERY_LENGTH.most);
        // `null` counts as not given, just like `undefined`; a limit of 0 doesn't, and is refused.
        const limit = givenLimit ?? MAX_TERMS;
        const isLimit = isCount(limit) && limit >= 1 && limit <= MAX_TERMS;
        if (codePointLength(query) < QUERY_LENGTH.least || !isLimit || !validSubtreeUris(subtreeUris)) {
          throw invalidInput(INVALID_REQUEST.terms);
        }
        // The personal data checks come before the search, so that a refused text isn't passed on
        // to it. They come after the checks of form, so the URIs are known to be a valid list or
        // missing.
        assertNoPiiInText(query, 'query');
        // The index makes the path point at the one entry concerned: the second URI is reported as
        // `subtree_uris[1]`.
        for (const [index, uri] of (subtreeUris ?? []).entries()) assertNoPiiInText(uri, `subtree_uris[${index}]`);
        const { items, truncated } = await searchTerms(api, query, { limit, subtreeUris });
        // There is no paging: the cursor is null even when the list was cut, and `truncated` alone
        // says that there was more.
        return { schema_version: 1, items: items.map(ageMarked), truncated, next_cursor: null };
      }),

    onCodeInfo: (givenCode) =>
      refusing({ invalid: INVALID_REQUEST.codeinfo }, async () => {
        const code = trimmedWithin(givenCode, MAX_EXPRESSION_LENGTH);
        // The empty string stands for a blank code, for one that is too long and for a value that
        // is no text; all three get the same refusal.
        if (!code) throw invalidInput(INVALID_REQUEST.codeinfo);
        assertNoPiiInText(code, 'code');
        const item = await codeinfoItem(api, code);
        // A well-formed code that yields no item has its own error code, so the caller can tell it
        // from a malformed request.
        if (!item) throw dorisError(422, 'CODE_NOT_FOUND', SELECT_A_CODE);
        return { schema_version: 1, item };
      }),

    onSelectionCheck: (givenCode, givenUri) =>
      refusing({ invalid: INVALID_REQUEST['selection-check'] }, async () => {
        const code = trimmedWithin(givenCode, MAX_EXPRESSION_LENGTH);
        const uri = trimmedWithin(givenUri, MAX_URI_LENGTH);
        if (!code || !uri) throw invalidInput(INVALID_REQUEST['selection-check']);
        assertNoPiiInText(code, 'code');
        assertNoPiiInText(uri, 'uri');
        const item = await codeinfoItem(api, code);
        // This also covers a code without an item: its `uri` is then undefined, which can't equal
        // the non-empty `uri`. Such a code is answered with `INVALID_SELECTION` here, not with
        // `CODE_NOT_FOUND` as in `onCodeInfo`. Past this line `item` is known to exist.
        if (item?.uri !== uri)
          throw dorisError(422, 'INVALID_SELECTION', 'The selected code does not match its WHO URI.');
        // A matching URI isn't enough: the item can still be refused as a selection, and the text
        // returned is the message of the refusal.
        const refusal = await selectionRefusal(api, item);
        if (refusal) throw dorisError(422, 'INVALID_SELECTION', refusal);
        return { schema_version: 1, item };
      }),

    onProcess: (client_revision, certificate) =>
      refusing({ invalid: INVALID_CERTIFICATE, invalidPath: 'certificate' }, async () => {
        // Covers the certificate as it came in, before any processing. The wording above reports a
        // violation under the path `certificate`, whichever field it was found in.
        assertNoPii(certificate, 'certificate');
        const request = { schema_version: 1, client_revision, certificate };
        const reply = await processCertificate(api, request, { digest, engineBinding: ENGINE_BINDING });
        // The token is computed from the finished reply and then added to a copy, so it doesn't
        // cover itself.
        return { ...reply, process_token: processToken(reply) };
      }),

    // The shape of `json` is checked in `answer`, which knows the fields of each endpoint. Its
    // refusals keep their own status, such as 429 when too many requests run.
    onGuidance: (endpoint, json) =>
      refusing({ invalid: INVALID_GUIDANCE_REQUEST, unavailable: 'WHO ICD-11 guidance is unavailable.' }, () =>
        guidance.answer(endpoint, json),
      ),

    primaryStem: (code) =>
      refusing({ invalid: INVALID_REQUEST.codeinfo }, async () => {
        const expression = extractIcd11CodeExpression(code);
        const stem = expression && firstStem(expression);
        // Fails when no expression can be read from the text, or when the expression has no stem
        // to start with.
        if (!expression || !stem) throw invalidInput(INVALID_REQUEST.codeinfo);
        // A code that is no cluster is its own answer, without asking the engine. Only a cluster
        // needs the engine's data to decide which stem counts.
        if (!isCluster(expression)) return stem;
        const info = await api.codeinfo(expression);
        // The engine must answer for exactly this expression. A missing answer and one for another
        // code are refused alike, so the stem is never taken from the data of a different
        // expression.
        if (info?.code !== expression) throw dorisError(422, 'CODE_NOT_FOUND', SELECT_A_CODE);
        return icd11PrimaryStem(info, stem);
      }),
  };
}
