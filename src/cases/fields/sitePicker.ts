// What a picker of places shows: which places have a name of their own, and what they are called.
import { isInternalPlaceholderUnit, type OrgUnit, orgUnitChains } from '../../server/orgUnits';
import { matchesSearch } from '../worklist/interviewList';

/** A place where an interview may start or a death may be registered: a site, or with a unit name a unit of it. */
export interface SiteTarget {
  key: string;
  label: string;
  projectId: string;
  siteId: string;
  orgUnitId?: string | null | undefined;
  siteName?: string | undefined;
  unitName?: string | undefined;
}

export interface Place {
  siteId: string;
  orgUnitId?: string | null | undefined;
}

export const samePlace = (one: Place, other: Place): boolean =>
  one.siteId === other.siteId && (one.orgUnitId ?? null) === (other.orgUnitId ?? null);

/** The units above a target's unit, nearest first. */
export type ChainLookup = (target: SiteTarget) => string | undefined;

interface PickerRow<Target> {
  target: Target;
  label: string;
  detail?: string | undefined;
}

interface PickerModel<Target> {
  /** One per site. */
  groups: { siteId: string; title?: string | undefined; rows: PickerRow<Target>[] }[];
  /** The places lie in more than one site. */
  headers: boolean;
  /** Before the search. */
  total: number;
}

export function chainLookup(
  projects: readonly { projectId: string; units?: readonly OrgUnit[] | undefined }[],
): ChainLookup {
  const chains = new Map(
    projects.flatMap(({ projectId, units }) => (units?.length ? [[projectId, orgUnitChains(units)] as const] : [])),
  );
  return ({ projectId, orgUnitId }) => (orgUnitId ? chains.get(projectId)?.get(orgUnitId)?.trail : undefined);
}

const isNameable = ({ unitName, siteName, siteId }: SiteTarget) =>
  !isInternalPlaceholderUnit(unitName ?? siteName ?? siteId);

export const rowLabel = (target: SiteTarget): string =>
  isNameable(target) ? (target.unitName ?? target.siteName ?? target.label) : target.label;

export function pickerModel<Target extends SiteTarget>(
  targets: readonly Target[],
  search = '',
  chainOf?: ChainLookup,
): PickerModel<Target> {
  const nameable = targets.filter(isNameable);
  const offered = nameable.length > 0 ? nameable : targets;
  const headers = new Set(offered.map(({ siteId }) => siteId)).size > 1;
  const groups = new Map<string, PickerModel<Target>['groups'][number]>();
  for (const target of offered) {
    const { siteId, siteName, unitName } = target;
    const label = rowLabel(target);
    const detail = (unitName !== undefined && chainOf?.(target)) || undefined;
    if (!matchesSearch([label, detail, unitName, siteName, target.label], search)) continue;
    const title = headers && !isInternalPlaceholderUnit(siteName) ? siteName : undefined;
    const group = groups.get(siteId) ?? { siteId, title, rows: [] };
    group.rows.push({ target, label, detail });
    groups.set(siteId, group);
  }
  return { groups: [...groups.values()], headers, total: offered.length };
}

/** The place last used, if it is still among the targets. */
export const recentTarget = <Target extends SiteTarget>(
  targets: readonly Target[],
  recent: Place | null | undefined,
): Target | undefined => (recent ? targets.find((target) => samePlace(target, recent)) : undefined);
