/** The surfaces of phone screens: cards, list rows, separators and notices. */
import { Children, type ReactNode, useContext } from 'react';
import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { t } from '../../language/i18n';
import { shareText } from '../../platform/dialogs';
import { inLanguage } from '../accessibility';
import { Icon, type IconName, icons } from '../icons';
import { isText } from '../isText';
import { Touchable } from '../Touchable';
import { radius, spacing, type UiTokens, useTheme } from '../theme/theme';
import { FieldHint, SectionLabel, useRowHeight } from './phoneControls';
import { ChevronSlotContext, CompactLinkContext, monoFont, OnCardContext, useUiStyles } from './ui';

export interface CardProps {
  children?: ReactNode;
  /** For list rows, which reach the card's edges. */
  grouped?: boolean | undefined;
  style?: StyleProp<ViewStyle>;
  testID?: string | undefined;
  label?: string | undefined;
  footer?: ReactNode;
  /** Every row of a grouped card keeps the room of a chevron, so that values line up. */
  chevronSlot?: boolean | undefined;
}

/**
 * Everything inside learns through a context that it stands on a card. A grouped card is two
 * views: `style` and `testID` go to the outer one, and the inner one cuts the rows to the rounded
 * corners. The chevron slot is passed on only in the grouped branch, so `chevronSlot` changes
 * nothing on a plain card.
 */
export function Card({ children, grouped = false, style, testID, label, footer, chevronSlot = false }: CardProps) {
  const styles = useUiStyles();
  const card = (
    <OnCardContext value={true}>
      {grouped ? (
        // The shadow lies outside the clipped rows.
        <View style={[styles.group, style]} testID={testID}>
          <View style={sheet.clipped}>
            <ChevronSlotContext value={chevronSlot}>{children}</ChevronSlotContext>
          </View>
        </View>
      ) : (
        <View style={[styles.card, style]} testID={testID}>
          {children}
        </View>
      )}
    </OnCardContext>
  );
  // A bare card is its own root, so `style` acts directly in the parent's layout. Once a label or
  // footer is given, the root becomes another view, so a card that gains its first label later
  // mounts its children anew and they lose their state. A null footer still gets the wrapper, but
  // no footer box.
  if (label === undefined && footer === undefined) return card;
  return (
    <View style={sheet.labelled}>
      {label !== undefined && <SectionLabel>{label}</SectionLabel>}
      {card}
      {footer ? <View style={sheet.footer}>{isText(footer) ? <FieldHint>{footer}</FieldHint> : footer}</View> : null}
    </View>
  );
}

interface SeparatorProps {
  /** Starts under the labels of rows with an icon. */
  icon?: boolean | undefined;
  /** Starts under the labels of choice rows. */
  choice?: boolean | undefined;
}

/**
 * If both flags are set, the indent for choice rows wins, because it comes last in the style
 * array.
 */
export function Separator({ icon = false, choice = false }: SeparatorProps) {
  const styles = useUiStyles();
  // 56 is where the label of a row with a plain icon begins: 16 of row padding, 24 of icon, 4 of
  // icon margin and 12 of gap.
  return <View style={[styles.separator, icon && { marginLeft: 56 }, choice && { marginLeft: 50 }]} />;
}

/** Rows with a line between each two, whichever of them are there. */
export const SeparatedRows = ({ children, ...line }: SeparatorProps & { children?: ReactNode }) =>
  Children.toArray(children).flatMap((row, index) =>
    // biome-ignore lint/suspicious/noArrayIndexKey: the lines are all alike
    index > 0 ? [<Separator key={`above ${index}`} {...line} />, row] : [row],
  );

export interface ListRowProps {
  label: string;
  secondary?: string | undefined;
  secondaryLanguage?: string | undefined;
  secondaryTone?: 'destructive' | undefined;
  /**
   * An empty string counts as no value, while the string "0" is shown.
   */
  value?: string | undefined;
  /**
   * Sets the value in digits of equal width, aligned to the right. With `badge` also set, the pill
   * wins.
   */
  numeric?: boolean | undefined;
  /** The value is a count in a pill. */
  badge?: boolean | undefined;
  /**
   * Changes only a value that is neither a badge nor numeric.
   */
  mono?: boolean | undefined;
  icon?: IconName | undefined;
  /** The icon sits on a tinted tile. */
  tile?: boolean | undefined;
  /**
   * "destructive" colours the label and "attention" tints the background of the whole row; neither
   * touches the value.
   */
  tone?: 'destructive' | 'attention' | undefined;
  emphasis?: boolean | undefined;
  /** The row does something instead of opening something. */
  action?: boolean | undefined;
  /**
   * Left out, it follows `onPress`: a row that can be pressed shows a chevron. `action` hides it
   * even when this is true.
   */
  chevron?: boolean | undefined;
  trailing?: ReactNode;
  disabled?: boolean | undefined;
  onPress?: (() => void) | undefined;
  /**
   * Takes effect only together with `onPress`, since a row without that is a plain view.
   */
  onLongPress?: (() => void) | undefined;
  accessibilityLabel?: string | undefined;
  testID?: string | undefined;
}

/**
 * Draws the same content in one of two shells, a touchable or a plain view, depending on
 * `onPress`. All props go on to RowContent, which works out colours, chevron and value for itself.
 */
export function ListRow(props: ListRowProps) {
  const { label, secondary, value, disabled = false, tone, onPress, onLongPress, testID } = props;
  const { ui } = useTheme();
  const minHeight = useRowHeight(Boolean(secondary));
  // Empty parts drop out: "Unsent", "Interviews" and "0" give "Unsent, Interviews, 0", and a lone
  // "Security" gives just that. What stands in `trailing` is not part of the name, so a caller who
  // puts information there has to give a label of its own.
  const accessibilityLabel = props.accessibilityLabel ?? [label, secondary, value].filter(Boolean).join(', ');
  const style = [sheet.row, { minHeight }, tone === 'attention' && { backgroundColor: ui.attentionTint }];
  if (!onPress) {
    return (
      <View style={style} testID={testID}>
        <RowContent {...props} />
      </View>
    );
  }
  // The pressed colour comes after the row's own style, so it also covers the attention tint while
  // a finger is down.
  return (
    <Touchable
      accessibilityLabel={accessibilityLabel}
      accessibilityState={{ disabled }}
      disabled={disabled}
      onPress={onPress}
      onLongPress={onLongPress}
      testID={testID}
      style={({ pressed }) => [style, pressed && { backgroundColor: ui.muted }]}
    >
      <RowContent {...props} />
    </Touchable>
  );
}

/**
 * Returns a fragment, so the pieces are direct children of the row and take its gap and alignment.
 * The default of `chevron` reads `onPress`, which therefore has to stand before it in the
 * parameter list; the other way round, the default would read a binding that is not yet
 * initialised and throw.
 */
function RowContent({
  label,
  secondary,
  secondaryLanguage,
  secondaryTone,
  value,
  numeric = false,
  badge = false,
  mono = false,
  icon,
  tile = false,
  tone,
  emphasis = false,
  action = false,
  onPress,
  chevron = onPress !== undefined,
  trailing,
  disabled = false,
}: ListRowProps) {
  const { ui, typography } = useTheme();
  // True when the card around keeps room for chevrons. A row without one then still gets the empty
  // box, and its value ends where those of its neighbours do.
  const chevronSlot = useContext(ChevronSlotContext);
  const showsChevron = chevron && !action;
  // Decides who gives way in a tight row. Beside a plain value the label takes its natural width,
  // up to 70%, and the value fills the rest and is cut. Otherwise the label stretches and pushes a
  // number, a badge or trailing content to the far end.
  const plainValue = Boolean(value) && !numeric && !badge;
  // The first match wins: disabled, then action, then the destructive tone. A destructive row that
  // is also an action therefore gets the action colour.
  const labelColor = disabled
    ? ui.mutedForeground
    : action
      ? ui.primary
      : tone === 'destructive'
        ? ui.destructiveText
        : ui.foreground;
  const secondaryColor = secondaryTone === 'destructive' && !disabled ? ui.destructiveText : ui.mutedForeground;
  return (
    <>
      {icon && (
        <View style={tile ? [sheet.tile, { backgroundColor: ui.primaryTint }] : sheet.icon}>
          <Icon name={icon} size={24} color={disabled ? ui.mutedForeground : ui.primary} />
        </View>
      )}
      <View style={plainValue ? sheet.labelBesideValue : sheet.label}>
        <Text style={[typography.body, { fontWeight: emphasis ? '600' : '400', color: labelColor }]}>{label}</Text>
        {secondary ? (
          <Text {...inLanguage(secondaryLanguage)} style={[typography.subhead, { color: secondaryColor }]}>
            {secondary}
          </Text>
        ) : null}
      </View>
      {value ? <RowValue value={value} numeric={numeric} badge={badge} mono={mono} /> : null}
      {trailing ? (
        // In a box of its own, a link stands level with the row.
        <View>
          <CompactLinkContext value={true}>{trailing}</CompactLinkContext>
        </View>
      ) : null}
      {(showsChevron || chevronSlot) && (
        <View style={sheet.chevron}>
          {showsChevron && <Icon name={icons.chevronRight} size={16} color={ui.mutedForeground} />}
        </View>
      )}
    </>
  );
}

/**
 * The badge is tested before the number, and `mono` counts only when neither applies.
 */
function RowValue({ value, numeric, badge, mono }: { value: string; numeric: boolean; badge: boolean; mono: boolean }) {
  const { ui, typography, textScale } = useTheme();
  if (badge) {
    return (
      <View style={sheet.badgeColumn}>
        <View style={[sheet.badge, { backgroundColor: ui.attention }]}>
          <Text style={[typography.subhead, sheet.digits, { fontWeight: '700', color: ui.onAttention }]}>{value}</Text>
        </View>
      </View>
    );
  }
  // The minimum width grows with the text size, so short numbers in neighbouring rows keep a
  // common column: 48 at scale 1, 72 at scale 1.5.
  if (numeric) {
    return (
      <Text
        style={[
          typography.body,
          sheet.digits,
          sheet.toRight,
          { minWidth: 48 * textScale, fontWeight: '600', color: ui.foreground },
        ]}
      >
        {value}
      </Text>
    );
  }
  // The cut falls in the middle, so both the start and the end of a long value, such as an address
  // or an identifier, stay readable.
  return (
    <Text
      numberOfLines={1}
      ellipsizeMode="middle"
      style={[
        sheet.toRight,
        sheet.valueSpace,
        mono
          ? [typography.subhead, { fontFamily: monoFont, color: ui.mutedForeground }]
          : [typography.body, { color: ui.foreground }],
      ]}
    >
      {value}
    </Text>
  );
}

export type NoticeTone = 'info' | 'warning' | 'error' | 'success';

/**
 * The table is built on each call because its colours come from the current theme. A new tone has
 * to be added here as well as to the type, or the lookup no longer type-checks.
 */
const noticeLook = (ui: UiTokens, tone: NoticeTone) =>
  ({
    info: { fill: ui.primaryTint, icon: icons.info, color: ui.primary },
    warning: { fill: ui.attentionTint, icon: icons.warning, color: ui.foreground },
    error: { fill: ui.destructiveSoft, icon: icons.error, color: ui.destructiveText },
    success: { fill: ui.successTint, icon: icons.success, color: ui.success },
  })[tone];

export interface NoticeProps {
  tone?: NoticeTone | undefined;
  children?: ReactNode;
  /** Stands under the message. */
  action?: ReactNode;
  testID?: string | undefined;
}

export function Notice({ tone = 'info', children, action, testID }: NoticeProps) {
  const { ui, typography } = useTheme();
  const look = noticeLook(ui, tone);
  // Urgent notices get the alert role and an assertive live region; the others are announced
  // politely.
  const urgent = tone === 'warning' || tone === 'error';
  return (
    <View
      {...(urgent && { accessibilityRole: 'alert' })}
      aria-live={urgent ? 'assertive' : 'polite'}
      style={[sheet.notice, { backgroundColor: look.fill }]}
      testID={testID}
    >
      <View style={sheet.noticeRow}>
        <Icon name={look.icon} color={look.color} />
        <View style={sheet.label}>
          {isText(children) ? <Text style={[typography.subhead, { color: ui.foreground }]}>{children}</Text> : children}
        </View>
      </View>
      {action}
    </View>
  );
}

/** A server's code for a failure, to copy or pass on to whoever helps. */
export function DetailsChip({ code }: { code: string | null | undefined }) {
  // The hook has to run before the early return, or the number of hooks would change between
  // renders when a code appears or goes away.
  const { ui, typography } = useTheme();
  if (!code) return null;
  // A rejected share is swallowed on purpose: the code stays on screen and can be selected by
  // hand.
  return (
    <Touchable
      accessibilityLabel={t('detailsChipLabel', { code })}
      onPress={() => void shareText(code).catch(() => {})}
      style={[sheet.detailsChip, { backgroundColor: ui.muted }]}
    >
      <Text selectable style={[typography.caption, { color: ui.mutedForeground }]}>
        {t('detailsChip', { code })}
      </Text>
    </Touchable>
  );
}

/** The message of the last failure, if there is one. */
export const ErrorNotice = ({ text }: { text: string | undefined }) =>
  text ? <Notice tone="error">{text}</Notice> : null;

/**
 * The chevron box has a fixed width of 24, whether or not an icon is in it; the reserved slot
 * depends on that. The badge column and a numeric value at text scale 1 share the minimum width of
 * 48.
 */
const sheet = StyleSheet.create({
  clipped: { borderRadius: radius.lg, overflow: 'hidden' },
  labelled: { gap: spacing.xs },
  footer: { paddingHorizontal: 16 },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 16,
    paddingVertical: 8,
  },
  icon: { marginRight: 4 },
  tile: { width: 48, height: 48, borderRadius: radius.lg, alignItems: 'center', justifyContent: 'center' },
  label: { flex: 1 },
  labelBesideValue: { flexGrow: 0, flexShrink: 0, maxWidth: '70%' },
  toRight: { textAlign: 'right' },
  digits: { fontVariant: ['tabular-nums'] },
  valueSpace: { flex: 1, minWidth: 48 },
  badgeColumn: { minWidth: 48, alignItems: 'flex-end' },
  badge: {
    minWidth: 32,
    minHeight: 32,
    paddingHorizontal: 8,
    borderRadius: radius.full,
    alignItems: 'center',
    justifyContent: 'center',
  },
  chevron: { width: 24, alignItems: 'flex-end' },
  notice: { borderRadius: radius.lg, padding: 12, gap: 8 },
  noticeRow: { flexDirection: 'row', alignItems: 'flex-start', gap: 8 },
  detailsChip: {
    minHeight: 32,
    alignSelf: 'flex-start',
    justifyContent: 'center',
    paddingHorizontal: 10,
    borderRadius: radius.full,
  },
});
