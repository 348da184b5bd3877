import { sha256 as digest, fields, oneOf, text, time } from '../checks';
import { answersRevised, isLocked } from '../coding/workflow';
import { atWork, bodyOf, newId, notify, projectOf, Refused, type Routes } from '../practice';
import { checkAttachments } from './attachments';
import { may, OVERSEES } from './cases';
import { answersOf, checkPin, formFields } from './drafts';
import { completion, INCOMPLETE, outcomeOf, stateAfter } from './submissions';

// Later versions of an interview that was already received.

/** What coding reads: the order doesn't count, nor the outcome, which `envelope` adds to every interview. */
function codedText(answersJson: string): string {
  const { interview_outcome: _, ...answers } = JSON.parse(answersJson);
  return JSON.stringify(Object.entries(answers).sort(([one], [other]) => (one < other ? -1 : 1)));
}

export const addRevisions: Routes = (app, practice) => {
  app.post('/api/v1/intake/submissions/:sid/revisions', async (c) => {
    const who = atWork(c, practice);
    const sent = await bodyOf(
      c,
      fields({
        reason_code: oneOf(
          'interviewer_correction',
          'respondent_correction',
          'more_information',
          'finish_partial',
          'supervisor_correction',
        ),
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
    const { interviews, drafts, deaths, users } = practice.state;
    const { answers_json, answers_sha256, reason_code } = sent;
    const bySupervisor = reason_code === 'supervisor_correction';
    const interview = interviews.get(c.req.param('sid'));
    const draft = drafts.get(interview?.draft_id ?? '');
    const interviewer = users.get(interview?.user_id ?? '');
    if (!interview || !draft || !interviewer || (!bySupervisor && interviewer !== who.user)) {
      throw new Refused(404, 'not_found');
    }
    const project = projectOf(c, practice, who, interview.project_id);
    const isAllowed = bySupervisor
      ? may(who.user, project, draft, ...OVERSEES)
      : may(who.user, project, draft, 'interviewer');
    if (!isAllowed) throw new Refused(403, 'project_forbidden');
    // Without a pin, a phone names the extensions of its built-in questionnaire.
    if (sent.draft.definitionSha256) await checkPin(project, sent.draft);
    const death = deaths.get(interview.death_id ?? '');
    const last = interview.versions.at(-1);
    const completed_at = sent.draft.completedAt;
    const isNew =
      interview.answers_sha256 !== answers_sha256 &&
      (codedText(interview.answers_json) !== codedText(answers_json) ||
        interview.outcome !== outcomeOf(answers, sent.completion.valid));
    const isRepeat = !isNew && !!last?.completed_at && last.completed_at === completed_at;
    // One that was sent back returns to the coders even when its interviewer found nothing to change.
    if (isNew || (!isRepeat && interview.workflow_state === 'sent_back_for_revision')) {
      if (interview.work.withdrawn || death?.state === 'cancelled' || death?.state === 'duplicate') {
        throw new Refused(409, 'case_closed');
      }
      if (isLocked(interview) && !bySupervisor) throw new Refused(409, 'revision_locked');
      if (interview.workflow_state === 'history') throw new Refused(409, 'case_already_submitted');
      const outcome = outcomeOf(answers, sent.completion.valid);
      const isUnfinished = INCOMPLETE.includes(interview.outcome);
      const hasRival = [...interviews.values()].some(
        (other) =>
          !!death &&
          other !== interview &&
          other.death_id === death.death_id &&
          other.outcome === 'completed' &&
          other.workflow_state !== 'history',
      );
      if (hasRival) throw new Refused(409, 'case_already_submitted');
      const finishes = isUnfinished && outcome === 'completed';
      if (!bySupervisor && finishes !== (reason_code === 'finish_partial')) {
        throw new Refused(422, finishes ? 'required_finish_partial' : 'invalid_reason');
      }
      checkAttachments(practice, { ...who, user: interviewer }, answers_json);
      const at = practice.stamp();
      const version = { payload_version_id: newId(), answers_sha256, reason_code, at, completed_at };
      const versions = [...interview.versions, version];
      Object.assign(interview, { answers_json, answers_sha256, completion: sent.completion, outcome, versions });
      const role = bySupervisor ? 'interview_supervisor' : 'interviewer';
      answersRevised(interview, { at, user_id: who.user.user_id, role, reason: reason_code });
      Object.assign(draft, { answers_json, answers_sha256, updated_at: at });
      if (death) {
        Object.assign(death, { state: stateAfter(outcome), updated_at: at });
        if (bySupervisor) death.oversight = { ...death.oversight, edited: { user_id: who.user.user_id, at } };
        notify(practice, who, 'case_changed', { ...death, va_sid: interview.va_sid });
      }
    }
    return c.json({
      changed: isNew || (isRepeat && interview.versions.at(-2)?.answers_sha256 !== answers_sha256),
      va_sid: interview.va_sid,
      payload_version_id: interview.versions.at(-1)?.payload_version_id,
      outcome: interview.outcome,
      workflow_state: interview.workflow_state,
      answers_sha256,
    });
  });
};
