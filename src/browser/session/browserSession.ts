import type { AccessProject, AccessSummary } from '../../model/access';
import type { CsrfContext } from '../../model/errors';
import { accessCapabilities } from '../../server/accessSummary';
import { type BootstrapResult, type ClientBootstrap, fetchClientBootstrap } from '../../server/browser/intakeRequests';
import { trainingAreas } from '../../server/training';

export interface BrowserSession {
  bootstrap: ClientBootstrap;
  csrf: CsrfContext;
  loadedAt: number;
}

export const loadBrowserSession = (background = false): Promise<BootstrapResult> =>
  fetchClientBootstrap({ background });

export const sessionFromBootstrap = (bootstrap: ClientBootstrap): BrowserSession => ({
  bootstrap,
  csrf: bootstrap.csrf,
  loadedAt: Date.now(),
});

/** The same user with the training project as their only project; none for a user who is in no training. */
export function trainingBootstrap(bootstrap: ClientBootstrap): ClientBootstrap | undefined {
  const project = bootstrap.access.training?.project;
  if (!project || trainingAreas(bootstrap.access).length === 0) return undefined;
  const roles = (project.grants ?? []).filter(({ active }) => active).map(({ role }) => role);
  const access: AccessSummary = {
    ...bootstrap.access,
    projects: [project as AccessProject],
    roles: [...new Set(roles)].sort(),
    demo_coding: { available: false, project_ids: [] },
  };
  const csrf: CsrfContext = { ...bootstrap.csrf, training: true };
  return { ...bootstrap, access, capabilities: accessCapabilities(access), csrf, scope: 'training' };
}
