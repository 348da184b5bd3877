/** A sheet that rises from the bottom of the screen, and the rows that stand in it. */
import type { ReactNode } from 'react';
import { KeyboardAvoidingView, Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { t } from '../../language/i18n';
import { keyboardDismissMode } from '../../platform/input';
import { heading } from '../accessibility';
import { ModalWindow } from '../ModalWindow';
import { Touchable } from '../Touchable';
import { controls, radius, spacing, useTheme } from '../theme/theme';

/**
 * The sheet keeps no open state of its own: the owner sets `visible` and has to clear it when
 * `onClose` is called.
 */
interface BottomSheetProps {
  /**
   * While false nothing is rendered, so the children are unmounted and lose their state; each
   * opening starts them afresh.
   */
  visible: boolean;
  /**
   * Shown as the heading and also given to the window as its label.
   */
  title: string;
  /**
   * Called by a press on the backdrop and, in a full sheet, by the close control; the modal window
   * receives it too.
   */
  onClose: () => void;
  /**
   * Put into a ScrollView in a normal sheet, but into a plain filling view when `full` is set,
   * where a long list without scrolling of its own would be cut off or overflow.
   */
  children?: ReactNode;
  /** Nearly the whole screen, with a close control; the children bring their own scrolling. */
  full?: boolean | undefined;
  /** The sheet holds cards, which need the page's colour behind them. */
  cards?: boolean | undefined;
  /** Stays in sight under the scrolling content: what the sheet is mostly opened for. */
  footer?: ReactNode;
}

/**
 * Stacks a backdrop over the whole window and the panel after it, so the panel lies on top and
 * presses on it do not reach the backdrop. The KeyboardAvoidingView pads its bottom by the
 * keyboard's height, which lifts the panel, as the screen style aligns it to the end.
 */
export function BottomSheet({
  visible,
  title,
  onClose,
  children,
  full = false,
  cards = false,
  footer,
}: BottomSheetProps) {
  const { ui, typography } = useTheme();
  // The bottom inset is added to the panel's own padding: with an inset of 34 the content ends 34
  // plus `spacing.sm` above the screen's edge.
  const insets = useSafeAreaInsets();
  // Has to stay below the hooks, which React needs in the same order at every render, whether the
  // sheet is open or not.
  if (!visible) return null;
  return (
    <ModalWindow label={title} onClose={onClose}>
      <KeyboardAvoidingView behavior="padding" style={sheet.screen}>
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={t('cancel')}
          onPress={onClose}
          style={[StyleSheet.absoluteFill, { backgroundColor: ui.scrim }]}
        />
        <View
          style={[
            sheet.panel,
            full ? sheet.fullHeight : sheet.ownHeight,
            { backgroundColor: cards ? ui.page : ui.popover, paddingBottom: insets.bottom + spacing.sm },
          ]}
        >
          <View aria-hidden style={[sheet.grabBar, { backgroundColor: ui.disabled }]} />
          <View style={sheet.titleRow}>
            <Text
              {...heading(2)}
              testID="sheet-title"
              style={[typography.heading, sheet.title, { color: ui.popoverForeground }]}
            >
              {title}
            </Text>
            {full && (
              <Touchable accessibilityLabel={t('pickerClose')} onPress={onClose} style={sheet.close}>
                <Text style={[typography.body, { fontWeight: '500', color: ui.primary }]}>{t('pickerClose')}</Text>
              </Touchable>
            )}
          </View>
          {full ? (
            <View style={sheet.fill}>{children}</View>
          ) : (
            <ScrollView
              style={sheet.scroll}
              contentContainerStyle={sheet.content}
              keyboardDismissMode={keyboardDismissMode}
              keyboardShouldPersistTaps="handled"
            >
              {children}
            </ScrollView>
          )}
          {footer ? <View style={[sheet.footer, { borderTopColor: ui.separator }]}>{footer}</View> : null}
        </View>
      </KeyboardAvoidingView>
    </ModalWindow>
  );
}

/**
 * What one row of a sheet takes; only the label is required.
 */
interface SheetRowProps {
  label: string;
  /**
   * Drawn as a second line and also given to screen readers as the hint. An empty text draws no
   * line.
   */
  detail?: string | undefined;
  /**
   * The row does not close the sheet after a press; the handler has to do that where it is wanted.
   */
  onPress?: (() => void) | undefined;
  /**
   * `danger` changes the colour of the label and nothing else.
   */
  tone?: 'normal' | 'danger' | undefined;
  disabled?: boolean | undefined;
  /**
   * Blocks presses and is reported to screen readers as disabled and busy, but unlike `disabled`
   * it does not dim the row.
   */
  busy?: boolean | undefined;
}

/**
 * Either `disabled` or `busy` stops presses. The background changes while a finger is down, and a
 * disabled row is drawn at half opacity.
 */
export function SheetRow({ label, detail, onPress, tone = 'normal', disabled = false, busy = false }: SheetRowProps) {
  const { ui, typography } = useTheme();
  return (
    <Touchable
      accessibilityLabel={label}
      accessibilityHint={detail}
      accessibilityState={{ disabled: disabled || busy, busy }}
      disabled={disabled || busy}
      onPress={onPress}
      style={({ pressed }) => [sheet.row, pressed && { backgroundColor: ui.muted }, disabled && { opacity: 0.5 }]}
    >
      <Text style={[typography.body, { color: tone === 'danger' ? ui.destructiveText : ui.popoverForeground }]}>
        {label}
      </Text>
      {detail ? <Text style={[typography.caption, { color: ui.mutedForeground }]}>{detail}</Text> : null}
    </Touchable>
  );
}

/**
 * Used for the two upper corners only, as the lower edge of the panel meets the bottom of the
 * screen.
 */
const CORNER = 16;

/**
 * In a room 800 high, a full sheet is 736 high whatever it holds, and a normal one grows with its
 * content up to 680. There `scroll` may shrink but not grow: a short list takes just its own
 * height, and a long one gives way so that title and footer stay in sight. The negative margin of
 * `row` cancels its padding, which lines the label up with the title while the pressed background
 * reaches further out.
 */
const sheet = StyleSheet.create({
  screen: { flex: 1, justifyContent: 'flex-end' },
  panel: {
    width: '100%',
    maxWidth: controls.contentMaxWidth,
    alignSelf: 'center',
    borderTopLeftRadius: CORNER,
    borderTopRightRadius: CORNER,
  },
  fullHeight: { height: '92%' },
  ownHeight: { maxHeight: '85%' },
  grabBar: { width: 40, height: 4, marginTop: spacing.xs, alignSelf: 'center', borderRadius: radius.full },
  titleRow: {
    minHeight: controls.minHeight,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    paddingHorizontal: spacing.md,
  },
  title: { flex: 1 },
  close: {
    minWidth: controls.minHeight,
    minHeight: controls.minHeight,
    alignItems: 'center',
    justifyContent: 'center',
  },
  fill: { flex: 1 },
  scroll: { flexGrow: 0, flexShrink: 1 },
  content: { paddingHorizontal: spacing.md, paddingBottom: spacing.xs, gap: spacing.xxs },
  footer: {
    gap: spacing.xs,
    paddingTop: spacing.sm,
    paddingHorizontal: spacing.md,
    borderTopWidth: StyleSheet.hairlineWidth,
  },
  row: {
    minHeight: controls.minHeight,
    justifyContent: 'center',
    paddingVertical: spacing.xs,
    paddingHorizontal: spacing.xs,
    marginHorizontal: -spacing.xs,
    borderRadius: radius.md,
  },
});
