/**
 * The denser controls of the coding workspace, the certificate and their pickers, laid out like a desk form. Text keeps
 * its base sizes here. Some names are those of phone controls with another look: a file takes one kit, not both.
 */
import { type ReactNode, type Ref, useId, useMemo, useState } from 'react';
import {
  type AccessibilityRole,
  type AccessibilityState,
  type AccessibilityValue,
  ActivityIndicator,
  type HostInstance,
  type LayoutChangeEvent,
  type StyleProp,
  StyleSheet,
  Text,
  TextInput,
  type TextInputProps,
  type TextStyle,
  useWindowDimensions,
  View,
  type ViewStyle,
} from 'react-native';
import { heading } from '../accessibility';
import { isText } from '../isText';
import { Strokes } from '../Strokes';
import { Touchable, type TouchableProps } from '../Touchable';
import type { ChartColour } from '../theme/palettes';
import {
  BUTTON_MIN_WIDTH,
  type ButtonVariant,
  buttonTone,
  fontSize,
  type UiTokens,
  uiRadius,
  useTheme,
} from '../theme/theme';
import { useFocused } from '../useFocused';

export { uiRadius };

/**
 * Spaces between and inside controls; `as const` keeps each number a literal type.
 */
export const gap = { xs: 4, sm: 8, md: 12, lg: 16, xl: 24 } as const;
/**
 * Titles share the size that a field's text has on a phone, so a change of `fontSize.input` moves
 * both.
 */
export const font = { body: fontSize.body, caption: fontSize.caption, title: fontSize.input };
export const CONTROL_HEIGHT = 40;
export const PHONE_CONTROL_HEIGHT = 44;
export const CHIP_MIN_WIDTH = BUTTON_MIN_WIDTH;
/**
 * Added on each of the four sides: a control 40 high asks for a press area of 48, one of 44 for
 * 52.
 */
export const HIT_SLOP = 4;
/** Room for focus outlines around radio rows; whoever measures the group subtracts it on both sides. */
export const RING_ROOM = 4;
/**
 * The limit itself counts as a desk: a window 767 wide gets the phone layout, one of 768 doesn't.
 */
const PHONE_BELOW = 768;

/**
 * The one place where these controls read the theme and the window. Because it listens to the
 * window's width, turning a tablet or resizing a browser renders the controls again, with the
 * height that fits the new side of the limit.
 */
export function useUi(): { t: UiTokens; phone: boolean; controlHeight: number } {
  const { ui } = useTheme();
  const phone = useWindowDimensions().width < PHONE_BELOW;
  return { t: ui, phone, controlHeight: phone ? PHONE_CONTROL_HEIGHT : CONTROL_HEIGHT };
}

/**
 * Spread into other styles, here and in `sheet`. Without `as const` the two values would widen to
 * `string` and no longer fit the style types.
 */
const row = { flexDirection: 'row', alignItems: 'center' } as const;

/**
 * Styles for the screens that lay these controls out. On a phone `panel` takes away border,
 * corners and most of the padding; on a wider window it is empty, so whatever style stands before
 * it in the list remains.
 */
export function useLayout() {
  const { phone } = useUi();
  // Only crossing the phone limit builds new styles; otherwise the same objects come back on each
  // render. In `grid`, cells start at 240 and grow: a width of 500 holds two, as 240 + 12 + 240 =
  // 492, and the 8 left over widens each to 244. A third would wrap to the next line.
  return useMemo(
    () =>
      StyleSheet.create({
        panel: phone ? { borderWidth: 0, borderRadius: 0, padding: gap.sm } : {},
        row: { ...row, gap: gap.md, flexWrap: 'wrap' },
        nowrap: { ...row, justifyContent: 'space-between', gap: gap.sm, flexWrap: 'nowrap' },
        iconRow: { ...row, gap: gap.sm, flexShrink: 0 },
        grid: { flexDirection: 'row', flexWrap: 'wrap', gap: gap.md },
        cell: { flexGrow: 1, flexShrink: 1, flexBasis: 240, minWidth: 0, gap: gap.xs },
        stack: { gap: gap.xs },
        dim: { opacity: 0.45 },
      }),
    [phone],
  );
}

// Texts

interface TextProps {
  children?: ReactNode;
  style?: StyleProp<TextStyle>;
  numberOfLines?: number | undefined;
  testID?: string | undefined;
}

interface Look {
  /**
   * Keys of the theme's tokens, not colours, so that the colour is looked up while rendering and
   * follows a change of theme.
   */
  color: 'foreground' | 'mutedForeground' | 'cardForeground' | 'destructiveText' | 'warningForeground';
  base: TextStyle;
}

/**
 * The base of the text components below. The caller's style comes last and so wins over size and
 * colour alike; the other props go to the Text unchanged.
 */
function FormText({ color, base, style, ...rest }: Look & TextProps) {
  const { t } = useUi();
  return <Text {...rest} style={[base, { color: t[color] }, style]} />;
}

const bodyText: TextStyle = { fontSize: font.body, lineHeight: 20 };
const captionText: TextStyle = { fontSize: font.caption, lineHeight: 16 };
/**
 * Shrinking lets a long title wrap beside a button in the same row, where it would otherwise push
 * the button out.
 */
const titleText: TextStyle = { fontSize: font.title, lineHeight: 22, fontWeight: '600', flexShrink: 1 };

export const Body = (props: TextProps) => <FormText color="foreground" base={bodyText} {...props} />;
export const Muted = (props: TextProps) => <FormText color="mutedForeground" base={bodyText} {...props} />;
/** The label inside a control. */
export const ControlText = Body;
export const Label = (props: TextProps) => (
  <FormText color="foreground" base={{ ...bodyText, fontWeight: '600' }} {...props} />
);
export const CardDescription = Muted;
export const CardTitle = (props: TextProps) => (
  <FormText color="cardForeground" base={titleText} {...heading(2)} {...props} />
);
export const SectionTitle = (props: TextProps) => (
  <FormText color="foreground" base={titleText} {...heading(2)} {...props} />
);
export const FieldHint = (props: TextProps) => <FormText color="mutedForeground" base={captionText} {...props} />;
/**
 * The role is spread as an object because `TextProps` doesn't declare it, and TypeScript would
 * refuse it as a plain attribute. It still reaches the Text, through the rest props of `FormText`.
 * With it an error can be announced when it appears; hints and warnings have no such role.
 */
export const FieldError = (props: TextProps) => (
  <FormText color="destructiveText" base={captionText} {...{ accessibilityRole: 'alert' }} {...props} />
);
export const FieldWarning = (props: TextProps) => (
  <FormText color="warningForeground" base={{ ...captionText, fontWeight: '500' }} {...props} />
);

/** A symbol character inside a button. */
export function ButtonGlyph({ children, destructive = false }: { children?: ReactNode; destructive?: boolean }) {
  const { t } = useUi();
  return <Text style={{ fontSize: 16, color: destructive ? t.destructiveText : t.foreground }}>{children}</Text>;
}

// Surfaces

interface BoxProps {
  children?: ReactNode;
  style?: StyleProp<ViewStyle>;
  testID?: string | undefined;
}

export function Card({ children, style, testID }: BoxProps) {
  const { t } = useUi();
  return (
    <View testID={testID} style={[sheet.card, { backgroundColor: t.card, borderColor: t.border }, style]}>
      {children}
    </View>
  );
}

export const CardHeader = ({ children, style }: BoxProps) => <View style={[{ gap: gap.xs }, style]}>{children}</View>;

export function Separator({ style, testID }: Omit<BoxProps, 'children'>) {
  const { t } = useUi();
  return <View testID={testID} style={[{ height: 1, width: '100%', backgroundColor: t.border }, style]} />;
}

/** A report that the user copies. */
export function ReportBox({ children }: { children?: ReactNode }) {
  const { t } = useUi();
  return (
    <View style={[sheet.report, { backgroundColor: t.muted, borderColor: t.border }]}>
      <Text selectable style={{ fontSize: font.caption, lineHeight: 18, color: t.foreground }}>
        {children}
      </Text>
    </View>
  );
}

export interface AlertProps {
  variant?: 'default' | 'warning' | 'destructive' | 'outline' | 'secondary' | undefined;
  children?: ReactNode;
  testID?: string | undefined;
  role?: AccessibilityRole | undefined;
}

/**
 * "outline" and "secondary" have no look of their own and get the default one. A warning is also
 * marked by a thicker left edge, so that it doesn't rest on colour alone.
 */
export function Alert({ variant = 'default', children, testID, role: ownRole }: AlertProps) {
  const { t } = useUi();
  const look =
    variant === 'warning'
      ? { fill: t.warning, edge: t.warningBorder, text: t.warningForeground }
      : variant === 'destructive'
        ? { fill: t.background, edge: t.destructiveText, text: t.destructiveText }
        : { fill: t.background, edge: t.border, text: t.foreground };
  // A role from the caller wins. Otherwise only the destructive variant interrupts a screen
  // reader; a warning stays silent unless the caller asks.
  const role = ownRole ?? (variant === 'destructive' ? 'alert' : undefined);
  // React Native takes bare text only inside a Text, so such children are wrapped and coloured
  // here. Other children are placed as they are and must bring their own colours.
  return (
    <View
      {...(role && { accessibilityRole: role })}
      testID={testID}
      style={[
        sheet.alert,
        { backgroundColor: look.fill, borderColor: look.edge },
        variant === 'warning' && { borderLeftWidth: 4 },
      ]}
    >
      {isText(children) ? <Text style={[captionText, { color: look.text }]}>{children}</Text> : children}
    </View>
  );
}

export interface BadgeProps {
  variant?: 'default' | 'secondary' | 'destructive' | 'outline' | undefined;
  children?: ReactNode;
  mono?: boolean | undefined;
}

/**
 * The filled variants draw their edge in the fill's own colour instead of leaving it out, so a
 * badge keeps its size when its variant changes. "outline" is the last branch and lets the
 * background show through.
 */
export function Badge({ variant = 'secondary', children, mono = false }: BadgeProps) {
  const { t } = useUi();
  const look =
    variant === 'default'
      ? { fill: t.primary, edge: t.primary, text: t.primaryForeground }
      : variant === 'secondary'
        ? { fill: t.secondary, edge: t.secondary, text: t.secondaryForeground }
        : variant === 'destructive'
          ? { fill: t.destructive, edge: t.destructive, text: t.destructiveForeground }
          : { fill: 'transparent', edge: t.border, text: t.foreground };
  return (
    <View style={[sheet.badge, { backgroundColor: look.fill, borderColor: look.edge }]}>
      <Text style={[captionText, { fontWeight: '600', color: look.text }, mono && { fontFamily: 'monospace' }]}>
        {children}
      </Text>
    </View>
  );
}

// Controls

interface PressProps {
  children?: ReactNode;
  onPress?: (() => void) | undefined;
  accessibilityLabel?: string | undefined;
  accessibilityState?: AccessibilityState | undefined;
  accessibilityRole?: AccessibilityRole | undefined;
  testID?: string | undefined;
  disabled?: boolean | undefined;
  style?: StyleProp<ViewStyle>;
}

export interface ButtonProps extends PressProps {
  /**
   * Needed even when `children` replace the visible text, because it is also the default name for
   * screen readers. An icon button depends on it.
   */
  label: string;
  variant?: ButtonVariant | undefined;
  size?: 'default' | 'sm' | 'icon' | undefined;
  /** Shows a spinner beside the label and takes no presses. */
  loading?: boolean | undefined;
  ref?: Ref<HostInstance> | undefined;
}

/**
 * The label is drawn only when there are no children, while the spinner comes before either. The
 * caller's accessibility state is kept, but `disabled` and `busy` are written over it, so they
 * can't contradict what the button does: a loading button given `expanded: true` tells all three.
 */
export function Button({
  label,
  children,
  variant = 'default',
  size = 'default',
  disabled: off = false,
  loading = false,
  accessibilityLabel = label,
  accessibilityState,
  style,
  ...rest
}: ButtonProps) {
  const { t, controlHeight } = useUi();
  // One tone gives fill, border, label and spinner their colours; children such as a glyph choose
  // their own.
  const tone = buttonTone(t, variant);
  // Loading switches the button off too, which keeps a second press from starting the same work
  // twice.
  const disabled = off || loading;
  return (
    <Touchable
      {...rest}
      accessibilityLabel={accessibilityLabel}
      accessibilityState={{ ...accessibilityState, disabled, busy: loading }}
      disabled={disabled}
      hitSlop={HIT_SLOP}
      style={({ pressed }) => [
        sheet.button,
        { minHeight: controlHeight, backgroundColor: tone.bg, borderColor: tone.border },
        size === 'icon'
          ? { width: controlHeight, height: controlHeight }
          : { minWidth: BUTTON_MIN_WIDTH, paddingHorizontal: size === 'sm' ? 12 : 16 },
        disabled ? { opacity: 0.5 } : pressed && { opacity: 0.85 },
        style,
      ]}
    >
      {loading && (
        <View aria-hidden>
          <ActivityIndicator size="small" color={tone.fg} />
        </View>
      )}
      {children ?? <Text style={[bodyText, sheet.buttonLabel, { color: tone.fg }]}>{label}</Text>}
    </Touchable>
  );
}

/**
 * Shared by the text fields and `FieldButton`, so that both look alike. Focus comes before an
 * error: an invalid field shows the ring colour while it is being edited and turns to the error
 * colour when left. The border is 1 wide in every state, so nothing shifts.
 */
function useFieldLook(focused: boolean, invalid = false) {
  const { t } = useUi();
  return {
    borderWidth: 1,
    borderColor: focused ? t.ring : invalid ? t.destructiveText : t.input,
    outlineColor: t.ring, // of the browser's own outline
    borderRadius: uiRadius.md,
    paddingHorizontal: 12,
    paddingVertical: 4,
    backgroundColor: t.background,
  };
}

export interface InputProps extends TextInputProps {
  invalid?: boolean | undefined;
}

/**
 * The caller's `onFocus` and `onBlur` are taken out of the rest and handed to `useFocused`, whose
 * own handlers are spread last. Left in the rest they would be overwritten. The placeholder colour
 * and `aria-invalid` stand before the rest, so a caller can replace those.
 */
function FieldInput({ invalid = false, onFocus, onBlur, style, ...rest }: InputProps) {
  const { t, phone } = useUi();
  const [focused, focus] = useFocused({ onFocus, onBlur });
  const look = useFieldLook(focused, invalid);
  return (
    <TextInput
      placeholderTextColor={t.mutedForeground}
      {...(invalid && { 'aria-invalid': true })}
      {...rest}
      {...focus}
      style={[look, { fontSize: phone ? fontSize.input : fontSize.body, color: t.foreground }, style]}
    />
  );
}

/**
 * `editable` is taken out to dim the field as well, and then passed on. The caller's style still
 * comes last.
 */
export function Input({ editable = true, style, ...rest }: InputProps) {
  const { controlHeight } = useUi();
  return (
    <FieldInput
      {...rest}
      editable={editable}
      style={[{ minHeight: controlHeight }, !editable && { opacity: 0.5 }, style]}
    />
  );
}

/**
 * `multiline` follows the rest, so a caller can't switch it off. The vertical padding of 8 in
 * `sheet` replaces the 4 of the common field look.
 */
export const Textarea = ({ style, ...rest }: InputProps) => (
  <FieldInput {...rest} multiline style={[sheet.textarea, style]} />
);

export interface FieldButtonProps extends Omit<PressProps, 'accessibilityRole'> {
  accessibilityValue?: AccessibilityValue | undefined;
  ref?: Ref<HostInstance> | undefined;
}

/** Looks like a field and opens something to choose its value from. */
export function FieldButton({ children, accessibilityValue, style, ...rest }: FieldButtonProps) {
  const { controlHeight } = useUi();
  // The caller's props have no focus handlers, by their type, so the two set below replace
  // nothing.
  const [focused, setFocused] = useState(false);
  const look = useFieldLook(focused);
  // `useId` gives each button an id of its own, so several on one screen don't mix up their
  // descriptions. The id always stands on the content, but the button points to it only when there
  // is an `accessibilityValue`.
  const valueId = useId();
  return (
    <Touchable
      {...rest}
      accessibilityValue={accessibilityValue}
      describedBy={accessibilityValue ? valueId : undefined}
      hitSlop={HIT_SLOP}
      onFocus={() => setFocused(true)}
      onBlur={() => setFocused(false)}
      style={[look, { minHeight: controlHeight, minWidth: BUTTON_MIN_WIDTH, justifyContent: 'center' }, style]}
    >
      <View id={valueId} style={sheet.fieldContent}>
        {children}
      </View>
    </Touchable>
  );
}

export interface ChipProps extends PressProps {
  selected?: boolean | undefined;
  textStyle?: StyleProp<TextStyle>;
}

/**
 * `selected` changes only the colours here. What a screen reader is told comes from the role and
 * state that the caller passes in the rest.
 */
export function Chip({ children, selected = false, disabled = false, style, textStyle, ...rest }: ChipProps) {
  const { t, controlHeight } = useUi();
  return (
    <Touchable
      {...rest}
      disabled={disabled}
      hitSlop={HIT_SLOP}
      style={[
        sheet.chip,
        { minHeight: controlHeight, ...chosenLook(t, selected) },
        disabled && { opacity: 0.5 },
        style,
      ]}
    >
      {isText(children) ? <ControlText style={[{ textAlign: 'center' }, textStyle]}>{children}</ControlText> : children}
    </Touchable>
  );
}

/**
 * For chips and radio rows. It can stand below `Chip` because it is called only while rendering,
 * when the whole module has been loaded.
 */
const chosenLook = (t: UiTokens, selected: boolean) => ({
  borderColor: selected ? t.primary : t.input,
  backgroundColor: selected ? t.accent : t.background,
});

export interface RadioRowProps extends Omit<PressProps, 'children' | 'accessibilityRole'> {
  label: string;
  selected: boolean;
}

/**
 * Unlike in `Button`, a state from the caller replaces the default one entirely, so it must itself
 * carry `checked` and `disabled`. The role follows the rest and is fixed: the arrow keys of a
 * group look for its rows by role.
 */
export function RadioRow({
  label,
  selected,
  disabled = false,
  accessibilityLabel = label,
  accessibilityState,
  style,
  ...rest
}: RadioRowProps) {
  const { t } = useUi();
  return (
    <Touchable
      {...rest}
      accessibilityRole="radio"
      accessibilityLabel={accessibilityLabel}
      accessibilityState={accessibilityState ?? { checked: selected, disabled }}
      disabled={disabled}
      style={[sheet.radioRow, chosenLook(t, selected), disabled && { opacity: 0.5 }, style]}
    >
      <View style={[sheet.radio, { borderColor: selected ? t.primary : t.input, backgroundColor: t.background }]}>
        {selected && <View style={[sheet.radioDot, { backgroundColor: t.primary }]} />}
      </View>
      <Text style={[sheet.radioLabel, { color: t.foreground }]}>{label}</Text>
    </Touchable>
  );
}

export interface RadioGroupProps extends Omit<BoxProps, 'testID'> {
  /**
   * The measured width includes `RING_ROOM` on both sides. In a column 300 wide the group
   * stretches to 308, and the rows have 308 - 4 - 4 = 300.
   */
  onLayout?: ((event: LayoutChangeEvent) => void) | undefined;
  accessibilityLabel?: string | undefined;
}

/**
 * Its padding makes room for the outlines and an equal negative margin takes it back, so the rows
 * line up with what stands around the group.
 */
export const RadioGroup = ({ children, style, ...rest }: RadioGroupProps) => (
  <View {...rest} accessibilityRole="radiogroup" style={[sheet.radioGroup, style]}>
    {children}
  </View>
);

/**
 * Each path is 12 by 6 units, or 6 by 12, around the point 12,12, so the arrow doesn't shift when
 * its direction changes.
 */
const CHEVRONS = { down: 'M6 9l6 6l6 -6', right: 'M9 6l6 6l-6 6', left: 'M15 6l-6 6l6 6', up: 'M6 15l6 -6l6 6' };

export interface ChevronProps {
  expanded?: boolean | undefined;
  direction?: keyof typeof CHEVRONS | undefined;
  size?: number | undefined;
  color?: string | undefined;
}

/**
 * The default of `direction` reads `expanded`, which therefore has to stand before it. A given
 * direction wins: with "up", `expanded` has no effect.
 */
export function Chevron({ expanded = false, direction = expanded ? 'down' : 'right', size = 22, color }: ChevronProps) {
  const { t } = useUi();
  return <Strokes path={CHEVRONS[direction]} color={color ?? t.foreground} size={size} strokeWidth={2.5} />;
}

/**
 * The name and state come from `label` and `expanded`, both required, so a fold can't be left
 * without them.
 */
export interface FoldButtonProps extends Omit<TouchableProps, 'accessibilityRole' | 'accessibilityLabel'> {
  label: string;
  expanded: boolean;
}

/** Opens and closes what stands below it. */
export const FoldButton = ({ label, expanded, ...rest }: FoldButtonProps) => (
  <Touchable {...rest} ringOnPhone accessibilityLabel={label} accessibilityState={{ expanded }} />
);

/** The colours cycle; what belongs to the certificate's second part has one of its own. */
export function chartFor(tokens: UiTokens, index: number, part2: boolean): ChartColour {
  // The remainder keeps the sign in JavaScript, so the count is added and the remainder taken
  // again. With five colours -1 gives -1, then 4; 7 gives 2, then 7, then 2.
  const count = tokens.chart.length;
  // The last fallback serves two cases: the second part, and an empty list, where the index is NaN
  // and finds nothing.
  return (part2 ? undefined : tokens.chart[((index % count) + count) % count]) ?? tokens.chartPart2;
}

/**
 * The fixed styles; what depends on theme or window is added while rendering. A radio row of one
 * line fills its 48 exactly: 24 of text, 11 of padding twice and 1 of border twice. The circle of
 * 22 is moved down by 1, which centres it on the first line even when the label wraps.
 */
const sheet = StyleSheet.create({
  card: { borderRadius: uiRadius.lg, borderWidth: 1, padding: 16, gap: 12 },
  report: { borderWidth: 1, borderRadius: uiRadius.md, padding: 8 },
  alert: { borderRadius: uiRadius.md, borderWidth: 1, paddingHorizontal: 12, paddingVertical: 8 },
  badge: {
    alignSelf: 'flex-start',
    borderRadius: uiRadius.full,
    borderWidth: 1,
    paddingHorizontal: 6,
    paddingVertical: 1,
  },
  button: { ...row, justifyContent: 'center', gap: 8, borderRadius: uiRadius.md, borderWidth: 1 },
  buttonLabel: { fontWeight: '500', textAlign: 'center', flexShrink: 1 },
  textarea: { minHeight: 72, paddingVertical: 8, textAlignVertical: 'top' },
  fieldContent: { ...row, justifyContent: 'space-between', gap: 8 },
  chip: {
    minWidth: CHIP_MIN_WIDTH,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 12,
    borderRadius: uiRadius.md,
    borderWidth: 1,
  },
  radioRow: {
    flexDirection: 'row',
    alignItems: 'flex-start',
    columnGap: 12,
    minHeight: 48,
    paddingHorizontal: 12,
    paddingVertical: 11,
    borderRadius: uiRadius.md,
    borderWidth: 1,
  },
  radio: {
    width: 22,
    height: 22,
    marginTop: 1,
    flexShrink: 0,
    borderRadius: uiRadius.full,
    borderWidth: 2,
    alignItems: 'center',
    justifyContent: 'center',
  },
  radioDot: { width: 10, height: 10, borderRadius: uiRadius.full },
  radioLabel: { fontSize: 16, lineHeight: 24, flexShrink: 1 },
  radioGroup: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'stretch',
    gap: gap.md,
    padding: RING_ROOM,
    margin: -RING_ROOM,
  },
});
