import { useRef, useState } from 'react';
import { View } from 'react-native';
import { FieldError, font, gap, uiRadius, useUi } from '../../kit/desk/formKit';
import { useTheme } from '../../kit/theme/theme';
import { t as translate } from '../../language/i18n';
import { useAfterPress } from '../../lib/useAfterPress';
import { type DateFieldProps, DateFieldShell } from './DateFieldShell';

const EARLIEST = '1900-01-01';

/** Full dates are typed into, or picked from, the browser's own date input, which knows today by itself. */
export function DateField({ now: _now, timeZone: _timeZone, ...props }: DateFieldProps) {
  return (
    <DateFieldShell
      {...props}
      date={(value, onChange) => <DateInput label={props.label} value={value} onChange={onChange} />}
    />
  );
}

/**
 * A typed date is reported on Enter or on leaving the field. On the way to 2025 the input passes through the years 2,
 * 20 and 202, and the age that those give would replace the one that was entered.
 */
function DateInput({ label, value, onChange }: Pick<DateFieldProps, 'label' | 'value' | 'onChange'>) {
  const { t, phone, controlHeight } = useUi();
  const { mode } = useTheme();
  const [typed, setTyped] = useState<string>();
  /** The date that stayed, and why. */
  const [kept, setKept] = useState<{ value: string; reason: string }>();
  const byKeys = useRef(false);
  const afterPress = useAfterPress();

  /** Why the typed date can't replace the stored one. "25" typed as the year is the year 25. */
  function refusalOf(input: HTMLInputElement): string | undefined {
    if (input.validity.badInput) return 'dateNotTaken';
    return input.value !== value && input.value !== '' && input.value < EARLIEST ? 'dateBefore1900' : undefined;
  }

  function commit(input: HTMLInputElement) {
    const reason = refusalOf(input);
    setTyped(undefined);
    if (reason) {
      afterPress(() => setKept({ value, reason }));
      // The input's value is empty while it shows 31 November or half a date, so React sees nothing to change.
      input.value = value;
    } else if (input.value !== value) onChange(input.value);
  }

  return (
    <View style={{ gap: gap.xs }}>
      <input
        type="date"
        aria-label={label}
        max="9999-12-31"
        value={typed ?? value}
        onPointerDown={() => {
          byKeys.current = false;
        }}
        onKeyDown={({ key, currentTarget }) => {
          byKeys.current = true;
          if (key === 'Enter') commit(currentTarget);
        }}
        onChange={({ currentTarget }) => {
          setKept(undefined);
          if (byKeys.current) setTyped(currentTarget.value);
          else commit(currentTarget);
        }}
        onBlur={({ currentTarget }) => {
          // Half a date waits while the coder looks the rest up in another window.
          if (refusalOf(currentTarget) ? currentTarget !== document.activeElement : typed !== undefined)
            commit(currentTarget);
        }}
        style={{
          boxSizing: 'border-box',
          width: '100%',
          height: controlHeight,
          padding: `0 ${gap.md}px`,
          border: `1px solid ${t.input}`,
          borderRadius: uiRadius.md,
          outlineColor: t.ring,
          background: t.background,
          color: t.foreground,
          colorScheme: mode,
          font: `${phone ? font.title : font.body}px system-ui, sans-serif`,
        }}
      />
      {kept?.value === value && <FieldError>{translate(kept.reason)}</FieldError>}
    </View>
  );
}
