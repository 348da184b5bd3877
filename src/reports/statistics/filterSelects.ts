/** The drop-down lists of the filter panel, besides the period. */
import { t } from '../../language/i18n';
import type { Option } from '../controls';
import type { AreaOption } from './areas';
import { isCaseTab, SOURCES, type StatsView } from './statsView';

export interface FilterSelect {
  key: string;
  label: string;
  options: readonly Option[];
  /** Empty while it filters nothing. */
  value: string;
  onChange: (value: string) => void;
}

/** A browser collapses ordinary spaces in an option. */
const INDENT = '\u00a0\u00a0';

export function filterSelects(
  view: StatsView,
  areas: readonly AreaOption[] | undefined,
  change: (changes: Partial<StatsView>) => void,
): FilterSelect[] {
  const selects: FilterSelect[] = [];
  if (areas) {
    selects.push({
      key: 'area',
      label: t('statsArea'),
      options: areas.map(({ value, kind, name, depth }) => ({
        value,
        label: kind === 'all' ? t('statsAllAreas') : INDENT.repeat(depth) + name,
      })),
      value: view.unit ?? view.site ?? '',
      onChange(value) {
        const kind = areas.find((option) => option.value === value)?.kind;
        change({ unit: kind === 'unit' ? value : null, site: kind === 'site' ? value : null });
      },
    });
  }
  if (view.tab === 'deaths') {
    selects.push({
      key: 'source',
      label: t('statsSource'),
      options: [
        { value: '', label: t('statsSourceAll') },
        { value: 'reported', label: t('statsSourceReported') },
        { value: 'direct', label: t('statsSourceDirect') },
      ],
      value: view.source ?? '',
      onChange: (value) => change({ source: SOURCES.find((source) => source === value) ?? null }),
    });
  }
  if (isCaseTab(view.tab)) {
    selects.push({
      key: 'overdue',
      label: t('statsOverdue'),
      options: [
        { value: '', label: t('statsOverdueAll') },
        { value: '1', label: t('statsOverdueOnly') },
      ],
      value: view.overdue ? '1' : '',
      onChange: (value) => change({ overdue: value === '1' }),
    });
  }
  return selects;
}
