/*
 * Takes in the causes that coders and reviewers save, the report that a case can't be coded, and
 * the calls to the DORIS engine. Both steps of both roles run through one save function: the
 * project's mode picks the shape of the body, then the step, the panels, the processing and the
 * causes are checked in turn. Nothing is written until these have passed, and the case is looked
 * up again after the slow checks. The writing itself is left to the functions of the workflow
 * module.
 */
import type { Context } from 'hono';
import { codingContextFromInterview } from '../../src/coding/icd11/allowability';
import { OfflineAllowabilityError } from '../../src/engines/icd11/underlyingCause';
import { anyRecord, anyText, type Checked, count, fields, list, oneOf, optional, text, uuid } from '../checks';
import { bodyOf, Refused, type Routes } from '../practice';
import { answersOfCase } from './casePages';
import type { Assessment, CodingRole } from './caseWork';
import { answerDoris, judgeCause, verifyProcessing } from './doris';
import { requirePanels } from './quality';
import { type HeldCase, heldCase, ROLE_OF_MODE } from './rights';
import { TERMS } from './terms';
import { codeOf, reportNotCodeable, saveFinal, saveInitial } from './workflow';
import { stepOf } from './workspace';

// The causes of death that coders and reviewers save, in the four project modes.

const CONFIRMATIONS = {
  age_restriction_confirmed: optional(oneOf(true)),
  causing_condition_unknown: optional(oneOf(true)),
};
/**
 * Ties a save to an earlier answer of the engine. The parts belong together: a certificate from
 * one processing with the token of another is refused by verifyProcessing.
 */
const PROCESSING = {
  doris_certificate: anyRecord,
  doris_result: anyRecord,
  codedit_result: anyRecord,
  doris_process_token: text(),
  doris_result_digest: text(),
  doris_client_revision: count,
};
const FINAL = { conclusive_cod: text(), remark: anyText };
const SEARCH_CHOICE = {
  cod_search_id: optional(uuid),
  cod_chosen_code: optional(text()),
  cod_chosen_rank: optional(count),
};

const dorisInitial = fields({ antecedent_cod: text(), ...CONFIRMATIONS, ...PROCESSING });
const simpleInitial = fields({ immediate_cod: text(), antecedent_cod: text(), other_conditions: list(text(), 50) });
/**
 * Looked up by project mode and step. The masked DORIS final carries no certificate, as that came
 * with the first step, while the unmasked one sends its processing again. other_conditions is a
 * list in the simple first step but one text, parted by "|", in the unmasked simple final.
 */
const BODIES = {
  masked_doris: { initial: dorisInitial, final: fields({ ...FINAL, ...CONFIRMATIONS }) },
  unmasked_doris: { initial: dorisInitial, final: fields({ ...FINAL, ...CONFIRMATIONS, ...PROCESSING }) },
  masked_simple: { initial: simpleInitial, final: fields({ ...FINAL, ...SEARCH_CHOICE }) },
  unmasked_simple: {
    initial: simpleInitial,
    final: fields({ ...FINAL, ...SEARCH_CHOICE, immediate_cod: text(), other_conditions: anyText }),
  },
};
/**
 * Everything is optional because each mode sends its own part of these fields. The checks in
 * BODIES decide what must be there; the code below tests for what it uses.
 */
type Save = Partial<
  Checked<typeof dorisInitial> &
    Checked<(typeof BODIES)['unmasked_doris']['final']> & { immediate_cod: string; other_conditions: string | string[] }
>;

const contextOf = ({ interview }: HeldCase) => codingContextFromInterview(answersOfCase(interview));

/** The simple panel shows a server's words only with "final_blocked", and can't confirm an age restriction. */
async function checkCauses(held: HeldCase, save: Save): Promise<void> {
  const { project_mode, icd_classification } = held.project.coding;
  const isSimple = project_mode.endsWith('_simple');
  const refusal = (error: string) =>
    new Refused(isSimple ? 422 : 400, isSimple ? 'final_blocked' : 'invalid_cod', { error, messages: [error] });
  // A final save is judged by its conclusive cause, a first step by its antecedent one.
  const underlying = codeOf(save.conclusive_cod ?? save.antecedent_cod ?? '');
  const terms = TERMS[icd_classification];
  // The immediate cause is looked up too, but skipped when the mode doesn't send one. The first
  // code that is missing from the table is the one named in the refusal.
  const unknown = isSimple && [underlying, save.immediate_cod].find((code) => code && !terms.has(code));
  if (unknown) throw refusal(`${unknown} is not a code of this project's classification.`);
  try {
    // The confirmation is given in advance here, as this panel has no way to ask the user for it.
    const confirmed = isSimple ? { age_restriction_confirmed: true } : save;
    // A term may name an icd11 code to be judged in its place; without one the code itself is
    // judged.
    await judgeCause(terms.get(underlying)?.icd11 ?? underlying, contextOf(held), confirmed);
  } catch (error) {
    // Anything but a verdict on the cause is a failure of its own and is passed on.
    if (!(error instanceof OfflineAllowabilityError)) throw error;
    if (error.kind === 'blocked') {
      throw refusal(isSimple ? `${underlying} cannot be the underlying cause of this death.` : error.message);
    }
    const details = { error: error.message, age_restriction: error.restriction };
    // Not final: the client may send the same save again with age_restriction_confirmed set to
    // true.
    throw new Refused(422, 'AGE_RESTRICTION_CONFIRMATION_REQUIRED', details);
  }
}

/**
 * Turns what was sent into what is stored, with null for causes that the step doesn't have.
 * "Anaemia | " splits into "Anaemia " and a blank, and becomes ["Anaemia"]; a blank remark becomes
 * null.
 */
function causesOf({ immediate_cod, antecedent_cod, conclusive_cod, other_conditions = [], remark }: Save) {
  const code = (cause: string | undefined) => (cause ? codeOf(cause) : null);
  const others = typeof other_conditions === 'string' ? other_conditions.split('|') : other_conditions;
  return {
    immediate_cod: code(immediate_cod),
    antecedent_cod: code(antecedent_cod),
    conclusive_cod: code(conclusive_cod),
    other_conditions: others.map((condition) => condition.trim()).filter(Boolean),
    remark: remark?.trim() || null,
  };
}

export const addAssessments: Routes = (app, practice) => {
  async function save(c: Context, role: CodingRole, step: 'initial' | 'final') {
    const held = heldCase(c, practice, role);
    const { interview, project } = held;
    const { project_mode } = project.coding;
    const sent: Save = await bodyOf<Save>(c, BODIES[project_mode][step]);
    // The unmasked simple mode has no first step and goes straight to the final one. A final save
    // needs a case that stepOf already places at that step.
    const hasStep = step === 'final' ? stepOf(held) === 'final' : project_mode !== 'unmasked_simple';
    if (!hasStep) throw new Refused(409, 'wrong_state');
    if (step === 'final') requirePanels(project, interview.work[role]);
    let doris: Assessment['doris'] = null;
    if (sent.doris_certificate) {
      const verdict = await verifyProcessing(interview.va_sid, sent);
      // Returned and not thrown, so that the verdict's own body reaches the client; it can hold a
      // new processing of the certificate that was sent.
      if (!verdict.ok) return c.json(verdict.body, verdict.status as 409 | 422);
      const { certificate, doris: result, codedit, result_digest } = verdict.processing;
      doris = { certificate, result, codedit, result_digest };
    }
    await checkCauses(held, sent);
    // The case may have been lost while the engine worked.
    const act = heldCase(c, practice, role).act();
    // There is no await from the second lookup to the save, so the case can't change hands in
    // between.
    const causes = { ...causesOf(sent), doris };
    const { id } =
      step === 'final' ? saveFinal(practice.state, interview, act, causes) : saveInitial(interview, act, causes);
    // A coder's first step answers with initial_assessment_id, a reviewer's final with
    // reviewer_final_assessment_id.
    const name = `${role === 'reviewer' ? 'reviewer_' : ''}${step}_assessment_id`;
    return c.json({ va_sid: interview.va_sid, workflow_state: interview.workflow_state, [name]: id });
  }

  for (const [mode, role] of Object.entries(ROLE_OF_MODE)) {
    app.post(`/api/v1/${mode}/initial/:sid`, (c) => save(c, role, 'initial'));
    app.post(`/api/v1/${mode}/finalize/:sid`, (c) => save(c, role, 'final'));
  }

  app.post('/api/v1/coding/not-codeable/:sid', async (c) => {
    const reasons = oneOf('narration_language', 'narration_doesnt_match', 'no_info', 'form_is_empty', 'others');
    const { reason, other } = await bodyOf(c, fields({ reason: reasons, other: anyText }));
    // The free text must be filled in for "others"; for the listed reasons it may be blank and is
    // stored as null.
    if (reason === 'others') text()(other, 'other');
    // Looked up after the body has been read, so that nothing is awaited between this check and
    // the report.
    const { interview, act } = heldCase(c, practice, 'coder');
    reportNotCodeable(interview, act(), reason, other.trim() || null);
    return c.json({ va_sid: interview.va_sid, workflow_state: interview.workflow_state });
  });

  app.post('/api/v1/doris-clinical/:endpoint/:sid', async (c) => {
    const sent = await bodyOf(c, anyRecord);
    // No role is named, since coders and reviewers both process certificates here.
    const held = heldCase(c, practice);
    const { status, body } = await answerDoris(c.req.param('endpoint'), sent, held.interview.va_sid, contextOf(held));
    return c.json(body, status as 200);
  });
};
