/*
 * Keeps the unfinished interviews and decides which copy stays when one user works on several
 * devices. Opening a draft finds or creates it, syncing checks answers, questionnaire and refusal
 * before it overwrites anything, and reading turns the stored draft into the envelope that the
 * clients load. Everything lives in the maps of the practice state: a draft points to its death,
 * and a submitted interview points back to its draft. All checks of a request must come before the
 * first write, because nothing here rolls a change back. Submitting itself happens elsewhere and
 * uses the helpers exported here.
 */
import type { Context } from 'hono';
import {
  anyText,
  type Check,
  count,
  sha256 as digest,
  fields,
  finite,
  isRecord,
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
import { counts } from '../coding/workflow';
import {
  ACTIVE_STATES,
  atWork,
  bodyOf,
  isTraining,
  newId,
  nextUniqueId,
  notify,
  type Practice,
  projectOf,
  queryOf,
  Refused,
  type Routes,
  sha256,
  type Who,
} from '../practice';
import type { Death, Draft, Place, Project } from '../state';
import { AREA_ANSWERS, LOCKED_QUESTIONS, may, OVERSEES, prefillOf } from './cases';
import { checkPlace } from './deaths';
import { currentVersion, definitionOf } from './definitions';

// Unfinished interviews: each user has one for a case, shared by all phones and the browser of that user.

const DEMO_DRAFTS = 20;
/**
 * Limits the submitted list only; open drafts are returned in full.
 */
const MAX_SUBMITTED = 200;

/**
 * Both timelines of a form take names from this one list, so the steps of interviewing and of
 * coding stand together.
 */
const EVENTS = [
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
] as const;
const timeline = list(fields({ event: oneOf(...EVENTS), at: time, elapsed_ms: optional(count) }), 8);

/** What an interview says about itself besides its answers. */
export const formFields = {
  schemaVersion: oneOf(1),
  formVersion: text(),
  instrumentId: text(),
  instrumentVersion: text(),
  createdAt: time,
  updatedAt: time,
  currentSection: anyText,
  startedAt: optional(time),
  completedAt: optional(time),
  locale: optional(text()),
  translation_version: optional(count),
  workflowTimelineV1: optional(timeline),
  codingTimelineV1: optional(timeline),
  definitionSha256: optional(digest),
  definitionExtensions: optional(list(text(), 16)),
  clockOffsetSeconds: optional(finite),
};

/** An interview on a served questionnaire names the very text that it was held on. */
export async function checkPin(
  project: Project,
  form: {
    instrumentVersion: string;
    definitionSha256?: string | undefined;
    definitionExtensions?: string[] | undefined;
  },
): Promise<void> {
  const { instrumentVersion, definitionSha256, definitionExtensions } = form;
  // Comparing the two negations catches exactly the case where one of the two is sent without the
  // other.
  if (!definitionSha256 !== !definitionExtensions) {
    throw new WrongRequest('definitionSha256 and definitionExtensions go together');
  }
  // An interview that names no questionnaire text passes unchecked. An empty extension list is
  // still an array, so it goes on to the hash.
  if (!definitionExtensions) return;
  // The order matters: the version and the extension names are compared with the project first, so
  // a request with unknown ones never makes definitionOf build and keep a questionnaire for them.
  const isServed =
    project.definition_versions.includes(instrumentVersion) &&
    definitionExtensions.every((name) => project.extensions.includes(name)) &&
    (await definitionOf(instrumentVersion, definitionExtensions)).sha256 === definitionSha256;
  if (!isServed) throw new WrongRequest('definitionSha256 names no questionnaire of this project');
}

/** The answers as text, checked against their hash. */
export function answersOf(sent: { answers_json: string; answers_sha256: string }): Json {
  // The hash covers the text exactly as it was sent. It has to be compared before parsing, since
  // writing the parsed object out again could change spaces or escapes and so the hash.
  if (sha256(sent.answers_json) !== sent.answers_sha256) throw new Refused(422, 'answers_hash_invalid');
  try {
    const answers: unknown = JSON.parse(sent.answers_json);
    if (isRecord(answers)) return answers;
  } catch {}
  // Text that is no JSON and JSON that is no object both end here; the empty catch above only lets
  // the first kind fall through.
  throw new WrongRequest('answers_json must hold an object');
}

const REFUSAL_ANSWERS = ['Id10013', 'refusal_age_group', 'refusal_sex'];
/**
 * {"Id10013":"no","refusal_sex":"female"} is a refusal only. One more name, such as Id10017, makes
 * it an ordinary interview, and so does an empty object, because Id10013 must be 'no'.
 */
export const isRefusalOnly = (answers: Json): boolean =>
  answers.Id10013 === 'no' && Object.keys(answers).every((name) => REFUSAL_ANSWERS.includes(name));

/** A phone sends no sections: its answers count as one. */
export const sectionsSaved = ({ answer_sections = {}, answers_json }: Draft): number =>
  new Set(Object.values(answer_sections)).size || Number(answers_json !== '{}');

/** A draft is only ever written by the user whose it is. */
export const lastChangeOf = ({ state }: Practice, draft: Draft) => ({
  at: draft.updated_at,
  via: draft.saved_by && (draft.saved_by === 'browser' ? 'browser' : 'phone'),
  by_you: true,
  name: state.users.get(draft.user_id)?.name ?? null,
  refusal: draft.consent?.decision === 'refused' || isRefusalOnly(JSON.parse(draft.answers_json)),
});

/** Without a registered death, a phone knows this by itself. */
const directPrefill = ({ via, user }: Who, draft: Draft) =>
  via === 'browser' && draft.status === 'draft'
    ? {
        interviewer: { name: user.name, id: user.user_id },
        answers: AREA_ANSWERS,
        lockedQuestionNames: LOCKED_QUESTIONS,
      }
    : {};

/**
 * The short form for lists and replies. It leaves out the answers and the form, which only the
 * envelope carries.
 */
const summary = (draft: Draft) => ({
  draft_id: draft.draft_id,
  project_id: draft.project_id,
  site_id: draft.site_id,
  org_unit_id: draft.org_unit_id,
  death_id: draft.death_id,
  unique_id: draft.unique_id,
  status: draft.status,
  created_at: draft.created_at,
  updated_at: draft.updated_at,
  sections_saved: sectionsSaved(draft),
});

/** What a list shows of an interview: the registration's details, or what was answered where there is none. */
function cardFields({ state }: Practice, draft: Draft) {
  const project = state.projects.get(draft.project_id);
  const fields = state.deaths.get(draft.death_id ?? '')?.fields;
  // With a registration the answers are left empty on purpose, so the fallbacks below cannot mix
  // answered details into registered ones.
  const answers = fields ? {} : JSON.parse(draft.answers_json);
  // A text such as '61' becomes the number 61 below, and an age found in neither source becomes
  // null instead of NaN.
  const age = fields?.age_years ?? answers.age_adult;
  return {
    deceased_name: fields?.deceased_name ?? ([answers.Id10017, answers.Id10018].filter(Boolean).join(' ') || null),
    deceased_sex: fields?.deceased_sex ?? answers.Id10019 ?? null,
    age_years: age === undefined ? null : Number(age),
    date_of_death: fields?.date_of_death ?? answers.Id10023 ?? null,
    site_name: project?.sites.find(({ site_id }) => site_id === draft.site_id)?.site_name ?? null,
    org_unit_name: project?.units.find(({ org_unit_id }) => org_unit_id === draft.org_unit_id)?.unit_name ?? null,
  };
}

/** The interview as the engine reads it; absent fields stay absent. One that began here is held on the project's form. */
export async function envelope({ state }: Practice, draft: Draft): Promise<Json> {
  const { extensions = [], definition_versions = [] } = state.projects.get(draft.project_id) ?? {};
  const version = String(draft.form.instrumentVersion);
  // True until a client saves the draft for the first time. From then on the form is the client's
  // own, and adding a hash to it would claim a questionnaire that the client never named.
  const isOwn = draft.saved_by === null && !draft.form.definitionSha256 && definition_versions.includes(version);
  // A client sends no outcome with a complete interview, and takes one without an outcome for partial.
  const sent = [...state.interviews.values()].find((interview) => interview.draft_id === draft.draft_id);
  // The round trip through JSON drops keys whose value is undefined. The later spreads win, so the
  // outcome of the submitted interview replaces one that stands in the answers.
  return {
    ...JSON.parse(JSON.stringify(draft.form)),
    ...(isOwn && {
      definitionSha256: (await definitionOf(version, extensions)).sha256,
      definitionExtensions: extensions.toSorted(),
    }),
    id: draft.draft_id,
    data: { ...JSON.parse(draft.answers_json), ...(sent && { interview_outcome: sent.outcome }) },
  };
}

export function newDraft(
  practice: Practice,
  who: Who,
  place: Place,
  death: Death | undefined,
  clientId: string | null,
): Draft {
  const { drafts, projects } = practice.state;
  // Submitted drafts do not count towards the limit: a demo user with 20 open ones is refused the
  // next, and may go on after submitting one.
  const open = [...drafts.values()].filter((draft) => draft.user_id === who.user.user_id && draft.status === 'draft');
  if (who.user.host === 'demo' && open.length >= DEMO_DRAFTS) throw new Refused(429, 'demo_limit');
  const at = practice.stamp();
  const project = projects.get(place.project_id);
  // saved_at and saved_by start as null, which the sync relies on: the first copy to arrive is
  // then always taken and never reported as a conflict.
  const draft: Draft = {
    draft_id: newId(),
    client_draft_id: clientId,
    project_id: place.project_id,
    site_id: place.site_id,
    org_unit_id: place.org_unit_id,
    death_id: death?.death_id ?? null,
    unique_id: death?.unique_id ?? nextUniqueId(practice, place.project_id),
    user_id: who.user.user_id,
    status: 'draft',
    created_at: at,
    updated_at: at,
    saved_at: null,
    saved_by: null,
    form: {
      schemaVersion: 1,
      formVersion: '2022',
      instrumentId: 'va_who_2022',
      instrumentVersion: project ? currentVersion(project) : '',
      createdAt: at,
      updatedAt: at,
      currentSection: '',
    },
    answers_json: '{}',
    answers_sha256: null,
    consent: null,
  };
  drafts.set(draft.draft_id, draft);
  // A death outside the active states keeps its state, so opening a draft cannot reopen a case
  // that is closed.
  if (death && ACTIVE_STATES.includes(death.state)) Object.assign(death, { state: 'in_progress', updated_at: at });
  return draft;
}

/** Where an interview may be held: the place of the request, and its case when it has one. */
export function interviewPlace(
  c: Context,
  practice: Practice,
  who: Who,
  sent: { project_id: string; site_id: string; org_unit_id?: string | undefined; death_id?: string | undefined },
): { project: Project; place: Place; death: Death | undefined } {
  const project = projectOf(c, practice, who, sent.project_id);
  const place = { project_id: sent.project_id, site_id: sent.site_id, org_unit_id: sent.org_unit_id ?? null };
  // A project in the mode 'death_register' takes interviews on registered deaths only, so a
  // request without death_id is refused just as if intake were off.
  const needsRegistration = project.web_intake_mode === 'death_register' && !sent.death_id;
  if (project.web_intake_mode === 'off' || needsRegistration) throw new Refused(403, 'project_intake_off');
  const death = practice.state.deaths.get(sent.death_id ?? '');
  if (sent.death_id && !death) throw new Refused(404, 'not_found');
  // The unit was turned from absent to null above so that it can equal the null of a death without
  // a unit. Leaving out the unit of a death that has one counts as another place.
  const isSamePlace =
    death?.project_id === place.project_id &&
    death.site_id === place.site_id &&
    death.org_unit_id === place.org_unit_id;
  if (death && !isSamePlace) throw new Refused(409, 'case_state_conflict');
  // A case brings its own place, which was compared above. Only a place that comes from the
  // request alone needs checking against the project.
  if (!death) checkPlace(project, place.site_id, place.org_unit_id);
  // The role is asked last because it depends on the place, which must be settled by then.
  if (!may(who.user, project, place, 'interviewer')) throw new Refused(403, 'project_forbidden');
  return { project, place, death };
}

/**
 * Looks at one user's drafts only. Two interviewers on the same death each have their own and
 * never overwrite each other.
 */
export const openDraft = (practice: Practice, who: Who, death: Death): Draft | undefined =>
  [...practice.state.drafts.values()].find(
    (draft) => draft.death_id === death.death_id && draft.user_id === who.user.user_id && draft.status === 'draft',
  );

/** A refusal that the server holds stands until consent was asked for again. */
export function checkRefusal(
  held: Draft | undefined,
  sent: { resume_refused?: true | undefined },
  answers: Json,
): void {
  // Only a draft that is still open can hold a refusal back; without one there is nothing to
  // protect and the check passes.
  const isHeld = held?.status === 'draft' && isRefusalOnly(JSON.parse(held.answers_json));
  // Sending the refusal again is fine. Going from 'no' to a real interview needs resume_refused,
  // however much later the new copy was saved.
  if (isHeld && !sent.resume_refused && !isRefusalOnly(answers)) {
    throw new Refused(409, 'refusal_stale', { draft_id: held.draft_id });
  }
}

/** A phone's time by the server's clock; phones tell by how many seconds theirs is ahead. */
export const byServerClock = (time: string, form: { clockOffsetSeconds?: number | undefined }): number =>
  Date.parse(time) - (form.clockOffsetSeconds ?? 0) * 1000;

/**
 * What a phone sends of a registered case. death_id is required here, unlike when a draft is
 * opened, so an interview without a registration cannot be synced this way.
 */
const snapshot = fields({
  project_id: text(),
  site_id: text(),
  org_unit_id: optional(text()),
  death_id: text(),
  client_draft_id: uuid,
  answers_json: text(),
  answers_sha256: digest,
  draft: fields(formFields),
  savedAt: time,
  deviceClockAt: time,
  base_updated_at: nullable(time),
  resume_refused: optional(oneOf(true)),
});

export const addDrafts: Routes = (app, practice) => {
  const intake = '/api/v1/intake';
  const place: Record<'project_id' | 'site_id', Check<string>> = { project_id: text(), site_id: text() };

  app.post(`${intake}/drafts`, async (c) => {
    const who = atWork(c, practice);
    const sent = await bodyOf(
      c,
      fields({ ...place, org_unit_id: optional(text()), death_id: optional(text()), client_draft_id: optional(uuid) }),
    );
    // For a phone exactly one of the two must be there: both and neither are refused. A browser
    // may send neither.
    if (who.via === 'phone' && !sent.death_id === !sent.client_draft_id) {
      throw new WrongRequest('Either death_id or client_draft_id is needed');
    }
    const where = interviewPlace(c, practice, who, sent);
    // Reversed, so that the searches below meet the newest draft first.
    const mine = [...practice.state.drafts.values()].filter((draft) => draft.user_id === who.user.user_id).reverse();
    const { death } = where;
    // With a death, the death alone decides. Without one the client's id does, and a request that
    // has no such id matches nothing and starts a new draft each time.
    const same = (draft: Draft) =>
      death
        ? draft.death_id === death.death_id
        : !!sent.client_draft_id && draft.client_draft_id === sent.client_draft_id;
    // An open draft goes before a submitted one, even if the submitted one is newer.
    const known =
      mine.find((draft) => same(draft) && draft.status === 'draft') ??
      // Files of an interview that was already sent belong to it, unless the case is open for another one.
      mine.find((draft) => same(draft) && (!death || !ACTIVE_STATES.includes(death.state)));
    // On a closed case somebody who already has a draft gets it back above; only a new interview
    // is refused.
    if (!known && death && !ACTIVE_STATES.includes(death.state)) throw new Refused(409, 'case_closed');
    const draft = known ?? newDraft(practice, who, where.place, death, sent.client_draft_id ?? null);
    // Asking again returns the same draft with 200, so a client may repeat the request after a
    // lost reply.
    return c.json({ draft: summary(draft) }, known ? 200 : 201);
  });

  app.post(`${intake}/drafts/sync`, async (c) => {
    const who = atWork(c, practice);
    const sent = await bodyOf(c, snapshot);
    const answers = answersOf(sent);
    const { project, death, place: where } = interviewPlace(c, practice, who, sent);
    await checkPin(project, sent.draft);
    if (!death || !ACTIVE_STATES.includes(death.state)) throw new Refused(409, 'conflict');
    const held = openDraft(practice, who, death);
    // Must run before newDraft, which already stores a draft and changes the death.
    checkRefusal(held, sent, answers);
    const draft = held ?? newDraft(practice, who, where, death, sent.client_draft_id);

    // True if the last save came from this same client copy, in which case it only follows itself
    // and is no conflict.
    const isOwn = draft.saved_by === sent.client_draft_id;
    // A snapshot sent twice changes nothing: no new updated_at and no second notice, though the
    // reply still says 'incoming'.
    const isRepeat =
      isOwn && draft.answers_sha256 === sent.answers_sha256 && draft.form.updatedAt === sent.draft.updatedAt;
    // What goes on from the copy that is here is newer, whatever the phone's clock says.
    const goesOn = sent.base_updated_at === draft.updated_at;
    // With an offset of 90 seconds, a save at 10:01:30 on the phone counts as 10:01:00 here.
    // Without an offset the phone's time is taken as it is.
    const savedAt = byServerClock(sent.savedAt, sent.draft);
    // A copy is taken if nothing was saved yet, if it continues the copy held here, or if its
    // corrected time is not earlier. Equal times favour the incoming copy.
    const isNewer = !draft.saved_at || goesOn || Date.parse(draft.saved_at) <= savedAt;
    // Says that two copies diverged, not which one won: it can be true with either value of kept.
    // It has to be worked out before the assignment below, which replaces the fields that it
    // compares.
    const conflict = draft.saved_at !== null && !goesOn && !isOwn;
    if (isNewer && !isRepeat) {
      // saved_at holds the corrected time, so later copies are compared on one clock. updated_at
      // is the server's own stamp, which a client sends back as base_updated_at to show what it
      // continues.
      Object.assign(draft, {
        client_draft_id: draft.client_draft_id ?? sent.client_draft_id,
        updated_at: practice.stamp(),
        saved_at: new Date(savedAt).toISOString(),
        saved_by: sent.client_draft_id,
        form: sent.draft,
        answers_json: sent.answers_json,
        answers_sha256: sent.answers_sha256,
      });
      Object.assign(death, { state: 'in_progress', updated_at: draft.updated_at });
      notify(
        practice,
        who,
        'draft_changed',
        { project_id: draft.project_id, draft_id: draft.draft_id },
        who.user.user_id,
      );
    }
    // The envelope goes along only when the copy of the server won, so that the phone can take it
    // over without another request.
    return c.json({
      kept: isNewer ? 'incoming' : 'server',
      conflict,
      message: conflict ? 'The copy that was saved last is kept.' : null,
      draft: summary(draft),
      answers_sha256: draft.answers_sha256,
      ...(!isNewer && { envelope: await envelope(practice, draft) }),
    });
  });

  const isInScope = (c: Context, projectId: string) =>
    practice.state.projects.get(projectId)?.training === isTraining(c);

  app.get(`${intake}/drafts`, (c) => {
    const who = atWork(c, practice);
    const { status = 'draft' } = queryOf(c, { status: optional(oneOf('draft', 'submitted')) });
    const { interviews, drafts } = practice.state;
    const listed = [...drafts.values()]
      .filter(
        (draft) => draft.user_id === who.user.user_id && draft.status === status && isInScope(c, draft.project_id),
      )
      .reverse()
      .flatMap((draft) => {
        const sent = [...interviews.values()].find((interview) => interview.draft_id === draft.draft_id);
        // The empty array makes flatMap drop the draft, here one whose interview is absent or does
        // not count.
        if (status === 'submitted' && (!sent || !counts(practice.state, sent))) return [];
        return {
          ...summary(draft),
          ...(sent && { va_sid: sent.va_sid }),
          ...cardFields(practice, draft),
          current_section: draft.form.currentSection,
          instrument_code: 'WHO_2022_VA',
          instrument_version: draft.form.instrumentVersion,
        };
      });
    // The list is already newest first, so the cut removes the oldest.
    return c.json({ drafts: status === 'submitted' ? listed.slice(0, MAX_SUBMITTED) : listed });
  });

  app.get(`${intake}/drafts/:id`, async (c) => {
    const who = atWork(c, practice);
    const draft = practice.state.drafts.get(c.req.param('id'));
    const { attachments, deaths, interviews, projects, users } = practice.state;
    const sent = [...interviews.values()].find((interview) => interview.draft_id === draft?.draft_id);
    const project = projects.get(draft?.project_id ?? '');
    // A withdrawn interview answers like an unknown id, even to the user who held it.
    if (!draft || !project || sent?.work.withdrawn) throw new Refused(404, 'not_found');
    // Overseeing roles reach somebody else's draft only once it was submitted; an open one stays
    // with its user.
    const corrects = !!sent && may(who.user, project, draft, ...OVERSEES);
    if (draft.user_id !== who.user.user_id && !corrects) throw new Refused(404, 'not_found');
    // Called for its checks alone, as the project is already at hand.
    projectOf(c, practice, who, draft.project_id);
    const death = deaths.get(draft.death_id ?? '');
    // The prefill is made for the user whose draft it is, so a supervisor who opens it does not
    // appear as the interviewer.
    return c.json({
      draft: { ...summary(draft), ...(sent && { va_sid: sent.va_sid }) },
      envelope: await envelope(practice, draft),
      prefill: death ? prefillOf(death, users.get(draft.user_id) ?? who.user) : directPrefill(who, draft),
      answers_sha256: draft.answers_sha256,
      last_change: lastChangeOf(practice, draft),
      server_attachments: [...attachments.values()]
        .filter((attachment) => attachment.draft_id === draft.draft_id)
        .map((attachment) => attachment.attachment_id),
    });
  });
};
