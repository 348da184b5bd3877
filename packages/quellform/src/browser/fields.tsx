/** The page's own date field, drop-down and audio player, as the question controls use them. */
import { type Ref, useImperativeHandle, useState } from 'react';
import type { DateInputElementProps, SelectElementProps, TextInputElementProps } from '../controls/types';
import { splitCode } from '../form/questionTexts';
import type { AudioPlayerProps } from '../platformServices';
import { useFormTheme } from '../theme/theme';
import { Calendar } from './calendar';
import { domStyle, fontFamily } from './domStyle';

const dateField = {
  margin: 0,
  borderStyle: 'solid',
  boxSizing: 'border-box',
  fontFamily,
  fontSize: 16,
  lineHeight: '24px',
} as const;

export function DateInput({
  value,
  onChangeText,
  min,
  max,
  locale = 'en',
  accessibilityLabel = '',
  disabled = false,
  readOnly = false,
  style,
  testID,
  ref,
  ...attributes
}: DateInputElementProps) {
  const theme = useFormTheme();
  const [open, setOpen] = useState(false);
  useImperativeHandle(ref, () => ({ showPicker: () => setOpen(!disabled && !readOnly) }), [disabled, readOnly]);
  return (
    <>
      <input
        {...attributes}
        type="date"
        aria-label={accessibilityLabel}
        value={value}
        min={min}
        max={max}
        disabled={disabled}
        readOnly={readOnly}
        data-testid={testID}
        onChange={(event) => onChangeText(event.target.value)}
        style={{ ...dateField, ...domStyle(style, theme) }}
      />
      {open && (
        <Calendar
          {...{ value, min, max, locale }}
          heading={splitCode(accessibilityLabel).text}
          onClose={() => setOpen(false)}
          onPick={(date) => {
            setOpen(false);
            onChangeText(date);
          }}
        />
      )}
    </>
  );
}

/** The page's own field for a time, or for a month of a year. */
export function TimeInput({
  type,
  value = '',
  onChangeText,
  onFocus,
  onBlur,
  editable = true,
  style,
  testID,
  ref,
  ...attributes
}: TextInputElementProps) {
  const theme = useFormTheme();
  return (
    <input
      type={type}
      aria-label={attributes['aria-label']}
      aria-invalid={attributes['aria-invalid']}
      ref={ref as unknown as Ref<HTMLInputElement>}
      value={value}
      readOnly={!editable}
      data-testid={testID}
      onChange={(event) => onChangeText?.(event.target.value)}
      onFocus={(event) => onFocus?.(event as never)}
      onBlur={(event) => onBlur?.(event as never)}
      style={{ ...dateField, ...domStyle(style, theme) }}
    />
  );
}

export function Select({
  value,
  onValueChange,
  options,
  emptyOptionLabel,
  accessibilityLabel,
  disabled,
  style,
  testID,
  ref,
}: SelectElementProps) {
  const theme = useFormTheme();
  return (
    <select
      ref={ref as Ref<HTMLSelectElement>}
      aria-label={accessibilityLabel}
      disabled={disabled}
      value={value}
      data-testid={testID}
      onChange={(event) => onValueChange(event.target.value)}
      style={{ backgroundColor: 'transparent', fontFamily, ...domStyle(style, theme) }}
    >
      <option value="">{emptyOptionLabel}</option>
      {options.map((option) => (
        <option key={option.value} value={option.value}>
          {option.label}
        </option>
      ))}
    </select>
  );
}

export const WebAudioPlayer = ({ uri, accessibilityLabel, onError }: AudioPlayerProps) => (
  // biome-ignore lint/a11y/useMediaCaption: a recording made a moment ago has no captions
  <audio
    controls
    preload="metadata"
    src={uri}
    aria-label={accessibilityLabel}
    onError={onError}
    style={{ display: 'block', width: '100%', maxWidth: 640 }}
  />
);
