// The milestones of an interview and of its coding on the phone. An event keeps its first time for good, and recording
// one never disturbs a save that is under way.

import { localDateTimeWithOffset } from '../../lib/deviceTime';
import { isCount, isOffsetTimestamp, isRecord } from '../../lib/guards';
import type { DraftEnvelope, WorkflowEvent, WorkflowTimelineEvent } from '../../model/draft';
import type { StoreHandle } from '../../model/storeHandle';

export const WORKFLOW_TIMELINE_MAX = 8;
const CODING_TIMELINE_MAX = 6;
const MAX_ELAPSED_MS = 86_400_000;
const TRIES = 2;

export const WORKFLOW_TIMELINE_EVENTS: readonly WorkflowEvent[] = [
  'interview_started',
  'identity_saved',
  'questionnaire_midpoint',
  'review_opened',
  'submit_started',
  'submitted',
  'coding_allocated',
  'coding_opened',
  'doris_processed',
  'initial_saved',
  'final_saved',
];

export const CODING_EVENTS: readonly WorkflowEvent[] = [
  'coding_opened',
  'doris_processed',
  'initial_saved',
  'final_saved',
];

function checkedEvent(value: unknown): WorkflowTimelineEvent {
  const { event, at, elapsed_ms: elapsed, ...others } = isRecord(value) ? value : {};
  const known = WORKFLOW_TIMELINE_EVENTS.find((name) => name === event);
  const measured = isCount(elapsed) && elapsed <= MAX_ELAPSED_MS;
  if (!known || !isOffsetTimestamp(at) || (elapsed !== undefined && !measured) || Object.keys(others).length > 0) {
    throw new Error('invalid_workflow_timeline');
  }
  return { event: known, at, ...(measured && { elapsed_ms: elapsed }) };
}

const inOrder = (events: WorkflowTimelineEvent[]) =>
  events.sort((a, b) => WORKFLOW_TIMELINE_EVENTS.indexOf(a.event) - WORKFLOW_TIMELINE_EVENTS.indexOf(b.event));

/** The timeline in canonical order, each event once; fails for anything that is no timeline. */
export function workflowTimeline(value: unknown): WorkflowTimelineEvent[] {
  if (value === undefined || value === null) return [];
  if (!Array.isArray(value) || value.length > WORKFLOW_TIMELINE_MAX) throw new Error('invalid_workflow_timeline');
  const events = new Map<WorkflowEvent, WorkflowTimelineEvent>();
  for (const item of value.map(checkedEvent)) if (!events.has(item.event)) events.set(item.event, item);
  return inOrder([...events.values()]);
}

export function appendWorkflowEvent(
  timeline: unknown,
  event: WorkflowEvent,
  at: string = new Date().toISOString(),
  elapsedMs?: number,
): WorkflowTimelineEvent[] {
  const events = workflowTimeline(timeline);
  const added = checkedEvent({ event, at, elapsed_ms: elapsedMs });
  const full = events.length >= WORKFLOW_TIMELINE_MAX || events.some((known) => known.event === event);
  return full ? events : inOrder([...events, added]);
}

/** A draft's coding timeline; without `final` also "final_saved" is refused. */
export function codingTimeline(value: unknown, final = true): WorkflowTimelineEvent[] {
  const events = workflowTimeline(value);
  const allowed = (event: WorkflowEvent) => CODING_EVENTS.includes(event) && (final || event !== 'final_saved');
  if (events.length > CODING_TIMELINE_MAX || !events.every(({ event }) => allowed(event))) {
    throw new Error('invalid_workflow_timeline');
  }
  return events;
}

function parseEnvelope(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    throw new Error('invalid_local_draft');
  }
}

/** Changes one timeline of a stored draft; false when the draft is gone or keeps changing. */
async function extendTimeline(
  db: StoreHandle,
  draftId: string,
  member: 'workflowTimelineV1' | 'codingTimelineV1',
  condition: string,
  extend: (envelope: unknown) => WorkflowTimelineEvent[],
): Promise<boolean> {
  for (let tries = 0; tries < TRIES; tries++) {
    const row = await db.getFirstAsync<{ envelope: string }>(
      `SELECT envelope FROM drafts WHERE id = ? AND ${condition}`,
      [draftId],
    );
    if (!row) return false;
    const envelope = parseEnvelope(row.envelope);
    const timeline = extend(envelope);
    const stored = isRecord(envelope) ? envelope : {};
    if (JSON.stringify(timeline) === JSON.stringify(stored[member])) return true;
    const { changes } = await db.runAsync(
      `UPDATE drafts SET envelope = ? WHERE id = ? AND envelope = ? AND ${condition}`,
      [JSON.stringify({ ...stored, [member]: timeline }), draftId, row.envelope],
    );
    if (changes > 0) return true;
  }
  return false;
}

/** Records an event of an interview that is not completed. */
export const recordDraftTimeline = (
  db: StoreHandle,
  draftId: string,
  event: WorkflowEvent,
  at: string = localDateTimeWithOffset(),
  elapsedMs?: number,
): Promise<boolean> =>
  extendTimeline(db, draftId, 'workflowTimelineV1', 'completed = 0', (envelope) =>
    appendWorkflowEvent(isRecord(envelope) ? envelope.workflowTimelineV1 : undefined, event, at, elapsedMs),
  );

/** Records an event of coding on the phone, on completed interviews too. */
export async function recordCodingTimeline(
  db: StoreHandle,
  draftId: string,
  event: WorkflowEvent,
  at: string = localDateTimeWithOffset(),
  elapsedMs?: number,
): Promise<boolean> {
  if (!CODING_EVENTS.includes(event) || event === 'final_saved') throw new Error('invalid_workflow_timeline');
  return extendTimeline(db, draftId, 'codingTimelineV1', '1', (envelope) => {
    if (!isRecord(envelope)) throw new Error('invalid_local_draft');
    return codingTimeline(appendWorkflowEvent(codingTimeline(envelope.codingTimelineV1), event, at, elapsedMs), false);
  });
}

/** Records what the interview has reached, given the questionnaire's sections in order. */
export async function recordDraftMilestones(
  db: StoreHandle,
  draftId: string,
  sections: readonly string[],
): Promise<void> {
  const row = await db.getFirstAsync<{ envelope: string }>(
    'SELECT envelope FROM drafts WHERE id = ? AND completed = 0',
    [draftId],
  );
  if (!row) return;
  const envelope = (parseEnvelope(row.envelope) ?? {}) as Partial<DraftEnvelope>;
  const { workflowTimelineV1 } = envelope;
  const recorded = Array.isArray(workflowTimelineV1) ? workflowTimelineV1.map((known) => known?.event) : [];
  const reached = reachedMilestones(envelope, sections);
  for (const event of reached) if (!recorded.includes(event)) await recordDraftTimeline(db, draftId, event);
}

/** What a draft's answers and position show to have happened. */
export function reachedMilestones(
  { data, currentSection = '' }: Partial<DraftEnvelope>,
  sections: readonly string[],
): WorkflowEvent[] {
  const isGiven = (name: string) => typeof data?.[name] === 'string' && data[name].trim() !== '';
  const reached: WorkflowEvent[] = ['interview_started'];
  if (['deceased_name', 'date_of_death', 'Id10019'].some(isGiven)) reached.push('identity_saved');
  if (sections.includes(currentSection) && sections.indexOf(currentSection) >= Math.ceil(sections.length / 2)) {
    reached.push('questionnaire_midpoint');
  }
  if (currentSection.toLowerCase().includes('review')) reached.push('review_opened');
  return reached;
}
