// The coded deaths by cause group, age and sex.
import type { Context } from 'hono';
import { VA_SCHEME } from '../../src/coding/packs/vaDefinitions';
import { isDay, optional, text } from '../checks';
import { placeOf } from '../coding/rights';
import { type Practice, queryOf, Refused, type Routes } from '../practice';
import { type AgeBand, MANAGES_DATA, readerOf } from './caseFacts';
import { csvReply } from './csv';
import { asTable, deceased } from './dataExports';
import { groupedBy, narrowed, type Submission, visibleSubmissions } from './submissionRows';

type VaCause = { code: string; label: string; section: string };
/**
 * `groupsOf` gives one or two names, the broadest first. `codedDeaths` reads them by position as
 * category and subcategory.
 */
type Scheme = { scheme_code: string; scheme_name: string; groupsOf(cause: VaCause): string[] };

/**
 * Works on the code's prefix: VAs-03.01 falls in the first group, while VAs-03.03 matches no test
 * and ends as non-communicable. That is the fallback for whatever is not listed here, so a code
 * added to the cause list needs a look at these tests.
 */
function broadGroup(vaCode: string): string {
  if (/^VAs-(01|03\.0[12]|09|10|11)/.test(vaCode)) return 'Communicable, maternal, perinatal and nutritional';
  if (vaCode.startsWith('VAs-12')) return 'Injuries';
  return vaCode === 'VAs-99' ? 'Unknown' : 'Non-communicable diseases';
}

/**
 * The scheme list, the check of `scheme_code` and the grouping all read this array, so a further
 * scheme needs only an entry here. The first scheme has a single level, which leaves the
 * subcategory null.
 */
const SCHEMES: Scheme[] = [
  { scheme_code: VA_SCHEME, scheme_name: 'WHO 2022 VA cause list', groupsOf: ({ section }) => [section] },
  { scheme_code: 'BROAD', scheme_name: 'Broad groups', groupsOf: ({ code, section }) => [broadGroup(code), section] },
];

/**
 * The order matters: the aggregates list their age bands in the order of these keys. `scopeOf`
 * also finds its scopes by these labels.
 */
const AGES: Record<AgeBand, string> = {
  neonate: 'Neonate',
  child: 'Child',
  '15_49y': '15–49 years',
  '50_64y': '50–64 years',
  '65_plus': '65 and over',
  unknown: 'Unknown',
};

/**
 * Folds the age bands into four scopes. The three adult bands are not in the list, so `indexOf`
 * gives -1, which is raised to 0: '50_64y' becomes Adult with sort order 1, while 'neonate' is
 * found at 2 and gets sort order 3.
 */
function scopeOf({ age_band }: Submission) {
  const scopes = ['Adult', AGES.child, AGES.neonate, AGES.unknown];
  const at = Math.max(0, scopes.indexOf(AGES[age_band]));
  return { age_scope: scopes[at]?.toLowerCase(), age_scope_label: scopes[at], age_scope_sort_order: at + 1 };
}

/**
 * The aggregates and the CSV export both start here, so they check the same role and count the
 * same deaths under the same filters.
 */
function codedDeaths(c: Context, practice: Practice) {
  const reader = readerOf(c, practice, MANAGES_DATA);
  const any = optional(text());
  const shape = {
    scheme_code: any,
    project_id: any,
    site_id: any,
    form_id: any,
    gender: any,
    date_from: any,
    date_to: any,
  };
  const { scheme_code = VA_SCHEME, project_id, site_id, form_id, ...more } = queryOf(c, shape);
  // The shape takes the dates as plain text, so their form is checked here. A missing date passes
  // and sets no limit.
  if ([more.date_from, more.date_to].some((day) => day && !isDay(day))) throw new Refused(400, 'invalid_date');
  const scheme = SCHEMES.find((known) => known.scheme_code === scheme_code);
  if (!scheme) throw new Refused(400, 'unknown_scheme');
  // The caller cannot change the last two filters. The form is left out because `isForm` has to
  // compare it with two different ids.
  const filters = { ...more, project: project_id, site: site_id, workflow: 'coded', odk_sync: 'in_sync' };
  // Users know two ids by that name: the questionnaire's, and that of one filled-in form.
  const isForm = ({ row, interview }: Submission) =>
    !form_id || [row.va_uniqueid_masked, placeOf(practice.state, interview).form.instrumentId].includes(form_id);
  const deaths = narrowed(visibleSubmissions(practice, reader), filters)
    .filter(isForm)
    .map((death) => {
      // A cause without an entry in the cause list leaves category, subcategory and field null.
      // The null `field` is what later marks the death as unmatched.
      const va = death.cause?.va;
      const [category = null, subcategory = null] = va ? scheme.groupsOf(va) : [];
      return { ...death, category, subcategory, field: va?.label ?? null };
    });
  return { scheme, deaths };
}
type CodedDeath = ReturnType<typeof codedDeaths>['deaths'][number];

/**
 * The unknown count is the remainder, so the three always add up to the group: of 10 deaths with 6
 * male and 3 female, 1 is unknown, whether its sex is null or some other value.
 */
function bySex(deaths: CodedDeath[]) {
  const count = (wanted: string) => deaths.filter(({ sex }) => sex === wanted).length;
  const [male_count, female_count] = [count('male'), count('female')];
  return { male_count, female_count, unknown_count: deaths.length - male_count - female_count };
}

/**
 * Groups of equal size are ordered by their key, so ties do not depend on the order of the deaths.
 * The keys are then dropped; callers read the shared value from `group[0]`, which exists because a
 * group has at least one death.
 */
const largestFirst = (deaths: CodedDeath[], keyOf: (death: CodedDeath) => unknown) =>
  groupedBy(deaths, keyOf)
    .sort(([a, ones], [b, others]) => others.length - ones.length || String(a).localeCompare(String(b)))
    .map(([, group]) => group);

/**
 * The percentage is not rounded: 3 of 8 gives 37.5. `all` must not be empty, or the result is NaN;
 * the callers here pass a non-empty part of `all`.
 */
const shareOf = (part: CodedDeath[], all: CodedDeath[]) => ({
  coded_count: part.length,
  percent: (100 * part.length) / all.length,
});

/**
 * The shares refer to all the deaths passed in, not to the ten causes shown, so they may add up to
 * less than 100. Equal causes still get different ranks.
 */
const topCauses = (deaths: CodedDeath[]) =>
  largestFirst(deaths, ({ field }) => field)
    .slice(0, 10)
    .map((group, at) => ({ rank: at + 1, display_label: group[0].field, ...shareOf(group, deaths) }));

const mainGroups = (deaths: CodedDeath[]) =>
  largestFirst(deaths, ({ category }) => category).map((group) => ({
    label: group[0].category,
    ...shareOf(group, deaths),
  }));

export const addCauseTables: Routes = (app, practice) => {
  const api = '/api/v1/cod-buckets';

  app.get(`${api}/schemes`, (c) => {
    // Called only for its refusal: whoever holds no data management role gets no list.
    readerOf(c, practice, MANAGES_DATA);
    return c.json({ data: SCHEMES.map(({ scheme_code, scheme_name }) => ({ scheme_code, scheme_name })) });
  });

  app.get(`${api}/aggregates`, (c) => {
    const { scheme, deaths } = codedDeaths(c, practice);
    // Only matched deaths enter the rows, the age bands and the percentages. The unmatched ones
    // are reported apart, by scope and by ICD code.
    const matched = deaths.filter(({ field }) => field);
    const unmatched = deaths.filter(({ field }) => !field);
    const ages = Object.entries(AGES)
      .map(([key, label]) => ({ key, label, group: matched.filter(({ age_band }) => age_band === key) }))
      .filter(({ group }) => group.length > 0);
    // Runs the same list within each age band, so its percentages are shares of that band and not
    // of all matched deaths.
    const perAge = (list: (group: CodedDeath[]) => unknown) =>
      Object.fromEntries(ages.map(({ key, group }) => [key, list(group)]));
    const scope = (death: CodedDeath) => scopeOf(death).age_scope;
    // Grouping by scope and category first, then by cause, keeps a cause that occurs in children
    // and adults in two rows. Hence `group[0]` can speak for the scope and category of its whole
    // row.
    return c.json({
      filters: { scheme_code: scheme.scheme_code },
      data: largestFirst(matched, (death) => `${scope(death)} ${death.category}`)
        .flatMap((category) => largestFirst(category, ({ field }) => field))
        .map((group) => ({
          ...scopeOf(group[0]),
          bucket_category: group[0].category,
          bucket_subcategory: group[0].subcategory,
          bucket_field: group[0].field,
          ...bySex(group),
          coded_count: group.length,
        })),
      summary: {
        matched_total: matched.length,
        scheme_used: scheme.scheme_name,
        age_filters: [{ key: 'all', label: 'All ages' }, ...ages.map(({ key, label }) => ({ key, label }))],
        top_causes: topCauses(matched),
        top_causes_by_age: perAge(topCauses),
        first_level_counts: mainGroups(matched),
        first_level_counts_by_age: perAge(mainGroups),
        age_sex_distribution: ages.map(({ label, group }) => ({
          age_band: label,
          ...bySex(group),
          total_count: group.length,
          total_percent: shareOf(group, matched).percent,
        })),
        unmatched_by_age_scope: largestFirst(unmatched, scope).map((group) => ({
          ...scopeOf(group[0]),
          unmatched_count: group.length,
        })),
        unmatched_icd_breakdown: largestFirst(unmatched, (death) => `${scope(death)} ${death.cause?.code}`).map(
          (group) => ({
            age_scope: scope(group[0]),
            category: `${group[0].project.coding.icd_classification === 'icd11' ? 'icd11_' : ''}not_included_in_scheme`,
            icd_code: group[0].cause?.code,
            unmatched_count: group.length,
          }),
        ),
      },
    });
  });

  // One line per death, without totals. Unmatched deaths are included, with their ICD code but no
  // category or cause.
  app.get(`${api}/export.csv`, (c) => {
    const lines = codedDeaths(c, practice).deaths.map((death) => ({
      va_sid: death.row.va_sid,
      ...deceased(death),
      icd_code: death.cause?.code,
      category: death.category,
      subcategory: death.subcategory,
      cause: death.field,
    }));
    return csvReply(c, 'tamsel-causes.csv', ...asTable(lines));
  });
};
