// The counts, the list and the summary panels of the data-management page.
import { DAY_MS, MINUTE_MS } from '../../src/lib/dates';
import { CARDS, PAGE_SIZES, SORT_FIELDS } from '../../src/reports/data/dataVocabulary';
import { oneOf, optional, text } from '../checks';
import { Refused, type Routes } from '../practice';
import { AGE_BANDS, MANAGES_DATA, READS_DATA, readerOf } from './caseFacts';
import { groupedBy, narrowed, SEARCH, type Submission, submissionsOf, visibleSubmissions } from './submissionRows';

const DATA = '/api/v1/data-management';
/**
 * The window includes today, so it reaches back six days and not seven.
 */
const WINDOW_DAYS = 7;
/**
 * Compares runs of digits as numbers, so that an id ending in 2 sorts before one ending in 10.
 */
const collator = new Intl.Collator('en', { numeric: true });

/**
 * Paging and sorting are not optional here, unlike the two fields above them. A page is a whole
 * number from 1 to 999999 without leading zeros.
 */
const LIST = {
  ...SEARCH,
  visit_note: optional(oneOf('1')),
  org_unit: optional(text()),
  page: text(/^[1-9]\d{0,5}$/, 'a page number'),
  size: oneOf(...PAGE_SIZES.map(String)),
  'sort[0][field]': oneOf(...SORT_FIELDS),
  'sort[0][dir]': oneOf('asc', 'desc'),
};

/**
 * Holds only the keys that occur: a state without submissions is absent from the result, not 0.
 */
const countsBy = (submissions: Submission[], keyOf: (submission: Submission) => string) =>
  Object.fromEntries(groupedBy(submissions, keyOf).map(([key, group]) => [key, group.length]));

export const addDataManagement: Routes = (app, practice) => {
  // The UTC day that many days ago, as YYYY-MM-DD; 0 gives today. It reads the practice clock and
  // not the system's.
  const dayBefore = (days: number) => new Date(practice.now() - days * DAY_MS).toISOString().slice(0, 10);

  app.get(`${DATA}/kpi`, (c) => {
    // found has passed the filters, while visible is all that this reader may see. The count of
    // submissions missing in ODK needs the latter.
    const { filters, visible, found } = submissionsOf(c, practice, READS_DATA, {});
    const unusable = narrowed(found, { workflow: 'consent_refused' });
    return c.json({
      ...Object.fromEntries(CARDS.map(({ count, filter = {} }) => [count, narrowed(found, filter).length])),
      // Whatever the sync filter says: under its default this would always be 0.
      missing_in_odk_submissions: narrowed(visible, { ...filters, odk_sync: 'missing_in_odk' }).length,
      not_analysable_by_reason: countsBy(unusable, ({ interview }) => interview.outcome),
      workflow_counts: countsBy(found, ({ row }) => row.workflow_state),
    });
  });

  app.get(`${DATA}/submissions`, (c) => {
    const { asked, found } = submissionsOf(c, practice, READS_DATA, LIST);
    // Rows are compared in three steps: a row without a value goes last, then the values decide,
    // then va_sid. Only the last two are multiplied by the direction, or 'desc' would bring the
    // empty rows to the front. The id settles ties, so a row does not wander between pages from
    // one request to the next.
    const field = asked['sort[0][field]'];
    const direction = asked['sort[0][dir]'] === 'asc' ? 1 : -1;
    // Rows without a value come last in either direction.
    const rows = found
      .map(({ row }) => row)
      .sort(
        (a, b) =>
          Number(!a[field]) - Number(!b[field]) ||
          direction * (collator.compare(a[field] ?? '', b[field] ?? '') || collator.compare(a.va_sid, b.va_sid)),
      );
    const [page, size] = [Number(asked.page), Number(asked.size)];
    // 250 rows at a size of 100 make 3 pages, and page 3 is the slice from 200 to 300. An empty
    // list still has one page, and a page beyond the last comes back without rows.
    const last_page = Math.max(1, Math.ceil(rows.length / size));
    return c.json({ data: rows.slice((page - 1) * size, page * size), total: rows.length, last_page });
  });

  app.get(`${DATA}/filter-options`, (c) => {
    const reader = readerOf(c, practice, READS_DATA);
    const visible = visibleSubmissions(practice, reader);
    // Projects are listed even when they have no submissions, but a site appears only if the
    // reader can see at least one there. Submissions without a sex add nothing to genders, since
    // flatMap drops the empty array.
    return c.json({
      projects: reader.projects.map(({ project_id }) => project_id),
      sites: reader.projects.flatMap(({ project_id, sites }) =>
        sites
          .filter(({ site_id }) => visible.some((one) => one.project_id === project_id && one.site_id === site_id))
          .map(({ site_id }) => ({ project_id, site_id })),
      ),
      genders: [...new Set(visible.flatMap(({ sex }) => sex ?? []))].sort(),
    });
  });

  app.get(`${DATA}/project-site-submissions`, (c) => {
    const { asked, found } = submissionsOf(c, practice, MANAGES_DATA, { group_by: optional(oneOf('org_unit')) });
    // Units are described through the first submission of each group, whose project holds the list
    // of units. An id that is not in that list, or none at all, is shown as 'No unit'.
    const byUnit = () =>
      groupedBy(found, ({ org_unit_id }) => org_unit_id).map(([org_unit_id, group]) => {
        const unit = group[0].project.units.find((candidate) => candidate.org_unit_id === org_unit_id);
        const org_unit_name = unit?.unit_name ?? 'No unit';
        return { org_unit_id, org_unit_code: unit?.unit_code, org_unit_name, total_submissions: group.length };
      });
    // The week starts at dayBefore(6), the first day of the coders' table as well. On the 10th of
    // a month that is the 4th.
    const bySite = () =>
      groupedBy(found, ({ project_id, site_id }) => `${project_id}/${site_id}`).map(([, group]) => ({
        project_id: group[0].project_id,
        site_id: group[0].site_id,
        total_submissions: group.length,
        this_week_submissions: narrowed(group, { date_from: dayBefore(WINDOW_DAYS - 1) }).length,
        today_submissions: narrowed(group, { date_from: dayBefore(0) }).length,
      }));
    return c.json({ group_by: asked.group_by ?? 'site', stats: asked.group_by ? byUnit() : bySite() });
  });

  app.get('/api/v1/analytics/demographics', (c) => {
    const { found } = submissionsOf(c, practice, MANAGES_DATA, {});
    // Age bands keep their fixed order and appear even with a count of 0. Sexes appear only if
    // they occur, the most frequent first.
    return c.json({
      age_bands: AGE_BANDS.map((band) => ({ band, count: narrowed(found, { age_group: band }).length })),
      sex: groupedBy(found, ({ sex }) => sex)
        .map(([sex, group]) => ({ sex, count: group.length }))
        .sort((a, b) => b.count - a.count),
    });
  });

  app.get(`${DATA}/coder-daily-stats`, (c) => {
    const { found } = submissionsOf(c, practice, MANAGES_DATA, SEARCH);
    // Runs from the oldest day to today: at 0 gives six days ago, at 6 gives today.
    const days = Array.from({ length: WINDOW_DAYS }, (_, at) => dayBefore(WINDOW_DAYS - 1 - at));
    const dayOf = ({ coded }: Submission) => coded?.at.slice(0, 10) ?? '';
    // A coder whose work is all older than the window still gets a row, with window_total 0 and an
    // empty daily. Days without work are missing from daily.
    const rows = groupedBy(narrowed(found, { workflow: 'coded' }), ({ coded }) => coded?.user_id).map(([, group]) => {
      const recent = group.filter((submission) => days.includes(dayOf(submission)));
      const totals = { window_total: recent.length, cumulative_total: group.length };
      return { coder_name: group[0].row.coded_by, daily: countsBy(recent, dayOf), ...totals };
    });
    // A date without a time is parsed as midnight UTC. Formatting it in a zone west of that would
    // show the day before.
    const label = (iso: string) =>
      new Date(iso).toLocaleDateString('en-GB', { day: 'numeric', month: 'short', timeZone: 'UTC' });
    return c.json({
      window_days: WINDOW_DAYS,
      timezone: 'UTC',
      dates: days.map((iso) => ({ iso, label: label(iso) })),
      rows: rows.sort((a, b) => b.window_total - a.window_total),
    });
  });

  // This server keeps no summary that could be rebuilt. It only refuses as a real one does.
  app.post('/api/v1/analytics/mv/refresh', (c) => {
    readerOf(c, practice, MANAGES_DATA);
    const { reports } = practice.state;
    // Before the first refresh there is no entry, so the sum is NaN, the comparison is false and
    // the request passes. A refused request does not reach the set below, so repeated tries do not
    // prolong the wait.
    if (practice.now() < Number(reports.get('counts refreshed')?.at) + MINUTE_MS)
      throw new Refused(429, 'rate_limited');
    reports.set('counts refreshed', { at: practice.now() });
    return c.body(null, 204);
  });
};
