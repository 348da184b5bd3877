/*
 * Puts routes on the app that read and change the shared practice state. The consent and submit
 * routes start from ownDraft, which finds the draft together with its user, death and project. The
 * decision that the consent route stores is the one that submission later reads, so consent has to
 * come before submission where the project requires it. Submission checks a version that is new,
 * hands it to keepInterview, and then reports how the stored interview stands. The training and
 * station routes ask only for a user at work; the settings are kept among the reports under a
 * "station:" key.
 */
import { accessOf } from '../access';
import { anyRecord, fields, optional, text } from '../checks';
import { isLocked } from '../coding/workflow';
import { atWork, bodyOf, Refused, type Routes, sha256 } from '../practice';
import type { User } from '../state';
import { checkAttachments } from './attachments';
import { DRAFT_PATH, deleteFiles, ownDraft, staleDraft } from './browserDrafts';
import { isRefusalOnly } from './drafts';
import { checkConsent, consentEnvelope } from './notices';
import { canCodeNow, completion, keepInterview, outcomeOf, standing } from './submissions';

// What only the browser front end asks for: consent and submission of an interview whose answers live on the server,
// the training overview, other people's phones, and the settings of a local station.

const TRAINING_SESSION = { session_code: 'T-1', session_name: 'First practice week', session_type: 'interviewer' };

export const addBrowserIntake: Routes = (app, practice) => {
  // A consent on the draft goes before the one given with the registered death. With neither, the
  // reply has no decision member at all.
  const consentReply = ({ draft, death, project }: ReturnType<typeof ownDraft>) => {
    const decision = (draft.consent ?? death?.consent)?.decision;
    return {
      consent_required: project.consent_required,
      client_draft_id: draft.client_draft_id,
      ...(decision && { decision }),
    };
  };
  app.get(`${DRAFT_PATH}/consent`, (c) => c.json(consentReply(ownDraft(c, practice))));
  app.post(`${DRAFT_PATH}/consent`, async (c) => {
    const found = ownDraft(c, practice);
    const { consent } = await bodyOf(c, fields({ consent: consentEnvelope }));
    checkConsent(found.project, consent);
    Object.assign(found.draft, { consent, updated_at: practice.stamp() });
    // The consent is stored first, then a refusal drops the draft's files, but only while its
    // status is still 'draft'.
    if (consent.decision === 'refused' && found.draft.status === 'draft') deleteFiles(practice, found.draft);
    return c.json(consentReply(found));
  });

  app.post(`${DRAFT_PATH}/submit`, async (c) => {
    const { who, draft, death, project } = ownDraft(c, practice);
    const sent = await bodyOf(
      c,
      fields({ completion: fields({ ...completion, data: anyRecord }), if_updated_at: optional(text()) }),
    );
    // An interview that already carries this draft_id makes the request a repeat or a later
    // version; without one it is the first submission.
    const known = [...practice.state.interviews.values()].find((interview) => interview.draft_id === draft.draft_id);
    const { data, ...checked } = sent.completion;
    const answers_json = JSON.stringify(data);
    // Only the answers are hashed, not the rest of the completion. A repeat that differs in the
    // completion alone therefore counts as the same version.
    const answers_sha256 = sha256(answers_json);
    // Once coding has finished, a later version is no longer taken.
    const isTooLate = !!known && known.answers_sha256 !== answers_sha256 && isLocked(known);
    // A settled request skips the checks and the storing, so a repeat after a lost reply succeeds
    // even if the case has closed since. With answers A stored, sending A is settled; sending B
    // replaces A while coding is open, and leaves A in place once the interview is locked.
    const isSettled = isTooLate || known?.answers_sha256 === answers_sha256;
    const decision = (draft.consent ?? death?.consent)?.decision;
    if (!isSettled) {
      // The time stamp matters only for the first submission; a later version is told apart by its
      // hash.
      if (!known && sent.if_updated_at && sent.if_updated_at !== draft.updated_at) throw staleDraft(practice, draft);
      if (death && ['closed', 'duplicate', 'cancelled'].includes(death.state)) throw new Refused(409, 'case_closed');
      if (project.consent_required && !decision) throw new Refused(422, 'consent_required');
      // Id10013 is set to 'no' for this test whatever was sent, so that one answer cannot decide
      // whether the rest fits a refusal.
      if (decision === 'refused' && !isRefusalOnly({ ...data, Id10013: 'no' }))
        throw new Refused(422, 'consent_conflict');
      checkAttachments(practice, who, answers_json);
    }
    const interview =
      known && isSettled
        ? known
        : keepInterview(practice, who, draft, death, known, {
            client_draft_id: draft.client_draft_id ?? draft.draft_id,
            answers_json,
            answers_sha256,
            completion: checked,
            outcome: decision === 'refused' ? 'refused' : outcomeOf(data, checked.valid),
            completed_at: new Date(practice.now()).toISOString(),
            coding: null,
            standalone: null,
          });
    const { kept, locked, superseded } = standing(practice, interview, death);
    const { draft_id, project_id, site_id, unique_id } = draft;
    const about = {
      draft: { draft_id, project_id, site_id, unique_id },
      superseded,
      ...(canCodeNow(who, project, interview) && { can_code_now: true }),
    };
    // A superseded interview is answered without its va_sid, before the reply about a stored one
    // is put together.
    if (superseded) return c.json({ ...about, va_sid: null, validation_err: null });
    const stored = { ...about, va_sid: interview.va_sid, validation_err: [] };
    if (isTooLate) return c.json({ ...stored, kept: 'server', locked: true });
    // 201 marks the first submission; a repeat or later version gets 200 and learns which side was
    // kept.
    return known ? c.json({ ...stored, kept, locked }) : c.json(stored, 201);
  });

  // Only grants in training projects count as participations. The coder's members are spread last,
  // so they replace the session_type 'interviewer' with 'coder'; other roles keep the default.
  const trainingOf = (user: User) => ({
    participations: user.grants
      .filter((grant) => practice.state.projects.get(grant.project_id)?.training)
      .map(({ role }) => ({
        role,
        ...TRAINING_SESSION,
        ...(role === 'coder' && { coder_slot: 'A', session_type: 'coder' }),
      })),
    pending: user.training_pending,
    areas: accessOf(practice, user).training?.areas ?? [],
  });
  app.get('/api/v1/training/me', (c) => c.json(trainingOf(atWork(c, practice).user)));
  app.post('/api/v1/training/me/start', (c) => {
    const { user } = atWork(c, practice);
    // Cleared before the reply is built, so the answer already shows pending as false. Starting
    // twice changes nothing more.
    user.training_pending = false;
    return c.json(trainingOf(user));
  });

  app.get('/api/v1/station/enrolment-file', (c) => {
    atWork(c, practice);
    return c.json({ station: 'practice' });
  });
  // Both names get the same pair of routes. Reading before anything was saved gives an empty
  // object, and saving replaces the whole record instead of merging into it.
  for (const name of ['facility', 'settings']) {
    const path = `/api/v1/station/${name}`;
    app.get(path, (c) => {
      atWork(c, practice);
      return c.json(practice.state.reports.get(`station:${name}`) ?? {});
    });
    app.put(path, async (c) => {
      atWork(c, practice);
      const sent = await bodyOf(c, anyRecord);
      practice.state.reports.set(`station:${name}`, sent);
      return c.json(sent);
    });
  }
};
