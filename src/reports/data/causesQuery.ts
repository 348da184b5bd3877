/** The causes tab's view as the page's address holds it, and the shapes in which it shows a reply. */
import type { RouteParams } from '../../shell/navigation';
import { paramText } from './dataQuery';
import type {
  AgeScope,
  AgeSexRow,
  CodAggregates,
  CodBucketRow,
  CodSummary,
  DroppedCause,
  SexCounts,
} from './dataRequests';

/**
 * CausesQuery takes its keys from this list, so a key added here doesn't compile until
 * parseCausesQuery fills it. causesPatch goes through the list as well.
 */
export const CAUSES_KEYS = [
  'scheme_code',
  'project',
  'site',
  'form_id',
  'gender',
  'date_from',
  'date_to',
  'age',
] as const;
/** An empty value is no choice. */
export type CausesQuery = Record<(typeof CAUSES_KEYS)[number], string>;

export const CAUSES_ERROR_CODES = ['invalid_date', 'unknown_scheme', 'no_active_scheme'];
/**
 * Stands for no particular age: ageKey falls back to it, and forAge then takes the overall list.
 */
export const ALL_AGES = 'all';

/**
 * The whole text has to fit, or it counts as no choice: 'north-1' passes, while 'north,south'
 * becomes '' because of the comma.
 */
const identifier = (text: string) => (/^[\w.-]{1,64}$/.test(text) ? text : '');
/** The server judges the date. */
const looseDate = (text: string) => (/^[\w./-]{1,20}$/.test(text) ? text : '');

/** The overview reads five of these keys too, by other rules: its lists of projects or sites are no choice here. */
export function parseCausesQuery(params: RouteParams): CausesQuery {
  const text = (name: string) => paramText(params, name);
  // A long gender is cut to 40 characters before the check, whereas another identifier beyond 64
  // is dropped. The age is merely cut, because ageKey later compares it with the ages on offer.
  return {
    scheme_code: identifier(text('scheme_code')),
    project: identifier(text('project')),
    site: identifier(text('site')),
    form_id: identifier(text('form_id')),
    gender: identifier(text('gender').slice(0, 40)),
    date_from: looseDate(text('date_from')),
    date_to: looseDate(text('date_to')),
    age: text('age').slice(0, 60),
  };
}

/** Only what differs from `before`: the overview's lists of projects or sites, which are no choice here, must stay. */
export function causesPatch(query: CausesQuery, before?: CausesQuery): Record<string, string | undefined> {
  // Without `before` every key counts as changed, which gives a patch of the full query.
  const isChanged = (key: keyof CausesQuery) => query[key] !== before?.[key];
  // Sites belong to their project.
  const keys = CAUSES_KEYS.filter((key) => isChanged(key) || (key === 'site' && isChanged('project')));
  // An empty choice stays in the patch as undefined, which differs from a key left out as
  // unchanged. If the project goes from p1 to p2 and the site is '' both times, the result is {
  // project: 'p2', site: undefined }, so a list of sites in the address, read as '' here, is
  // covered too.
  return Object.fromEntries(keys.map((key) => [key, query[key] || undefined]));
}

/**
 * The API's names differ from the address for project and site. The age isn't sent: topCausesFor
 * and groupsFor pick it from the reply.
 */
export function causesApiParams(query: CausesQuery): Record<string, string> {
  const { scheme_code, project, site, form_id, gender, date_from, date_to } = query;
  const params = { scheme_code, project_id: project, site_id: site, form_id, gender, date_from, date_to };
  return Object.fromEntries(Object.entries(params).filter(([, value]) => value));
}

// The age choice

export const ageKey = (age: string, ageFilters: readonly { key: string }[] = []): string =>
  ageFilters.some(({ key }) => key === age) ? age : ALL_AGES;

/**
 * An age without a list of its own gets the overall one, but an empty list for that age is kept,
 * since `??` passes over null and undefined alone.
 */
const forAge = <Entry>(key: string, byAge: Record<string, Entry[]> | undefined, all: Entry[] | undefined): Entry[] =>
  (key === ALL_AGES ? undefined : byAge?.[key]) ?? all ?? [];

export const topCausesFor = (summary: CodSummary, key: string) =>
  forAge(key, summary.top_causes_by_age, summary.top_causes);

export const groupsFor = (summary: CodSummary, key: string) =>
  forAge(key, summary.first_level_counts_by_age, summary.first_level_counts);

// The tables

export type Deaths = Record<'male' | 'female' | 'unknown' | 'total', number>;

/**
 * A function and not a constant, because `add` changes the object it is given; a shared one would
 * carry sums from one node to the next.
 */
const noDeaths = (): Deaths => ({ male: 0, female: 0, unknown: 0, total: 0 });

/**
 * Changes `sums` in place and returns it. The total is passed separately because the rows name it
 * differently, total_count or coded_count, and it isn't worked out from the sexes.
 */
function add<Sums extends Deaths>(sums: Sums, row: SexCounts, total: number | undefined): Sums {
  sums.male += row.male_count ?? 0;
  sums.female += row.female_count ?? 0;
  sums.unknown += row.unknown_count ?? 0;
  sums.total += total ?? 0;
  return sums;
}

export const ageSexTotals = (rows: readonly AgeSexRow[]): Deaths =>
  rows.reduce((sums, row) => add(sums, row, row.total_count), noDeaths());

/**
 * The counts of a node include everything below it, so adding up nodes of different levels would
 * count deaths twice.
 */
export interface CauseNode extends Deaths {
  key: string;
  label: string;
  /** Category, subcategory, reporting category. */
  level: 0 | 1 | 2;
  children: CauseNode[];
}

const labelOf = (text: string | null | undefined) => text?.trim() || 'Unknown';

/** In the order of the rows; nothing is sorted. */
export function buildTree(rows: readonly CodBucketRow[]): CauseNode[] {
  const tree: CauseNode[] = [];
  for (const row of rows) {
    // Finds or creates the node among `siblings` and adds the row's counts to it. A row is thus
    // counted once on each level it has.
    const countIn = (siblings: CauseNode[], level: CauseNode['level'], label: string, key: string) => {
      // Level 2 isn't searched, so every row gets its own entry even if a label repeats. The level
      // is compared because a category can hold subcategories and direct entries side by side.
      let node = level < 2 && siblings.find((sibling) => sibling.level === level && sibling.label === label);
      if (!node) {
        node = { key, label, level, children: [], ...noDeaths() };
        siblings.push(node);
      }
      return add(node, row, row.coded_count);
    };
    const category = labelOf(row.bucket_category);
    // A row with A, B and C and a count of 3 adds 3 to the nodes 'A', 'A/B' and 'A/B/0'. Without a
    // subcategory, C hangs directly below A as 'A/0'.
    let parent = countIn(tree, 0, category, category);
    if (row.bucket_subcategory) {
      const label = labelOf(row.bucket_subcategory);
      parent = countIn(parent.children, 1, label, `${category}/${label}`);
    }
    // The number of children is read before the new one is pushed, so entries under the same
    // parent get different numbers.
    countIn(parent.children, 2, labelOf(row.bucket_field), `${parent.key}/${parent.children.length}`);
  }
  return tree;
}

export interface ScopeSection extends Deaths {
  key: string;
  label: string;
  tree: CauseNode[];
  /** Coded deaths that match no reporting category; `dropped` says why. */
  unmatched: number;
  dropped: DroppedCause[];
}

/**
 * Gathers entries whose scope is null, absent or empty under one key. A scope of 0 is kept, as it
 * becomes the text '0' first.
 */
const NO_SCOPE = '__none__';
const scopeKey = ({ age_scope }: AgeScope) => String(age_scope ?? '') || NO_SCOPE;

export function scopeSections({ data, summary }: CodAggregates): ScopeSection[] {
  const unmatched = summary?.unmatched_by_age_scope ?? [];
  // The first entry of a scope settles its label and order. The counted rows come before the
  // unmatched ones, which therefore just add scopes that have no rows.
  const scopes = new Map<string, { key: string; label: string; order: number }>();
  for (const entry of [...(data ?? []), ...unmatched]) {
    const key = scopeKey(entry);
    if (scopes.has(key)) continue;
    const label = entry.age_scope_label || (key === NO_SCOPE ? 'All ages' : key);
    // A missing, zero or unreadable order becomes 999, which puts the scope behind those with
    // smaller numbers.
    scopes.set(key, { key, label, order: Number(entry.age_scope_sort_order) || 999 });
  }
  // The section without a scope comes first, then the order decides, then the label. Orders 2 and
  // 1 give 2 - 1 = 1, so the second goes ahead.
  return [...scopes.values()]
    .sort(
      (a, b) =>
        Number(b.key === NO_SCOPE) - Number(a.key === NO_SCOPE) || a.order - b.order || a.label.localeCompare(b.label),
    )
    .map(({ key, label }) => {
      // Uses the same scopeKey as the map above, so that an entry lands in the section that was
      // made for it.
      const inScope = <Entry extends AgeScope>(entries: Entry[] | undefined) =>
        (entries ?? []).filter((entry) => scopeKey(entry) === key);
      const rows = inScope(data);
      // A scope known just from unmatched deaths gets an empty tree and a total of 0. If several
      // unmatched counts share a scope, the last one is taken and they are not added up; with none
      // it is 0.
      return {
        key,
        label,
        ...rows.reduce((sums, row) => add(sums, row, row.coded_count), noDeaths()),
        tree: buildTree(rows),
        unmatched: inScope(unmatched).at(-1)?.unmatched_count ?? 0,
        dropped: inScope(summary?.unmatched_icd_breakdown),
      };
    });
}
