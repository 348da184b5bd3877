import { ApiError } from '../model/errors';
import type { StoreHandle } from '../model/storeHandle';
import { openTestStore } from '../testing/testStore';
import { noteSendError } from './sendErrors';
import { summariseWork } from './unsentWork';

let db: StoreHandle;
let clock = 0;
beforeEach(async () => {
  db = await openTestStore();
});

interface Interview {
  completed?: number;
  valid?: boolean;
  outcome?: string;
  deathId?: string;
  clientDeathId?: string;
  issue?: string;
}
async function interview(id: string, options: Interview = {}) {
  const { completed = 1, valid = true, outcome, deathId, clientDeathId, issue } = options;
  await db.runAsync(
    `INSERT INTO drafts (id, project_id, site_id, completed, updated_at, envelope, completion, death_id, client_death_id,
      upload_issue) VALUES (?, 'p', 's', ?, ?, ?, ?, ?, ?, ?)`,
    [
      id,
      completed,
      `t${clock++}`,
      JSON.stringify({ data: { interview_outcome: outcome } }),
      JSON.stringify({ valid, issues: [] }),
      deathId ?? null,
      clientDeathId ?? null,
      issue ?? null,
    ],
  );
}
const registration = (id: string, state: string, name?: string) =>
  db.runAsync("INSERT INTO registrations VALUES (?, 'p', 's', NULL, ?, ?, ?)", [
    id,
    JSON.stringify({ deceased_name: name }),
    state,
    `t${clock++}`,
  ]);
const action = (id: string, kind: string, state: string, deathId: string | null, clientDeathId: string | null) =>
  db.runAsync("INSERT INTO case_actions VALUES (?, 'p', ?, ?, ?, '{}', ?, ?)", [
    id,
    kind,
    deathId,
    clientDeathId,
    state,
    `t${clock++}`,
  ]);
const file = (id: string, draftId: string) =>
  db.runAsync("INSERT INTO attachments VALUES (?, ?, 'p', 'q', 'image', 'm', 'jpg', 1, NULL, ?, NULL, x'00')", [
    id,
    draftId,
    `t${clock++}`,
  ]);
const revision = (id: string, state: string, row: object) =>
  db.runAsync("INSERT INTO revision_drafts VALUES (?, 'p', ?, ?, ?)", [id, state, `t${clock++}`, JSON.stringify(row)]);

test('each item says whether it is ready, waits or needs attention, and why', async () => {
  await registration('pending', 'pending', 'Meera Devi');
  await registration('refused-registration', 'needs_edit');
  await interview('ready');
  await interview('partly', { valid: false, outcome: 'respondent_unavailable' });
  await interview('invalid', { valid: false, outcome: 'completed' });
  await interview('held', { issue: 'demo_limit', deathId: 'x' });
  await interview('waiting', { clientDeathId: 'pending' });
  await interview('stranded', { clientDeathId: 'refused-registration' });
  await interview('orphan', { clientDeathId: 'left the queue' });
  await interview('open', { completed: 0 });
  await file('file-waiting', 'waiting');
  await file('file-held', 'held');
  await action('visit', 'visit', 'pending', 'death-id-1', null);
  await action('call', 'call', 'pending', null, 'pending');
  await action('wrong', 'call', 'needs_edit', 'death-id-2', null);
  await revision('editing', 'editing', {});
  await revision('revised', 'attention', {
    refusal_code: 'revision_locked',
    prefill: { deceased: { givenNames: 'Ravi', surname: 'Kumar' } },
  });
  await noteSendError(db, 'held', new ApiError(422, 'full', undefined, undefined, { error: ' No room ' }));

  const { items, ...counts } = await summariseWork(db);
  expect(counts).toEqual({ unsent: 6, unsentFiles: 1, attention: 8, inProgress: 2 });
  expect(items.map(({ key, kind, title, state, error, reason }) => [key, kind, title, state, error, reason])).toEqual([
    ['d:invalid', 'interview', 'invalid', 'attention', 'not_ready', undefined],
    ['d:held', 'interview', 'held', 'attention', 'HTTP 422 full', 'No room'],
    ['d:stranded', 'interview', 'stranded', 'attention', 'registration_not_sent', undefined],
    ['d:orphan', 'interview', 'orphan', 'attention', 'registration_not_sent', undefined],
    ['f:file-held', 'attachment', 'held', 'attention', 'not_ready', undefined],
    ['r:refused-registration', 'registration', 'refused-', 'attention', 'needs_edit', undefined],
    ['a:wrong', 'attempt', 'death-id', 'attention', 'needs_edit', undefined],
    ['v:revised', 'revision', 'Ravi Kumar', 'attention', 'revision_locked', undefined],
    ['d:ready', 'interview', 'ready', 'ready', undefined, undefined],
    ['d:partly', 'interview', 'partly', 'ready', undefined, undefined],
    ['d:waiting', 'interview', 'waiting', 'waiting', undefined, undefined],
    ['f:file-waiting', 'attachment', 'waiting', 'waiting', undefined, undefined],
    ['r:pending', 'registration', 'Meera Devi', 'ready', undefined, undefined],
    ['a:visit', 'visit', 'death-id', 'ready', undefined, undefined],
    ['a:call', 'attempt', 'pending', 'waiting', undefined, undefined],
  ]);
});

test('the list is cut, the counts are not', async () => {
  for (let n = 0; n < 55; n++) await interview(`i${n}`);
  for (let n = 0; n < 5; n++) await interview(`bad${n}`, { valid: false });
  const { items, unsent, attention } = await summariseWork(db);
  expect([items.length, unsent, attention, items[4]?.key, items[5]?.key]).toEqual([50, 55, 5, 'd:bad4', 'd:i0']);
});
