// What statistics and data management count: the cases that a user may see, with their facts. Nothing is stored, so a
// case counts as it stands at the time of the request.
import type { Context } from 'hono';
import { ageInYears } from '../../src/coding/case-view/localCaseView';
import { findBundledVaDefinition, type VaDefinitionIndex } from '../../src/coding/packs/vaDefinitions';
import vaDefinitions from '../../src/coding/packs/vaDefinitions.generated.json';
import { answersOfCase } from '../coding/casePages';
import type { WorkflowState } from '../coding/caseWork';
import { placeOf, projectOfCase } from '../coding/rights';
import { TERMS } from '../coding/terms';
import { countingCases, finalAssessment, finalCause, isCoded, submittedAt } from '../coding/workflow';
import { atWork, mayAct, type Practice, Refused } from '../practice';
import type { Death, Interview, Place, PracticeState, Project, Role, User } from '../state';

export const MANAGES_DATA: Role[] = ['data_manager'];
export const READS_DATA: Role[] = [...MANAGES_DATA, 'collaborator', 'collaborator_pii'];
export const READS_STATISTICS: Role[] = [...READS_DATA, 'project_pi', 'site_pi', 'interview_supervisor'];
const SEES_PEOPLE: Role[] = [
  ...READS_STATISTICS.filter((role) => role !== 'collaborator'),
  ...(['coder', 'coding_tester', 'reviewer', 'interviewer'] as const),
];

export interface Reader {
  user: User;
  /** Those in which the user holds one of the roles, anywhere. Never the training project. */
  projects: Project[];
  sees(place: Place): boolean;
  /** Whether names and addresses may be shown, of staff and of families. */
  seesPeople(place: Place): boolean;
}

/** Where the user holds one of the roles. An administrator holds them everywhere. */
export function grantedProjects(practice: Practice, user: User, roles: Role[]): Project[] {
  const isGranted = ({ project_id }: Project) =>
    user.is_admin || user.grants.some((grant) => grant.project_id === project_id && roles.includes(grant.role));
  return [...practice.state.projects.values()].filter(
    (project) => project.host === user.host && !project.training && isGranted(project),
  );
}

/** Who is asking, if they hold one of the roles somewhere. */
export function readerOf(c: Context, practice: Practice, roles: Role[]): Reader {
  const { user } = atWork(c, practice);
  const projects = grantedProjects(practice, user, roles);
  if (projects.length === 0) throw new Refused(403, 'forbidden');
  const holds = (wanted: Role[]) => (place: Place) => {
    const project = projects.find(({ project_id }) => project_id === place.project_id);
    return !!project && (user.is_admin || mayAct(user, project, wanted, place.site_id, place.org_unit_id));
  };
  return { user, projects, sees: holds(roles), seesPeople: holds(SEES_PEOPLE) };
}

export const AGE_BANDS = ['neonate', 'child', '15_49y', '50_64y', '65_plus', 'unknown'] as const;
export type AgeBand = (typeof AGE_BANDS)[number];

/** Complete, and not yet through coding. */
export const PENDING_CODING: readonly WorkflowState[] = [
  'attachment_sync_pending',
  'smartva_pending',
  'ready_for_coding',
  'coding_in_progress',
  'coder_step1_saved',
];

export interface CaseFacts extends Place {
  interview: Interview;
  project: Project;
  /** None for a direct interview. */
  death: Death | undefined;
  state: WorkflowState;
  submitted_at: string;
  date_of_death: string | null;
  age_years: number | null;
  age_band: AgeBand;
  sex: string | null;
  smartva: 'available' | 'missing' | 'failed';
  /** The coder's, also where a reviewer had the last word. Null unless the case is coded, as is `cause`. */
  coded: { at: string; user_id: string } | null;
  cause: {
    /** In the project's classification. */
    code: string;
    icd11: string | null;
    /** When the assessment that counts was made. */
    at: string;
    /** Its entry in the WHO 2022 verbal autopsy cause list. */
    va: { code: string; label: string; section: string } | null;
  } | null;
}

function ageBand(years: number | null, told: unknown): AgeBand {
  const band = AGE_BANDS.find((known) => known === told);
  if (band === 'neonate' || years === null) return band ?? 'unknown';
  if (years < 15) return 'child';
  return years < 50 ? '15_49y' : years < 65 ? '50_64y' : '65_plus';
}

function causeOf(interview: Interview, project: Project): CaseFacts['cause'] {
  const code = finalCause(interview);
  const final = finalAssessment(interview);
  if (!code || !final || !isCoded(interview)) return null;
  const icd11 = project.coding.icd_classification === 'icd11' ? code : (TERMS.icd10.get(code)?.icd11 ?? null);
  const found = findBundledVaDefinition(vaDefinitions as VaDefinitionIndex, icd11);
  const va = found ? { code: found.va_code, label: found.bucket_label, section: found.bucket_section ?? '' } : null;
  return { code, icd11, at: final.created_at, va };
}

const textOf = (...values: unknown[]): string | null =>
  values.find((value): value is string => typeof value === 'string' && value !== '') ?? null;

function factsOf(state: PracticeState, interview: Interview): CaseFacts {
  const { project_id, site_id, org_unit_id } = placeOf(state, interview);
  const project = projectOfCase(state, interview);
  const death = state.deaths.get(interview.death_id ?? '');
  const answers = answersOfCase(interview);
  const registeredAge = death?.fields.age_years;
  const group = String(answers.isNeonatal) === '1' ? 'neonate' : (answers.age_group ?? answers.refusal_age_group);
  // `ageInYears` gives 0 for an age that nobody told, too.
  const isInfant = group === 'neonate' || answers.age_group === 'child' || String(answers.isChild) === '1';
  const age_years = ageInYears(answers) || (isInfant ? 0 : registeredAge ? Number(registeredAge) : null);
  const { smartva, coder } = interview.work;
  return {
    ...{ project_id, site_id, org_unit_id, interview, project, death, age_years },
    state: interview.workflow_state,
    submitted_at: submittedAt(interview),
    date_of_death: textOf(answers.Id10023, answers.Id10023_b, death?.fields.date_of_death),
    age_band: ageBand(age_years, group),
    sex: textOf(answers.Id10019, answers.refusal_sex, death?.fields.deceased_sex),
    smartva: smartva ? (smartva.failed ? 'failed' : 'available') : 'missing',
    coded: isCoded(interview) && coder.final ? { at: coder.final.created_at, user_id: coder.final.user_id } : null,
    cause: causeOf(interview, project),
  };
}

/** The submitted interviews that count, one per case. */
export const visibleCases = ({ state }: Practice, reader: Reader): CaseFacts[] =>
  countingCases(state)
    .filter((interview) => reader.sees(placeOf(state, interview)))
    .map((interview) => factsOf(state, interview));
