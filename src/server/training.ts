/**
 * Training happens on a sandbox project of the same server: the same endpoints, marked by a query parameter, and a project
 * listed apart from the user's real ones.
 */
import type { AccessProject, AccessSummary } from '../model/access';
import type { CsrfContext } from '../model/errors';
import { type JsonObject, markTraining, requestClientJson } from './api';

export { trainingScopedPath } from './api';

export const TRAINING_ROUTES = {
  interview: '/training/interview',
  coding: '/training/coding',
  review: '/training/reviewing',
} as const;
export const TRAINING_INTERVIEW_HOME = TRAINING_ROUTES.interview;
export const TRAINING_REPORTING_ROUTE = '/training/reporting';
export const TRAINING_INTERVIEW_CASE_ROUTE = '/training/interview/case';
export const TRAINING_INTERVIEW_FORM_ROUTE = '/training/interview/form';
export const TRAINING_CODING_CASE_ROUTE = '/training/coding/case';
export const TRAINING_REVIEWING_CASE_ROUTE = '/training/reviewing/case';

const REDIRECTED = 'tamsel.training.redirected';
let redirected = false;

type TrainingPart = Pick<AccessSummary, 'training'>;

export const trainingAreas = ({ training }: TrainingPart): string[] => training?.areas ?? [];

export const scopeFor = (trainingProjectId?: string | null, projectId?: string | null): boolean =>
  Boolean(projectId) && projectId === trainingProjectId;

export const isTrainingProject = ({ training }: TrainingPart, projectId?: string | null): boolean =>
  scopeFor(training?.project_id, projectId);

/** The same request function, for the browser while it works in the training scope. */
export const trainingRequester =
  <Options extends unknown[], Result>(request: (path: string, ...options: Options) => Result) =>
  (path: string, ...options: Options): Result =>
    request(markTraining(path), ...options);

/** With the training project among the projects, so that interviews can be collected there. */
export function withTrainingCollection(access: AccessSummary): AccessSummary {
  const { project, session_types } = access.training ?? {};
  if (!project || !Array.isArray(session_types)) return access;
  if (access.projects.some(({ project_id }) => project_id === project.project_id)) return access;
  return { ...access, projects: [...access.projects, project as AccessProject] };
}

export function hasTypedTrainingSession({ training }: TrainingPart): boolean {
  const types = training?.session_types;
  return Array.isArray(types) && types.some((type) => typeof type === 'string' && type !== '');
}

export const hasLegacyTrainingParam = (param: string | string[] | undefined): boolean =>
  (Array.isArray(param) ? param[0] : param) === '1';

/** True once per browser tab while training waits to be taken up. */
export function takeTrainingRedirect({ training }: TrainingPart): boolean {
  if (!training?.pending || training.areas.length === 0) return false;
  try {
    if (sessionStorage.getItem(REDIRECTED)) return false;
    sessionStorage.setItem(REDIRECTED, '1');
    return true;
  } catch {
    const first = !redirected;
    redirected = true;
    return first;
  }
}

export const getTrainingMe = (csrf?: CsrfContext): Promise<JsonObject | undefined> =>
  requestClientJson('/api/v1/training/me', { csrf });

export const startTraining = (csrf?: CsrfContext): Promise<JsonObject | undefined> =>
  requestClientJson('/api/v1/training/me/start', { method: 'POST', csrf });
