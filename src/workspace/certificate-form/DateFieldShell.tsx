/** Everything of a date field but the editor of full dates, which differs between phone and browser. */
import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import {
  convertPrecision,
  isFullIso,
  PRECISIONS,
  type Precision,
  precisionOf,
  SHORT_MONTHS,
} from '../../coding/icd11/datePrecision';
import { FieldError, FieldHint, gap, Input } from '../../kit/desk/formKit';
import { MenuSelect } from '../../kit/desk/MenuSelect';
import { useEntryError } from './entryErrors';

interface ValueProps {
  label: string;
  /** "YYYY-MM-DD", "YYYY-MM", "YYYY" or empty. */
  value: string;
  onChange: (value: string) => void;
}

/**
 * The shell calls this as a plain function inside its own render, and not on every path. An
 * implementation must therefore return an element and call no hooks itself.
 */
type Editor = (value: string, onChange: (value: string) => void) => ReactNode;

export interface DateFieldShellProps extends ValueProps {
  /** Lets the user choose a month or a year instead of a day. */
  precision?: boolean | undefined;
  date: Editor;
  month?: Editor | undefined;
  year?: Editor | undefined;
}

export interface DateFieldProps extends Omit<DateFieldShellProps, 'date'> {
  /** With `timeZone`, the day on which the calendar opens when there is no date yet. */
  now?: Date | undefined;
  timeZone?: string | undefined;
}

/**
 * Without `precision` the field takes full dates: `date` edits a full or empty value and
 * `PartialDate` anything else. With it, a menu picks the precision, and the editor below follows
 * `chosen` rather than the value, since an empty value can't tell which editor is wanted.
 */
export function DateFieldShell({ precision, date, month, year, ...field }: DateFieldShellProps) {
  const { label, value, onChange } = field;
  // An empty value has no precision of its own and leaves the selection as it is.
  const own = precisionOf(value);
  const [chosen, setChosen] = useState<Precision>(own ?? 'date');
  // Setting state during render makes React render again at once, before the old selection is
  // painted. The comparison ends the loop. If the owner refuses a conversion and keeps
  // "1890-04-17", this line also puts the menu back to the day.
  if (own && own !== chosen) setChosen(own);

  // The key remounts `PartialDate` when another value is stored, which drops text typed over the
  // former one. This return must stay below the hooks above.
  if (!precision)
    return value === '' || own === 'date' ? date(value, onChange) : <PartialDate key={value} {...field} />;

  // A conversion that changes nothing, or picking the year already stored, isn't reported as an
  // edit.
  const report = (next: string) => next !== value && onChange(next);
  const chosenLabel = PRECISIONS.find((option) => option.value === chosen)?.label ?? '';
  return (
    <View style={sheet.row}>
      <MenuSelect
        triggerLabel={`${label} precision`}
        valueText={chosenLabel}
        accessibilityValue={{ text: chosenLabel }}
        selected={chosen}
        options={PRECISIONS.map((option) => ({ ...option, accessibilityLabel: `${label} precision: ${option.label}` }))}
        onSelect={(next) => {
          if (next === chosen) return;
          // The choice has to be held in state because the conversion can leave nothing to derive
          // it from: going from "1890" to a month reports the empty text, and the month editor
          // must still appear.
          setChosen(next as Precision);
          report(convertPrecision(value, next as Precision));
        }}
      />
      <View style={sheet.editor}>
        {chosen === 'date' && date(value, onChange)}
        {chosen === 'month' && (month?.(value, onChange) ?? <MonthYearFallback {...field} />)}
        {chosen === 'year' &&
          (year?.(value, onChange) ?? <YearSelect grow trigger={label} value={value} onSelect={report} />)}
      </View>
    </View>
  );
}

/** A stored partial date where only a full one may stand. */
function PartialDate({ label, value, onChange }: ValueProps) {
  // Undefined until the first keystroke; until then the input shows the stored value.
  const [typed, setTyped] = useState<string>();
  const acceptable = (text: string) => text === '' || isFullIso(text);
  // With "2019-06" stored, "2019-06-3" is an error and isn't reported. Typing back to "2019-06"
  // clears the error, and "2019-06-30" is passed on, after which the shell swaps this input for
  // the full editor.
  const error = typed === undefined || typed === value || acceptable(typed) ? '' : 'Enter a full date as YYYY-MM-DD.';
  useEntryError(label, error);
  return (
    <View style={{ gap: gap.xs }}>
      <Input
        accessibilityLabel={label}
        placeholder="YYYY-MM-DD"
        value={typed ?? value}
        onChangeText={(text) => {
          setTyped(text);
          if (acceptable(text)) onChange(text);
        }}
        maxLength={10}
        invalid={error !== ''}
      />
      <FieldHint>Stored as a partial date. Enter a full date to replace it.</FieldHint>
      {error ? <FieldError>{error}</FieldError> : null}
    </View>
  );
}

const YEARS_BACK = 120;

interface YearSelectProps {
  trigger: string;
  value: string;
  onSelect: (year: string) => void;
  grow?: boolean | undefined;
}

export function YearSelect({ trigger, value, onSelect, grow }: YearSelectProps) {
  const thisYear = new Date().getFullYear();
  const years = Array.from({ length: YEARS_BACK + 1 }, (_, back) => String(thisYear - back));
  // A stored year outside the list, such as "1890" or one in the future, goes in front, so that
  // the menu can still show it as selected.
  if (precisionOf(value) === 'year' && !years.includes(value)) years.unshift(value);
  return (
    <MenuSelect
      triggerLabel={trigger}
      valueText={value || 'Year'}
      accessibilityValue={{ text: value || 'Not set' }}
      selected={value}
      options={years.map((year) => ({ value: year, label: year, accessibilityLabel: `${trigger}: ${year}` }))}
      onSelect={onSelect}
      style={grow && sheet.grow}
    />
  );
}

/**
 * "2019-06" gives year "2019" and month "06". Any value of another precision gives two empty
 * parts. `value` is kept beside them to recognise later what the owner hands back.
 */
function partsOf(value: string) {
  const [year = '', month = ''] = precisionOf(value) === 'month' ? value.split('-') : [];
  return { value, year, month };
}

/** A month without a year reports the empty text, and stays shown when that comes back. */
export function MonthYearFallback({ label, value, onChange }: ValueProps) {
  const [held, setHeld] = useState(() => partsOf(value));
  // `held.value` is what was last reported or received, so only a value from elsewhere overwrites
  // the parts. After "Feb" alone both are empty, and the month stays.
  if (value !== held.value) setHeld(partsOf(value));
  const isHalf = Boolean(held.year) !== Boolean(held.month);
  useEntryError(label, isHalf ? 'Choose both month and year, or "Year" in place of "Year-Month".' : '');

  function choose(year: string, month: string) {
    const next = year && month ? `${year}-${month}` : '';
    // `next` must be stored with the parts. With the former value left in `held`, the owner's
    // answer would look foreign and the parts would be rebuilt from it.
    setHeld({ value: next, year, month });
    onChange(next);
  }

  return (
    <View style={sheet.pair}>
      <MenuSelect
        triggerLabel={`${label} month`}
        valueText={SHORT_MONTHS[Number(held.month) - 1] ?? 'Mon'}
        selected={held.month}
        options={SHORT_MONTHS.map((name, at) => ({
          value: String(at + 1).padStart(2, '0'),
          label: name,
          accessibilityLabel: `${label} month: ${name}`,
        }))}
        onSelect={(month) => choose(held.year, month)}
        style={sheet.grow}
      />
      <YearSelect grow trigger={`${label} year`} value={held.year} onSelect={(year) => choose(year, held.month)} />
    </View>
  );
}

const sheet = StyleSheet.create({
  row: { flexDirection: 'row', flexWrap: 'wrap', gap: gap.sm },
  pair: { flexDirection: 'row', gap: gap.sm },
  // It shrinks to the row for the sake of a long message below the field.
  editor: { flexGrow: 1, flexShrink: 1, minWidth: 140 },
  grow: { flexGrow: 1 },
});
