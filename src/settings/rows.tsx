/** What the cards of the settings are made of, besides the kit's list rows. */
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { ThemedSwitch } from '../kit/phone/phoneControls';
import { Card, type CardProps, SeparatedRows } from '../kit/phone/phoneLists';
import { useUiStyles } from '../kit/phone/ui';

/**
 * The card's props are spread after grouped, so a caller that passes its own value for it wins.
 */
export const RowsCard = ({ children, ...card }: CardProps) => (
  <Card grouped {...card}>
    <SeparatedRows>{children}</SeparatedRows>
  </Card>
);

/** A label with a control beside it, or below it where both don't fit. */
export function LabelledRow({ label, children }: { label: string; children: ReactNode }) {
  return (
    <View style={rowStyles.labelled}>
      <Text style={useUiStyles().text}>{label}</Text>
      <View style={rowStyles.control}>{children}</View>
    </View>
  );
}

interface RowSwitchProps {
  /** Spoken only. */
  label: string;
  /**
   * Read out after the label by a screen reader, and not drawn on screen either.
   */
  hint?: string;
  value: boolean;
  disabled?: boolean;
  onChange(value: boolean): void;
}

/**
 * Shows the value it is given and keeps none itself, so onChange has to lead to a new value. It
 * draws no label, which is why it needs one beside it, as in LabelledRow.
 */
export const RowSwitch = ({ label, hint, value, disabled = false, onChange }: RowSwitchProps) => (
  <ThemedSwitch
    accessibilityLabel={label}
    accessibilityHint={hint}
    value={value}
    disabled={disabled}
    onValueChange={onChange}
  />
);

/**
 * In a labelled row 360 wide, the padding takes 32, the gap 8 and the control 240, which leaves 80
 * for the label. A longer one makes the control wrap, and its automatic left margin still holds it
 * to the right.
 */
export const rowStyles = StyleSheet.create({
  labelled: {
    minHeight: 48,
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: 8,
    paddingHorizontal: 16,
    paddingVertical: 8,
  },
  control: { width: 240, maxWidth: '100%', marginLeft: 'auto' },
  form: { padding: 16, gap: 12 },
  field: { gap: 4 },
  beside: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  grow: { flex: 1 },
});
