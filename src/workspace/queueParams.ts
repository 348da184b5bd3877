// What the address of a browser page says about the queue's view and the open section of a case.
import { type RouteParams, routeParam } from '../shell/navigation';

const PAGE_SIZE = 50;
const MAX_OFFSET = 1_000_000;
const ALL_PROJECTS = 'all';
const NAMES = ['project', 'tab', 'offset'];

export interface QueueView {
  projectId?: string | undefined;
  /** The address asked for all projects, as opposed to naming none. */
  allProjects: boolean;
  showHistory: boolean;
  offset: number;
}

type ShownView = Omit<QueueView, 'allProjects'>;

export function parseQueueParams(params: RouteParams): QueueView {
  const project = routeParam(params, 'project') ?? '';
  const digits = routeParam(params, 'offset') ?? '';
  const offset = /^\d{1,7}$/.test(digits) ? Number(digits) : 0;
  return {
    ...(project !== ALL_PROJECTS && /^[\w-]{1,32}$/.test(project) && { projectId: project }),
    allProjects: project === ALL_PROJECTS,
    showHistory: routeParam(params, 'tab') === 'history',
    offset: offset <= MAX_OFFSET && offset % PAGE_SIZE === 0 ? offset : 0,
  };
}

export const serializeQueueParams = (view: ShownView): { project: string; tab?: string; offset?: string } => ({
  project: view.projectId || ALL_PROJECTS,
  ...(view.showHistory && { tab: 'history' }),
  ...(view.offset > 0 && { offset: String(view.offset) }),
});

/** The address of a view. Only a change of project deserves an entry of its own in the browser's history. */
export function queueUrlStep(query: string, view: ShownView): { push: boolean; params: Record<string, string> } {
  const current = new URLSearchParams(query);
  const project = current.get('project');
  const others = [...current].filter(([name]) => !NAMES.includes(name));
  const params = { ...Object.fromEntries(others), ...serializeQueueParams(view) };
  return { push: project !== null && project !== params.project, params };
}

/** False for the address of an open case. */
export const ownsQueueParams = (query: string): boolean => !new URLSearchParams(query).has('vaSid');

export const hasQueueParams = (params: RouteParams): boolean => NAMES.some((name) => params[name] !== undefined);

/** The section that an address names, when the case has it. */
export function resolveSection(
  categories: readonly { code: string }[],
  section: RouteParams[string],
): string | undefined {
  const code = routeParam({ section }, 'section') ?? '';
  return /^\w{1,64}$/.test(code) && categories.some((category) => category.code === code) ? code : undefined;
}
