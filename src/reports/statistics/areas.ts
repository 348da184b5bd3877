/** Which areas of a summary can be opened or chosen, and how long their bars are. */
import { isInternalPlaceholderUnit } from '../../server/orgUnits';
import { barWidth } from '../format';
import type { Area, AreaCounts, AreaSummary, AreaSummaryRow } from './areaRequests';

/** A project that only takes direct interviews may report no deaths; its bars then leave that stage out. */
export const hasDeathRegister = (counts: readonly AreaCounts[]): boolean =>
  counts.some(({ deaths_reported }) => deaths_reported > 0);

export const pipelineScale = (rows: readonly Pick<AreaSummaryRow, 'counts'>[], showReported = true): number =>
  Math.max(
    0,
    ...rows.flatMap(({ counts }) => [counts.submitted, counts.final_cod, showReported ? counts.deaths_reported : 0]),
  );

export const stageWidths = (counts: AreaCounts, scale: number) => ({
  reported: barWidth(counts.deaths_reported, scale),
  interviewed: barWidth(counts.submitted, scale),
  coded: barWidth(counts.final_cod, scale),
});

export const canDrill = (row: AreaSummaryRow): boolean => row.kind === 'site' || row.has_children;

/** For somebody in charge of one unit, the project's summary is a single bar: the page opens that unit by itself. */
export function soleOpenUnit(summary: AreaSummary, { unit, site }: Area): string | null {
  if (unit || site || summary.unit || summary.mode !== 'organization' || summary.project_wide) return null;
  const [row, second] = summary.rows;
  return row?.kind === 'unit' && row.has_children && !second ? row.key : null;
}

export interface AreaOption {
  /** Empty for all areas. */
  value: string;
  kind: 'all' | 'unit' | 'site';
  name: string;
  depth: number;
}

interface Unit {
  org_unit_id: string;
  unit_name: string;
  path: string;
  is_active: boolean;
}

const segments = ({ path }: Unit) => path.split('.').length;

function unitsBelow({ breadcrumb }: AreaSummary, units: readonly Unit[]): AreaOption[] {
  const anchor = units.find(({ org_unit_id }) => org_unit_id === breadcrumb.at(-1)?.org_unit_id);
  const candidates = units
    .filter((unit) => unit.is_active && !isInternalPlaceholderUnit(unit.unit_name))
    .filter((unit) => !anchor || unit.path.startsWith(`${anchor.path}.`))
    .sort((one, other) => one.path.localeCompare(other.path));
  const top = anchor ? segments(anchor) + 1 : Math.min(...candidates.map(segments));
  return candidates.map((unit) => ({
    value: unit.org_unit_id,
    kind: 'unit',
    name: unit.unit_name,
    depth: breadcrumb.length + segments(unit) - top,
  }));
}

/** The way down to the chosen area, then what lies below it: all of `units` where given, else the next level. */
export function areaOptions(summary: AreaSummary, soleRoot: string | null, units?: readonly Unit[]): AreaOption[] {
  const path = summary.breadcrumb.map(
    ({ org_unit_id, name }, depth): AreaOption => ({ value: org_unit_id, kind: 'unit', name, depth }),
  );
  const below =
    summary.mode === 'organization' && units
      ? unitsBelow(summary, units)
      : summary.rows.filter(canDrill).map(({ key, kind, name }) => ({ value: key, kind, name, depth: path.length }));
  const all: AreaOption[] = soleRoot ? [] : [{ value: '', kind: 'all', name: '', depth: 0 }];
  return [...all, ...path, ...below.filter(({ value }) => !path.some((step) => step.value === value))];
}
