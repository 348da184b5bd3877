/*
 * Serves the narrative grading and social autopsy panels, which a project can switch on
 * separately. The two POST routes find the case that the user holds, check the answers and store
 * them in the work of the user's role, so a coder and a reviewer keep separate answers.
 * `qualityPanels` reads them back for display. `requirePanels` refuses a final cause while a panel
 * that the project uses is still unanswered.
 */
import {
  NARRATIVE_QA_FIELDS,
  NARRATIVE_QA_MAX_SCORE,
  type NarrativeQaAnswers,
  narrativeAnswers,
  narrativeSaved,
} from '../../src/store/drafts/narrativeQuality';
import { anyRecord, anyText, fields, type Json, list, oneOf, text, WrongRequest } from '../checks';
import { bodyOf, Refused, type Routes } from '../practice';
import type { Project } from '../state';
import type { RoleWork } from './caseWork';
import { heldCase } from './rights';

// The two panels in which a coder or reviewer judges the interview besides its cause.

const question = (delay_level: string, title: string, options: Record<string, [string, string]>) => ({
  delay_level,
  title,
  options: Object.entries({ ...options, none: ['No delay', ''] }).map(([option_code, [label, description]]) => ({
    option_code,
    label,
    description,
  })),
});

/**
 * `question` adds the option `none` after the listed ones, so the second question offers
 * no_transport, distance and none. The route below accepts the codes of this table, so renaming
 * one also changes which requests pass.
 */
const DELAYS = [
  question('delay_1_decision', 'Delay 1: deciding to seek care', {
    danger_not_seen: ['Danger not recognised', 'The family did not think that the illness was serious.'],
    other_care_first: ['Other care tried first', 'Home remedies or a healer came before a health worker.'],
    cost: ['Fear of the cost', 'The family expected to pay more than it could.'],
  }),
  question('delay_2_reaching', 'Delay 2: reaching care', {
    no_transport: ['No transport', 'No vehicle was at hand, or it came late.'],
    distance: ['Distance or roads', 'The way was long or could not be passed.'],
  }),
  question('delay_3_receiving', 'Delay 3: receiving care', {
    waiting: ['Long wait', 'Nobody attended the patient in time.'],
    supplies: ['Staff or supplies missing', 'Medicines, blood, equipment or a doctor were not there.'],
    referral: ['Late or repeated referral', 'The patient was sent on, and time was lost.'],
  }),
];

const MESSAGES = {
  narrative_qa: 'Narrative Quality Assessment must be completed before submitting the final COD.',
  social_autopsy: 'Social Autopsy Analysis must be completed before submitting the final COD.',
};

/**
 * A panel is missing when the project uses it and this role has saved nothing for it. A panel that
 * is switched off never blocks.
 */
export const missingPanels = ({ coding }: Project, work: RoleWork) =>
  (['narrative_qa', 'social_autopsy'] as const).filter((panel) => coding[panel] && !work[panel]);

/**
 * With both panels missing, `messages` holds two texts and `error` repeats the first, the one on
 * the narrative.
 */
export function requirePanels(project: Project, work: RoleWork): void {
  const messages = missingPanels(project, work).map((panel) => MESSAGES[panel]);
  if (messages.length > 0) throw new Refused(422, 'final_blocked', { error: messages[0], messages });
}

/**
 * Only the grades are stored, so `narrativeSaved` works out the score again at each reading. A
 * panel that the project doesn't use is null, while an unanswered one is an object whose `saved`
 * is empty.
 */
export function qualityPanels({ coding }: Project, { narrative_qa: grades, social_autopsy }: RoleWork) {
  const saved = grades && narrativeSaved({ ...grades.values, cannot_grade: grades.cannot_grade } as NarrativeQaAnswers);
  return {
    narrative_qa: coding.narrative_qa
      ? { fields: NARRATIVE_QA_FIELDS, max_score: NARRATIVE_QA_MAX_SCORE, saved }
      : null,
    social_autopsy: coding.social_autopsy ? { questions: DELAYS, saved: social_autopsy } : null,
  };
}

export function gradesOf(sent: Json) {
  try {
    return narrativeSaved(narrativeAnswers(sent));
  } catch {
    // Whatever the shared check throws becomes a bad request here, so callers have one kind of
    // error to expect.
    throw new WrongRequest('Every question on the narrative needs one of its grades');
  }
}

const actionType = oneOf('varesumecoding', 'varesumereviewing');
/**
 * Expects a value that `actionType` has passed, because anything but `varesumecoding` counts as
 * the reviewer.
 */
const roleOf = (action: string) => (action === 'varesumecoding' ? 'coder' : 'reviewer');

export const addQualityPanels: Routes = (app, practice) => {
  app.post('/api/v1/va/:sid/narrative-qa', async (c) => {
    // The grades lie beside `va_actiontype` at the top of the body, so the body is taken as any
    // record and its parts are checked one after another.
    const sent = await bodyOf(c, anyRecord);
    const { interview, project, role } = heldCase(c, practice, roleOf(actionType(sent.va_actiontype, 'va_actiontype')));
    if (!project.coding.narrative_qa) throw new Refused(409, 'wrong_state');
    const { cannot_grade, values, score, rating } = gradesOf(sent);
    interview.work[role].narrative_qa = { cannot_grade, values };
    return c.json({ saved: true, score, rating });
  });

  app.post('/api/v1/va/:sid/social-autopsy', async (c) => {
    const chosen = list(fields({ delay_level: text(), option_code: text() }), 50);
    const sent = await bodyOf(c, fields({ selected_options: chosen, remark: anyText, va_actiontype: actionType }));
    const { interview, project, role } = heldCase(c, practice, roleOf(sent.va_actiontype));
    if (!project.coding.social_autopsy) throw new Refused(409, 'wrong_state');
    const { selected_options } = sent;
    // All options are checked before anything is stored, so one bad option leaves the earlier
    // answers in place. An unknown `delay_level` finds no question and so has no option to choose
    // from.
    for (const { delay_level, option_code } of selected_options) {
      const { options = [] } = DELAYS.find((delay) => delay.delay_level === delay_level) ?? {};
      oneOf(...options.map((option) => option.option_code))(option_code, `The option of ${delay_level}`);
    }
    // Replaces the earlier answers as a whole. A remark of nothing but spaces is stored as null.
    interview.work[role].social_autopsy = { selected_options, remark: sent.remark.trim() || null };
    return c.json({ saved: true });
  });
};
