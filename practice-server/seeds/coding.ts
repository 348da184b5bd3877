// What coders and reviewers did with the made-up interviews, played through the same workflow as real work.
import { certificateSeedFromInterview } from '../../src/coding/case-view/certificateSeed';
import { DAY_MS, MINUTE_MS } from '../../src/lib/dates';
import { PRACTICE } from '../accounts';
import type { Assessment, CodingRole } from '../coding/caseWork';
import { icd10Of, TERMS } from '../coding/terms';
import { allocate, release, reportNotCodeable, saveFinal, saveInitial, type UserAct } from '../coding/workflow';
import { nextUniqueId, type Practice } from '../practice';
import type { Interview, Project } from '../state';
import { blockOf, pick, pickByShare, seedWholeInterview } from './interviews';
import { STORIES, type Story } from './stories';

/**
 * How far seedLife takes a case. 'agreed' and 'changed' run through the same steps and differ only
 * in the coder's cause: for 'changed' the coder names the story's otherView, and the reviewer then
 * names the underlying cause.
 */
export type Fate = 'waiting' | 'in_coding' | 'not_codeable' | 'coded' | 'in_review' | 'agreed' | 'changed';

function causes(project: Project, interview: Interview, { chain }: Story, underlying: string): Partial<Assessment> {
  const { project_mode, icd_classification } = project.coding;
  // Stories hold ICD-11 codes, so a project on ICD-10 needs the translation. An empty code or a
  // failed translation ends as null, not as an empty string.
  const coded = (code: string) => (icd_classification === 'icd10' ? icd10Of(code) : code) || null;
  const cause = { antecedent_cod: coded(underlying), conclusive_cod: coded(underlying) };
  if (project_mode.endsWith('_simple')) return { ...cause, immediate_cod: coded(chain[0]?.[0] ?? underlying) };
  const Part1 = chain.map(([Code, Interval]) => {
    const term = TERMS.icd11.get(Code);
    return { Conditions: [{ Text: term?.title, Code, LinearizationURI: term?.uri, Interval }] };
  });
  // Part1 stands after the spread, so the story's chain wins over any Part1 that the interview's
  // own certificate seed brings along.
  const certificate = { ...certificateSeedFromInterview(JSON.parse(interview.answers_json)).certificate, Part1 };
  return { ...cause, doris: { certificate, result: null, codedit: null, result_digest: null } };
}

interface Life {
  fate: Fate;
  coderId: string;
  /** How often the case was taken and given back before anybody coded it. */
  releases?: number;
}

/**
 * Plays one case from its arrival up to its fate by calling the real workflow steps in order. Each
 * early return leaves the case standing at that step. The interview must be in its arrival state,
 * and its project must already be in the state.
 */
export function seedLife(practice: Practice, interview: Interview, story: Story, life: Life): void {
  const { fate, coderId, releases = 0 } = life;
  if (fate === 'waiting') return;
  const { state } = practice;
  const project = state.projects.get(interview.project_id) as Project;
  const arrived = Date.parse(interview.completed_at);
  // At most a quarter of the time since the interview. It is spent at most twice, before the coder
  // and before the reviewer, so half of the time is left for the six-minute steps and the history
  // stays in the past. A case of 16 days waits at most 4 days each time.
  const pause = Math.min((practice.now() - arrived) / 4, (1 + (state.interviews.size % 9)) * DAY_MS);
  let clock = arrived;
  // Every call moves the shared clock on, so the order of the calls is the order of the times in
  // the history.
  const act = (user_id: string, role: CodingRole, after = 6 * MINUTE_MS): UserAct => {
    clock += after;
    return { at: new Date(clock).toISOString(), user_id, role };
  };
  // Saves one person's view. In 'unmasked_simple' there is no first save, so the immediate cause
  // goes into the final one; elsewhere the first save holds everything but the conclusive cause.
  // Without `ends` the case stays open after the first save, or with nothing saved in the one-step
  // mode.
  const assess = (userId: string, role: CodingRole, underlying: string, ends: boolean) => {
    const { conclusive_cod = null, ...found } = causes(project, interview, story, underlying);
    const isOneStep = project.coding.project_mode === 'unmasked_simple';
    if (!isOneStep) saveInitial(interview, act(userId, role), found);
    if (!ends) return;
    const { immediate_cod = null, doris = null } = found;
    saveFinal(state, interview, act(userId, role), { conclusive_cod, doris, ...(isOneStep && { immediate_cod }) });
  };

  // Each round takes two steps of six minutes, so 26 rounds put 52 entries and 312 minutes before
  // the coder's turn.
  for (let round = 0; round < releases; round += 1) {
    allocate(interview, act(PRACTICE.busyCoder.userId, 'coder'));
    release(interview, act(PRACTICE.busyCoder.userId, 'coder'));
  }
  // A case still in coding lies with the busy coder, whatever coderId says.
  const taken = act(fate === 'in_coding' ? PRACTICE.busyCoder.userId : coderId, 'coder', pause);
  allocate(interview, taken);
  interview.work.smartva = { requested_at: taken.at, failed: false };
  if (fate === 'not_codeable') {
    reportNotCodeable(interview, act(coderId, 'coder'), 'narration_doesnt_match', null);
    return;
  }
  const underlying = story.chain.at(-1)?.[0] ?? '';
  assess(taken.user_id, 'coder', fate === 'changed' ? story.otherView : underlying, fate !== 'in_coding');
  if (fate === 'in_coding' || fate === 'coded') return;
  // In review, the busy coder holds the case as reviewer and has saved nothing yet.
  const reviewer = fate === 'in_review' ? PRACTICE.busyCoder : PRACTICE.reviewer;
  allocate(interview, act(reviewer.userId, 'reviewer', pause));
  if (fate !== 'in_review') assess(reviewer.userId, 'reviewer', underlying, true);
}

/** In every project, with the days since the interview. These have photos, a recording and a PDF. */
const ALWAYS: [Fate, number][] = [
  ['agreed', 16],
  ['not_codeable', 12],
  ['coded', 9],
  ['coded', 4],
  ['waiting', 3],
  ['waiting', 2],
  ['waiting', 1],
];
const OLDER: Fate[] = ['agreed', 'coded', 'agreed', 'changed', 'coded', 'agreed', 'waiting', 'agreed', 'not_codeable'];
/**
 * 60 deaths give floor(60 / 14) = 4 older cases in each project but the training one.
 */
const DEATHS_PER_OLDER_CASE = 14;
/** Up to here the stories take turns; before, they are as common as in life. */
const IN_TURN = 14;
const { pausedSiteId, limitedSiteId, siteId } = PRACTICE.projects.gated;
/**
 * Only long-past cases of the gated project are spread over these; its recent ones stay at siteId.
 */
const EARLIER_SITES = [pausedSiteId, limitedSiteId, siteId, limitedSiteId, siteId];
/** Keeps their ids apart from those of the registered deaths' interviews. */
const FIRST_NUMBER = 1_000_000;

/** Interviews without a registered death, so that even a server with three deaths has work in every coding mode. */
export function seedDirectInterviews(practice: Practice, deaths: number): void {
  if (deaths === 0) return;
  const { flat, tree, gated, imported, training } = PRACTICE.projects;
  // The days run from 17 to 356, so these cases are older than all of ALWAYS. 37 and 340 share no
  // factor, so a day comes back only after 340 cases. Four cases get 17, 54, 91 and 128 days and
  // are sorted to begin with the oldest.
  const older = Array.from({ length: Math.floor(deaths / DEATHS_PER_OLDER_CASE) }, (_, at): [Fate, number] => [
    pick(OLDER, at),
    17 + ((at * 37) % 340),
  ]).sort((a, b) => b[1] - a[1]);
  const held: [Fate, number][] = [
    ['in_review', 8],
    ['in_coding', 5],
  ];
  let number = FIRST_NUMBER;
  [flat, tree, gated, imported, training].forEach((place, index) => {
    const fates = place === training ? ALWAYS.slice(-3) : [...older, ...ALWAYS, ...(place === flat ? held : [])];
    // One less than the next free number, because the loop counts up before it uses the value.
    let sequence = Number(nextUniqueId(practice, place.projectId).split('-').at(-1)) - 1;
    fates.forEach(([fate, daysAgo], at) => {
      number += 1;
      sequence += 1;
      // Counted from the newest, so that the cases of every server tell the same stories.
      const nth = place === training ? at : at - older.length;
      // Needs at least 15 older cases, so it first happens at 15 * 14 = 210 deaths.
      const isLongAgo = nth < -IN_TURN;
      // Three stories further for each project, so that they don't all start with the same one.
      // Without Math.abs, nth = -14 in the first project would give -6, and pick finds nothing at
      // a negative index.
      const story = isLongAgo ? pickByShare(STORIES, number) : pick(STORIES, Math.abs(nth + 8 + index * 3));
      const visit = {
        number,
        project_id: place.projectId,
        site_id: isLongAgo && place === gated ? pick(EARLIER_SITES, at) : place.siteId,
        org_unit_id: place !== tree ? null : isLongAgo ? blockOf(number) : tree.orgUnitId,
        death_id: null,
        unique_id: `${place.projectId}-${String(sequence).padStart(4, '0')}`,
        user_id: PRACTICE.surveyor.userId,
        at: new Date(practice.now() - daysAgo * DAY_MS).toISOString(),
      };
      const interview = seedWholeInterview(practice, visit, story, { withFiles: nth >= 0 });
      const coder = nth === 2 || (nth < 0 && at % 2) ? PRACTICE.secondCoder : PRACTICE.coder;
      // One case has a history of more than one page.
      const releases = place === flat && nth === 0 ? 26 : 0;
      seedLife(practice, interview, story, { fate, coderId: coder.userId, releases });
    });
  });
}
