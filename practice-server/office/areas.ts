// The statistics of one area of a project: its summary, the same as a spreadsheet, and its staff.
import type { Context } from 'hono';
import { DAY_MS, utcIsoDay } from '../../src/lib/dates';
import { oneOf, optional, text } from '../checks';
import { atWork, covers, type Practice, queryOf, Refused, type Routes } from '../practice';
import type { Place, Project, Unit } from '../state';
import { grantedProjects, READS_DATA, READS_STATISTICS, readerOf } from './caseFacts';
import { csvReply } from './csv';
import { areaTest, type PipelineCase, pipelineOf, placesOf, projectNamed, stagesOf } from './pipeline';

const AREA = { project: text(), unit: optional(text()), site: optional(text()) };
const PERIOD_DAYS = { '30d': 30, '90d': 90, '12m': 365, all: null };
const MIN_FOR_MEDIAN = 5;
/** Among fewer deaths, a cause could be traced to its family. */
const CAUSES = { shownFrom: 20, namedFrom: 5, top: 10 };
const MAX_STAFF = 500;

const modeOf = ({ units }: Project) => (units.length > 0 ? 'organization' : 'sites');
const parentPath = ({ path }: Unit) => path.split('.').slice(0, -1).join('.');

function areaAsked(c: Context, practice: Practice) {
  const reader = readerOf(c, practice, READS_STATISTICS);
  const { project: projectId = '', unit: unitId, site } = c.req.query();
  const project = projectNamed(reader, projectId);
  const seen = placesOf(project).filter(reader.sees);
  const units = project.units.filter((unit) => seen.some(({ org_unit_id }) => org_unit_id === unit.org_unit_id));
  const unit = units.find(({ org_unit_id }) => org_unit_id === unitId);
  const isInArea = areaTest(project, unitId, site);
  const places = seen.filter(isInArea);
  if ((unitId && !unit) || places.length === 0) throw new Refused(404, 'not_found');
  const projectWide = seen.length === placesOf(project).length;
  return {
    reader,
    project,
    projectWide,
    units,
    unit,
    site,
    places,
    isInArea,
    cases: pipelineOf(practice, reader, isInArea),
  };
}

/** One level down, as far as the user may see. A chosen site is its own row: the page takes its name from there. */
function areasBelow({ project, units, unit, places }: ReturnType<typeof areaAsked>) {
  if (modeOf(project) === 'sites') {
    return project.sites
      .filter(({ site_id }) => places.some((place) => place.site_id === site_id))
      .map(({ site_id, site_name }) => ({ key: site_id, kind: 'site', name: site_name, has_children: false }));
  }
  return units
    .filter((other) => units.find(({ path }) => path === parentPath(other)) === unit)
    .map((other) => ({
      key: other.org_unit_id,
      kind: 'unit',
      name: other.unit_name,
      has_children: units.some((child) => parentPath(child) === other.path),
    }));
}

function countsOf(cases: PipelineCase[], from: string | undefined) {
  const { reported, interviewed, coded } = stagesOf(cases, from);
  const pendingOver = (days: number) => interviewed.filter(({ waits }) => waits && waits.days > days).length;
  return {
    deaths_reported: reported.length,
    submitted: interviewed.length,
    final_cod: coded.length,
    pending_over_7_days: pendingOver(7),
    pending_over_30_days: pendingOver(30),
    smartva_failed: interviewed.filter(({ facts }) => facts?.smartva === 'failed').length,
  };
}

type Time = string | null | undefined;

function medianDays(spans: [from: Time, to: Time][]): number | null {
  const days = spans
    .map(([from, to]) => (Date.parse(to ?? '') - Date.parse(from ?? '')) / DAY_MS)
    .filter((span) => span >= 0)
    .sort((a, b) => a - b);
  const middle = (days.length - 1) / 2;
  return days.length < MIN_FOR_MEDIAN ? null : ((days[Math.floor(middle)] ?? 0) + (days[Math.ceil(middle)] ?? 0)) / 2;
}

function causesOf(cases: PipelineCase[]) {
  const coded = cases.length;
  if (coded < CAUSES.shownFrom) return { hidden: true, coded, rows: [] };
  const tally = new Map<string, number>();
  for (const label of cases.flatMap(({ facts }) => facts?.cause?.va?.label ?? [])) {
    tally.set(label, (tally.get(label) ?? 0) + 1);
  }
  const row = (label: string, coded_count: number, suppressed = false) => ({
    label,
    coded_count,
    percent: (100 * coded_count) / coded,
    suppressed,
  });
  const rows = [...tally]
    .filter(([, count]) => count >= CAUSES.namedFrom)
    .sort((a, b) => b[1] - a[1] || a[0].localeCompare(b[0]))
    .slice(0, CAUSES.top)
    .map(([label, count]) => row(label, count));
  const others = rows.reduce((rest, { coded_count }) => rest - coded_count, coded);
  return { hidden: false, coded, rows: others > 0 ? [...rows, row('Other causes', others, true)] : rows };
}

/** The statistics also count what was deleted on the form server, which that page hides unless asked. */
function dataLink(filters: Record<string, string | undefined>): string {
  const given = Object.entries(filters).filter((pair): pair is [string, string] => !!pair[1]);
  return `/data-management/?${new URLSearchParams([...given, ['odk_sync', 'all']])}`;
}

export const addAreas: Routes = (app, practice) => {
  app.get('/api/v1/area/projects', (c) => {
    const projects = grantedProjects(practice, atWork(c, practice).user, READS_STATISTICS).map((project) => ({
      project_id: project.project_id,
      project_name: project.project_name,
      mode: modeOf(project),
    }));
    return c.json({ projects });
  });

  app.get('/api/v1/area/summary', (c) => {
    const area = areaAsked(c, practice);
    const { reader, project, units, unit, site, cases } = area;
    const { project_id, project_name } = project;
    const { period, format } = queryOf(c, {
      ...AREA,
      period: oneOf('30d', '90d', '12m', 'all'),
      format: optional(oneOf('csv')),
    });
    const days = PERIOD_DAYS[period];
    const from = days === null ? undefined : utcIsoDay(new Date(practice.now() - days * DAY_MS));
    const hasLinks = grantedProjects(practice, reader.user, READS_DATA).includes(project);
    const here = { project: project_id, site, org_unit: unit?.org_unit_id, date_from: from };

    const counts = countsOf(cases, from);
    const rows = areasBelow(area).map((row) => {
      const [org_unit, rowSite] = row.kind === 'unit' ? [row.key, site] : [undefined, row.key];
      const rowCounts = countsOf(cases.filter(areaTest(project, org_unit, rowSite)), from);
      const submitted = dataLink({ ...here, org_unit, site: rowSite });
      return { ...row, counts: rowCounts, links: hasLinks && rowCounts.submitted > 0 ? { submitted } : {} };
    });
    if (format) {
      const lines = [...rows, { name: 'Total', counts }].map((row) => [row.name, period, ...Object.values(row.counts)]);
      return csvReply(c, `statistics-${project_id}-${period}.csv`, ['area', 'period', ...Object.keys(counts)], lines);
    }

    const now = `${new Date(practice.now()).toISOString().slice(0, 16).replace('T', ' ')} UTC`;
    return c.json({
      project_id,
      project_name,
      period,
      mode: modeOf(project),
      project_wide: area.projectWide,
      unit: unit ? { name: unit.unit_name } : null,
      breadcrumb: units
        .filter((above) => unit && covers(above, unit))
        .sort((a, b) => a.path.length - b.path.length)
        .map(({ org_unit_id, unit_name }) => ({ org_unit_id, name: unit_name })),
      rows,
      card: {
        counts,
        medians: {
          death_to_interview_days: medianDays(cases.map((one) => [one.facts?.date_of_death, one.interviewed_at])),
          interview_to_final_cod_days: medianDays(cases.map((one) => [one.interviewed_at, one.facts?.cause?.at])),
        },
        links: hasLinks
          ? {
              submitted: dataLink(here),
              awaiting_coding: dataLink({ ...here, workflow: 'pending_coding' }),
              visit_notes: dataLink({ ...here, visit_note: '1' }),
            }
          : {},
        causes: causesOf(stagesOf(cases, from).coded),
      },
      // There is no snapshot here: every figure is as fresh as the request.
      freshness: { live_at_display: now, snapshot_refreshed_display: now },
    });
  });

  app.get('/api/v1/area/staff', (c) => {
    const { reader, places, isInArea, cases } = areaAsked(c, practice);
    queryOf(c, AREA);
    if (!places.every(reader.seesPeople)) {
      return c.json({ staff_identity_redacted: true, interviewers: [], truncated: false });
    }
    const { users, drafts, attempts } = practice.state;
    const isSeen = (place: Place) => isInArea(place) && reader.sees(place);
    const deathIds = new Set(cases.map(({ death }) => death?.death_id));
    const begun = [...drafts.values()].filter(
      (draft) => isSeen(draft) && (!draft.death_id || deathIds.has(draft.death_id)),
    );
    const monthAgo = practice.now() - 30 * DAY_MS;
    const calls = [...attempts.values()].filter(
      ({ death_id, at }) => deathIds.has(death_id) && Date.parse(at) >= monthAgo,
    );
    const { interviewed } = stagesOf(cases);
    const staff = [...users.values()].flatMap(({ user_id, name }) => {
      const own = begun.filter((draft) => draft.user_id === user_id);
      const work = {
        cases_registered: cases.filter(({ death }) => death?.registered_by === user_id).length,
        interviews_started: own.length,
        submitted: interviewed.filter(({ facts }) => facts?.interview.user_id === user_id).length,
        in_progress: own.filter(({ status }) => status === 'draft').length,
        contact_attempts_30_days: calls.filter((call) => call.user_id === user_id).length,
      };
      return Object.values(work).some(Boolean) ? { name, ...work } : [];
    });
    return c.json({
      staff_identity_redacted: false,
      interviewers: staff.sort((a, b) => a.name.localeCompare(b.name)).slice(0, MAX_STAFF),
      truncated: staff.length > MAX_STAFF,
    });
  });
};
