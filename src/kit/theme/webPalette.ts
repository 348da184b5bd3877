/** The theme's tokens under the roles that the browser's own page elements use. */
import { useMemo } from 'react';
import type { Mode } from './palettes';
import { type UiTokens, ui, uiHighContrast, useTheme } from './theme';

/** The font of React Native's texts in a browser, for the page elements that stand among them. */
export const PAGE_FONT_FAMILY = '-apple-system, BlinkMacSystemFont, "Segoe UI", Roboto, Helvetica, Arial, sans-serif';

/**
 * Several roles may share one token, so a role can be recoloured here without touching the others.
 * The dark flag matters only for bar, onBar, closeBg and closeText: a dark bar takes the accent
 * instead of the primary colour, and the close colours turn into light on dark.
 */
const rolesOf = (tokens: UiTokens, dark: boolean) => ({
  primary: tokens.primary,
  bar: dark ? tokens.accent : tokens.primary,
  onBar: dark ? tokens.foreground : tokens.primaryForeground,
  page: tokens.page,
  card: tokens.card,
  muted: tokens.muted,
  header: tokens.muted,
  text: tokens.foreground,
  textMuted: tokens.mutedForeground,
  border: tokens.border,
  borderSoft: tokens.secondary,
  cardEdge: tokens.border,
  pillBorder: tokens.border,
  pillBg: tokens.accent,
  selected: tokens.primary,
  onSelected: tokens.primaryForeground,
  demo: tokens.warning,
  demoBorder: tokens.warningBorder,
  onDemo: tokens.warningForeground,
  chipBg: tokens.muted,
  blocked: tokens.destructiveText,
  disabledBg: tokens.muted,
  disabledBorder: tokens.border,
  disabledText: tokens.mutedForeground,
  yes: tokens.destructive,
  onYes: tokens.destructiveForeground,
  no: tokens.success,
  onNo: tokens.primaryForeground,
  warnBg: tokens.warning,
  warnBorder: tokens.warningBorder,
  warnText: tokens.warningForeground,
  viewerBg: tokens.page,
  closeBg: dark ? tokens.foreground : tokens.card,
  closeText: dark ? tokens.page : tokens.foreground,
});

export type WebPalette = Readonly<ReturnType<typeof rolesOf>>;

/**
 * Pairs each token set with its matching flag, so a caller can't combine dark tokens with light
 * roles.
 */
const bothModes = (tokens: Record<Mode, UiTokens>): Readonly<Record<Mode, WebPalette>> => ({
  light: rolesOf(tokens.light, false),
  dark: rolesOf(tokens.dark, true),
});

/**
 * Both pairs are built once, when the module loads. Their palettes therefore keep their identity,
 * on which the memo in useWebStyles depends.
 */
export const webPalette = bothModes(ui);
export const webPaletteHighContrast = bothModes(uiHighContrast);

/**
 * Contrast picks the pair, then mode picks the palette within it.
 */
export function useWebPalette(): WebPalette {
  const { mode, highContrast } = useTheme();
  return (highContrast ? webPaletteHighContrast : webPalette)[mode];
}

/** Define `makeStyles` outside the component, or the styles are rebuilt on every render. */
export function useWebStyles<Styles>(makeStyles: (palette: WebPalette) => Styles): [Styles, WebPalette] {
  const palette = useWebPalette();
  // Runs makeStyles again only if the function or the palette is another object. A render with
  // unchanged mode and contrast gets the earlier styles back.
  return [useMemo(() => makeStyles(palette), [makeStyles, palette]), palette];
}
