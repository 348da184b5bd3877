/** The browser's own input for a day or a month, and a list for a year. */
import { type CSSProperties, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { type Precision, precisionOf } from '../../coding/icd11/datePrecision';
import { Chevron, font, gap, uiRadius, useUi } from '../../kit/desk/formKit';
import { Icon, icons } from '../../kit/icons';
import { Touchable } from '../../kit/Touchable';
import { useTheme } from '../../kit/theme/theme';
import { PAGE_FONT_FAMILY } from '../../kit/theme/webPalette';

/**
 * How far back the year list goes when there is no `min`. Both ends are included: with a current
 * year of 2024 and no limits it runs from 2024 to 1904, which is 121 entries.
 */
export const YEAR_SPAN = 120;
/**
 * Pseudo-elements and focus rules can't be written as inline styles, so the inputs carry this
 * class and the style element below refers to it.
 */
const CLASS = 'tamsel-date-control';
const BUTTON_WIDTH = 44;
/** No date, so that nothing is saved with it: the browser shows what is half typed, but gives an empty value. */
const HALF_TYPED = '-';

/**
 * `value` and what `onChange` reports are text in the form of `precision`, with '' for no date. A
 * caller must also be ready for `HALF_TYPED`, which is sent when the field is left with an
 * unfinished date.
 */
interface DateControlProps {
  precision: Precision;
  value: string;
  onChange(value: string): void;
  label: string;
  min?: string | undefined;
  max?: string | undefined;
  readOnly?: boolean | undefined;
  error?: boolean | undefined;
  /** The year list's empty option. */
  placeholder?: string | undefined;
  /**
   * Sets the current year for the list's default ends; today's date is used when it is absent.
   */
  now?: Date | undefined;
}

/**
 * Reads the four leading digits: '2019-05-02' gives 2019. A missing limit, or text that starts
 * otherwise, gives undefined, so that the caller's default applies.
 */
const yearOf = (date: string | undefined) => (date && /^\d{4}/.test(date) ? Number(date.slice(0, 4)) : undefined);

/** Newest first; a stored year outside the range comes last, so that it can be shown. */
function yearOptions({ value, min, max, now = new Date() }: Pick<DateControlProps, 'value' | 'min' | 'max' | 'now'>) {
  const last = yearOf(max) ?? now.getFullYear();
  const first = yearOf(min) ?? now.getFullYear() - YEAR_SPAN;
  // The `+ 1` includes both ends: 2024 down to 2020 is five entries. If `min` lies after `max`,
  // the negative length gives an empty array, not an error.
  const years = Array.from({ length: last - first + 1 }, (_, back) => String(last - back));
  return value && !years.includes(value) ? [...years, value] : years;
}

export function DateControl(props: DateControlProps) {
  const { precision, onChange, label, min, max, readOnly = false, error = false, placeholder = 'Year' } = props;
  const { t: colors, controlHeight } = useUi();
  const { mode, textScale } = useTheme();
  const input = useRef<HTMLInputElement>(null);
  // A browser without a month input shows a text box, where a value is incomplete while it is typed.
  const [typed, setTyped] = useState<string>();
  // A value of another precision is shown as empty, since the browser's input can't hold it: a
  // bare year does not fit a day input. The stored value itself is left alone until the user
  // changes something.
  const value = precisionOf(props.value) === precision ? props.value : '';

  const style: CSSProperties = {
    flex: 1,
    minWidth: 150,
    height: controlHeight,
    boxSizing: 'border-box',
    paddingInline: gap.md,
    border: `1px solid ${error ? colors.destructive : colors.input}`,
    borderRadius: uiRadius.md,
    background: colors.background,
    color: colors.foreground,
    font: `${font.title * textScale}px ${PAGE_FONT_FAMILY}`,
    colorScheme: mode,
    opacity: readOnly ? 0.5 : 1,
  };
  const shared = { className: CLASS, 'aria-label': label, 'aria-invalid': error };

  // Unfinished text stays in `typed` and the parent hears nothing of it. In a month text box
  // '2019-0' is held back, and '2019-05' is passed on and clears `typed`, so the parent's value
  // rules again. Empty text counts as complete, otherwise a date could not be removed.
  function change(text: string): void {
    const isComplete = text === '' || precisionOf(text) === precision;
    setTyped(isComplete ? undefined : text);
    if (isComplete) onChange(text);
  }

  // Reports a change of the half-typed state just once. Newly bad input sends `HALF_TYPED`; input
  // that is no longer bad sends its text, which may be empty, to replace that mark. If both sides
  // agree, nothing is sent. Clearing `typed` makes an unfinished text box fall back to the
  // parent's value.
  function leave({ validity, value: text }: HTMLInputElement): void {
    setTyped(undefined);
    const wasHalfTyped = props.value === HALF_TYPED;
    if (validity.badInput !== wasHalfTyped) onChange(wasHalfTyped ? text : HALF_TYPED);
  }

  // `showPicker` throws where the browser does not allow it, and calling it where it doesn't exist
  // throws as well. Either way the input gets the focus, so that the date can be typed.
  function openPicker(): void {
    try {
      input.current?.showPicker();
    } catch {
      input.current?.focus();
    }
  }

  // The browser's own calendar mark is hidden because the button beside the input opens the
  // picker. The year list likewise loses its native arrow through `appearance` and gets a chevron
  // drawn over it.
  return (
    <View style={sheet.row}>
      <style>{`
        .${CLASS}::-webkit-calendar-picker-indicator, .${CLASS}::-webkit-inner-spin-button { display: none; }
        .${CLASS}:focus-within { outline: 2px solid ${colors.ring}; outline-offset: 2px; }`}</style>
      {precision === 'year' ? (
        <>
          <select
            {...shared}
            disabled={readOnly}
            value={value}
            onChange={({ target }) => onChange(target.value)}
            style={{ ...style, appearance: 'none' }}
          >
            <option value="">{placeholder}</option>
            {yearOptions({ ...props, value }).map((year) => (
              <option key={year}>{year}</option>
            ))}
          </select>
          <View style={sheet.chevron}>
            <Chevron direction="down" size={18} color={colors.mutedForeground} />
          </View>
        </>
      ) : (
        <>
          <input
            {...shared}
            {...{ min, max, readOnly, style }}
            ref={input}
            type={precision}
            placeholder={precision === 'month' ? 'YYYY-MM' : undefined}
            value={typed ?? value}
            onChange={({ target }) => change(target.value)}
            onBlur={({ currentTarget }) => leave(currentTarget)}
          />
          <Touchable
            accessibilityLabel={`${label} calendar`}
            disabled={readOnly}
            onPress={openPicker}
            style={[sheet.button, { height: controlHeight, borderColor: colors.input }, readOnly && { opacity: 0.5 }]}
          >
            <Icon name={icons.calendar} color={colors.foreground} />
          </Touchable>
        </>
      )}
    </View>
  );
}

/**
 * The chevron lies on top of the year list, so it must let pointer events through; otherwise a
 * click on it would not open the list.
 */
const sheet = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: gap.sm },
  chevron: { position: 'absolute', right: gap.md, pointerEvents: 'none' },
  button: {
    width: BUTTON_WIDTH,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderRadius: uiRadius.md,
  },
});
