/*
 * Checks one page of a case's workflow events, first for its shape and then against the request,
 * so that a page of another case or size is refused.
 */
import type { Checked } from '../../lib/check';
import { checks } from './checks';

const { fail, listOf, nullableString, number, shape, string } = checks;

const event = shape({
  event_id: string,
  transition_id: string,
  previous_state: nullableString,
  current_state: string,
  actor_kind: string,
  actor_role: nullableString,
  transition_reason: nullableString,
  event_created_at: string,
});
const eventsPage = shape({ va_sid: string, events: listOf(event), limit: number, next_cursor: nullableString });

export type WorkflowEventRecord = Checked<typeof event>;
export type WorkflowEventsPage = Checked<typeof eventsPage>;

/** `vaSid` and `limit` are those of the request. */
export function parseWorkflowEvents(reply: unknown, vaSid: string, limit: number): WorkflowEventsPage {
  const page = eventsPage(reply, 'workflow.events');
  if (page.va_sid !== vaSid) fail('workflow.events.va_sid');
  // The server must repeat the requested limit exactly; fewer events than that are fine, more are
  // not.
  if (page.limit !== limit || page.events.length > limit) fail('workflow.events.limit');
  // An empty cursor is refused, which leaves null as the one way to say that there is no next
  // cursor.
  if (page.next_cursor === '') fail('workflow.events.next_cursor');
  return page;
}
