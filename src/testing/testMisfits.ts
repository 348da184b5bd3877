// Replies that say "stored" although nothing is: what a broken cache or a confused server may answer to an upload.
import { isRecord, type JsonObject } from '../lib/guards';

interface Exchange {
  sent: JsonObject;
  reply: JsonObject;
}

/** Acknowledgements that don't fit what was `sent`, made from a true one for an earlier upload to the same place. */
type Misfits = (sent: JsonObject, earlier: Exchange) => JsonObject[];

const forOther =
  (name: string): Misfits =>
  (sent, earlier) =>
    sent[name] === earlier.sent[name] ? [] : [earlier.reply];

/** The right answers, but filed under another case. */
const inOtherCase =
  (hash: string): Misfits =>
  (sent, earlier) =>
    sent.death_id && sent.death_id !== earlier.sent.death_id ? [{ ...earlier.reply, [hash]: sent.answers_sha256 }] : [];

/** Contacts and visits are not among them: their replies name nothing by which the phone could tell. */
const UPLOADS: [end: RegExp, ...Misfits[]][] = [
  [/\/submissions$/, forOther('answers_sha256'), inOtherCase('received_sha256')],
  [/\/drafts\/sync$/, forOther('answers_sha256'), inOtherCase('answers_sha256')],
  [/\/revisions$/, forOther('answers_sha256')],
  [/\/refusals$/, forOther('client_draft_id')],
  [/\/(deaths|drafts|attachments\/.+)$/],
];

export async function jsonOf(message: Request | Response): Promise<JsonObject> {
  const value: unknown = await (message.clone() as Request).json().catch(() => undefined);
  return isRecord(value) ? value : {};
}

/** `server` with a second kind of answer: given `pick`, an upload is not stored and gets one of its misfits. */
export function withMisfits(server: (request: Request) => Promise<Response>) {
  const last = new Map<RegExp, Exchange>();
  return async (request: Request, pick?: (misfits: JsonObject[]) => JsonObject): Promise<Response> => {
    const [end, ...kinds] = UPLOADS.find(([end]) => end.test(new URL(request.url).pathname)) ?? [];
    if (!end || request.method === 'GET') return server(request);
    const sent = await jsonOf(request);
    const earlier = last.get(end);
    if (pick) return Response.json(pick([{}, ...(earlier ? kinds.flatMap((kind) => kind(sent, earlier)) : [])]));
    const response = await server(request);
    const reply = await jsonOf(response);
    // A reply that keeps the server's own copy says nothing about what was sent, so it would fit any upload of the case.
    if (response.ok && reply.kept !== 'server') last.set(end, { sent, reply });
    return response;
  };
}
