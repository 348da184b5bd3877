/*
 * Takes in the files of an interview and gives them out again, whole or in part. An upload passes
 * its checks in order, from the draft's owner through checksum, consent and type to the number of
 * files, and is stored only after the last, so a refused one changes nothing. Files are kept under
 * the id that the client chose but downloaded under a name made here. checkAttachments joins the
 * two sides: it compares the ids in the answers with what has arrived.
 */
import { sha256 as digest, uuid, WrongRequest } from '../checks';
import { isLocked } from '../coding/workflow';
import { atWork, newId, type Practice, projectOf, Refused, type Routes, sha256, type Who } from '../practice';

// Photos, scans, documents and recordings that belong to an interview.

const MIB = 1024 * 1024;
/**
 * Per draft, not per user.
 */
const MOST_FILES = 30;

/**
 * The type is told from the first bytes, and what the client says about it is not asked. Each byte
 * is one character of the tested string. The s flag lets the dot match a byte that happens to be a
 * line break. The first match wins, and its limit applies.
 */
const KINDS: { ext: string; mime: string; most: number; starts: RegExp }[] = [
  { ext: 'jpg', mime: 'image/jpeg', most: 2 * MIB, starts: /^\xff\xd8\xff/ },
  { ext: 'png', mime: 'image/png', most: 2 * MIB, starts: /^\x89PNG/ },
  { ext: 'pdf', mime: 'application/pdf', most: 5 * MIB, starts: /^%PDF-/ },
  { ext: 'm4a', mime: 'audio/mp4', most: 20 * MIB, starts: /^....ftyp/s },
  { ext: 'webm', mime: 'audio/webm', most: 20 * MIB, starts: /^.E\xdf\xa3/s },
  { ext: 'wav', mime: 'audio/wav', most: 20 * MIB, starts: /^RIFF....WAVE/s },
  { ext: 'mp3', mime: 'audio/mpeg', most: 20 * MIB, starts: /^(ID3|\xff[\xe2-\xff])/ },
  { ext: 'amr', mime: 'audio/amr', most: 20 * MIB, starts: /^#!AMR/ },
];

/**
 * Searches the JSON as text, so it finds a reference at any depth. Lower case matches the keys
 * under which uploads are stored; an id named twice is returned twice.
 */
export const referencedIds = (answersJson: string) =>
  [...answersJson.matchAll(/vir-ur-attachment:([0-9a-f-]{36})/gi)].map(([, id = '']) => id.toLowerCase());

/** An interview counts only with every file that its answers name. */
export function checkAttachments(practice: Practice, who: Who, answersJson: string): void {
  const isHere = (id: string) => practice.state.attachments.get(id)?.user_id === who.user.user_id;
  // Answers that name no file pass, as every is true for an empty list.
  if (!referencedIds(answersJson).every(isHere)) throw new Refused(409, 'attachments_pending');
}

/** The first and last byte that a player asks for: "bytes=100-199", "bytes=100-" or the end, "bytes=-100". */
function rangeOf(header: string | undefined, size: number): [number, number] | undefined {
  // For 1000 bytes, “bytes=100-” gives 100 to 999 and “bytes=-100” gives 900 to 999. A missing
  // header, several ranges or “bytes=-” give undefined, and the whole file is sent.
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? [];
  // A start of 0 is the string “0” and thus truthy. The end is cut to the last byte, but the start
  // is not: 1200 of 1000 gives 1200 to 999, which the caller answers with 416.
  if (from) return [Number(from), Math.min(to ? Number(to) : size, size - 1)];
  return to ? [Math.max(0, size - Number(to)), size - 1] : undefined;
}

export const addAttachments: Routes = (app, practice) => {
  app.put('/api/v1/intake/drafts/:draft/attachments/:id', async (c) => {
    const who = atWork(c, practice);
    const { attachments, deaths, drafts, interviews } = practice.state;
    const draft = drafts.get(c.req.param('draft'));
    // A draft that does not exist and one of somebody else get the same answer.
    if (draft?.user_id !== who.user.user_id) throw new Refused(404, 'not_found');
    projectOf(c, practice, who, draft.project_id);
    if (c.req.header('content-type') !== 'application/octet-stream')
      throw new WrongRequest('The body must be raw bytes');
    const id = uuid(c.req.param('id'), 'The attachment id').toLowerCase();
    const hash = digest(c.req.header('x-content-sha256'), 'X-Content-SHA256');
    const bytes = new Uint8Array(await c.req.arrayBuffer());
    if (sha256(bytes) !== hash) throw new Refused(400, 'checksum_mismatch');

    const isClosed = [...interviews.values()].some((sent) => sent.draft_id === draft.draft_id && isLocked(sent));
    if (isClosed) throw new Refused(409, 'case_closed');
    // Consent noted in the draft outranks that of the death. With neither, the decision is
    // undefined and the upload goes on.
    const decision = (draft.consent ?? deaths.get(draft.death_id ?? '')?.consent)?.decision;
    if (decision === 'refused') throw new Refused(422, 'consent_refused');
    // 16 bytes are enough, as the longest pattern looks at 12.
    const start = String.fromCharCode(...bytes.subarray(0, 16));
    const kind = KINDS.find(({ starts }) => starts.test(start));
    if (!kind) throw new Refused(415, 'unsupported_media_type');
    if (bytes.byteLength > kind.most) throw new Refused(413, 'payload_too_large');
    const known = attachments.get(id);
    if (known && known.user_id !== who.user.user_id) throw new Refused(409, 'conflict');
    const others = [...attachments.values()].filter((attachment) => attachment.draft_id === draft.draft_id);
    // Replacing a known file is possible even at the limit, because the number does not grow.
    if (!known && others.length >= MOST_FILES) throw new Refused(422, 'attachment_limit');
    // The same bytes sent again keep their file name, so a retry breaks no link. Other bytes under
    // the same id get a new name, and the old one is then no longer found.
    attachments.set(id, {
      attachment_id: id,
      draft_id: draft.draft_id,
      user_id: who.user.user_id,
      project_id: draft.project_id,
      file_name: known?.sha256 === hash ? known.file_name : `${newId().replaceAll('-', '')}.${kind.ext}`,
      mime_type: kind.mime,
      sha256: hash,
      base64: Buffer.from(bytes).toString('base64'),
    });
    return c.json({ attachment_id: id }, known ? 200 : 201);
  });

  app.get('/api/v1/attachments/:name', (c) => {
    const who = atWork(c, practice);
    const name = c.req.param('name');
    const file = [...practice.state.attachments.values()].find((attachment) => attachment.file_name === name);
    if (!file) throw new Refused(404, 'not_found');
    projectOf(c, practice, who, file.project_id);
    const bytes = Buffer.from(file.base64, 'base64');
    const headers = { 'Content-Type': file.mime_type, 'Accept-Ranges': 'bytes' };
    const range = rangeOf(c.req.header('range'), bytes.length);
    if (!range) return c.body(bytes, 200, headers);
    const [first, last] = range;
    if (first > last) return c.body(null, 416, { 'Content-Range': `bytes */${bytes.length}` });
    const part = { ...headers, 'Content-Range': `bytes ${first}-${last}/${bytes.length}` };
    // subarray excludes its end, hence the + 1: 100 to 199 is 100 bytes.
    return c.body(bytes.subarray(first, last + 1), 206, part);
  });
};
