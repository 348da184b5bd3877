/*
 * Registers the POST routes that close, reopen, withdraw or send back a supervised case, and the
 * administrators' list of withdrawals. A decision reads its body first; then `deciding` finds the
 * case and returns helpers bound to it, the route checks the state, changes the records in place
 * and ends in `decided`, directly or through `close`. The body is the one thing awaited, so no
 * other request can come between the checks and the changes. Nothing is rolled back, so a refusal
 * has to come before the first change.
 */
import type { Context } from 'hono';
import { anyText, type Check, day, fields, flag, oneOf, optional, text } from '../checks';
import { type Act, isCoded, move, release, releaseDeath, setAside, stateOnArrival } from '../coding/workflow';
import { may } from '../intake/cases';
import { atWork, bodyOf, newId, notify, type Practice, queryOf, Refused, type Routes } from '../practice';
import type { Death } from '../state';
import { CHANNELS, type Oversight, withdrawalOf } from './oversight';
import {
  candidatesOf,
  currentOf,
  interviewsOf,
  SUPERVISION,
  stateOf,
  supervisedDeath,
  supervisionCase,
} from './supervisedCases';

// What supervisors decide about a case. The interviewers' lists and the coders' queues follow from the state it is left in.

const MAX_WITHDRAWALS = 100;

/**
 * The lookahead asks for one character that is not blank, so 200 spaces fail; with `s` the dot
 * takes line breaks too.
 */
const reason = text(/^(?=.*\S).{1,200}$/s, 'a reason of at most 200 characters');
const optionalReason = text(/^.{0,200}$/s, 'at most 200 characters');

const listed =
  (...codes: string[]): Check<string> =>
  (value, name) => {
    if (!codes.includes(anyText(value, name))) throw new Refused(422, 'invalid_reason');
    return value as string;
  };

function requireState(death: Death, ...states: string[]): void {
  if (!states.includes(stateOf(death))) throw new Refused(409, 'wrong_state');
}

/** The case of the request, and how a decision about it is recorded and answered. */
function deciding(c: Context, practice: Practice, deathId: string | null | undefined, { sealed = false } = {}) {
  const { who, death, project } = supervisedDeath(c, practice, deathId);
  // While `withdrawalOf` finds a withdrawal, every decision but its undoing is refused, and
  // without one the undoing is refused: the two sides have to be equal.
  if (!!withdrawalOf(death) !== sealed) throw new Refused(409, 'conflict');
  const isDataManager = may(who.user, project, death, 'data_manager');
  const { user_id } = who.user;
  const role = isDataManager ? 'data_manager' : 'interview_supervisor';
  // One stamp serves the whole decision, so the act, the entry in `decisions` and `updated_at`
  // carry the same time.
  const at = practice.stamp();
  const act = (why: string): Act => ({ at, user_id, role, ...(why && { reason: why }) });
  const interviews = interviewsOf(practice, death);

  // Records the decision and answers with the case as it is afterwards. `change` replaces single
  // oversight fields and the others stay; `decisions` comes last, so the list grows and is not
  // overwritten. Rejecting a flag on `{ flag: 'duplicate', decisions: [a] }` leaves `flag: null`
  // and two decisions, `a` and `flag_rejected`.
  function decided(decision: string, why: string, change: Oversight = {}) {
    const decisions = [...(death.oversight?.decisions ?? []), { decision, reason: why, user_id, at }];
    Object.assign(death, { oversight: { ...death.oversight, ...change, decisions }, updated_at: at });
    notify(practice, who, 'case_changed', death);
    return c.json({ case: supervisionCase(practice, project, death) });
  }

  // Ends a case. For a coded duplicate without a data manager it just raises the flag:
  // `death.state` stays, nothing is released, and the case waits for `resolve-flag`.
  function close(state: 'duplicate' | 'cancelled', why: string, change: Oversight = {}) {
    // Taking a cause of death out of the statistics is a data manager's decision.
    if (state === 'duplicate' && interviews.some(isCoded) && !isDataManager) {
      return decided('duplicate_flagged', why, { ...change, flag: 'duplicate' });
    }
    Object.assign(death, { state, next_visit_at: null });
    releaseDeath(practice.state, death.death_id, act(why));
    return decided(state, why, { ...change, flag: null });
  }

  return { death, interviews, user_id, at, act, decided, close };
}

export const addDecisions: Routes = (app, practice) => {
  const CASE = `${SUPERVISION}/cases/:id`;

  app.post(`${CASE}/resolve-flag`, async (c) => {
    const sent = await bodyOf(c, fields({ confirm: flag, reason: optionalReason }));
    const { death, decided, close } = deciding(c, practice, c.req.param('id'));
    const waiting = death.oversight?.flag;
    if (!waiting) throw new Refused(409, 'wrong_state');
    if (!sent.confirm) return decided('flag_rejected', sent.reason, { flag: null, duplicate_of: null });
    // `close` looks at the role again: a supervisor who confirms the duplicate of a coded case
    // flags it once more, while a data manager closes it. `duplicate_of` stays as it was set with
    // the flag.
    return close(waiting === 'duplicate' ? 'duplicate' : 'cancelled', sent.reason);
  });

  app.post(`${CASE}/duplicate`, async (c) => {
    const sent = await bodyOf(c, fields({ duplicate_of: text(), reason: optionalReason }));
    const { death, close } = deciding(c, practice, c.req.param('id'));
    requireState(death, 'registered', 'scheduled', 'in_progress', 'paused', 'submitted');
    const kept = supervisedDeath(c, practice, sent.duplicate_of).death;
    if (kept === death || kept.project_id !== death.project_id) throw new Refused(422, 'invalid_request');
    // A case that is closed in this way cannot be the one to keep, or `duplicate_of` would lead
    // from one closed case to another.
    if (['duplicate', 'cancelled'].includes(kept.state) || withdrawalOf(kept)) throw new Refused(409, 'conflict');
    return close('duplicate', sent.reason, { duplicate_of: kept.death_id });
  });

  app.post(`${CASE}/cancel`, async (c) => {
    const sent = await bodyOf(c, fields({ reason }));
    const { death, close } = deciding(c, practice, c.req.param('id'));
    requireState(death, 'registered', 'scheduled', 'in_progress', 'paused');
    return close('cancelled', sent.reason);
  });

  app.post(`${CASE}/reopen`, async (c) => {
    const sent = await bodyOf(c, fields({ reason }));
    const { death, interviews, decided } = deciding(c, practice, c.req.param('id'));
    requireState(death, 'submitted', 'duplicate', 'cancelled');
    // A case that was closed by mistake still has its interview; a submitted one is opened for another.
    const isInterviewed = stateOf(death) !== 'submitted' && currentOf(interviews)?.outcome === 'completed';
    // The state before closing is not remembered: a `scheduled` case that was cancelled without a
    // completed interview comes back as `registered`, and without its visit date, which `close`
    // cleared.
    death.state = isInterviewed ? 'submitted' : 'registered';
    return decided('reopened', sent.reason, { flag: null, duplicate_of: null });
  });

  app.post(`${CASE}/consent-withdrawal`, async (c) => {
    const sent = await bodyOf(
      c,
      fields({
        requested_by: text(),
        requested_on: day,
        channel: oneOf(...CHANNELS),
        contact_reference: optional(text(/^[^@]{1,100}$/, 'a reference that is no e-mail address')),
        note: optional(text()),
      }),
    );
    const { death, interviews, user_id, at, act, decided } = deciding(c, practice, c.req.param('id'));
    requireState(death, 'submitted');
    releaseDeath(practice.state, death.death_id, act('consent_withdrawn'));
    // Marks the interviews that were set aside as well, not just the current one; the undo clears
    // the same set.
    for (const { work } of interviews) work.withdrawn = true;
    const withdrawal = {
      ...sent,
      withdrawal_id: newId(),
      contact_reference: sent.contact_reference ?? null,
      note: sent.note ?? null,
      recorded_by: user_id,
      recorded_at: at,
      undone: false,
    };
    return decided('consent_withdrawn', '', { withdrawals: [...(death.oversight?.withdrawals ?? []), withdrawal] });
  });

  app.post(`${CASE}/consent-withdrawal/undo`, async (c) => {
    const sent = await bodyOf(c, fields({ reason }));
    const { death, interviews, decided } = deciding(c, practice, c.req.param('id'), { sealed: true });
    for (const { work } of interviews) work.withdrawn = false;
    // Entries are marked and not removed, so the administrators' list can still show them with
    // `include_undone`. What `releaseDeath` let go is not given back here.
    const withdrawals = (death.oversight?.withdrawals ?? []).map((withdrawal) => ({ ...withdrawal, undone: true }));
    return decided('withdrawal_undone', sent.reason, { withdrawals });
  });

  app.post(`${CASE}/choose-interview`, async (c) => {
    const reason_code = listed('better_quality', 'more_complete', 'original_incorrect', 'switch_back');
    const sent = await bodyOf(c, fields({ draft_id: text(), reason_code }));
    const { death, interviews, act, decided } = deciding(c, practice, c.req.param('id'));
    if (stateOf(death) !== 'submitted') throw new Refused(409, 'case_not_submitted');
    const chosen = candidatesOf(interviews).find(({ draft_id }) => draft_id === sent.draft_id);
    if (!chosen) throw new Refused(409, 'not_a_candidate');
    const current = currentOf(interviews);
    // The current interview is set aside before the chosen one comes in, so that two are not in
    // force at once.
    if (current) setAside(Object.assign(current, { superseded: true }), act(sent.reason_code));
    // An interview that is taken back brings its causes along.
    const before = chosen.work.events.findLast(({ current_state }) => current_state === 'history')?.previous_state;
    // Goes by the last time the interview was set aside, as it can be switched more than once. If
    // that event led from `sent_back_for_revision` to `history`, the interview returns to
    // `sent_back_for_revision`; without such an event its outcome decides.
    const state = before && before !== 'history' ? before : stateOnArrival(chosen.outcome);
    move(Object.assign(chosen, { superseded: false }), 'interview_chosen', state, act(sent.reason_code));
    return decided('interview_chosen', sent.reason_code);
  });

  app.post(`${SUPERVISION}/submissions/:sid/reopen-for-revision`, async (c) => {
    const reason_code = listed('cod_review_requested', 'new_information', 'data_correction');
    const sent = await bodyOf(c, fields({ reason_code }));
    const interview = practice.state.interviews.get(c.req.param('sid'));
    const { death, interviews, act, decided } = deciding(c, practice, interview?.death_id);
    requireState(death, 'submitted');
    if (!interview || interview !== currentOf(interviews)) throw new Refused(409, 'conflict');
    release(interview, act(sent.reason_code));
    // Unlike `reopen`, this route does not set `death.state`: the interview goes back while the
    // case stays `submitted`.
    move(interview, 'sent_back_for_revision', 'sent_back_for_revision', act(sent.reason_code));
    return decided('sent_back_for_revision', sent.reason_code);
  });

  app.get('/api/v1/admin/consent-withdrawals', (c) => {
    const { user } = atWork(c, practice);
    const asked = queryOf(c, {
      limit: oneOf(String(MAX_WITHDRAWALS)),
      project_id: optional(text()),
      include_undone: optional(oneOf('1')),
      cursor: optional(text()),
    });
    if (!user.is_admin) throw new Refused(403, 'forbidden');
    const { deaths, projects, users } = practice.state;
    // Sorted newest first: the times are ISO strings in UTC, so comparing them as text orders them
    // by time.
    const all = [...deaths.values()]
      .filter(({ project_id }) => !asked.project_id || project_id === asked.project_id)
      .flatMap(({ death_id, unique_id, project_id, oversight }) =>
        (oversight?.withdrawals ?? []).map(
          ({ withdrawal_id, requested_on, recorded_at, channel, recorded_by, undone }) => ({
            ...{ withdrawal_id, death_id, unique_id, requested_on, recorded_at, channel, undone },
            project_name: projects.get(project_id)?.project_name,
            recorded_by_name: users.get(recorded_by)?.name,
          }),
        ),
      )
      .sort((a, b) => b.recorded_at.localeCompare(a.recorded_at));
    // Without a cursor `findIndex` gives -1 and the slice starts at 0; an unknown cursor does the
    // same. With the cursor at index 99 it starts at 100. Undone entries are filtered out after
    // that, so a cursor still works if its withdrawal was undone since the last page.
    const rest = all
      .slice(all.findIndex(({ withdrawal_id }) => withdrawal_id === asked.cursor) + 1)
      .filter(({ undone }) => asked.include_undone || !undone);
    const withdrawals = rest.slice(0, MAX_WITHDRAWALS);
    // With 250 left, 100 go out and the id of the 100th is the next cursor; with exactly 100 left
    // it is null and the list ends.
    return c.json({
      withdrawals,
      next_cursor: rest.length > MAX_WITHDRAWALS ? withdrawals.at(-1)?.withdrawal_id : null,
    });
  });
};
