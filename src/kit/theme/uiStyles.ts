/** The shared styles of phone screens, made once for each theme and kind of window. */
import { StyleSheet, type TextStyle } from 'react-native';
import { BUTTON_MIN_WIDTH, controls, controlText, getTheme, radius, spacing, type Theme, useTheme } from './theme';

/** 6 % of a colour, as the last two digits of #rrggbbaa. */
const FAINT = '0F';

/**
 * Builds a whole style sheet from one theme. Nothing in it follows the window or the theme later,
 * so each combination needs a sheet of its own, which stylesFor keeps. A new input that changes
 * the result must also reach the key there.
 */
function makeStyles(theme: Theme, narrow: boolean) {
  const { ui, typography, fontSize, textScale, mode, highContrast, focusWidth } = theme;
  // The side space shared by body, titleWrap and footer, so that their contents start at the same
  // left edge. footerColumn subtracts it twice from its maximum width, because the footer's
  // padding lies outside that column while the body's padding lies inside its own.
  const inset = narrow ? spacing.sm : spacing.md;
  const column = { width: '100%', maxWidth: controls.contentMaxWidth, alignSelf: 'center' } as const;
  // Line height grows with the user's text size: a textScale of 1.5 gives 33. Labels and button
  // texts share it, so both keep the same proportion to their letters.
  const controlLine = 22 * textScale;
  // Used by both card and group, which differ only in padding and gap. The shadow colour is made
  // by appending two digits, so ui.foreground must be in the six-digit form: #112233 becomes
  // #1122330F. In dark mode the spread of false adds no shadow at all.
  const surface = {
    backgroundColor: ui.card,
    borderRadius: radius.lg,
    ...(mode === 'light' && { boxShadow: `0px 1px 6px ${ui.foreground}${FAINT}` }),
  };
  // Copies the typography entry, so the theme's own object stays unchanged, and sets the colour
  // last so that it wins over one in the entry.
  const text = (style: TextStyle, color: string): TextStyle => ({ ...style, color });
  return StyleSheet.create({
    safe: { flex: 1, backgroundColor: ui.page },
    body: { ...column, padding: inset, gap: narrow ? spacing.xs : spacing.sm },
    fill: { flex: 1 },
    footer: {
      paddingHorizontal: inset,
      paddingVertical: spacing.xs,
      gap: spacing.xs,
      borderTopWidth: StyleSheet.hairlineWidth,
      borderTopColor: ui.separator,
      backgroundColor: ui.page,
    },
    /** Lines the footer's controls up with the content above. */
    footerColumn: { ...column, maxWidth: controls.contentMaxWidth - 2 * inset, gap: spacing.xs },
    frame: { flex: 1, flexDirection: 'row', width: '100%' },
    mainColumn: { flex: 1, minWidth: 0 },
    mainScroll: { flex: 1, minWidth: 0 },
    title: { ...text(typography.title, ui.foreground), flexShrink: 1 },
    titleWrap: { ...column, paddingHorizontal: inset, zIndex: 30, overflow: 'visible' },
    titleBar: {
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'space-between',
      gap: spacing.sm,
      paddingTop: narrow ? spacing.xs : spacing.sm,
    },
    text: text(typography.body, ui.foreground),
    headline: text(typography.headline, ui.foreground),
    fieldLabel: text({ ...typography.body, lineHeight: controlLine, fontWeight: '600' }, ui.foreground),
    muted: text(typography.subhead, ui.mutedForeground),
    error: text(typography.subhead, ui.destructiveText),
    input: {
      borderWidth: focusWidth,
      borderColor: highContrast ? ui.border : 'transparent',
      borderRadius: radius.lg,
      minHeight: controls.minHeight,
      paddingHorizontal: spacing.md,
      paddingVertical: spacing.xs,
      fontSize: typography.body.fontSize,
      fontWeight: typography.body.fontWeight,
      backgroundColor: ui.background,
      color: ui.foreground,
    },
    inputOnCard: { backgroundColor: ui.muted },
    inputHairline: { borderColor: ui.border },
    inputFocused: { borderColor: ui.ring, borderWidth: focusWidth },
    inputError: { borderColor: ui.destructiveSoft, backgroundColor: ui.destructiveSoft },
    phoneInputRow: { flexDirection: 'row', alignItems: 'center', gap: spacing.xs },
    phonePrefix: { ...text(typography.body, ui.foreground), minWidth: 40 },
    phoneInput: { flex: 1, minWidth: 0 },
    button: {
      borderRadius: radius.md,
      borderWidth: 0,
      minHeight: controls.minHeight,
      minWidth: BUTTON_MIN_WIDTH,
      paddingVertical: spacing.xs,
      paddingHorizontal: spacing.lg,
      alignItems: 'center',
      justifyContent: 'center',
    },
    buttonText: {
      ...controlText,
      fontSize: fontSize.body,
      lineHeight: controlLine,
      fontWeight: '500',
      color: ui.primaryForeground,
    },
    buttonSpinner: { ...StyleSheet.absoluteFill, alignItems: 'center', justifyContent: 'center' },
    secondary: { backgroundColor: ui.primaryTint },
    row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: spacing.xs },
    card: { ...surface, padding: controls.cardPadding, gap: spacing.sm },
    group: surface,
    separator: { height: StyleSheet.hairlineWidth, backgroundColor: ui.separator, marginLeft: 16 },
  });
}

/**
 * Derived from the sheet itself, so a style added to or removed from makeStyles changes this type
 * without further edits.
 */
export type UiStyles = ReturnType<typeof makeStyles>;

/**
 * Shared by the whole module and never emptied. It grows by one sheet for each combination in use,
 * not for each screen or render.
 */
const made = new Map<string, UiStyles>();

/**
 * Returns the same object for equal inputs, so screens can rely on its identity between renders.
 */
function stylesFor(theme: Theme, narrow: boolean): UiStyles {
  // For example "light|false|1|true" for a narrow window. makeStyles also reads ui, typography,
  // fontSize and focusWidth, so these must follow from the three theme values here; otherwise two
  // themes would share one sheet.
  const key = [theme.mode, theme.highContrast, theme.textScale, narrow].join('|');
  const known = made.get(key);
  if (known) return known;
  const styles = makeStyles(theme, narrow);
  made.set(key, styles);
  return styles;
}

/** For the light theme and a wide window; screens that follow the user's choices take `useUiStyles`. */
export const styles: UiStyles = stylesFor(getTheme('light'), false);

/**
 * Reads the theme on each render, so a change of mode, contrast, text size or width picks another
 * sheet, made at its first use.
 */
export function useUiStyles(): UiStyles {
  const theme = useTheme();
  return stylesFor(theme, theme.narrow);
}
