// The project whose interviews come from the outside form server, and what goes wrong on that way.
import { DAY_MS } from '../../src/lib/dates';
import { PRACTICE } from '../accounts';
import { answersOfCase } from '../coding/casePages';
import type { WorkflowState } from '../coding/caseWork';
import { move } from '../coding/workflow';
import { nextUniqueId, type Practice } from '../practice';
import type { Interview, OdkRecord } from '../state';
import { type Fate, seedLife } from './coding';
import { pick, seedWholeInterview } from './interviews';
import { STORIES } from './stories';

/** Apart from the numbers of all other seeded cases. */
const FIRST_NUMBER = 800_000;
/** Smaller servers have none of the troubles. */
const FEWEST_DEATHS = 40;
/**
 * One round is a pass through all ten troubles. 40 to 300 deaths give 10 cases, 301 give 20.
 */
const DEATHS_PER_ROUND = 300;
const { imported } = PRACTICE.projects;

/**
 * A record with nothing wrong, in which `more` replaces single fields.
 */
const odkRecord = (more: Partial<OdkRecord> = {}): OdkRecord => ({
  review_state: null,
  comments: [],
  missing: false,
  edited: null,
  revision_requested: false,
  ...more,
});

/** One change of each kind: an answer, a time, and a blank too many. */
function edits(interview: Interview) {
  // Both answers are needed as they were given, because the edited ones are built from them and
  // should differ only slightly.
  const { Id10476, Id10057 } = answersOfCase(interview);
  return {
    Id10126: 'yes',
    Id10476: `${Id10476} The family rang later: an HIV test had been positive.`,
    Id10481: new Date(Date.parse(interview.completed_at) + 20 * 60_000).toISOString(),
    Id10057: ` ${Id10057}`,
  };
}

/**
 * The fate is played through the workflow first; then the case is put into `state`, if there is
 * one. `odk` is a function because the edits are made from the finished interview.
 */
interface Trouble {
  fate: Fate;
  state?: WorkflowState;
  odk?: (interview: Interview) => Partial<OdkRecord>;
  smartvaFails?: true;
}

const hasIssues = (comment: string) => ({ review_state: 'hasIssues' as const, comments: [comment] });
const TROUBLES: Trouble[] = [
  { fate: 'coded', state: 'finalized_upstream_changed', odk: (interview) => ({ edited: edits(interview) }) },
  { fate: 'waiting', state: 'attachment_sync_pending' },
  { fate: 'waiting', state: 'smartva_pending' },
  { fate: 'agreed', state: 'finalized_upstream_changed', odk: (interview) => ({ edited: edits(interview) }) },
  {
    fate: 'coded',
    state: 'finalized_upstream_changed',
    odk: () => ({ revision_requested: true, ...hasIssues('Ask how long the illness lasted.') }),
  },
  { fate: 'waiting', state: 'sent_back_for_revision', odk: () => hasIssues('The narrative ends mid-sentence.') },
  { fate: 'waiting', state: 'not_codeable_by_data_manager' },
  { fate: 'coded', odk: () => ({ missing: true }) },
  { fate: 'agreed', smartvaFails: true },
  { fate: 'coded', state: 'coder_finalized' },
];

/**
 * Must run after the project's ordinary interviews are seeded, since the first loop gives a record
 * only to those already there. The troubled cases added later get their own.
 */
export function seedOdk(practice: Practice, deaths: number): void {
  const { interviews } = practice.state;
  for (const interview of interviews.values()) {
    if (interview.project_id !== imported.projectId) continue;
    // Approved only where the coder has finished; the other cases get no approval.
    interview.odk = odkRecord({ review_state: interview.work.coder.final && 'approved' });
  }
  // Stands after the loop, so that small servers still have a record for each imported interview.
  // They get no visit notes either.
  if (deaths < FEWEST_DEATHS) return;

  // Read once before anything is added; the loop counts on from here by itself.
  const firstId = Number(nextUniqueId(practice, imported.projectId).split('-').at(-1));
  for (let at = 0; at < Math.ceil(deaths / DEATHS_PER_ROUND) * TROUBLES.length; at += 1) {
    const { fate, state, odk, smartvaFails } = pick(TROUBLES, at);
    const story = pick(STORIES, at);
    // The case at 4 is 1 + 6 = 7 days old. A share of 0.25 gives 1.75 days ago, when three
    // quarters of that time had passed. seedLife's two pauses use at most half of it, so the
    // forced state comes last in the history.
    const daysAgo = (share: number) => new Date(practice.now() - (1 + at * 1.5) * share * DAY_MS).toISOString();
    const visit = {
      number: FIRST_NUMBER + at,
      ...{ project_id: imported.projectId, site_id: imported.siteId, org_unit_id: null, death_id: null },
      unique_id: `${imported.projectId}-${String(firstId + at).padStart(4, '0')}`,
      user_id: PRACTICE.surveyor.userId,
      at: daysAgo(1),
    };
    const interview = seedWholeInterview(practice, visit, story, { withFiles: false });
    seedLife(practice, interview, story, { fate, coderId: PRACTICE.secondCoder.userId });
    interview.odk = odkRecord(odk?.(interview));
    // Has to follow seedLife, which writes its own request with `failed: false` when the case is
    // taken.
    if (smartvaFails) interview.work.smartva = { requested_at: visit.at, failed: true };
    // Sets the state directly, without the workflow step that would normally lead there.
    if (state) move(interview, state, state, { at: daysAgo(0.25) });
  }

  const paused = [...practice.state.deaths.values()].filter(({ state, oversight }) => state === 'paused' && !oversight);
  // Every third of each project, so that a viewer of one project finds some too.
  const seen = new Map<string, number>();
  for (const death of paused) {
    // Counts the paused deaths already seen in this project, so the first, fourth and seventh get
    // a note.
    const before = seen.get(death.project_id) ?? 0;
    seen.set(death.project_id, before + 1);
    if (before % 3 !== 0) continue;
    const address = death.fields.address_house_street ?? '';
    death.oversight = {
      visit_note: { date: death.updated_at.slice(0, 10), address, remarks: 'Come back after market day.' },
    };
  }
}
