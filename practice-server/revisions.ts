/*
 * Replaces the answers of an interview the server already holds with a later version. The one
 * route settles who is asking, reads the body, then checks ownership, project, role and form
 * definition before it compares hashes. Only a different hash leads on to the state checks and to
 * the writes, which touch the interview, its draft and, if there is one, its death.
 */
import { checkAttachments } from './attachments';
import { may } from './cases';
import { sha256 as digest, fields, oneOf, text, time } from './checks';
import { answersRevised, isLocked } from './coding/workflow';
import { answersOf, checkPin, formFields } from './drafts';
import { ACTIVE_STATES, atWork, bodyOf, newId, projectOf, Refused, type Rooms } from './practice';
import { completion, INCOMPLETE, outcomeOf, stateAfter } from './submissions';

// Later versions of an interview that was already received.

export const addRevisions: Rooms = (app, practice) => {
  app.post('/api/v1/intake/submissions/:sid/revisions', async (c) => {
    const who = atWork(c, practice);
    const sent = await bodyOf(
      c,
      fields({
        reason_code: oneOf('interviewer_correction', 'respondent_correction', 'more_information', 'finish_partial'),
        answers_json: text(),
        answers_sha256: digest,
        completion: fields(completion),
        draft: fields({
          instrumentVersion: text(),
          startedAt: formFields.startedAt,
          completedAt: formFields.completedAt,
          definitionSha256: formFields.definitionSha256,
          definitionExtensions: formFields.definitionExtensions,
          deviceClockAt: time,
          clockOffsetSeconds: formFields.clockOffsetSeconds,
        }),
      }),
    );
    const answers = answersOf(sent);
    const interview = practice.state.interviews.get(c.req.param('sid'));
    const draft = practice.state.drafts.get(interview?.draft_id ?? '');
    // Another user's interview gives the same 404 as an unknown id, so the answer does not reveal
    // that it exists.
    if (!interview || !draft || interview.user_id !== who.user.user_id) throw new Refused(404, 'not_found');
    const project = projectOf(c, practice, who, interview.project_id);
    if (!may(who.user, project, draft, 'interviewer')) throw new Refused(403, 'project_forbidden');
    await checkPin(project, sent.draft);
    const death = practice.state.deaths.get(interview.death_id ?? '');
    // Sending the same answers again succeeds with changed false, even once the interview is
    // locked or its death closed, because those checks run only for new answers.
    const changed = interview.answers_sha256 !== sent.answers_sha256;
    if (changed) {
      if (isLocked(interview)) throw new Refused(409, 'revision_locked');
      if (interview.workflow_state === 'history') throw new Refused(409, 'case_already_submitted');
      // 'submitted' is not among ACTIVE_STATES but may still be revised. An interview without a
      // death skips this check.
      if (death && !ACTIVE_STATES.includes(death.state) && death.state !== 'submitted')
        throw new Refused(409, 'case_closed');
      const outcome = outcomeOf(answers, sent.completion.valid);
      const finishes = INCOMPLETE.includes(interview.outcome) && outcome === 'completed';
      // The reason and the outcome must agree both ways: completing an incomplete interview needs
      // finish_partial, and finish_partial is refused for anything else.
      if (finishes !== (sent.reason_code === 'finish_partial')) {
        throw new Refused(422, finishes ? 'required_finish_partial' : 'invalid_reason');
      }
      checkAttachments(practice, who, sent.answers_json);
      // One stamp serves the version, the draft and the death, so all three show the same moment.
      const at = practice.stamp();
      const { answers_json, answers_sha256, reason_code } = sent;
      const version = { payload_version_id: newId(), answers_sha256, reason_code, at };
      const versions = [...interview.versions, version];
      Object.assign(interview, { answers_json, answers_sha256, completion: sent.completion, outcome, versions });
      answersRevised(interview, { at, user_id: who.user.user_id, role: 'interviewer', reason: reason_code });
      Object.assign(draft, { answers_json, answers_sha256, updated_at: at });
      if (death) Object.assign(death, { state: stateAfter(outcome), updated_at: at });
    }
    return c.json({
      changed,
      va_sid: interview.va_sid,
      payload_version_id: interview.versions.at(-1)?.payload_version_id,
      outcome: interview.outcome,
      workflow_state: interview.workflow_state,
      answers_sha256: interview.answers_sha256,
    });
  });
};
