/**
 * The picker calls no service itself: it sends messages to this bridge, which checks them, drops stale answers, and
 * hands the host only codes that the service verified during the certificate's current revision.
 */
import type { WorkspaceIdentity } from '../../coding/contracts/workspace';
import type { SelectedCause } from '../../coding/icd11/certificate';
import { type CaseApi, normalizeDorisError, type WorkspaceTransport } from '../../coding/workspaceApi';
import { createChecks } from '../../lib/check';
import { isRecord, isText } from '../../lib/guards';
import { ApiError, isSessionEnd } from '../../model/errors';
import { isAllocationLost } from '../allocationLost';
import { MAX_TERMS } from './autoSearch';
import { REQUEST_FAILED } from './pickerErrors';

export interface PickerInit {
  title: string;
  /** "#rrggbb", for the rule above the title. */
  accent: string;
  allowUncoded?: boolean | undefined;
  query?: string | undefined;
  /** The underlying cause is being chosen, not a line's condition. */
  finalMode?: boolean | undefined;
}

export type PickerChoice = SelectedCause;

export type GuidanceKind = 'postcoordination' | 'postcoordination-options' | 'hierarchy' | 'related' | 'details';
export type RequestKind = 'terms' | 'codeinfo' | 'selection-check' | GuidanceKind;

export type PickerMessage =
  | { t: 'req'; id: number; path: RequestKind; body: object }
  | { t: 'select'; choice: { code: string; uri: string; causing_condition_unknown?: true } }
  | { t: 'uncoded'; text: string }
  | { t: 'close' };

/** `status` is 0 when there was no HTTP reply. */
export type PickerFailure = { code: string; message: string; status: number };

export type PickerReply = { t: 'res'; id: number } & (
  | { ok: true; data: unknown }
  | { ok: false; error: PickerFailure }
);

export type PickerApi = Pick<CaseApi, 'searchDorisTerms' | 'getDorisCodeInfo' | 'checkDorisSelection'>;

export interface PickerBridgeOptions {
  api: PickerApi;
  request: WorkspaceTransport;
  identity: WorkspaceIdentity;
  /**
   * Read at each request and each choice, so it has to give the present value. A change makes
   * earlier checks and running requests stale.
   */
  revision(): number;
  /**
   * Left out, the bridge counts as active until it is disposed of.
   */
  isActive?(): boolean;
  /**
   * Only false refuses uncoded text: null, undefined or no function at all lets it through.
   */
  allowUncoded?(): boolean | null | undefined;
  onForbidden(): void;
  onSelect(choice: PickerChoice): void;
  onUncoded(text: string): void;
  onClose(): void;
}

export interface PickerBridge {
  /**
   * `reply` is not called for messages other than requests, nor for an answer that has gone stale.
   */
  handle(message: unknown, reply: (reply: PickerReply) => void): void;
  dispose(): void;
}

/**
 * Parsing happens inside the `try`, so a malformed reply is handled by `normalizeDorisError` just
 * like a failed request.
 */
export async function dorisGuidance<Reply>(
  request: WorkspaceTransport,
  { vaSid }: WorkspaceIdentity,
  kind: GuidanceKind,
  body: object,
  parse: (reply: unknown) => Reply,
): Promise<Reply> {
  try {
    const path = `/api/v1/doris-clinical/${kind}/${encodeURIComponent(vaSid)}`;
    return parse(await request(path, { method: 'POST', json: { schema_version: 1, ...body } }));
  } catch (error) {
    return normalizeDorisError(error);
  }
}

const MAX_TEXT = 300;
const MAX_SUBTREES = 50;
const BUSY_RETRY_MS = 500;
/**
 * Together with the pause this makes at least 10 seconds of waiting (20 × 500 ms) and 21 attempts
 * before the busy error is passed on.
 */
const BUSY_RETRIES = 20;

/**
 * Any body that fails one of these checks throws an error with status 400, which the picker
 * receives as a failed reply.
 */
const { fail, lenient, oneOf, shape, string, stringArray, where } = createChecks(
  () => new ApiError(400, 'invalid_picker_request'),
);
/**
 * The lower bound refuses empty text, so a missing code or URI can't pass as "".
 */
const textUpTo = (most: number) => where(string, ({ length }) => length >= 1 && length <= most);
const [code, text, uri] = [textUpTo(128), textUpTo(MAX_TEXT), textUpTo(2048)];

const termsBody = shape({
  query: text,
  // Corrects the limit instead of refusing it: 50 becomes 20, 0 becomes 1, 7.9 becomes 7, and
  // anything but a finite number becomes 20.
  limit: (value) => (Number.isFinite(value) ? Math.min(MAX_TERMS, Math.max(1, Math.trunc(Number(value)))) : MAX_TERMS),
  subtree_uris: lenient(where(stringArray, ({ length }) => length <= MAX_SUBTREES)),
});
const codeBody = shape({ code });
const selectionBody = shape({ code, uri });
/**
 * The keys double as the list of guidance kinds that may be asked for, so a new kind needs its
 * body check here.
 */
const GUIDANCE_BODIES = {
  postcoordination: codeBody,
  hierarchy: codeBody,
  details: codeBody,
  related: shape({ code, chapter: oneOf('maternal', 'perinatal') }),
  'postcoordination-options': shape({ stem_code: code, axis_id: text, parent_uri: uri }),
};
/**
 * Looks at own keys only, so an inherited name such as "toString" isn't taken for a kind.
 */
const isGuidance = (kind: string): kind is GuidanceKind => Object.hasOwn(GUIDANCE_BODIES, kind);

/**
 * An error that came without an HTTP reply gets status 0, or 401 when the session has ended, so
 * that the picker can tell the two apart.
 */
const failureOf = (error: unknown): PickerFailure =>
  error instanceof ApiError
    ? { code: error.code ?? 'request_failed', message: error.message || 'The request failed.', status: error.status }
    : { code: 'request_failed', message: REQUEST_FAILED, status: isSessionEnd(error) ? 401 : 0 };

export function createPickerBridge(host: PickerBridgeOptions): PickerBridge {
  const { api, request, identity } = host;
  // The choices the service confirmed, each with the revision it was confirmed at. An entry from
  // an older revision stays but is of no use until the code is checked again.
  const verified = new Map<string, { choice: PickerChoice; revision: number }>();
  // The newline keeps code and URI from running together into the key of another pair.
  const keyOf = (choice: { code: string; uri: string }) => `${choice.code}\n${choice.uri}`;
  let disposed = false;
  const isActive = () => !disposed && (host.isActive?.() ?? true);

  function dispose() {
    disposed = true;
    verified.clear();
  }

  /** The service refuses a third guidance request at once, and a coder soon has three cards loading. */
  async function guide(
    kind: GuidanceKind,
    body: object,
    isCurrent: () => boolean,
    retries = BUSY_RETRIES,
  ): Promise<unknown> {
    try {
      // The card that asked validates the reply.
      return await dorisGuidance(request, identity, kind, body, (reply) => reply);
    } catch (error) {
      // Other errors are passed on at once, and so is the busy one when no retries are left.
      if (!(error instanceof ApiError) || error.code !== 'GUIDANCE_BUSY' || retries === 0) throw error;
      await new Promise((resolve) => setTimeout(resolve, BUSY_RETRY_MS));
      // The certificate may have changed during the pause. Throwing ends the retries, and `answer`
      // then drops the error without a reply.
      if (!isCurrent()) throw error;
      return guide(kind, body, isCurrent, retries - 1);
    }
  }

  // Checks the body for its kind before calling the service. As the function is async, a failed
  // check becomes a rejection that `answer` turns into a reply.
  async function run(kind: string, body: unknown, isCurrent: () => boolean): Promise<unknown> {
    if (kind === 'terms') {
      const { query, limit, subtree_uris } = termsBody(body, '');
      return api.searchDorisTerms(identity.vaSid, query, { limit, ...(subtree_uris && { subtreeUris: subtree_uris }) });
    }
    if (kind === 'codeinfo') return api.getDorisCodeInfo(identity.vaSid, codeBody(body, '').code);
    if (kind === 'selection-check') {
      const sent = selectionBody(body, '');
      const reply = await api.checkDorisSelection(identity.vaSid, sent.code, sent.uri);
      const choice = { code: reply.item.code, title: reply.item.title, uri: reply.item.uri };
      // Filed under the code and URI of the reply, not those sent. `isCurrent` ensures that the
      // revision is still the one the request started with.
      if (isCurrent()) verified.set(keyOf(choice), { choice, revision: host.revision() });
      return reply;
    }
    if (!isGuidance(kind)) return fail('');
    return guide(kind, GUIDANCE_BODIES[kind](body, ''), isCurrent);
  }

  // Remembers the revision at the time of asking. If it changes or the bridge closes, no reply is
  // given at all, and the promise on the asking side stays pending.
  function answer(id: number, kind: string, body: unknown, reply: (reply: PickerReply) => void) {
    const revision = host.revision();
    const isCurrent = () => isActive() && host.revision() === revision;
    run(kind, body, isCurrent).then(
      (data) => {
        if (isCurrent()) reply({ t: 'res', id, ok: true, data });
      },
      (error) => {
        if (!isCurrent()) return;
        // The host hears of the lost case before the picker gets the error.
        if (isAllocationLost(error)) host.onForbidden();
        reply({ t: 'res', id, ok: false, error: failureOf(error) });
      },
    );
  }

  // A choice that wasn't verified at the present revision is ignored without a message.
  function select(choice: unknown) {
    if (!isRecord(choice) || !isText(choice.code) || !isText(choice.uri)) return;
    const entry = verified.get(keyOf({ code: choice.code, uri: choice.uri }));
    if (!entry || entry.revision !== host.revision()) return;
    // Title, code and URI come from the stored entry, so the message can't supply a title of its
    // own. Only a literal true sets the unknown-cause flag.
    host.onSelect({
      ...entry.choice,
      ...(choice.causing_condition_unknown === true && { causingConditionUnknown: true }),
    });
  }

  // Text that is empty after trimming, or longer than 300 characters, is ignored without a
  // message.
  function uncoded(typed: unknown) {
    const words = isText(typed) ? typed.trim() : '';
    if (host.allowUncoded?.() !== false && words !== '' && words.length <= MAX_TEXT) host.onUncoded(words);
  }

  return {
    dispose,
    handle(message, reply) {
      if (!isRecord(message) || !isActive()) return;
      if (message.t === 'req' && typeof message.id === 'number' && isText(message.path)) {
        answer(message.id, message.path, message.body, reply);
      } else if (message.t === 'select') select(message.choice);
      else if (message.t === 'uncoded') uncoded(message.text);
      else if (message.t === 'close') {
        // Disposed of first, so that whatever `onClose` sets off already finds the bridge
        // inactive.
        dispose();
        host.onClose();
      }
    },
  };
}
