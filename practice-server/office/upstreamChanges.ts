// What a data manager decides when answers were edited in ODK after their case was coded.
import type { Context } from 'hono';
import { displayPackIndex } from '../../src/coding/case-view/builtInDisplayPack';
import { answersOfCase } from '../coding/casePages';
import { placeOf } from '../coding/rights';
import { type Act, answersRevised, counts, move } from '../coding/workflow';
import { newId, Refused, type Routes, sha256 } from '../practice';
import type { Interview, OdkRecord } from '../state';
import { MANAGES_DATA, readerOf } from './caseFacts';

/** When the interview began and ended. */
const METADATA = ['Id10011', 'Id10012', 'Id10481'];

/**
 * Brings an answer to a form in which mere spelling doesn't count: '07' and '7.0' both become '7',
 * runs of white space become one space, and null equals an empty answer. The check for empty text
 * is needed because Number('') is 0.
 */
function meaningOf(value: unknown): string {
  const text = String(value ?? '').trim();
  return text && Number.isFinite(Number(text)) ? String(Number(text)) : text.replace(/\s+/g, ' ');
}

/**
 * Compares the edits waiting in `edited` with the answers still held, so it has a result only
 * until `takeEdits` has run.
 */
async function changesOf(interview: Interview, { edited }: OdkRecord) {
  const pack = await displayPackIndex(sha256);
  const known = [...pack.datalevel].flatMap(([category_code, groups]) =>
    groups.flatMap(([subcategory_code, fields]) =>
      fields.map(([field_id, field_label]) => ({ field_id, field_label, category_code, subcategory_code })),
    ),
  );
  const answers = answersOfCase(interview);
  const changes = Object.entries(edited ?? {}).map(([field_id, value]) => {
    // Shows the label of a choice where the display pack has one, otherwise the answer itself.
    const shown = (answer: unknown) => pack.choices.get(field_id)?.get(String(answer)) ?? String(answer ?? '');
    const isSame = meaningOf(value) === meaningOf(answers[field_id]);
    // Sameness is tested first, so a metadata field that differs only in spelling is listed under
    // formatting. A field that the display pack doesn't know keeps the empty label and categories.
    return {
      kind: isSame ? 'formatting' : METADATA.includes(field_id) ? 'metadata' : 'data',
      field: {
        ...{ field_id, field_label: '', category_code: '', subcategory_code: '' },
        ...known.find((field) => field.field_id === field_id),
        previous_value_display: shown(answers[field_id]),
        current_value_display: shown(value),
      },
    };
  });
  const ofKind = (wanted: string) => changes.filter(({ kind }) => kind === wanted).map(({ field }) => field);
  return {
    changed_fields: ofKind('data'),
    non_substantive_changed_fields: ofKind('metadata'),
    formatting_only_changed_fields: ofKind('formatting'),
  };
}

/**
 * Returns the case to the state it was in before the edits interrupted it. The last such event
 * counts, since a case can be interrupted more than once.
 */
function restoreCoding(interview: Interview, transition: string, act: Act): void {
  const left = interview.work.events.findLast((event) => event.current_state === 'finalized_upstream_changed');
  move(interview, transition, left?.previous_state ?? 'reviewer_eligible', act);
}

export const addUpstreamChanges: Routes = (app, practice) => {
  const path = '/api/v1/data-management/submissions/:sid';

  /** A second manager, or a second click, finds the case decided. */
  function undecided(c: Context, revisionRequested = false) {
    const reader = readerOf(c, practice, MANAGES_DATA);
    const { state } = practice;
    const interview = state.interviews.get(c.req.param('sid') ?? '');
    // A case that is unknown, doesn't count or lies outside the reader's area gets the same
    // answer.
    if (!interview || !counts(state, interview) || !reader.sees(placeOf(state, interview))) {
      throw new Refused(404, 'not_found');
    }
    const { odk } = interview;
    // Accepting and rejecting need a case without a revision request, cancelling needs one with
    // it. A case without an ODK record fails here too, so the callers can rely on `odk`.
    if (interview.workflow_state !== 'finalized_upstream_changed' || odk?.revision_requested !== revisionRequested) {
      throw new Refused(409, 'conflict');
    }
    return { interview, odk, act: { at: practice.stamp(), user_id: reader.user.user_id, role: 'data_manager' } };
  }

  function takeEdits(interview: Interview, odk: OdkRecord, { at }: Act): void {
    // Edited fields replace the old answers and the others stay. The hash is taken of this very
    // text, so both must be stored together.
    const answers_json = JSON.stringify({ ...answersOfCase(interview), ...odk.edited });
    const answers = { answers_json, answers_sha256: sha256(answers_json) };
    Object.assign(interview, answers);
    Object.assign(placeOf(practice.state, interview), answers, { updated_at: at });
    interview.versions.push({
      payload_version_id: newId(),
      answers_sha256: answers.answers_sha256,
      reason_code: null,
      at,
    });
    // Cleared last, once the edits are in the answers and the new version is noted.
    odk.edited = null;
  }

  app.get(`${path}/upstream-change-details`, async (c) => {
    const { interview, odk } = undecided(c);
    return c.json(await changesOf(interview, odk));
  });

  // The new answers must be in place before the workflow is told that they were revised.
  app.post(`${path}/accept-upstream-change`, (c) => {
    const { interview, odk, act } = undecided(c);
    takeEdits(interview, odk, act);
    answersRevised(interview, act);
    return c.body(null, 204);
  });

  // Rejecting also takes over the edited answers; what differs from accepting is that the case
  // goes back to its earlier state and keeps its coding.
  app.post(`${path}/reject-upstream-change`, (c) => {
    const { interview, odk, act } = undecided(c);
    takeEdits(interview, odk, act);
    restoreCoding(interview, 'upstream_change_kept', act);
    return c.body(null, 204);
  });

  // Clears the request and restores the state, but leaves the answers and the waiting edits as
  // they are.
  app.post(`${path}/cancel-revision-request`, (c) => {
    const { interview, odk, act } = undecided(c, true);
    odk.revision_requested = false;
    restoreCoding(interview, 'revision_request_cancelled', act);
    return c.body(null, 204);
  });
};
