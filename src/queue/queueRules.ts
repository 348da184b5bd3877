// What the queue makes of its counts and rows.
import type { CoderAvailableCase, CoderHistoryCase, QueueCase } from '../coding/contracts/queue';
import type { JsonObject } from '../lib/guards';
import { isInternalPlaceholderUnit } from '../server/orgUnits';

export const QUEUE_PAGE_SIZE = 50;
export const QUEUE_MAX_OFFSET = 1_000_000;

export type QueueMode = 'coding' | 'reviewing';
export type TrainingQueue = 'standard' | 'own';

export interface QueuePosition {
  /** None: all projects. */
  projectId: string | undefined;
  showHistory: boolean;
  offset: number;
}

/** A row of any of the four lists. */
export type QueueRow = Omit<CoderAvailableCase, 'va_data_collector'> & Partial<CoderHistoryCase & QueueCase>;

export interface Modes {
  pick: boolean;
  random: boolean;
}

export const countIn = (stats: JsonObject | undefined, name: string): number | undefined =>
  typeof stats?.[name] === 'number' ? stats[name] : undefined;

export const codingStatsOf = (stats: JsonObject | undefined): JsonObject | undefined =>
  stats && 'random_ready' in stats ? stats : undefined;

export const modesOf = (stats: JsonObject): Modes => ({
  pick: stats.has_pick_mode === true,
  random: stats.has_random_mode === true,
});

/** The available tab would have nothing to offer that the history tab lacks. */
export function prefersHistory(stats: JsonObject): boolean {
  const { pick, random } = modesOf(stats);
  return pick ? stats.pick_ready === 0 && random && (countIn(stats, 'random_ready') ?? 0) > 0 : !random;
}

export const hasCasesToPick = (stats: JsonObject): boolean =>
  modesOf(stats).pick && (countIn(stats, 'pick_ready') ?? 1) > 0;

export function availabilityText(stats: JsonObject | undefined, modes: Modes): string {
  const [random, pick] = [countIn(stats, 'random_ready'), countIn(stats, 'pick_ready')];
  if (random === undefined && pick === undefined) return 'Availability is loading.';
  if (modes.pick && modes.random && random !== undefined && pick !== undefined) {
    return `${random} random · ${pick} to pick`;
  }
  return `${(modes.random ? random : pick) ?? 0} ready`;
}

export type Tile = [label: string, count: number | undefined];

export const codingTiles = (stats: JsonObject, modes: Modes): Tile[] => [
  ['Random pool', modes.random ? countIn(stats, 'random_ready') : undefined],
  ['Ready to pick', modes.pick ? countIn(stats, 'pick_ready') : undefined],
  ['Coded', countIn(stats, 'completed')],
  ['Not codeable', countIn(stats, 'not_codeable') || undefined],
];

export const reviewingTiles = (stats: JsonObject): Tile[] => [
  ['Available to review', countIn(stats, 'available') ?? 0],
  ['Reviewed', countIn(stats, 'completed') ?? 0],
  ['In scope', countIn(stats, 'in_scope')],
];

export function noCodingCasesText({ showHistory }: QueuePosition, modes: Modes): string {
  if (showHistory) return 'No coded cases yet.';
  return modes.pick ? 'No cases to pick right now.' : 'No available cases on this page.';
}

export function noReviewCasesText({ showHistory, offset, projectId }: QueuePosition, stats: JsonObject | undefined) {
  const where = projectId ? 'in this project' : 'in your projects';
  if (showHistory) return 'No reviewed cases yet.';
  if (offset > 0) return 'No more cases to review.';
  if (stats?.in_scope === 0) return `No cases ${where} yet.`;
  if (stats?.available === 0) return `Nothing to review ${where} yet: cases appear here after a coder finalises them.`;
  return 'No cases to review right now.';
}

/** The first area of the page. */
export const WITHIN_AREA = '__within_area__';

export interface QueueFilters {
  text: string;
  sex: 'all' | 'female' | 'male';
  area: string | undefined;
  recodeableOnly: boolean;
}
export const NO_FILTERS: QueueFilters = { text: '', sex: 'all', area: undefined, recodeableOnly: false };

export const hasFilters = ({ text, sex, area, recodeableOnly }: QueueFilters): boolean =>
  text.trim() !== '' || sex !== 'all' || area !== undefined || recodeableOnly;

export const areasOf = (rows: readonly QueueRow[]): string[] =>
  [...new Set(rows.map((row) => row.site_id))].filter((area) => !isInternalPlaceholderUnit(area));

const SEARCHED = [
  'va_uniqueid_masked',
  'deceased_name',
  'va_form_id',
  'project_id',
  'site_id',
  'va_submission_date',
  'va_data_collector',
  'va_code_status',
  'va_narration_language',
] as const;

export function matchesQueueFilters(row: QueueRow, filters: QueueFilters, areas: readonly string[]): boolean {
  const area = filters.area === WITHIN_AREA ? areas[0] : filters.area;
  if (area !== undefined && row.site_id !== area) return false;
  const sex = row.va_deceased_gender?.trim().toLowerCase();
  if (filters.sex !== 'all' && sex !== filters.sex && sex !== filters.sex[0]) return false;
  if (filters.recodeableOnly && !row.recodeable) return false;
  const searched = SEARCHED.flatMap((field) => row[field] || []).join(' ');
  return searched.toLowerCase().includes(filters.text.trim().toLowerCase());
}
