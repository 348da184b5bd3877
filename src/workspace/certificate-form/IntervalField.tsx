/*
 * Edits a stored interval as a number and a unit, and keeps what was typed even while it can't be
 * stored. `entryOf` turns the stored text into an entry; each keystroke or unit choice goes
 * through `enter`, which serializes both parts together and reports the result when there is no
 * error. The entry also remembers the stored text it belongs to, which lets the component tell its
 * own change coming back from a new value set elsewhere. An error stays in the entry and is
 * announced through `useEntryError`.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { type ReportedAge, unitTooLarge } from '../../coding/icd11/certificateRules';
import { INTERVAL_UNITS, parseInterval, serializeInterval, UNKNOWN_UNIT } from '../../coding/icd11/interval';
import { Body, FieldError, FieldHint, gap, Input } from '../../kit/desk/formKit';
import { MenuSelect } from '../../kit/desk/MenuSelect';
import { useKeptState } from '../keptEntries';
import { useEntryError } from './entryErrors';

const UNITS = [...INTERVAL_UNITS, { value: UNKNOWN_UNIT, label: 'Unknown' }];

export interface IntervalFieldProps {
  /** The stored interval; empty for none. */
  raw: string;
  /** Called with acceptable intervals only. */
  onChange: (interval: string) => void;
  inputLabel: string;
  unitLabel: string;
  placeholder?: string | undefined;
  unitPlaceholder?: string | undefined;
  label?: string | undefined;
  /** Units that are longer than the age are dimmed. */
  age?: ReportedAge | undefined;
  /** Names what is half typed, which waits for a coder who looks through the answers; the label by default. */
  keepAs?: string | number | undefined;
}

/**
 * A text that the two inputs can't represent is marked unreadable, so that the field shows it in a
 * hint until the coder enters something.
 */
const entryOf = (stored: string) => {
  const { value, unit, representable } = parseInterval(stored);
  return { stored, number: value, unit, error: '', unreadable: !representable };
};

export function IntervalField(props: IntervalFieldProps) {
  const {
    raw,
    onChange,
    inputLabel,
    unitLabel,
    placeholder = 'Number',
    unitPlaceholder = 'Time unit',
    label,
    age,
    keepAs = inputLabel,
  } = props;
  const { value: entry, change } = useKeptState(`interval ${keepAs}`, entryOf(raw));
  // This starts from the entry, not from `raw`. A kept entry may belong to an older stored value,
  // and the check below then notices the difference on the first render.
  const [received, setReceived] = useState(entry.stored);
  if (raw !== received) {
    // Recording `raw` first ends the loop of renders that setting state here would otherwise
    // cause.
    setReceived(raw);
    // The owner hands back what it was just given; what the coder typed then stays as typed.
    if (raw !== entry.stored) change(() => entryOf(raw));
  }
  const { number, unit, error } = entry;

  useEntryError(inputLabel, error);

  // Both parts are passed in because either control changes one and must carry the other along.
  function enter(number: string, unit: string) {
    const { value, error } = serializeInterval(number, unit);
    // On an error `stored` keeps its former text, which still equals the owner's unchanged `raw`,
    // so the half-typed entry isn't replaced. On success it takes the new text before the owner
    // returns it.
    change(() => ({ stored: error ? entry.stored : value, number, unit, error, unreadable: false }));
    if (!error) onChange(value);
  }

  const unitText = UNITS.find(({ value }) => value === unit)?.label;
  return (
    <View style={{ gap: gap.xs }}>
      <View style={sheet.row}>
        {label ? <Body>{label}</Body> : null}
        <View style={sheet.pair}>
          <Input
            accessibilityLabel={inputLabel}
            placeholder={placeholder}
            value={number}
            onChangeText={(typed) => enter(typed, unit)}
            inputMode="decimal"
            maxLength={24}
            invalid={error !== ''}
            style={sheet.number}
          />
          <MenuSelect
            triggerLabel={unitLabel}
            valueText={unitText ?? unitPlaceholder}
            accessibilityValue={{ text: unitText ?? 'Not set' }}
            selected={unit}
            options={UNITS.map((option) => ({
              ...option,
              accessibilityLabel: `${unitLabel}: ${option.label}`,
              dimmed: unitTooLarge(option.value, age),
            }))}
            onSelect={(chosen) => enter(chosen === UNKNOWN_UNIT ? '' : number, chosen)}
            style={sheet.unit}
          />
        </View>
      </View>
      {entry.unreadable && <FieldHint>Existing value: {raw}</FieldHint>}
      {error ? <FieldError>{error}</FieldError> : null}
    </View>
  );
}

const sheet = StyleSheet.create({
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: gap.sm, rowGap: gap.xs },
  pair: { flexDirection: 'row', gap: gap.sm },
  number: { width: 104 },
  unit: { minWidth: 112 },
});
