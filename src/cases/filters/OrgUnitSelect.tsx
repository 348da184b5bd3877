/*
 * Offers organisation units in a searchable list, each with its name and, where known, the units
 * above it. Choices are either given by the caller or derived from the units, then looked up in
 * the unit chains, sorted level by level and passed to the general select.
 */
import { useMemo } from 'react';
import { Select, type SelectOption } from '../../kit/Select';
import { t } from '../../language/i18n';
import { joined } from '../../lib/joined';
import { isInternalPlaceholderUnit, orgUnitChains } from '../../server/orgUnits';
import type { AreaUnit } from './areaFilter';

export interface OrgUnitChoice {
  value: string;
  org_unit_id: string;
  /** Tells two choices of the same unit apart. */
  suffix?: string | undefined;
}

export interface OrgUnitSelectProps {
  label?: string | undefined;
  placeholder?: string | undefined;
  searchLabel?: string | undefined;
  units: readonly AreaUnit[];
  /** Without them, every unit that can be chosen is offered under its id. */
  choices?: readonly OrgUnitChoice[] | undefined;
  /**
   * The value of a choice, which is the unit's id only when the choices are derived from the
   * units.
   */
  value: string;
  onChange: (value: string) => void;
  testID?: string | undefined;
}

/**
 * A missing flag counts as yes: only an explicit false leaves a unit out.
 */
const choosable = (units: readonly AreaUnit[]): OrgUnitChoice[] =>
  units
    .filter((unit) => unit.selectable !== false && unit.is_active !== false)
    .filter((unit) => !isInternalPlaceholderUnit(unit.unit_name))
    .map(({ org_unit_id }) => ({ value: org_unit_id, org_unit_id }));

/** Name by name: a collation ignores the separators of a sort key, which would put "A-b" after "Aa". */
function compareNames([one, ...ones]: string[], [other, ...others]: string[]): number {
  // When one list runs out, the shorter comes first: ["A"] against ["A", "B"] ends as 0 - 1 = -1,
  // so a unit precedes those below it. Two lists that end together give 0.
  if (one === undefined || other === undefined) return Number(one !== undefined) - Number(other !== undefined);
  return one.localeCompare(other) || compareNames(ones, others);
}

function orgUnitOptions(units: readonly AreaUnit[], choices: readonly OrgUnitChoice[] = choosable(units)) {
  const chains = orgUnitChains(units);
  return choices
    .map(({ value, org_unit_id, suffix = '' }) => {
      // A choice whose unit is unknown is still offered, named and sorted by its id. The order
      // matters here, as the default of sortKey reads name.
      const { name = org_unit_id, trail, sortKey = name } = chains.get(org_unit_id) ?? {};
      const detail = joined([trail, suffix]) || undefined;
      return { option: { value, label: name, detail } satisfies SelectOption, names: sortKey.split('\u0001'), suffix };
    })
    .sort((one, other) => compareNames(one.names, other.names) || one.suffix.localeCompare(other.suffix))
    .map(({ option }) => option);
}

export function OrgUnitSelect({
  label = t('chooseUnit'),
  placeholder = t('chooseUnit'),
  searchLabel = t('filterUnitSearch'),
  units,
  choices,
  ...select
}: OrgUnitSelectProps) {
  // Choices built anew on each render defeat this memo, so callers should pass a stable array.
  const options = useMemo(() => orgUnitOptions(units, choices), [units, choices]);
  return (
    <Select
      {...select}
      searchable
      label={label}
      placeholder={placeholder}
      searchLabel={searchLabel}
      options={options}
    />
  );
}
