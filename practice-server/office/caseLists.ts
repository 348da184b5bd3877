// The statistics page's stage counts, and the lists of the cases behind them.
import type { Context } from 'hono';
import { day, oneOf, optional, text } from '../checks';
import { deceasedName } from '../coding/casePages';
import { mayAct, type Practice, queryOf, type Routes } from '../practice';
import type { Place } from '../state';
import { READS_DATA, READS_STATISTICS, type Reader, readerOf } from './caseFacts';
import { areaTest, isSince, type PipelineCase, pipelineOf, projectNamed, stagesOf, THRESHOLDS } from './pipeline';

/**
 * Both routes take these parameters. The place ones are applied in `casesAsked`; the routes
 * themselves use only the dates from here.
 */
const SCOPE = {
  project_id: text(),
  org_unit_id: optional(text()),
  site_id: optional(text()),
  reported_from: optional(day),
  submitted_from: optional(day),
};

/**
 * `project_id` may be a comma-separated list. Each id is looked up through `projectNamed` and gets
 * its own area test, with the same unit and site. A case is in if one of the tests accepts its
 * place, so "a,b" gives the union of both projects.
 */
function casesAsked(c: Context, practice: Practice) {
  const reader = readerOf(c, practice, READS_STATISTICS);
  const { project_id = '', org_unit_id, site_id } = c.req.query();
  const projectIds = project_id.split(',');
  const tests = projectIds.map((id) => areaTest(projectNamed(reader, id), org_unit_id, site_id));
  const isInArea = (place: Place) => tests.some((test) => test(place));
  return { reader, projectIds, cases: pipelineOf(practice, reader, isInArea) };
}

/**
 * A case waits for at most one stage, so it is never overdue for interview and for coding at once.
 * A case that waits for nothing gives a falsy result.
 */
const isOverdue = ({ waits }: PipelineCase, stage: string) => waits?.for === stage && waits.overdue;

/**
 * An entry may have a registered death, an interview, or both. So `death_id` is null for a direct
 * interview, `va_sid` is null for a death without one, and the other fields fall back from one
 * source to the other.
 */
function rowOf({ state }: Practice, reader: Reader, entry: PipelineCase) {
  const { death, facts, waits, site_id, org_unit_id } = entry;
  const { user } = reader;
  const project = projectNamed(reader, entry.project_id);
  const nameOf = (userId: string | undefined) => state.users.get(userId ?? '')?.name ?? null;
  const deceased_name = death?.fields.deceased_name ?? (facts ? deceasedName(facts.interview) : null);
  const registeredAge = death?.fields.age_years ? Number(death.fields.age_years) : null;
  // The age in the facts comes first; the registered one serves deaths that have no facts yet.
  // Below, null stays null and fractions are cut, so 0.4 is listed as 0.
  const age = facts?.age_years ?? registeredAge;
  // The list is open to more roles than the case itself: `can_open` asks for a role in READS_DATA
  // at this very place. Without the right to see people, the name fields are absent from the row,
  // not null.
  return {
    death_id: death?.death_id ?? null,
    va_sid: facts?.interview.va_sid ?? null,
    unique_id: (death ?? facts?.interview)?.unique_id,
    status: entry.status,
    can_open: !!facts && (user.is_admin || mayAct(user, project, READS_DATA, site_id, org_unit_id)),
    overdue: waits?.overdue ?? false,
    days_waiting: waits?.days ?? null,
    submitted_at: facts?.submitted_at ?? null,
    coded_at: facts?.coded?.at ?? null,
    age_years: age === null ? null : Math.floor(age),
    deceased_sex: facts?.sex ?? death?.fields.deceased_sex ?? null,
    date_of_death: facts?.date_of_death ?? death?.fields.date_of_death ?? null,
    unit_name:
      project.units.find((unit) => unit.org_unit_id === org_unit_id)?.unit_name ??
      project.sites.find((site) => site.site_id === site_id)?.site_name,
    ...(reader.seesPeople(entry) && {
      deceased_name,
      name_recorded: !!deceased_name,
      reporter_name: nameOf(death?.registered_by),
      interviewer_name: nameOf(facts?.interview.user_id),
      coder_name: nameOf(facts?.coded?.user_id),
    }),
  };
}

export const addCaseLists: Routes = (app, practice) => {
  app.get('/api/v1/cases/stage-counts', (c) => {
    const { projectIds, cases } = casesAsked(c, practice);
    const { reported_from = '', submitted_from = '' } = queryOf(c, SCOPE);
    // The dates narrow only the three stages. The overdue counts run over everything passed in, so
    // a case reported before `reported_from` still counts as overdue.
    const countsOf = (counted: PipelineCase[]) => {
      const { reported, interviewed, coded } = stagesOf(counted, reported_from, submitted_from);
      return {
        reported: reported.length,
        interviewed: interviewed.length,
        coded: coded.length,
        overdue_interview: counted.filter((entry) => isOverdue(entry, 'interview')).length,
        overdue_coding: counted.filter((entry) => isOverdue(entry, 'coding')).length,
      };
    };
    // Keys come from the request, so a project without cases is still listed, with zeros.
    const projects = projectIds.map((id) => [id, countsOf(cases.filter(({ project_id }) => project_id === id))]);
    return c.json({ projects: Object.fromEntries(projects), total: countsOf(cases), thresholds: THRESHOLDS });
  });

  app.get('/api/v1/cases', (c) => {
    const { reader, cases } = casesAsked(c, practice);
    const { preset, source, overdue, cursor, ...asked } = queryOf(c, {
      ...SCOPE,
      preset: oneOf('deaths', 'interview', 'coding'),
      status: optional(text()),
      source: optional(oneOf('register', 'direct,odk')),
      overdue: optional(oneOf('interview', 'coding')),
      unregistered: oneOf('1'),
      interviewed: optional(oneOf('1')),
      limit: oneOf('50'),
      cursor: optional(text()),
    });
    // This one time drives the date filter, the order and the cursor alike. Except for 'deaths' it
    // is the submission, which a case without an interview lacks.
    const timeOf = ({ reported_at, facts }: PipelineCase) => (preset === 'deaths' ? reported_at : facts?.submitted_at);
    const matching = cases.filter(
      (entry) =>
        isSince(timeOf(entry), asked.reported_from ?? asked.submitted_from) &&
        (!source || !!entry.death === (source === 'register')) &&
        (!overdue || isOverdue(entry, overdue)),
    );
    // Counted before the status filter and the cursor apply, so the numbers stay the same
    // whichever status is chosen and whichever page is read.
    const counts: Record<string, number> = {};
    for (const { status } of matching) counts[status] = (counts[status] ?? 0) + 1;

    // Newest first. The cursor is a position, not an offset, so a case that arrives meanwhile repeats no row.
    const rest = matching
      .filter(({ status }) => asked.status?.split(',').includes(status) ?? true)
      .map((entry) => ({ entry, at: `${timeOf(entry)}_${entry.death?.death_id ?? entry.facts?.interview.va_sid}` }))
      .filter(({ at }) => !cursor || at < cursor)
      .sort((one, other) => (one.at < other.at ? 1 : -1));
    // `rest` begins after the cursor. With 120 matches it holds 120, 70 and then 20 entries, so
    // the third page takes everything and `next_cursor` is null. The id in `at` keeps cases of the
    // same time apart; with the time alone, the strict comparison would skip some at a page break.
    const page = rest.slice(0, Number(asked.limit));
    return c.json({
      cases: page.map(({ entry }) => rowOf(practice, reader, entry)),
      next_cursor: rest.length > page.length ? page.at(-1)?.at : null,
      counts,
    });
  });
};
