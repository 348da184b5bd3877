// Every death on its way from report to interview to final cause, as the statistics count it. The stages are those of
// the home page's figures: a complete direct interview is also the report of its death.
import { DAY_MS } from '../../src/lib/dates';
import { isCoded, isLocked } from '../coding/workflow';
import { covers, type Practice, Refused } from '../practice';
import type { Death, Place, Project } from '../state';
import { withdrawalOf } from '../supervision/oversight';
import { type CaseFacts, type Reader, visibleCases } from './caseFacts';

export const THRESHOLDS = { interview_days: 14, coding_days: 14 };

export interface PipelineCase extends Place {
  /** None for a direct interview. */
  death: Death | undefined;
  /** The complete or refused interview. */
  facts: CaseFacts | undefined;
  status: string;
  /** Null for a refused direct interview, which says too little to count as a death. */
  reported_at: string | null;
  /** Of the complete interview. */
  interviewed_at: string | null;
  waits: { for: 'interview' | 'coding'; days: number; overdue: boolean } | null;
}

const BEFORE_INTERVIEW: Partial<Record<Death['state'], string>> = {
  registered: 'reported',
  scheduled: 'interview_pending',
  not_reachable: 'interview_pending',
  refused: 'refused',
};

function codingStatus({ interview }: CaseFacts): string {
  if (isCoded(interview)) return 'coded';
  if (isLocked(interview)) return 'not_codeable';
  return interview.work.allocation ? 'in_coding' : 'submitted_awaiting_coding';
}

const isComplete = (facts: CaseFacts | undefined) => facts?.interview.outcome === 'completed';

function caseOf(now: number, place: Place, death: Death | undefined, facts: CaseFacts | undefined): PipelineCase {
  const waiting = (stage: 'interview' | 'coding', since: string) => {
    const days = Math.max(0, Math.floor((now - Date.parse(since)) / DAY_MS));
    return { for: stage, days, overdue: days > THRESHOLDS[`${stage}_days`] };
  };
  const { project_id, site_id, org_unit_id } = place;
  const known = { project_id, site_id, org_unit_id, death, facts };
  if (facts && isComplete(facts)) {
    const at = facts.submitted_at;
    const waits = isLocked(facts.interview) ? null : waiting('coding', at);
    return {
      ...known,
      status: codingStatus(facts),
      reported_at: death?.registered_at ?? at,
      interviewed_at: at,
      waits,
    };
  }
  const status = death ? (BEFORE_INTERVIEW[death.state] ?? 'interview_in_progress') : 'refused';
  const waits = death && status !== 'refused' ? waiting('interview', death.registered_at) : null;
  return { ...known, status, reported_at: death?.registered_at ?? null, interviewed_at: null, waits };
}

/** Without what is cancelled, a duplicate or withdrawn. */
export function pipelineOf(practice: Practice, reader: Reader, isInArea: (place: Place) => boolean): PipelineCase[] {
  const now = practice.now();
  const ofDeath = new Map<Death, CaseFacts>();
  const direct: PipelineCase[] = [];
  for (const facts of visibleCases(practice, reader)) {
    if (!isComplete(facts) && facts.interview.outcome !== 'refused') continue;
    if (!facts.death) direct.push(caseOf(now, facts, undefined, facts));
    else if (!isComplete(ofDeath.get(facts.death))) ofDeath.set(facts.death, facts);
  }
  const registered = [...practice.state.deaths.values()]
    .filter((death) => death.state !== 'cancelled' && death.state !== 'duplicate' && !withdrawalOf(death))
    .filter(reader.sees)
    .map((death) => caseOf(now, death, death, ofDeath.get(death)));
  return [...registered, ...direct].filter(isInArea);
}

/** `from` is a day; without one, any time will do. */
export const isSince = (time: string | null | undefined, from = ''): boolean => !!time && time >= from;

/** Interviews and codings belong to the period in which the interview was submitted. */
export function stagesOf(cases: PipelineCase[], reportedFrom?: string, submittedFrom = reportedFrom) {
  const interviewed = cases.filter(({ interviewed_at }) => isSince(interviewed_at, submittedFrom));
  return {
    reported: cases.filter(({ reported_at }) => isSince(reported_at, reportedFrom)),
    interviewed,
    coded: interviewed.filter(({ status }) => status === 'coded'),
  };
}

/** Every site of a project, alone and with each unit. */
export const placesOf = ({ project_id, sites, units }: Project): Place[] =>
  sites.flatMap(({ site_id }) =>
    [null, ...units.map((unit) => unit.org_unit_id)].map((org_unit_id) => ({ project_id, site_id, org_unit_id })),
  );

export function projectNamed({ projects }: Reader, projectId: string): Project {
  const project = projects.find(({ project_id }) => project_id === projectId);
  if (!project) throw new Refused(403, 'project_forbidden');
  return project;
}

/** Whether a place lies in the project and, where they are given, at the site and in or below the unit. */
export function areaTest(project: Project, unitId?: string, siteId?: string): (place: Place) => boolean {
  const top = project.units.find(({ org_unit_id }) => org_unit_id === unitId);
  const unitIds = new Set(project.units.filter((unit) => top && covers(top, unit)).map((unit) => unit.org_unit_id));
  return ({ project_id, site_id, org_unit_id }) =>
    project_id === project.project_id && (!siteId || site_id === siteId) && (!unitId || unitIds.has(org_unit_id ?? ''));
}
