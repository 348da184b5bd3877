/** What the home page shows to whom. */
import { t } from '../../language/i18n';
import type { AccessProject } from '../../model/access';
import { dataAccess, isMentoring, type Permissions } from '../../shell/roles';

type Counts<Name extends string> = Record<Name, number>;

/** Each member is present only for a user who has that role. */
export interface HomeBlocks {
  interviewer?: Counts<'drafts_in_progress' | 'needing_visit'>;
  interview_supervisor?: Counts<'needs_decision' | 'flagged' | 'open' | 'submitted'>;
  coder?: { practice?: boolean; ready: number; completed?: number; recodeable?: number };
  reviewer?: Counts<'available' | 'completed'>;
  data_manager?: Counts<'screening_pending' | 'ready_for_coding' | 'not_codeable'>;
  death_reporter?: Counts<'registered' | 'awaiting_interview'>;
  progress?: unknown;
}

export interface HomeSummary {
  blocks?: HomeBlocks | undefined;
}

export type BlockKey = Exclude<keyof HomeBlocks, 'progress'>;

export interface RoleBlock {
  key: BlockKey;
  title: string;
  metrics: { label: string; value: number }[];
  cta: string;
  onPress: () => void;
}

export const MANY_PROJECTS = 3;

export const BLOCK_PAGES: Readonly<Record<BlockKey, string>> = {
  interviewer: '/collection',
  interview_supervisor: '/death-registration?view=mine&preset=supervision',
  coder: '/coding',
  reviewer: '/reviewing',
  data_manager: '/data',
  death_reporter: '/death-registration',
};

export const rolesOfBlock = (key: BlockKey): string[] => (key === 'coder' ? [key, 'coding_tester'] : [key]);

export function roleBlocks(blocks: HomeBlocks, go: (key: BlockKey) => void): RoleBlock[] {
  const { interviewer, interview_supervisor: supervisor, coder, reviewer, data_manager, death_reporter } = blocks;
  const result: RoleBlock[] = [];
  const add = (key: BlockKey, titleKey: string, ctaKey: string, counts: Record<string, number>) => {
    const metrics = Object.entries(counts).map(([labelKey, value]) => ({ label: t(labelKey), value }));
    result.push({ key, title: t(titleKey), metrics, cta: t(ctaKey), onPress: () => go(key) });
  };
  if (interviewer) {
    const cta = interviewer.drafts_in_progress > 0 ? 'homeCtaResumeDraft' : 'homeCtaStartInterview';
    add('interviewer', 'homeBlockInterviewer', cta, {
      homeDraftsInProgress: interviewer.drafts_in_progress,
      homeMetricNeedingVisit: interviewer.needing_visit,
    });
  }
  if (supervisor) {
    add('interview_supervisor', 'homeBlockSupervisor', 'homeCtaNeedsDecision', {
      homeMetricNeedsDecision: supervisor.needs_decision,
      homeMetricFlagged: supervisor.flagged,
      homeMetricOpenCases: supervisor.open,
      homeMetricSubmitted: supervisor.submitted,
    });
  }
  if (coder?.practice) {
    add('coder', 'homeBlockPracticeCoding', 'homeCtaPracticeNext', { homeMetricReadyForPractice: coder.ready });
  } else if (coder) {
    add('coder', 'homeBlockCoder', 'homeCtaCodeNext', {
      homeMetricReadyForMe: coder.ready,
      homeMetricCompleted: coder.completed ?? 0,
      homeMetricRecodeable: coder.recodeable ?? 0,
    });
  }
  if (reviewer) {
    add('reviewer', 'homeBlockReviewer', 'homeCtaReviewNext', {
      homeMetricReadyToReview: reviewer.available,
      homeMetricCompleted: reviewer.completed,
    });
  }
  if (data_manager) {
    add('data_manager', 'homeBlockDataManager', 'homeCtaDataManagement', {
      homeMetricScreeningPending: data_manager.screening_pending,
      homeMetricReadyForCoding: data_manager.ready_for_coding,
      homeMetricNotCodeable: data_manager.not_codeable,
    });
  }
  if (death_reporter) {
    add('death_reporter', 'homeBlockDeathReporter', 'registerDeath', {
      homeMetricDeathsIRegistered: death_reporter.registered,
      homeMetricAwaitingInterview: death_reporter.awaiting_interview,
    });
  }
  return result;
}

/** The projects in which the user has one of these roles. */
export function projectSubline(
  projects: readonly Pick<AccessProject, 'project_name' | 'grants'>[],
  roles: readonly string[],
): string {
  const names = projects
    .filter(({ grants = [] }) => grants.some(({ active, role }) => active && roles.includes(role)))
    .map(({ project_name }) => project_name);
  return names.length > MANY_PROJECTS ? t('homeProjectsCount', { count: names.length }) : names.join(' · ');
}

const hasRole = ({ access }: Permissions, ...roles: string[]) => roles.some((role) => access.roles.includes(role));

export interface QuickLink {
  labelKey: string;
  path: string;
  /** A page of the server, outside the app. */
  onServer?: true;
}

export function quickLinks(user: Permissions): QuickLink[] {
  const { is_admin: admin, projects } = user.access;
  const readsData = admin || hasRole(user, 'admin', 'project_pi', 'collaborator', 'collaborator_pii');
  const links: [boolean, QuickLink][] = [
    // A data manager has a block of their own for it.
    [
      readsData && dataAccess(user).allowed && !hasRole(user, 'data_manager'),
      { labelKey: 'navDataManagement', path: '/data' },
    ],
    [hasRole(user, 'site_pi'), { labelKey: 'homeSitePiDashboard', path: '/sitepi/', onServer: true }],
    [admin || hasRole(user, 'admin'), { labelKey: 'homeAdminConsole', path: '/admin/', onServer: true }],
    [admin && !isMentoring(user), { labelKey: 'navMentoring', path: '/mentoring' }],
    [admin || projects.length > 0, { labelKey: 'homePeopleAndRoles', path: '/people-roles', onServer: true }],
  ];
  return links.filter(([shown]) => shown).map(([, link]) => link);
}

const CODING_ROLES = ['coder', 'coding_tester', 'reviewer'];

export const opensCasesById = (user: Permissions): boolean =>
  user.access.is_admin ||
  hasRole(user, ...CODING_ROLES, 'data_manager', 'project_pi', 'site_pi', 'collaborator', 'collaborator_pii');

export const lacksCodingWork = (user: Permissions): boolean =>
  !user.capabilities.intake && !hasRole(user, ...CODING_ROLES);
