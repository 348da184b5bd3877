import { useState } from 'react';
import { Text } from 'react-native';
import { Button, TextField } from '../kit/phone/phoneControls';
import { Row, useUiStyles } from '../kit/phone/ui';
import { areasOf, hasFilters, matchesQueueFilters, NO_FILTERS, type QueueFilters, WITHIN_AREA } from './queueRules';
import type { Queue } from './useQueue';

/** The filters narrow the page in hand; another page starts without them. */
export function useQueueFilters({ position, mode, cachedAt, rows = [] }: Queue) {
  const fresh = { position, mode, cachedAt, filters: NO_FILTERS };
  const [kept, setKept] = useState(fresh);
  const isSamePage = kept.position === position && kept.mode === mode && kept.cachedAt === cachedAt;
  const { filters } = isSamePage ? kept : fresh;
  const areas = areasOf(rows);
  return {
    filters,
    areas,
    rows,
    passing: rows.filter((row) => matchesQueueFilters(row, filters, areas)),
    offersRecodeable: mode === 'coding' && rows.some((row) => row.recodeable),
    change: (change: Partial<QueueFilters>) => setKept({ ...fresh, filters: { ...filters, ...change } }),
  };
}

const SEXES = [
  ['all', 'All sexes'],
  ['female', 'Female'],
  ['male', 'Male'],
] as const;

const Chip = ({ label, name, isOn, onPress }: { label: string; name: string; isOn: boolean; onPress: () => void }) => (
  <Button
    size="sm"
    kind={isOn ? 'primary' : 'secondary'}
    label={label}
    accessibilityLabel={name}
    pressed={isOn}
    onPress={onPress}
  />
);

export function QueueFilterBox(props: ReturnType<typeof useQueueFilters>) {
  const { filters, areas, rows, passing, offersRecodeable, change } = props;
  const styles = useUiStyles();
  const offersSex = rows.some((row) => row.va_deceased_gender);
  const areaChip = (area: string | undefined, label: string) => (
    <Chip
      key={area ?? ''}
      label={label}
      name={`Filter area: ${label}`}
      isOn={filters.area === area}
      onPress={() => change({ area: filters.area === area ? undefined : area })}
    />
  );
  return (
    <>
      <TextField
        onCard
        accessibilityLabel="Filter cases"
        placeholder="Filter by ID, area, interviewer, or form..."
        autoCapitalize="none"
        autoCorrect={false}
        value={filters.text}
        onChangeText={(text) => change({ text })}
      />
      {(offersSex || offersRecodeable) && (
        <Row>
          {offersSex &&
            SEXES.map(([sex, label]) => (
              <Chip
                key={sex}
                label={label}
                name={`Filter sex: ${label}`}
                isOn={filters.sex === sex}
                onPress={() => change({ sex })}
              />
            ))}
          {offersRecodeable && (
            <Chip
              label="Recodeable only"
              name="Filter recodeable only"
              isOn={filters.recodeableOnly}
              onPress={() => change({ recodeableOnly: !filters.recodeableOnly })}
            />
          )}
        </Row>
      )}
      {areas.length > 1 && (
        <Row>
          {areaChip(WITHIN_AREA, 'Within Area')}
          {areaChip(undefined, 'All')}
          {areas.map((area) => areaChip(area, area))}
        </Row>
      )}
      {hasFilters(filters) && (
        <Row>
          <Text accessibilityLiveRegion="polite" style={styles.muted}>
            {`Showing ${passing.length} of ${rows.length} cases`}
          </Text>
          <Button size="sm" variant="ghost" label="Clear filters" onPress={() => change(NO_FILTERS)} />
        </Row>
      )}
    </>
  );
}
