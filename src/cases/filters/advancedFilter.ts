/** The filter by dates, sex and age that case lists apply to the rows they have loaded. */
import { t } from '../../language/i18n';
import { localIsoDay, parseTime } from '../../lib/dates';

export const EMPTY_ADVANCED = {
  dodFrom: '',
  dodTo: '',
  reportedFrom: '',
  reportedTo: '',
  sex: '',
  ageBand: '',
  ageMin: '',
  ageMax: '',
};

/** An empty field is not used; nor is one that holds no day or no age. */
export type AdvancedFilter = Readonly<typeof EMPTY_ADVANCED>;

export interface FilterableRow {
  date_of_death?: string | null | undefined;
  created_at?: string | null | undefined;
  deceased_sex?: string | null | undefined;
  age_years?: number | null | undefined;
}

export interface AdvancedChip {
  key: 'dod' | 'reported' | 'sex' | 'ageBand' | 'ageRange';
  label: string;
  /** Merged over the filter, it removes this chip. */
  clear: Partial<AdvancedFilter>;
}

export const AGE_BANDS = [
  { key: 'lt1', min: 0, max: 0 },
  { key: '1-14', min: 1, max: 14 },
  { key: '15-49', min: 15, max: 49 },
  { key: '50-69', min: 50, max: 69 },
  { key: '70+', min: 70, max: Infinity },
] as const;

/** As the value of an area filter: the user's own field areas. */
export const WITHIN_AREA = '__within_area__';

const DAY_PATTERN = /^\d{4}-\d{2}-\d{2}$/;

const dayOf = (text: string) => (DAY_PATTERN.test(text) ? text : undefined);
const ageOf = (text: string) => (/^\d{1,3}$/.test(text.trim()) ? Number(text) : undefined);

/** A bare day is the same in every time zone; a timestamp counts by its local day. */
function localDayOf(value: string | null | undefined): string | undefined {
  if (value && DAY_PATTERN.test(value)) return value;
  const time = parseTime(value);
  return Number.isNaN(time) ? undefined : localIsoDay(new Date(time));
}

/** Today counts as the first of the days, and any later day is within them. */
export function withinLastDays(value: string | null | undefined, days: number, now: Date = new Date()): boolean {
  const day = localDayOf(value);
  const first = new Date(now.getFullYear(), now.getMonth(), now.getDate() - (days - 1));
  return day !== undefined && day >= localIsoDay(first);
}

function inDayRange(day: string | null | undefined, fromText: string, toText: string): boolean {
  const [from, to] = [dayOf(fromText), dayOf(toText)];
  if (!day) return !from && !to;
  return (!from || day >= from) && (!to || day <= to);
}

function hasSex(row: FilterableRow, sex: string): boolean {
  const own = row.deceased_sex?.toLowerCase();
  return !sex || sex === (own === 'male' || own === 'female' ? own : 'other');
}

function inAgeRange({ age_years: age }: FilterableRow, filter: AdvancedFilter): boolean {
  const band = AGE_BANDS.find(({ key }) => key === filter.ageBand);
  const [min, max] = [ageOf(filter.ageMin), ageOf(filter.ageMax)];
  if (!band && min === undefined && max === undefined) return true;
  if (typeof age !== 'number') return false;
  return age >= Math.max(band?.min ?? 0, min ?? 0) && age <= Math.min(band?.max ?? Infinity, max ?? Infinity);
}

/** A row that lacks what a criterion in use asks about does not match. */
export const matchesAdvanced = (row: FilterableRow, filter: AdvancedFilter): boolean =>
  inDayRange(row.date_of_death, filter.dodFrom, filter.dodTo) &&
  inDayRange(localDayOf(row.created_at), filter.reportedFrom, filter.reportedTo) &&
  hasSex(row, filter.sex) &&
  inAgeRange(row, filter);

export const ageBandLabel = (key: string): string => (key === 'lt1' ? t('ageUnder1') : key);

export const sexFilterLabel = (sex: string): string =>
  t(sex === 'male' ? 'sexMale' : sex === 'female' ? 'sexFemale' : 'sexOtherUnknown');

const rangeText = (from: string | number | undefined, to: string | number | undefined) =>
  from === undefined && to === undefined ? '' : `${from ?? '…'} – ${to ?? '…'}`;

export function appliedAdvancedChips(filter: AdvancedFilter, reportedLabel: string): AdvancedChip[] {
  const { dodFrom, dodTo, reportedFrom, reportedTo, sex, ageBand, ageMin, ageMax } = filter;
  const chip = (key: AdvancedChip['key'], name: string, value: string, clear: AdvancedChip['clear']) =>
    value ? [{ key, label: `${name}: ${value}`, clear }] : [];
  const reported = rangeText(dayOf(reportedFrom), dayOf(reportedTo));
  return [
    ...chip('dod', t('filterDateOfDeath'), rangeText(dayOf(dodFrom), dayOf(dodTo)), { dodFrom: '', dodTo: '' }),
    ...chip('reported', reportedLabel, reported, { reportedFrom: '', reportedTo: '' }),
    ...chip('sex', t('filterSex'), sex && sexFilterLabel(sex), { sex: '' }),
    ...chip('ageBand', t('filterAge'), ageBandLabel(ageBand), { ageBand: '' }),
    ...chip('ageRange', t('filterAge'), rangeText(ageOf(ageMin), ageOf(ageMax)), { ageMin: '', ageMax: '' }),
  ];
}

/** Whether the search text, in any case, is in the row's texts. */
export const matchesSearchText = (search: string, texts: readonly (string | null | undefined)[]): boolean =>
  texts.filter(Boolean).join(' ').toLowerCase().includes(search.trim().toLowerCase());
