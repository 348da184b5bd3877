/** The small controls that the certificate form is built from. */
import { type ReactNode, useState } from 'react';
import { type StyleProp, StyleSheet, useWindowDimensions, View, type ViewStyle } from 'react-native';
import { XMark } from '../../kit/choices';
import { arrowKeys, tabStop } from '../../kit/desk/arrowKeys';
import {
  Badge,
  chartFor,
  FieldWarning,
  gap,
  HIT_SLOP,
  Label,
  RadioGroup,
  RadioRow,
  RING_ROOM,
  useLayout,
  useUi,
} from '../../kit/desk/formKit';
import { Touchable } from '../../kit/Touchable';
import type { UiTokens } from '../../kit/theme/theme';
import { choiceColumns, columnWidth } from './choiceColumns';

export interface ClearButtonProps {
  label: string;
  onPress: () => void;
  size?: number | undefined;
  style?: StyleProp<ViewStyle>;
}

/**
 * The touch area is `size` square, while the cross stays at 20. `style` comes last and can
 * override both the size and the centring.
 */
export function ClearButton({ label, onPress, size = 44, style }: ClearButtonProps) {
  const { t } = useUi();
  return (
    <Touchable
      accessibilityLabel={label}
      hitSlop={HIT_SLOP}
      onPress={onPress}
      style={[sheet.centred, { width: size, height: size }, style]}
    >
      <XMark color={t.mutedForeground} size={20} strokeWidth={2.2} />
    </Touchable>
  );
}

export interface FieldLabelProps {
  text: string;
  /** Where a prefilled value came from. */
  badge?: string | undefined;
  onClear?: (() => void) | undefined;
}

/**
 * Without `onClear` there is no button. With it, the negative margins of `sheet.clear` take 24 off
 * the height of 44, so the button claims 20 in the row and doesn't push the label and the control
 * apart.
 */
export function FieldLabel({ text, badge, onClear }: FieldLabelProps) {
  return (
    <View style={sheet.labelRow}>
      <View style={sheet.labelText}>
        <Label style={sheet.shrink}>{text}</Label>
        {badge ? (
          <View style={sheet.shrink}>
            <Badge>{badge}</Badge>
          </View>
        ) : null}
      </View>
      {onClear && <ClearButton label={`Clear ${text}`} onPress={onClear} style={sheet.clear} />}
    </View>
  );
}

/** `badged` makes room for a badge beside the label, so that the controls of a row stay level. */
export const Cell = ({ badged, children }: { badged?: boolean; children: ReactNode }) => (
  <View style={[useLayout().cell, badged && sheet.badged]}>{children}</View>
);

export function Caution({ testID, children }: { testID: string; children: string }) {
  const { t } = useUi();
  return (
    <FieldWarning testID={testID} style={{ color: t.warningText, fontWeight: '600' }}>
      {children}
    </FieldWarning>
  );
}

/**
 * Undefined and the empty text both render nothing, so callers can pass the result of a lookup as
 * it is.
 */
export const Warn = ({ text, id }: { text: string | undefined; id: string }) =>
  text ? <Caution testID={`warn-${id}`}>{text}</Caution> : null;

export type LineShade = ReturnType<typeof lineShade>;

/**
 * Picks the colours of one certificate line from the theme's chart colours and renames two of them
 * for chips. `LineShade` is derived from the returned object, so a key added here reaches the type
 * by itself.
 */
export function lineShade(theme: UiTokens, index: number, part2: boolean) {
  const { bar, tint, soft, foreground } = chartFor(theme, index, part2);
  return { bar, tint, chipBg: soft, chipText: foreground };
}

/**
 * `label` takes the place of the omitted `text`: it heads the group and also begins the accessible
 * name of each row. `name` ends up in the test IDs.
 */
export interface ChipChoiceProps extends Omit<FieldLabelProps, 'text'> {
  name: string;
  label: string;
  value: string;
  options: readonly { value: string; label: string }[];
  onChange: (value: string) => void;
  disabled?: boolean | undefined;
}

/**
 * The layout takes two passes. The first render knows the window's width alone and sizes the rows
 * in percent. The layout event then gives the room inside the group, and the next render chooses
 * the columns again from the labels' estimated widths and sizes the rows in whole pixels.
 */
export function ChipChoice({
  name,
  label,
  value,
  options,
  onChange,
  badge,
  disabled = false,
  onClear,
}: ChipChoiceProps) {
  const { width } = useWindowDimensions();
  // Zero means not measured yet, which `choiceColumns` and `rowStyle` both test for. The focus
  // ring's room on either side is already taken off.
  const [usable, setUsable] = useState(0);
  const labels = options.map((option) => option.label);
  const columns = choiceColumns(width, labels, usable);
  // Before measuring, four columns give a basis of 25 - 3 = 22%. The 3% leave space for the gaps,
  // and `flexGrow` fills up the rest of the row.
  const rowStyle: ViewStyle =
    usable > 0
      ? // Layout events round the width, and half a pixel too much would wrap the last column.
        { width: Math.floor(columnWidth(usable - 1, columns)) }
      : { flexGrow: 1, flexBasis: `${Math.floor(100 / columns) - 3}%` };
  // The row that the Tab key reaches. A value that matches no option selects no row, and without
  // the fallback to the first one the group couldn't be reached by keyboard. While disabled, no
  // row is a tab stop.
  const entry = options.find((option) => option.value === value) ?? options[0];
  return (
    <View style={{ gap: gap.md }}>
      <View style={disabled && sheet.dimmed}>
        <FieldLabel text={label} badge={badge} onClear={onClear} />
      </View>
      <RadioGroup
        {...arrowKeys('radio')}
        accessibilityLabel={label}
        onLayout={({ nativeEvent }) => setUsable(nativeEvent.layout.width - 2 * RING_ROOM)}
      >
        {options.map((option) => (
          <RadioRow
            key={option.value}
            {...tabStop(option === entry && !disabled)}
            label={option.label}
            accessibilityLabel={`${label}: ${option.label}`}
            testID={`question-${name}-choice-${option.value}`}
            selected={option.value === value}
            disabled={disabled}
            onPress={() => onChange(option.value)}
            style={rowStyle}
          />
        ))}
      </RadioGroup>
    </View>
  );
}

const sheet = StyleSheet.create({
  centred: { alignItems: 'center', justifyContent: 'center' },
  shrink: { flexShrink: 1 },
  badged: { flexBasis: 290 },
  dimmed: { opacity: 0.5 },
  labelRow: { flexDirection: 'row', alignItems: 'flex-start', justifyContent: 'space-between', gap: gap.sm },
  labelText: { flex: 1, flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: gap.sm, rowGap: 2 },
  clear: { marginVertical: -12, marginRight: -8 },
});
