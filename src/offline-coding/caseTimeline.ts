// When a case was opened, processed and saved. The draft holds the timeline; a saved coding carries a copy.
import { isRecord } from '../lib/guards';
import { quietly } from '../lib/quietly';
import type { WorkflowEvent, WorkflowTimelineEvent } from '../model/draft';
import type { OfflineCodingRecord } from '../store/drafts/offlineCodingRows';
import { CODING_EVENTS, recordCodingTimeline, workflowTimeline } from '../store/drafts/workflowTimeline';
import { caseMissing, caseRow, type LocalCase } from './caseAccess';

const RESTORED_EVENTS: readonly WorkflowEvent[] = ['coding_opened', 'doris_processed', 'initial_saved'];

export function codingTimeline(value: unknown): WorkflowTimelineEvent[] {
  const events = workflowTimeline(value);
  if (events.some(({ event }) => !CODING_EVENTS.includes(event))) throw new Error('offline_timeline_invalid');
  return events;
}

export async function storedTimeline(local: LocalCase): Promise<WorkflowTimelineEvent[]> {
  const row = await caseRow(local);
  if (!row) throw caseMissing();
  return codingTimeline(JSON.parse(row.envelope).codingTimelineV1);
}

/** An event that the draft has already keeps its time. */
export async function recordEvent(local: LocalCase, event: WorkflowEvent, at?: string, elapsedMs?: number) {
  if (!(await recordCodingTimeline(local.db, local.draftId, event, at, elapsedMs))) {
    throw new Error('offline_timeline_save_failed');
  }
}

function savedTimeline(coding: OfflineCodingRecord | null): WorkflowTimelineEvent[] {
  const provenance: unknown = quietly(() => JSON.parse(coding?.provenance ?? ''));
  return isRecord(provenance) ? codingTimeline(provenance.codingTimelineV1 ?? provenance.workflowTimelineV1) : [];
}

/** Gives the draft back the events that only its saved coding still has, as after the interview was edited. */
export async function recordOpening(local: LocalCase, coding: OfflineCodingRecord | null): Promise<void> {
  const known = (await storedTimeline(local)).map(({ event }) => event);
  for (const { event, at, elapsed_ms } of savedTimeline(coding)) {
    if (RESTORED_EVENTS.includes(event) && !known.includes(event)) await recordEvent(local, event, at, elapsed_ms);
  }
  await recordEvent(local, 'coding_opened');
}
