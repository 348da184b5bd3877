/** One component for each kind of certificate field. They take plain values, so that a keystroke renders only its own. */
import { memo, type ReactNode } from 'react';
import { View } from 'react-native';
import { type DorisCertificate, type DorisSections, type SectionName, sectionOf } from '../../coding/icd11/certificate';
import type { Warnings } from '../../coding/icd11/certificateRules';
import { gap, Input, Textarea } from '../../kit/desk/formKit';
import { useWholeNumber } from '../../lib/useWholeNumber';
import type { FieldValue } from './certificateEdits';
import { ChipChoice, FieldLabel, Warn } from './controls';
import { DateField } from './DateField';
import { provenanceBadge } from './interviewValues';

/**
 * The part shared by all fields of a form; `bindField` narrows it down to one field. A new
 * `onChange` on each render would defeat the `memo` of every field component below.
 */
export interface SectionProps {
  certificate: DorisCertificate;
  provenance: unknown;
  warns: Warnings;
  /** Must be stable. */
  onChange: (section: SectionName, field: string, value: FieldValue) => void;
}

/** The properties that tie a field component to one field of the certificate. */
export function bindField<Name extends SectionName>(
  { certificate, provenance, warns, onChange }: SectionProps,
  section: Name,
  field: keyof DorisSections[Name] & string,
) {
  const stored = sectionOf(certificate, section)[field];
  // Zero is a number and counts as a value. The empty text, a missing field and anything that is
  // neither text nor number become undefined, which the components read as "not set".
  const value: FieldValue = typeof stored === 'number' || (typeof stored === 'string' && stored) ? stored : undefined;
  // The same path, such as "Surgery.Reason", finds both the warning and the origin of the value.
  const path = `${section}.${field}`;
  // An empty field gets no badge, even if its origin is still recorded.
  const badge = value === undefined ? undefined : provenanceBadge(provenance, path);
  // The casts drop the generic parameter, so that every field's properties have the one type
  // `FieldProps`. The certificate itself is left out: it changes with each edit and would make all
  // memoized fields render.
  return { section: section as SectionName, field: field as string, value, badge, warning: warns[path], onChange };
}

export type FieldProps = ReturnType<typeof bindField> & { label: string };

/**
 * Undefined for an unset field, which hides the clear button in `FieldLabel`.
 */
const clearOf = ({ section, field, value, onChange }: FieldProps) =>
  value === undefined ? undefined : () => onChange(section, field, undefined);

/** A field's label with its badge and clear button, then its control and its warning. */
export function Labelled({ children, ...props }: FieldProps & { children: ReactNode }) {
  return (
    <View style={{ gap: gap.sm }}>
      <FieldLabel text={props.label} badge={props.badge} onClear={clearOf(props)} />
      {children}
      <Warn id={`${props.section}.${props.field}`} text={props.warning} />
    </View>
  );
}

export type CodeTable = readonly (readonly [code: number, label: string])[];

/**
 * `ChipChoice` works with text values, so the unset state needs one of its own that no numeric
 * code can equal.
 */
const NOT_SET = '__not_set__';

/**
 * Codes travel as text and come back as numbers: a stored 1 selects the option "1", and choosing
 * that reports 1 again. A stored code that isn't in the table selects no row, not even "Not
 * stated". `Labelled` isn't used, because `ChipChoice` draws the label itself.
 */
export const ChoiceField = memo(function ChoiceField(
  props: FieldProps & { name: string; options: CodeTable; disabled?: boolean },
) {
  const { section, field, value, onChange } = props;
  const current = value === undefined ? NOT_SET : String(value);
  return (
    <View style={{ gap: gap.sm }}>
      <ChipChoice
        name={props.name}
        label={props.label}
        badge={props.badge}
        disabled={props.disabled}
        value={current}
        options={[
          { value: NOT_SET, label: 'Not stated' },
          ...props.options.map(([code, label]) => ({ value: String(code), label })),
        ]}
        onChange={(chosen) => onChange(section, field, chosen === NOT_SET ? undefined : Number(chosen))}
        onClear={clearOf(props)}
      />
      <Warn id={`${section}.${field}`} text={props.warning} />
    </View>
  );
});

export const NumberField = memo(function NumberField(props: FieldProps) {
  const { section, field, label, value, onChange } = props;
  return (
    <Labelled {...props}>
      <Input
        accessibilityLabel={label}
        placeholder="Number"
        inputMode="numeric"
        maxLength={9}
        {...useWholeNumber(String(value ?? ''), (typed) => {
          // The check for no digits must come before the conversion, since `Number('')` is 0 and
          // an emptied field would be stored as zero. Nine characters at most keep the number
          // exact.
          const digits = typed.replace(/\D/g, '');
          onChange(section, field, digits === '' ? undefined : Number(digits));
        })}
      />
    </Labelled>
  );
});

export const TextField = memo(function TextField(props: FieldProps & { multiline?: boolean }) {
  const { section, field, label, value, multiline, onChange } = props;
  // Input and text area are different components, so switching `multiline` on a mounted field
  // would remount the control and lose the focus.
  const Control = multiline ? Textarea : Input;
  return (
    <Labelled {...props}>
      <Control
        accessibilityLabel={label}
        numberOfLines={multiline ? 3 : 1}
        maxLength={500}
        value={String(value ?? '')}
        // A stray blank or line break is seen by nobody, and would have the certificate refused.
        onChangeText={(typed) => onChange(section, field, typed.trim() ? typed : undefined)}
      />
    </Labelled>
  );
});

/**
 * An emptied date is passed on as the empty text; `setField` turns that into undefined. With
 * `fullOnly` the precision menu goes, and a partial date already stored gets the plain text input
 * of `DateFieldShell`.
 */
export const DateValue = memo(function DateValue(props: FieldProps & { fullOnly?: boolean }) {
  const { section, field, label, value, fullOnly, onChange } = props;
  return (
    <Labelled {...props}>
      <DateField
        label={label}
        precision={!fullOnly}
        value={String(value ?? '')}
        onChange={(date) => onChange(section, field, date)}
      />
    </Labelled>
  );
});
