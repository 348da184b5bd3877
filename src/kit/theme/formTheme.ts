/** Hands the app's colours and text size to the questionnaire form, which renders its own controls. */
import { useEffect, useMemo } from 'react';
import { setPageVariables } from './pageVariables';
import { disabledButtonTone, type Theme, type UiTokens, uiRadius, useTheme } from './theme';

interface FormThemeSource {
  ui: UiTokens;
  textScale?: number | undefined;
  mode?: Theme['mode'] | undefined;
}

export function whoFormTheme({ ui, textScale = 1, mode = 'light' }: FormThemeSource) {
  const disabled = disabledButtonTone(ui);
  return {
    disabledBackground: disabled.bg,
    disabledText: disabled.fg,
    fontScale: textScale,
    primary: ui.primary,
    onPrimary: ui.primaryForeground,
    primarySoft: ui.accent,
    accent: ui.primaryPressed,
    surface: ui.card,
    surfaceAlt: ui.muted,
    canvas: ui.page,
    border: ui.border,
    borderStrong: ui.input,
    text: ui.foreground,
    textMuted: ui.mutedForeground,
    danger: ui.destructiveText,
    dangerSoft: ui.destructiveSoft,
    success: ui.success,
    focus: ui.ring,
    scrim: ui.scrim,
    shadow: mode === 'dark' ? 'transparent' : ui.foreground,
  };
}

/** The same record while nothing changes, so that the form is not rendered again for nothing. */
export function useWhoFormTheme() {
  const { ui, textScale, mode } = useTheme();
  return useMemo(() => whoFormTheme({ ui, textScale, mode }), [ui, textScale, mode]);
}

/** What the form's style sheet in the browser reads. */
export function whoWebThemeVars({ ui }: { ui: UiTokens }): Readonly<Record<string, string>> {
  const colours = {
    brand: ui.primary,
    'brand-deep': ui.primaryPressed,
    'brand-soft': ui.accent,
    'on-accent': ui.primaryForeground,
    canvas: ui.page,
    surface: ui.background,
    ink: ui.foreground,
    'ink-subtle': ui.foreground,
    muted: ui.mutedForeground,
    border: ui.border,
    'control-border': ui.input,
    guidance: ui.warningText,
    danger: ui.destructiveText,
    'danger-border': ui.destructiveText,
    'danger-strong': ui.destructiveText,
    'danger-soft': ui.destructiveSoft,
    'image-background': ui.muted,
  };
  return {
    ...Object.fromEntries(Object.entries(colours).map(([name, colour]) => [`--rud-2022-web-color-${name}`, colour])),
    '--rud-2022-web-radius-control': `${uiRadius.md}px`,
  };
}

/** Keeps the page's style variables with the theme; the phone has no page. */
export function useWhoWebTheme(): void {
  const { ui } = useTheme();
  useEffect(() => setPageVariables(whoWebThemeVars({ ui })), [ui]);
}

/** How many columns a list of answers gets, so that its longest label still fits. */
export function choiceColumnsFor(width: number, labels: readonly string[]): 1 | 2 | 3 {
  const longest = Math.max(0, ...labels.map((label) => [...label].length));
  if (width < 480) return longest <= 10 ? 2 : 1;
  if (longest <= 18) return 3;
  return width < 900 ? 1 : 2;
}
