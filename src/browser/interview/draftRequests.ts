// What the draft store sends to the server. A write whose reply was lost may have been stored: when it then stands in the
// way of the next one, that is no conflict. Nor is it when it stands in its own way: a browser whose connection breaks
// may send the request again by itself.
import { createChecks } from '../../lib/check';
import { isCount, isFilledText } from '../../lib/guards';
import type { LastChange } from '../../model/access';
import type { Answers } from '../../model/draft';
import { ApiError, type CsrfContext, malformedReply } from '../../model/errors';
import { readLastChange } from '../../server/accessSummary';
import { requestClientJson } from '../../server/api';
import { ErrorCode } from '../../server/errorCodes';
import { isOutOfReach } from '../../server/network';
import { hashInAnyOrder } from '../../store/drafts/knownVersions';
import { answersDigest } from './draftSections';

const { guard, lenient, nonNegativeInteger, openShape, optional, record, shape, string } = createChecks(malformedReply);
const filledText = guard(isFilledText);
const readReply = openShape({
  draft: shape({
    draft_id: string,
    updated_at: filledText,
    current_section: lenient(string),
    status: lenient(string),
  }),
  envelope: openShape({ data: optional(record) }),
});
const writeReply = shape({
  saved_sections: nonNegativeInteger,
  draft: shape({ draft_id: string, updated_at: filledText, sections_saved: lenient(guard(isCount)) }),
});

/** A refusal that trying again would not change, unlike the server's maintenance or a proxy's page while it restarts. */
export const isRefusal = (error: unknown): error is ApiError =>
  error instanceof ApiError && error.status >= 400 && ![408, 429].includes(error.status) && !isOutOfReach(error);

const isConflict = (error: unknown): error is ApiError => error instanceof ApiError && error.status === 409;
const isStale = (error: unknown) => error instanceof ApiError && error.code === ErrorCode.DRAFT_STALE;

type SavedDraft = ReturnType<typeof writeReply>['draft'];

interface DraftWrite {
  /** With the server time that the write is based on. */
  body: { if_updated_at: string | undefined };
  /** All answers that the server has after the write. */
  whole: Answers;
  /** Whether to go on from this tab's own lost write. */
  mayContinue(change: LastChange | undefined): boolean;
}

export class DraftRequests {
  private readonly endpoint: string;
  private readonly csrf: CsrfContext;
  /** Digests of the answers that the server may have, although its reply was lost. */
  readonly unanswered = new Set<string>();
  /** The same of whole submissions, to which the server may add the outcome. */
  private readonly submitted = new Set<string>();

  constructor({ endpoint, csrf }: { endpoint: string; csrf: CsrfContext }) {
    this.endpoint = endpoint.replace(/\/$/, '');
    this.csrf = csrf;
  }

  request(draftId: string, method: string, json?: unknown, tail = '') {
    return requestClientJson(`${this.endpoint}/${encodeURIComponent(draftId)}${tail}`, {
      method,
      json,
      csrf: this.csrf,
    });
  }

  async read(draftId: string) {
    const reply = readReply(await this.request(draftId, 'GET'), 'reply');
    if (reply.draft.draft_id !== draftId) throw malformedReply();
    return reply;
  }

  async write(draftId: string, { body, whole, mayContinue }: DraftWrite): Promise<SavedDraft> {
    this.unanswered.add(answersDigest(whole));
    try {
      const saved = writeReply(await this.request(draftId, 'PATCH', body), 'reply').draft;
      if (saved.draft_id !== draftId) throw malformedReply();
      this.unanswered.clear();
      return saved;
    } catch (error) {
      if (isConflict(error) && !isStale(error) && (await this.isSubmitted(draftId))) {
        throw new ApiError(error.status, ErrorCode.DRAFT_SUBMITTED);
      }
      const base = isStale(error) && (await this.timeOfOwnWrite(draftId, mayContinue));
      if (!base || base === body.if_updated_at) throw error;
      return this.write(draftId, { body: { ...body, if_updated_at: base }, whole, mayContinue });
    }
  }

  /** `send` gets the server time that must still hold. An earlier submission without a reply doesn't stand in the way. */
  async submit<Reply>(
    draftId: string,
    answers: Answers,
    updatedAt: string | undefined,
    send: (updatedAt: string | undefined) => Promise<Reply>,
  ): Promise<Reply> {
    this.submitted.add(hashInAnyOrder(answers));
    try {
      return await send(updatedAt);
    } catch (error) {
      if (!isStale(error)) throw error;
      const { draft, envelope } = await this.read(draftId);
      const isOwn = draft.status === 'submitted' && this.hasSubmitted((envelope.data ?? {}) as Answers);
      if (!isOwn || draft.updated_at === updatedAt) throw error;
      return send(draft.updated_at);
    }
  }

  hasSubmitted(answers: Answers): boolean {
    return this.submitted.has(hashInAnyOrder(answers));
  }

  /** Another tab or a phone may have submitted the interview that is still open here. */
  private isSubmitted(draftId: string): Promise<boolean> {
    return this.read(draftId).then(
      ({ draft }) => draft.status === 'submitted',
      () => false,
    );
  }

  /** The server's time, when the answers there are ones that this tab has sent. */
  private async timeOfOwnWrite(draftId: string, mayContinue: DraftWrite['mayContinue']) {
    const { draft, envelope, last_change } = await this.read(draftId);
    const isOwn = this.unanswered.has(answersDigest((envelope.data ?? {}) as Answers));
    return isOwn && mayContinue(readLastChange(last_change)) ? draft.updated_at : undefined;
  }
}
