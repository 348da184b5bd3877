import type { WorkflowEvent } from '../../model/draft';
import { openTestStore, testDraft } from '../../testing/testStore';
import { markCompleted } from './draftLifecycle';
import { completedDraft } from './draftLists';
import { createDraftStore } from './drafts';
import * as timelines from './workflowTimeline';

const at = '2026-03-01T08:00:00+05:30';
const event = (name: WorkflowEvent, more = {}) => ({ event: name, at, ...more });

test('a timeline is put in order and keeps the first of two equal events', () => {
  const later = { ...event('interview_started'), at: '2026-03-02T08:00:00Z' };
  const value = [event('identity_saved'), event('interview_started', { elapsed_ms: 0 }), later];
  const ordered = [event('interview_started', { elapsed_ms: 0 }), event('identity_saved')];
  expect(timelines.workflowTimeline(value)).toEqual(ordered);
  expect(timelines.appendWorkflowEvent(value, 'interview_started', later.at)).toEqual(ordered);
  const full = timelines.WORKFLOW_TIMELINE_EVENTS.slice(0, 8).map((name) => event(name));
  expect(timelines.appendWorkflowEvent(full, 'final_saved', at)).toEqual(full);
});

test.each([
  ['nine items', Array(9).fill(event('submitted'))],
  ['an unknown event', [{ event: 'lunch', at }]],
  ['an extra member', [event('submitted', { by: 'asha' })]],
  ['no seconds', [{ event: 'submitted', at: '2026-03-01T08:00Z' }]],
  ['no zone', [{ event: 'submitted', at: '2026-03-01T08:00:00' }]],
  ['more than a day', [event('submitted', { elapsed_ms: 86_400_001 })]],
  ['half a millisecond', [event('submitted', { elapsed_ms: 1.5 })]],
  ['no list', {}],
])('a timeline with %s is refused', (_, value) => {
  expect(() => timelines.workflowTimeline(value)).toThrow('invalid_workflow_timeline');
});

test('an interview records what it has reached, and only its coding once it is completed', async () => {
  const db = await openTestStore();
  const store = createDraftStore(db, { projectId: 'p', siteId: 's' });
  const sections = ['a', 'b', 'c', 'd', 'Final Review'];
  const names = async () => ((await store.load('d1'))?.workflowTimelineV1 ?? []).map((item) => item.event);

  await store.save({ ...testDraft('d1', { Id10019: ' ' }), currentSection: 'c' });
  await timelines.recordDraftMilestones(db, 'd1', sections);
  expect(await names()).toEqual(['interview_started']);
  await store.save({ ...testDraft('d1', { Id10019: 'female' }), currentSection: 'd' });
  await timelines.recordDraftMilestones(db, 'd1', sections);
  expect(await names()).toEqual(['interview_started', 'identity_saved', 'questionnaire_midpoint']);
  await store.save({ ...testDraft('d1'), currentSection: 'Final Review' });
  await timelines.recordDraftMilestones(db, 'd1', sections);
  expect((await names()).at(-1)).toBe('review_opened');

  await markCompleted(db, 'd1', { valid: true, issues: [] });
  expect(await timelines.recordDraftTimeline(db, 'd1', 'submit_started')).toBe(false);
  expect(await timelines.recordCodingTimeline(db, 'd1', 'coding_opened', at)).toBe(true);
  expect((await completedDraft(db, 'd1'))?.draft.codingTimelineV1).toEqual([event('coding_opened')]);
  await expect(timelines.recordCodingTimeline(db, 'none', 'final_saved')).rejects.toThrow('invalid_workflow_timeline');
  expect(() => timelines.codingTimeline([event('coding_allocated')])).toThrow('invalid_workflow_timeline');
});
