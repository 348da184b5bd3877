import type { Context } from 'hono';
import { certificateSeedFromInterview } from '../../src/coding/case-view/certificateSeed';
import { conditionsOf, linesOf, recordOf } from '../../src/coding/icd11/certificate';
import { fields, flag, oneOf, optional, text } from '../checks';
import { bodyOf, type Practice, queryOf, Refused, type Routes } from '../practice';
import type { Interview } from '../state';
import { casePages, deceasedName, maskedId, NARRATION, SOCIAL_AUTOPSY } from './casePages';
import type { Assessment } from './caseWork';
import { missingPanels, qualityPanels } from './quality';
import { type HeldCase, heldCase, type OpenCase, placeOf, ROLE_OF_MODE, seesNames, viewedCase } from './rights';
import { smartVaResultFor } from './smartvaResult';
import { type Classification, titleOf, withTitle } from './terms';
import { finalAssessment, isCoded, isLocked } from './workflow';

// One case in front of its coder, its reviewer or a reader.

/** Slow enough to see a run go through its states. */
const SMARTVA_MS = { queued: 1500, running: 5000 };

const OTHER_CONDITIONS = [
  ...['Alcohol use', 'Anaemia', 'Asthma', 'Cancer', 'Chronic kidney disease', 'Chronic lung disease', 'Diabetes'],
  ...['Epilepsy', 'Heart disease', 'HIV', 'Hypertension', 'Low birth weight', 'Prematurity', 'Tobacco use'],
  ...['Tuberculosis', 'Undernutrition'],
];

function smartvaStatus(practice: Practice, { work: { smartva } }: Interview) {
  if (!smartva) return 'not_requested';
  const elapsed = practice.now() - Date.parse(smartva.requested_at);
  if (elapsed < SMARTVA_MS.running) return elapsed < SMARTVA_MS.queued ? 'queued' : 'running';
  return smartva.failed ? 'failed' : 'done';
}
const isPending = (status: string) => status === 'queued' || status === 'running';

export function stepOf({ interview, project, role }: HeldCase): 'initial' | 'final' {
  const hasFirstStep =
    role === 'coder' ? interview.workflow_state === 'coder_step1_saved' : interview.work.reviewer.initial !== null;
  return hasFirstStep || project.coding.project_mode === 'unmasked_simple' ? 'final' : 'initial';
}

const CAUSES = ['immediate_cod', 'antecedent_cod', 'conclusive_cod'] as const;

/** An editor starts from the bare codes; a reader gets their titles too. */
function assessmentReply(classification: Classification, saved: Assessment | null, use: 'edit' | 'read') {
  if (!saved) return null;
  const { id, created_at, remark, other_conditions, antecedent_cod, doris } = saved;
  const cause = (code: string | null) => (code && use === 'read' ? withTitle(classification, code) : code);
  return {
    id,
    created_at,
    ...Object.fromEntries(CAUSES.map((name) => [name, cause(saved[name])])),
    antecedent_cod_label: antecedent_cod && withTitle(classification, antecedent_cod),
    other_conditions,
    remark,
    doris_status: doris?.result?.status ?? null,
    doris_code: recordOf(doris?.result?.result).code ?? null,
  };
}

function processingOf(saved: Assessment | null) {
  if (!saved?.doris?.result) return null;
  const { result, codedit } = saved.doris;
  return { doris: result, codedit, final_choice: saved.antecedent_cod };
}

/** The editor starts from the holder's last certificate; a reviewer without one starts from the coder's. */
function dorisState(held: HeldCase, answers: Record<string, unknown>) {
  const { interview, role } = held;
  const { coder, [role]: own } = interview.work;
  const isFinal = stepOf(held) === 'final';
  const candidates = isFinal ? [own.initial] : [coder.final, coder.initial];
  const last = candidates.find((assessment) => assessment?.doris) ?? null;
  const seed = certificateSeedFromInterview(answers);
  return {
    initial_certificate: last?.doris?.certificate ?? seed.certificate,
    prefill_provenance: seed.provenance,
    reset_certificate: seed.certificate,
    reset_prefill_provenance: seed.provenance,
    saved_processing: isFinal || role === 'coder' ? processingOf(last) : null,
    saved_remark: own.final?.remark,
    step1_certificate: isFinal ? (last?.doris?.certificate ?? null) : null,
    step1_processing: isFinal ? processingOf(last) : null,
  };
}

async function workspaceReply(practice: Practice, open: OpenCase | HeldCase) {
  const { state } = practice;
  const { who, interview, project } = open;
  const { work } = interview;
  const { project_mode, icd_classification, narrative_qa, social_autopsy } = project.coding;
  const pages = await casePages(practice, interview);
  const held = 'role' in open ? open : undefined;
  const step = held ? stepOf(held) : 'view';
  const codes = held?.role === 'coder';
  const isMasked = project_mode.startsWith('masked_') && (held ? codes && step === 'initial' : !isLocked(interview));
  const status = smartvaStatus(practice, interview);
  const reply = (saved: Assessment | null, edits: boolean) =>
    assessmentReply(icd_classification, saved, edits ? 'edit' : 'read');
  const named = [work.coder, work.reviewer]
    .flatMap(({ initial, final }) => [initial, isMasked ? null : final])
    .flatMap((saved) => CAUSES.flatMap((name) => saved?.[name] ?? []));
  const { user_id: _, ...notCodeable } = work.not_codeable ?? {};
  return {
    case: {
      va_sid: interview.va_sid,
      instance_name: maskedId(interview),
      deceased_name: seesNames(state, who.user, interview) ? deceasedName(interview) : null,
      form_type_code: 'WHO_2022_VA',
      payload_version_id: interview.versions.at(-1)?.payload_version_id,
      doris_draft_context: held ? `${held.role}:${work.allocation?.at}:${work[held.role].initial?.id}` : null,
      project_code: project.project_id,
      site_code: placeOf(state, interview).site_id,
      ...pages.header,
      is_demo_project: project.host === 'demo',
      is_org_project: project.units.length > 0,
      project_mode,
      icd_classification,
      workflow_state: interview.workflow_state,
      narrative_qa_enabled: !!held && narrative_qa,
      social_autopsy_enabled: !!held && social_autopsy,
      history_available: true,
      reported_date_of_death: pages.answers.Id10023 || null,
      certificate_available: isCoded(interview),
    },
    categories: pages.categories,
    default_category: pages.defaultCategory,
    code_titles: Object.fromEntries(named.map((code) => [code, titleOf(icd_classification, code)])),
    step,
    blocked_by: held ? missingPanels(project, work[held.role]) : [],
    assessments: {
      initial: codes && step === 'final' ? reply(work.coder.initial, true) : null,
      initial_prefill: codes && step === 'initial' ? reply(work.coder.initial, true) : null,
      final: isMasked ? null : reply(work.coder.final, codes),
      not_codeable: work.not_codeable && notCodeable,
      coder_initial: codes ? null : reply(work.coder.initial, false),
      reviewer_initial: codes ? null : reply(work.reviewer.initial, !!held),
      reviewer_final: codes ? null : reply(work.reviewer.final, !!held),
    },
    smartva: status === 'done' && !isMasked ? smartVaResultFor(pages.answers) : null,
    smartva_status: status,
    smartva_can_run: codes && !isPending(status),
    other_conditions_options: held ? OTHER_CONDITIONS : null,
    doris: held && project_mode.endsWith('_doris') ? dorisState(held, pages.answers) : null,
    ...(held ? qualityPanels(project, work[held.role]) : { narrative_qa: null, social_autopsy: null }),
  };
}

async function certificateReply(practice: Practice, { who, interview, project }: OpenCase) {
  const { state } = practice;
  const final = finalAssessment(interview);
  if (!isCoded(interview) || !final?.conclusive_cod) throw new Refused(404, 'not_found');
  const { coder, reviewer } = interview.work;
  const { initial } = reviewer.final ? reviewer : coder;
  const classification = project.coding.icd_classification;
  const certificate = (final.doris ?? initial?.doris)?.certificate;
  const printed = (line: unknown) => conditionsOf(line).map(({ Text, Code }) => ({ text: Text, code: Code ?? '' }));
  const chain = new Set([final.immediate_cod ?? initial?.immediate_cod, final.conclusive_cod]);
  const others = final.other_conditions.length > 0 ? final.other_conditions : (initial?.other_conditions ?? []);
  const { answers, header, choiceLabel } = await casePages(practice, interview);
  const nameOf = (saved: Assessment | null) => state.users.get(saved?.user_id ?? '')?.name ?? null;
  return {
    project_name: project.project_name,
    case_id: maskedId(interview),
    age: header.age,
    sex: choiceLabel('Id10019', header.gender),
    date_of_death: answers.Id10023 || '',
    place_of_death: choiceLabel('Id10058', answers.Id10058 ?? null),
    ...(seesNames(state, who.user, interview) && {
      deceased_name: deceasedName(interview),
      respondent: answers.Id10007,
      address: answers.Id10055,
      real_id: interview.unique_id,
    }),
    part1: certificate
      ? linesOf(certificate).map((line) => ({ conditions: printed(line), interval: intervalText(line) }))
      : [...chain].flatMap((code) =>
          code ? { conditions: [{ text: titleOf(classification, code), code }], interval: '' } : [],
        ),
    part2: certificate ? printed(certificate.Part2) : others.map((condition) => ({ text: condition, code: '' })),
    underlying_cause: withTitle(classification, final.conclusive_cod),
    outcome: reviewer.final ? 'reviewed' : 'coded',
    coded_at: coder.final?.created_at,
    coded_by: nameOf(coder.final),
    reviewed_by: nameOf(reviewer.final),
    generated_at: new Date(practice.now()).toISOString(),
  };
}

const UNITS: Record<string, string> = {
  Y: 'year',
  M: 'month',
  W: 'week',
  D: 'day',
  TH: 'hour',
  TM: 'minute',
  TS: 'second',
};

function intervalText(line: unknown): string {
  const [, time, count, unit] = /^P(T?)([\d.]+)([A-Z])$/.exec(conditionsOf(line)[0]?.Interval ?? '') ?? [];
  const word = UNITS[`${time}${unit}`];
  return word ? `${count} ${word}${count === '1' ? '' : 's'}` : '';
}

export const addWorkspace: Routes = (app, practice) => {
  const api = '/api/v1';
  function opened(c: Context): OpenCase | HeldCase {
    const { mode } = queryOf(c, { mode: oneOf('coding', 'reviewing', 'view') });
    return mode === 'view' ? viewedCase(c, practice) : heldCase(c, practice, ROLE_OF_MODE[mode]);
  }

  app.get(`${api}/va/:sid/workspace`, async (c) => c.json(await workspaceReply(practice, opened(c))));

  app.get(`${api}/va/:sid/categories/:code`, async (c) => {
    const open = opened(c);
    const code = c.req.param('code');
    const missing = 'role' in open ? missingPanels(open.project, open.interview.work[open.role]) : [];
    const blocked_by = missing.filter((panel) => code === (panel === 'narrative_qa' ? NARRATION : SOCIAL_AUTOPSY));
    return c.json({ ...(await casePages(practice, open.interview)).category(code), blocked_by });
  });

  app.on(['GET', 'PUT'], `${api}/va/:sid/note`, async (c) => {
    const content = text(/^.{0,20000}$/s, 'at most 20000 characters');
    const sent = c.req.method === 'PUT' ? await bodyOf(c, fields({ content })) : undefined;
    const { mode } = queryOf(c, { mode: oneOf('coding', 'reviewing') });
    const { who, interview } = heldCase(c, practice, ROLE_OF_MODE[mode]);
    const { notes } = interview.work;
    if (sent) notes[who.user.user_id] = { content: sent.content, updated_at: practice.stamp() };
    return c.json({ va_sid: interview.va_sid, content: null, updated_at: null, ...notes[who.user.user_id] });
  });

  const smartvaPath = `${api}/coding/submissions/:sid/smartva`;
  app.get(smartvaPath, (c) => {
    const { interview, role } = heldCase(c, practice);
    const status = smartvaStatus(practice, interview);
    return c.json({ va_sid: interview.va_sid, status, can_run: role === 'coder' && !isPending(status) });
  });
  app.post(smartvaPath, async (c) => {
    const { regenerate } = await bodyOf(c, fields({ regenerate: flag }));
    const { interview } = heldCase(c, practice, 'coder');
    const status = smartvaStatus(practice, interview);
    if (status === 'done' && !regenerate) throw new Refused(409, 'already_done');
    if (!isPending(status)) interview.work.smartva = { requested_at: practice.stamp(), failed: false };
    return c.json({ va_sid: interview.va_sid, status: smartvaStatus(practice, interview) });
  });

  app.get(`${api}/va/:sid/certificate`, async (c) => c.json(await certificateReply(practice, viewedCase(c, practice))));

  app.get(`${api}/workflow/events/:sid`, (c) => {
    const number = text(/^[1-9]\d{0,5}$/, 'a whole number from 1');
    const asked = queryOf(c, { limit: optional(number), cursor: optional(number) });
    const { va_sid, work } = viewedCase(c, practice).interview;
    const limit = Number(asked.limit ?? 50);
    // The cursor counts from the oldest event, so that new events don't shift the pages.
    const end = Math.min(Number(asked.cursor ?? work.events.length), work.events.length);
    const start = Math.max(0, end - limit);
    const events = work.events.slice(start, end).map(({ user_id, role, reason, at, ...event }, index) => ({
      event_id: String(start + index + 1),
      ...event,
      actor_kind: user_id ? 'user' : 'system',
      actor_role: role,
      transition_reason: reason,
      event_created_at: at,
    }));
    return c.json({ va_sid, limit, events: events.reverse(), next_cursor: start > 0 ? String(start) : null });
  });
};
