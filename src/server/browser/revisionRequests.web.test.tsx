import type { RevisionSnapshot } from '../../model/revision';
import { getRevisionDetail, getSubmittedRevisions, postRevision } from './revisionRequests';

const serve = (body: unknown) => vi.stubGlobal('fetch', async () => Response.json(body));
afterEach(() => {
  vi.unstubAllGlobals();
});

const MALFORMED = { status: 200, code: 'malformed_response' };
const ids = { draft_id: 'd', project_id: 'P', site_id: 'S', va_sid: 'P/1' };
const draft = { ...ids, status: 'submitted', created_at: 't', updated_at: 't', deceased_name: 'Mary' };

test('a list that is too long, or carries answers, is refused', async () => {
  serve({ drafts: [draft] });
  expect(await getSubmittedRevisions()).toEqual([draft]);
  for (const drafts of [Array(201).fill(draft), [{ ...draft, envelope: null }], [{ ...draft, va_sid: ' ' }]]) {
    serve({ drafts });
    await expect(getSubmittedRevisions()).rejects.toMatchObject(MALFORMED);
  }
});

test('another interview than the link named is refused', async () => {
  const texts = { formVersion: '', instrumentId: '', instrumentVersion: '', currentSection: '' };
  const envelope = {
    id: 'd',
    schemaVersion: 1,
    ...texts,
    createdAt: '',
    updatedAt: '',
    data: {},
    definitionSha256: 'h',
  };
  const detail = { draft, envelope, prefill: {}, answers_sha256: null };
  serve(detail);
  expect(await getRevisionDetail('/drafts/', 'd', undefined, ids)).toEqual(detail);
  await expect(getRevisionDetail('/drafts', 'd', undefined, { ...ids, site_id: 'T' })).rejects.toMatchObject(MALFORMED);
  await expect(getRevisionDetail('/drafts', 'e')).rejects.toMatchObject(MALFORMED);
});

test('only the exact echo of a snapshot acknowledges it', async () => {
  const hash = 'ab'.repeat(32);
  const snapshot = { vaSid: 'P/1', answersSha256: hash } as RevisionSnapshot;
  const echo = { changed: false, va_sid: 'P/1', answers_sha256: hash };
  const ack = { ...echo, payload_version_id: 'v', outcome: 'refused', workflow_state: 'w' };
  serve(ack);
  expect(await postRevision(undefined, snapshot)).toEqual(ack);
  for (const reply of [echo, { ...ack, answers_sha256: hash.toUpperCase() }, { ...ack, outcome: 'done' }]) {
    serve(reply);
    await expect(postRevision(undefined, snapshot)).rejects.toMatchObject(MALFORMED);
  }
});
