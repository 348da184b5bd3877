/** The one compact bar above a form that fills the screen, and the sheet that its menu opens. */
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { heading } from '../kit/accessibility';
import { CheckMark } from '../kit/choices';
import { Chevron } from '../kit/desk/formKit';
import { BottomSheet, SheetRow } from '../kit/phone/BottomSheet';
import { Strokes } from '../kit/Strokes';
import { Touchable } from '../kit/Touchable';
import { controls, radius, spacing, useTheme } from '../kit/theme/theme';
import { t } from '../language/i18n';

/**
 * Chooses both the text and the colour of the save mark, so a new state needs an entry in each of
 * the two tables.
 */
export type SaveState = 'saved' | 'saving' | 'unsaved';

/**
 * One row of a `Sheet`, which serves for actions and for choices alike. `selected` decides between
 * the two: left out, the row is an action; false is a choice that isn't the current one.
 */
export interface FormMenuItem {
  key: string;
  label: string;
  onPress: () => void;
  disabled?: boolean | undefined;
  /** Given only in lists of choices. */
  selected?: boolean | undefined;
}

/**
 * Shows the decision on consent in the bar. The decision only picks the colour; the wording comes
 * ready in `label`.
 */
export interface ConsentChip {
  label: string;
  /** "granted", "refused" or another value. */
  decision: string;
  /** Without it the chip only informs. */
  onPress?: (() => void) | undefined;
}

interface FormTopBarProps {
  title: string;
  /** Stands above the title. */
  label?: string | undefined;
  /**
   * Comes from outside: the bar shows the state of saving but doesn't save or keep track of it.
   */
  saveState: SaveState;
  onBack: () => void;
  menuItems: readonly FormMenuItem[];
  /**
   * Blocks back, the menu button and the consent chip together. The chip for problems stays
   * usable.
   */
  disabled?: boolean | undefined;
  /**
   * Zero, the default, shows no chip at all.
   */
  problemCount?: number | undefined;
  onProblems?: (() => void) | undefined;
  consentChip?: ConsentChip | undefined;
}

/**
 * `satisfies` makes a state without a text a compile error, while `as const` keeps the exact text
 * keys for `t`.
 */
const SAVE_STATE_TEXT = {
  saved: 'saveStateSaved',
  saving: 'saveStateSaving',
  unsaved: 'saveStateUnsaved',
} as const satisfies Record<SaveState, string>;

/** Three dots, one above the other. */
const MORE_PATH = 'M12 5v.01M12 12v.01M12 19v.01';

/**
 * Keeps nothing but whether its menu is open; all else comes in through the props. The title takes
 * the room that the buttons, the chips and the save mark leave over.
 */
export function FormTopBar({
  title,
  label,
  saveState,
  onBack,
  menuItems,
  disabled = false,
  problemCount = 0,
  onProblems,
  consentChip,
}: FormTopBarProps) {
  const { ui, typography } = useTheme();
  const [menuOpen, setMenuOpen] = useState(false);
  // Serves twice: as the visible text and as the label for screen readers. The second remains when
  // the first is left out, so the state is never told by the colour of the dot alone.
  const saveText = t(SAVE_STATE_TEXT[saveState]);
  const saveColor = { saved: ui.success, saving: ui.warningText, unsaved: ui.destructiveText }[saveState];
  // Also decides about the save text further down: as soon as there is a chip, for problems or for
  // consent, the text makes way and only the dot remains, since the bar has a single row.
  const hasProblems = problemCount > 0;
  // A label above the title needs a second line, hence the minimum of 56 in place of the usual
  // height.
  return (
    <View style={[sheet.bar, { minHeight: label ? 56 : controls.minHeight, borderBottomColor: ui.border }]}>
      <Touchable
        accessibilityLabel={t('back')}
        testID="header-back"
        disabled={disabled}
        accessibilityState={{ disabled }}
        onPress={onBack}
        style={[sheet.button, disabled && sheet.dim]}
      >
        <Chevron direction="left" color={ui.foreground} />
      </Touchable>
      <View style={sheet.titles}>
        {label ? (
          <Text numberOfLines={1} style={[typography.caption, { color: ui.mutedForeground }]}>
            {label}
          </Text>
        ) : null}
        <Text numberOfLines={1} {...heading(1)} style={[typography.body, sheet.title, { color: ui.foreground }]}>
          {title}
        </Text>
      </View>
      {hasProblems && (
        <Chip
          label={t('problemsChip', { count: problemCount })}
          color={ui.destructiveText}
          testID="problems-chip"
          onPress={onProblems}
        />
      )}
      {consentChip && (
        <Chip
          label={consentChip.label}
          color={
            consentChip.decision === 'granted'
              ? ui.success
              : consentChip.decision === 'refused'
                ? ui.destructiveText
                : ui.warningText
          }
          hint={consentChip.onPress && t('consentChipChangeHint')}
          testID="consent-chip"
          disabled={disabled || !consentChip.onPress}
          onPress={consentChip.onPress}
        />
      )}
      <View accessible accessibilityLabel={saveText} accessibilityRole="image" testID="save-state" style={sheet.save}>
        <View style={[sheet.dot, { backgroundColor: saveColor }]} />
        {!hasProblems && !consentChip && (
          <Text style={[typography.caption, { color: ui.mutedForeground }]}>{saveText}</Text>
        )}
      </View>
      <Touchable
        accessibilityLabel={t('moreActions')}
        testID="form-menu"
        disabled={disabled}
        accessibilityState={{ disabled, expanded: menuOpen }}
        onPress={() => setMenuOpen(true)}
        style={[sheet.button, disabled && sheet.dim]}
      >
        <Strokes path={MORE_PATH} color={ui.foreground} size={22} strokeWidth={3} />
      </Touchable>
      <Sheet visible={menuOpen} title={t('formMenuTitle')} items={menuItems} onClose={() => setMenuOpen(false)} />
    </View>
  );
}

/**
 * `color` is used for the border and the text alike. `hint` tells screen readers what a press
 * does, so it is given only where a press does something.
 */
interface ChipProps {
  label: string;
  color: string;
  hint?: string | undefined;
  testID: string;
  disabled?: boolean | undefined;
  onPress?: (() => void) | undefined;
}

/**
 * A disabled chip isn't dimmed, because it still informs: a consent chip without `onPress` is
 * disabled by the bar but has to stay readable. It is lower than the buttons, so `hitSlop` widens
 * the area that takes a touch.
 */
function Chip({ label, color, hint, testID, disabled = false, onPress }: ChipProps) {
  const { typography } = useTheme();
  return (
    <Touchable
      accessibilityLabel={label}
      accessibilityHint={hint}
      accessibilityState={disabled ? { disabled } : {}}
      disabled={disabled}
      hitSlop={spacing.xs}
      testID={testID}
      onPress={onPress}
      style={({ pressed }) => [sheet.chip, { borderColor: color }, pressed && { opacity: 0.7 }]}
    >
      <Text numberOfLines={1} style={[typography.caption, { fontWeight: '600', color }]}>
        {label}
      </Text>
    </Touchable>
  );
}

/**
 * The owner holds `visible`. The sheet can only ask to be closed, through `onClose`, and does so
 * before it runs a chosen item.
 */
interface SheetProps {
  visible: boolean;
  title: string;
  items: readonly FormMenuItem[];
  onClose: () => void;
}

/** A sheet of actions, or of choices with the current one marked. */
export function Sheet({ visible, title, items, onClose }: SheetProps) {
  const rows = items.map((item) => {
    // Closes first and acts second. An action may open another sheet or dialog, and a close that
    // came after it could shut that one again if both hang on the same state.
    const press = () => {
      onClose();
      item.onPress();
    };
    // Compares with undefined and not for truth: an unselected choice has `selected` false and
    // must still be drawn as a choice, with room for the mark.
    return item.selected === undefined ? (
      <SheetRow key={item.key} label={item.label} disabled={item.disabled} onPress={press} />
    ) : (
      <ChoiceItem key={item.key} label={item.label} disabled={item.disabled} selected={item.selected} onPress={press} />
    );
  });
  // One item with `selected` is enough to make the list a menu. Items with false, true and false
  // give three menu items within a menu; the role of the rows needs that parent to make sense to a
  // screen reader. A list of actions goes into the sheet without it.
  const choices = items.some(({ selected }) => selected !== undefined);
  return (
    <BottomSheet visible={visible} title={title} onClose={onClose}>
      {choices ? (
        <View accessibilityRole="menu" accessibilityLabel={title}>
          {rows}
        </View>
      ) : (
        rows
      )}
    </BottomSheet>
  );
}

/**
 * The mark has a column of its own that stays when it is empty, so the labels line up whichever
 * choice is current. The choice is also told by bold text and, for screen readers, by the
 * accessibility state.
 */
function ChoiceItem({ label, selected, disabled = false, onPress }: Omit<FormMenuItem, 'key'> & { selected: boolean }) {
  const { ui, typography } = useTheme();
  return (
    <Touchable
      accessibilityRole="menuitem"
      accessibilityLabel={label}
      accessibilityState={{ disabled, selected }}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [sheet.choice, pressed && { backgroundColor: ui.muted }, disabled && sheet.dim]}
    >
      <View style={sheet.mark}>{selected && <CheckMark color={ui.primary} size={18} />}</View>
      <Text style={[typography.body, { color: ui.popoverForeground, fontWeight: selected ? '700' : '400' }]}>
        {label}
      </Text>
    </Touchable>
  );
}

/**
 * `titles` has `minWidth: 0` so that a long title is cut off within its own space and doesn't push
 * the buttons out of the bar. For the same reason a chip is at most 150 wide and may shrink, its
 * text ending on one line. Buttons keep the full touch size whatever the icon measures.
 */
const sheet = StyleSheet.create({
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.xs,
    paddingHorizontal: spacing.xxs,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  button: {
    width: controls.minTouchTarget,
    height: controls.minTouchTarget,
    alignItems: 'center',
    justifyContent: 'center',
  },
  dim: { opacity: 0.5 },
  titles: { flex: 1, minWidth: 0 },
  title: { fontWeight: '600' },
  chip: {
    minHeight: 28,
    maxWidth: 150,
    flexShrink: 1,
    justifyContent: 'center',
    borderWidth: 1,
    borderRadius: radius.full,
    paddingHorizontal: spacing.xs,
  },
  save: { flexDirection: 'row', alignItems: 'center', gap: spacing.xxs },
  dot: { width: 10, height: 10, borderRadius: radius.full },
  choice: { minHeight: controls.minHeight, flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  mark: { width: 20 },
});
