import {
  anyRecord,
  type Checked,
  sha256 as digest,
  fields,
  flag,
  type Json,
  list,
  nullable,
  oneOf,
  optional,
  text,
  time,
  uuid,
  WrongRequest,
} from '../checks';
import { noWork } from '../coding/caseWork';
import { applyPhoneCoding } from '../coding/phoneCoding';
import { answersRevised, isLocked, move, setAside, stateOnArrival } from '../coding/workflow';
import {
  ACTIVE_STATES,
  atWork,
  bodyOf,
  newId,
  notify,
  type Practice,
  projectOf,
  Refused,
  type Routes,
  type Who,
} from '../practice';
import type { Death, DeathState, Draft, Interview, Project } from '../state';
import { checkAttachments } from './attachments';
import { may } from './cases';
import { codingReceipt } from './codingReceipt';
import { checkPlace } from './deaths';
import {
  answersOf,
  byServerClock,
  checkPin,
  checkRefusal,
  formFields,
  interviewPlace,
  isRefusalOnly,
  newDraft,
  openDraft,
} from './drafts';
import { COVERED_FIELDS, checkConsent, consentEnvelope, optionalConsent } from './notices';

// Finished interviews arrive here: each is stored once, and one of them is the interview of its case.

export const INCOMPLETE = ['partially_completed', 'respondent_unavailable'];

const coding = fields({
  coded_answers_sha256: digest,
  device_uuid: uuid,
  process_token: text(/^local-[0-9a-f-]{36}$/, '"local-" and a UUID'),
  conclusive_cod: text(),
  remark: nullable(text()),
  certificate: nullable(anyRecord),
  result: nullable(anyRecord),
  codedit_result: nullable(anyRecord),
  certificate_digest: nullable(digest),
  result_digest: nullable(digest),
  provenance: anyRecord,
  pack_versions: anyRecord,
  narrative_qa: optional(nullable(anyRecord)),
});
const profileText = nullable(text(/^.{0,200}$/s, 'at most 200 characters'));
const standalone = fields({
  client_device_uuid: uuid,
  profile_snapshot: fields({
    name: profileText,
    designation: profileText,
    facility: profileText,
    country: profileText,
  }),
  org_code: nullable(text(/^[\w-]{1,64}$/, 'a short code')),
  consent: nullable(
    fields({ envelope: consentEnvelope, notice_text: text(), bundle_version: text(), bundle_sha256: digest }),
  ),
});

export const completion = { valid: flag, issues: list((issue) => issue, 10_000) };

const submission = fields({
  client_draft_id: uuid,
  project_id: text(),
  site_id: text(),
  org_unit_id: optional(text()),
  death_id: optional(text()),
  draft: fields({ ...formFields, id: uuid, data: anyRecord, deviceClockAt: time }),
  answers_json: text(),
  answers_sha256: digest,
  completion: fields(completion),
  base_updated_at: optional(time),
  resume_refused: optional(oneOf(true)),
  consent: optionalConsent,
  offline_coding: optional(coding),
  standalone: optional(standalone),
});
type Submission = Checked<typeof submission>;

/** "refused", "completed", or why the interview is not complete. */
export function outcomeOf(answers: Json, valid: boolean): string {
  if (answers.Id10013 === 'no') return 'refused';
  if (valid) return 'completed';
  const given = String(answers.interview_outcome);
  if (!INCOMPLETE.includes(given)) throw new Refused(422, 'invalid_interview');
  return given;
}

const STATE_AFTER: Record<string, DeathState> = { refused: 'refused', completed: 'submitted' };
export const stateAfter = (outcome: string): DeathState => STATE_AFTER[outcome] ?? 'paused';

function checkAnswers(project: Project, death: Death | undefined, sent: Submission, answers: Json): void {
  const own = sent.standalone?.consent?.envelope ?? sent.consent;
  if (sent.consent) checkConsent(project, sent.consent);
  const decision = (own ?? death?.consent)?.decision;
  if (decision === 'refused' && !isRefusalOnly({ ...answers, Id10013: 'no' }))
    throw new Refused(422, 'consent_conflict');
  const tellsOfInformant = COVERED_FIELDS.some((name) => answers[name]);
  if (project.consent_required && !decision && (tellsOfInformant || sent.standalone)) {
    throw new Refused(422, 'consent_required');
  }
}

/** The device that coded, or worked without a server, must be the one that sends. */
function checkDevice(practice: Practice, who: Who, sent: Submission): void {
  const known = practice.state.devices.get(who.session.device_id ?? '')?.client_device_uuid;
  const named = [sent.standalone?.client_device_uuid, sent.offline_coding?.device_uuid].filter(
    (id) => id !== undefined,
  );
  if (named.some((id) => id !== known)) throw new Refused(403, 'device_mismatch');
}

function judgeCoding(who: Who, project: Project, sent: Submission): Interview['coding'] {
  const body = sent.offline_coding;
  if (!body) return null;
  const mayCode = who.user.grants.some((grant) => grant.project_id === project.project_id && grant.role === 'coder');
  if (project.self_coding?.narrative_qa && !body.narrative_qa) throw new Refused(422, 'narrative_qa_required');
  const isStale = body.coded_answers_sha256 !== sent.answers_sha256;
  const code = !project.self_coding
    ? 'coding_mode_mismatch'
    : !mayCode
      ? 'not_available'
      : isStale
        ? 'coded_version_superseded'
        : null;
  const received = JSON.parse(JSON.stringify(body)) as Json;
  return { body: received, status: code ? 'refused' : 'applied', code, coding_sha256: codingReceipt(received) };
}

/** The interview that counts for a case; one that was refused or broken off makes way for a complete one. */
const countingInterview = (practice: Practice, death: Death | undefined) =>
  [...practice.state.interviews.values()].find(
    (interview) =>
      !!death &&
      interview.death_id === death.death_id &&
      interview.workflow_state !== 'history' &&
      interview.outcome === 'completed',
  );

function nextSid(practice: Practice, projectId: string): string {
  return `${projectId}/${String(practice.state.interviews.size + 1).padStart(6, '0')}`;
}

interface Finished {
  client_draft_id: string;
  answers_json: string;
  answers_sha256: string;
  completion: Interview['completion'];
  outcome: string;
  completed_at: string;
  coding: Interview['coding'];
  standalone: Json | null;
}

/** Stores a finished interview and decides whether it is the one that counts for its case. */
export function keepInterview(
  practice: Practice,
  who: Who,
  draft: Draft,
  death: Death | undefined,
  known: Interview | undefined,
  sent: Finished,
): Interview {
  const counting = countingInterview(practice, death);
  const other = counting?.va_sid === known?.va_sid ? undefined : counting;
  const isOlder = !!other && (isLocked(other) || Date.parse(other.completed_at) > Date.parse(sent.completed_at));
  const superseded = !!other && other.user_id !== who.user.user_id;
  const isHistory = superseded || isOlder;
  const at = practice.stamp();
  const act = { at, user_id: who.user.user_id, role: 'interviewer' };
  if (other && !isHistory) setAside(other, act);
  const version = { payload_version_id: newId(), answers_sha256: sent.answers_sha256, reason_code: null, at };
  const interview: Interview = {
    va_sid: known?.va_sid ?? nextSid(practice, draft.project_id),
    draft_id: draft.draft_id,
    user_id: who.user.user_id,
    project_id: draft.project_id,
    death_id: draft.death_id,
    unique_id: draft.unique_id,
    ...sent,
    workflow_state: known?.workflow_state ?? 'history',
    work: known?.work ?? noWork(),
    superseded,
    versions: [...(known?.versions ?? []), version],
  };
  if (isHistory) setAside(interview, act);
  else if (known) answersRevised(interview, act);
  else move(interview, 'interview_submitted', stateOnArrival(sent.outcome), act);
  if (sent.coding?.status === 'applied' && interview.workflow_state === 'ready_for_coding') {
    applyPhoneCoding(practice, interview, sent.coding.body, at);
  }
  practice.state.interviews.set(interview.va_sid, interview);
  Object.assign(draft, {
    status: 'submitted',
    client_draft_id: draft.client_draft_id ?? sent.client_draft_id,
    answers_json: sent.answers_json,
    answers_sha256: sent.answers_sha256,
    saved_at: sent.completed_at,
    updated_at: at,
  });
  // A case that was opened for another interview has it now: a supervisor chooses between them.
  const isDone = sent.outcome === 'completed' && !!death && ACTIVE_STATES.includes(death.state);
  if (death && (!isHistory || isDone)) {
    Object.assign(death, { state: stateAfter(sent.outcome), last_contact_at: at, updated_at: at });
    notify(practice, who, 'case_changed', { ...death, va_sid: interview.va_sid });
  }
  return interview;
}

/** Whether another interview, or a later version of this one, is what the coders see. */
export function standing(practice: Practice, interview: Interview, death: Death | undefined) {
  const isHistory = interview.workflow_state === 'history';
  const counting = isHistory ? countingInterview(practice, death) : interview;
  const locked = interview.superseded || (isHistory && !!counting && isLocked(counting));
  return { kept: isHistory ? 'server' : 'incoming', locked, superseded: interview.superseded } as const;
}

export const canCodeNow = (who: Who, project: Project, interview: Interview): boolean =>
  project.self_coding?.code_now === true &&
  interview.workflow_state === 'ready_for_coding' &&
  who.user.grants.some((grant) => grant.project_id === project.project_id && grant.role === 'coder');

export const addSubmissions: Routes = (app, practice) => {
  const intake = '/api/v1/intake';

  app.post(`${intake}/submissions`, async (c) => {
    const who = atWork(c, practice);
    const sent = await bodyOf(c, submission);
    const answers = answersOf(sent);
    if (JSON.stringify(sent.draft.data) !== JSON.stringify(answers) || sent.draft.id !== sent.client_draft_id) {
      throw new WrongRequest('draft must hold the same answers and id as the submission');
    }
    const { project, place, death } = interviewPlace(c, practice, who, sent);
    await checkPin(project, sent.draft);
    const { interviews, drafts } = practice.state;
    const held = death && openDraft(practice, who, death);
    const isOwn = (record: Draft | Interview) =>
      record.client_draft_id === sent.client_draft_id && record.user_id === who.user.user_id;
    const begun = held ?? [...drafts.values()].find(isOwn);
    // A draft that several phones share is one interview, whichever of them finishes it.
    const known =
      [...interviews.values()].find(isOwn) ??
      [...interviews.values()].find((interview) => interview.draft_id === begun?.draft_id);
    const codingSha256 = sent.offline_coding && codingReceipt(JSON.parse(JSON.stringify(sent.offline_coding)));
    const isRepeat =
      known?.answers_sha256 === sent.answers_sha256 &&
      known.completion.valid === sent.completion.valid &&
      known.coding?.coding_sha256 === codingSha256;

    const reply = (interview: Interview, stands: ReturnType<typeof standing>) =>
      c.json({
        received_sha256: sent.answers_sha256,
        ...stands,
        case: {
          death_id: interview.death_id,
          unique_id: interview.unique_id,
          state: death?.state ?? stateAfter(interview.outcome),
        },
        can_code_now: canCodeNow(who, project, interview),
        ...(interview.coding && {
          offline_coding: {
            status: interview.coding.status,
            code: interview.coding.code,
            coding_sha256: interview.coding.coding_sha256,
          },
        }),
      });
    if (known && isRepeat) return reply(known, standing(practice, known, death));

    checkDevice(practice, who, sent);
    if (death && ['closed', 'duplicate', 'cancelled'].includes(death.state)) throw new Refused(409, 'case_closed');
    checkAnswers(project, death, sent, answers);
    checkRefusal(held, sent, answers);
    checkAttachments(practice, who, sent.answers_json);
    const isChangedElsewhere =
      !!held?.saved_at &&
      held.saved_by !== sent.client_draft_id &&
      sent.base_updated_at !== held.updated_at &&
      Date.parse(held.saved_at) > byServerClock(sent.draft.updatedAt, sent.draft);
    if (isChangedElsewhere) throw new Refused(409, 'conflict');
    const judged = judgeCoding(who, project, sent);
    const refused = (sent.consent ?? death?.consent)?.decision === 'refused';
    const outcome = refused ? 'refused' : outcomeOf(answers, sent.completion.valid);
    // Coding has finished: a later version is no longer taken, and the phone learns that.
    if (known && isLocked(known)) {
      return reply(
        { ...known, coding: judged && { ...judged, status: 'refused', code: 'not_available' } },
        {
          kept: 'server',
          locked: true,
          superseded: false,
        },
      );
    }

    const draft =
      drafts.get(known?.draft_id ?? '') ?? begun ?? newDraft(practice, who, place, death, sent.client_draft_id);
    if (held && held !== draft) drafts.delete(held.draft_id);
    const { id: _, data: __, ...form } = sent.draft;
    Object.assign(draft, { form, consent: sent.consent ?? draft.consent });
    const interview = keepInterview(practice, who, draft, death, known, {
      client_draft_id: sent.client_draft_id,
      answers_json: sent.answers_json,
      answers_sha256: sent.answers_sha256,
      completion: sent.completion,
      outcome,
      completed_at: sent.draft.completedAt ?? sent.draft.updatedAt,
      coding: judged,
      standalone: sent.standalone ? (JSON.parse(JSON.stringify(sent.standalone)) as Json) : null,
    });
    return reply(interview, standing(practice, interview, death));
  });

  app.post(`${intake}/refusals`, async (c) => {
    const who = atWork(c, practice);
    const sent = await bodyOf(
      c,
      fields({
        client_draft_id: uuid,
        project_id: text(),
        site_id: text(),
        org_unit_id: optional(text()),
        Id10013: optional(oneOf('yes', 'no')),
        refusal_age_group: optional(oneOf('neonate', 'child', '15_49y', '50_64y', '65_plus', 'unknown')),
        refusal_sex: optional(oneOf('male', 'female', 'unknown')),
        consent: consentEnvelope,
      }),
    );
    const { client_draft_id, project_id, site_id, org_unit_id = null, consent, ...answers } = sent;
    const known = practice.state.refusals.get(client_draft_id);
    if (known && known.user_id !== who.user.user_id) throw new Refused(409, 'conflict');
    const project = projectOf(c, practice, who, project_id);
    checkPlace(project, site_id, org_unit_id);
    if (!may(who.user, project, { site_id, org_unit_id }, 'interviewer', 'death_reporter')) {
      throw new Refused(403, 'project_forbidden');
    }
    checkConsent(project, consent);
    if (consent.decision !== 'refused') throw new Refused(422, 'consent_invalid');
    const at = known?.at ?? practice.stamp();
    const place = { project_id, site_id, org_unit_id };
    practice.state.refusals.set(client_draft_id, {
      client_draft_id,
      ...place,
      user_id: who.user.user_id,
      answers,
      consent,
      at,
    });
    return c.json({ client_draft_id });
  });
};
