/** Small drawn controls for choosing and listing: check marks, checkboxes, menu rows, chips, bullets. */
import { type ReactNode, useId } from 'react';
import {
  type AccessibilityRole,
  type StyleProp,
  StyleSheet,
  Text,
  type TextStyle,
  View,
  type ViewStyle,
} from 'react-native';
import { Strokes } from './Strokes';
import { Touchable } from './Touchable';
import { controls, radius, spacing, useTheme } from './theme/theme';

export const CHECK_PATH = 'M5 12l5 5l10 -10';
export const X_PATH = 'M18 6l-12 12M6 6l12 12';

export interface MarkProps {
  color: string;
  size?: number | undefined;
  strokeWidth?: number | undefined;
}

export const CheckMark = ({ color, size = 16, strokeWidth = 3 }: MarkProps) => (
  <Strokes path={CHECK_PATH} color={color} size={size} strokeWidth={strokeWidth} />
);

export const XMark = ({ color, size = 14, strokeWidth = 2.5 }: MarkProps) => (
  <Strokes path={X_PATH} color={color} size={size} strokeWidth={strokeWidth} roundJoins={false} />
);

/** The bare box, for rows that draw their own label. */
export function CheckboxBox({ checked, disabled = false }: { checked: boolean; disabled?: boolean | undefined }) {
  const { ui } = useTheme();
  const edge = disabled ? ui.disabled : checked ? ui.primary : ui.input;
  return (
    <View aria-hidden style={[sheet.box, { borderColor: edge, backgroundColor: checked ? edge : ui.background }]}>
      {checked && <CheckMark color={ui.primaryForeground} size={14} />}
    </View>
  );
}

export interface CheckboxProps {
  checked: boolean;
  onChange: (next: boolean) => void;
  label: string;
  /** Screen readers still get the label. */
  hideLabel?: boolean | undefined;
  disabled?: boolean | undefined;
  testID?: string | undefined;
  style?: StyleProp<ViewStyle>;
}

export function Checkbox({
  checked,
  onChange,
  label,
  hideLabel = false,
  disabled = false,
  testID,
  style,
}: CheckboxProps) {
  const { ui, typography } = useTheme();
  return (
    <Touchable
      accessibilityRole="checkbox"
      accessibilityLabel={label}
      accessibilityState={{ checked, disabled }}
      disabled={disabled}
      onPress={() => onChange(!checked)}
      testID={testID}
      style={({ pressed }) => [sheet.checkbox, hideLabel && sheet.centred, pressed && sheet.pressed, style]}
    >
      <CheckboxBox checked={checked} disabled={disabled} />
      {!hideLabel && (
        <Text style={[typography.body, sheet.shrink, { color: disabled ? ui.disabled : ui.foreground }]}>{label}</Text>
      )}
    </Touchable>
  );
}

export interface MenuChoiceRowProps {
  label: string;
  /** Tag of the language in which the label is read out, for rows that name a language. */
  language?: string | undefined;
  detail?: string | undefined;
  selected: boolean;
  onPress: () => void;
  disabled?: boolean | undefined;
  role?: AccessibilityRole | undefined;
}

export function MenuChoiceRow({
  label,
  language,
  detail,
  selected,
  onPress,
  disabled = false,
  role = 'radio',
}: MenuChoiceRowProps) {
  const { ui, typography } = useTheme();
  const detailId = useId();
  return (
    <Touchable
      accessibilityRole={role}
      accessibilityLabel={label}
      accessibilityHint={detail}
      describedBy={detail ? detailId : undefined}
      language={language}
      accessibilityState={role === 'radio' ? { checked: selected, disabled } : { selected, disabled }}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [
        sheet.menuRow,
        { backgroundColor: selected ? ui.accent : 'transparent' },
        pressed && sheet.pressed,
      ]}
    >
      <View style={sheet.grow}>
        <Text
          style={[
            typography.body,
            selected
              ? { color: ui.accentForeground, fontWeight: '700' }
              : { color: ui.popoverForeground, fontWeight: '400' },
          ]}
        >
          {label}
        </Text>
        {detail ? (
          <Text id={detailId} style={[typography.subhead, { color: ui.mutedForeground }]}>
            {detail}
          </Text>
        ) : null}
      </View>
      <View style={sheet.checkSlot}>{selected && <CheckMark color={ui.primary} size={18} />}</View>
    </Touchable>
  );
}

export interface RemovableChipProps {
  label: string;
  /** What a press does, for screen readers. */
  removeLabel: string;
  onRemove: () => void;
  testID?: string | undefined;
}

export function RemovableChip({ label, removeLabel, onRemove, testID }: RemovableChipProps) {
  const { ui, typography } = useTheme();
  return (
    <Touchable
      accessibilityLabel={removeLabel}
      hitSlop={4}
      onPress={onRemove}
      testID={testID}
      style={({ pressed }) => [
        sheet.chip,
        { borderColor: ui.input, backgroundColor: pressed ? ui.accent : ui.secondary },
      ]}
    >
      <Text numberOfLines={1} style={[typography.subhead, sheet.shrink, { color: ui.secondaryForeground }]}>
        {label}
      </Text>
      <View style={sheet.xBox}>
        <XMark color={ui.mutedForeground} />
      </View>
    </Touchable>
  );
}

export interface BulletItemProps {
  children: ReactNode;
  textStyle?: StyleProp<TextStyle>;
  muted?: boolean | undefined;
}

export function BulletItem({ children, textStyle, muted = false }: BulletItemProps) {
  const { ui, typography } = useTheme();
  return (
    <View style={sheet.bulletRow}>
      <View aria-hidden style={[sheet.bullet, { backgroundColor: ui.mutedForeground }]} />
      <Text style={[typography.body, sheet.shrink, { color: muted ? ui.mutedForeground : ui.foreground }, textStyle]}>
        {children}
      </Text>
    </View>
  );
}

const sheet = StyleSheet.create({
  box: {
    width: 20,
    height: 20,
    flexShrink: 0,
    borderRadius: radius.sm,
    borderWidth: 2,
    alignItems: 'center',
    justifyContent: 'center',
  },
  checkbox: {
    minHeight: controls.minTouchTarget,
    minWidth: controls.minTouchTarget,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.xs,
  },
  centred: { justifyContent: 'center' },
  pressed: { opacity: 0.78 },
  shrink: { flexShrink: 1 },
  grow: { flex: 1 },
  menuRow: {
    minHeight: controls.minHeight,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: 16,
    borderRadius: radius.md,
    paddingHorizontal: 12,
    paddingVertical: spacing.xxs,
  },
  checkSlot: { width: 20, alignItems: 'flex-end' },
  chip: {
    minHeight: controls.compactHeight,
    maxWidth: '100%',
    alignSelf: 'flex-start',
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.xs,
    borderRadius: radius.full,
    borderWidth: 1,
    paddingLeft: 12,
    paddingRight: 8,
  },
  xBox: { width: 20, height: 20, alignItems: 'center', justifyContent: 'center' },
  bulletRow: { flexDirection: 'row', alignItems: 'flex-start', gap: spacing.xs },
  bullet: { width: 6, height: 6, marginTop: 8, borderRadius: radius.full, flexShrink: 0 },
});
