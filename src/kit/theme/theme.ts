/**
 * Colours, sizes and type of every screen, and what the user chose about them: light or dark, text size, contrast.
 * Screens read the current theme with `useTheme` and are rendered again when it changes.
 */
import { useSyncExternalStore } from 'react';
import { Appearance, Dimensions, type TextStyle } from 'react-native';
import { highTextContrast, onHighTextContrast } from '../../platform/screen';
import {
  getUiHighContrast,
  getUiTextSize,
  getUiTheme,
  peekUiHighContrast,
  peekUiTextSize,
  peekUiTheme,
  setUiHighContrast,
  setUiTextSize,
  setUiTheme,
  subscribeUiPreferences,
  type UiHighContrast,
  type UiTextSize,
  type UiTheme,
} from './displayPreferences';
import {
  chartColours,
  type Mode,
  type PaletteHex,
  petrolHex,
  type RoleToneName,
  roleTones,
  type Tone,
} from './palettes';

export { roleTones };

// Scales

export const spacing = { xxs: 4, xs: 8, sm: 12, md: 16, lg: 24, xl: 32, xxl: 48 } as const;
export const radius = { lg: 8, md: 6, sm: 4, full: 9999 } as const;
export const uiRadius = radius;

export type FontSizes = Record<'caption' | 'body' | 'input' | 'headline' | 'heading' | 'title' | 'display', number>;
interface TypeStyle {
  fontSize: number;
  lineHeight: number;
  fontWeight: '400' | '600' | '700';
}
export type Typography = Record<
  'largeTitle' | 'title' | 'headline' | 'heading' | 'body' | 'subhead' | 'caption',
  TypeStyle
>;

/**
 * Not interchangeable with `typography`: `body` is 14 here and 16 there.
 */
export const fontSize: FontSizes = {
  caption: 12,
  body: 14,
  input: 16,
  headline: 18,
  heading: 20,
  title: 24,
  display: 26,
};

export const typography: Typography = {
  largeTitle: { fontSize: 26, lineHeight: 34, fontWeight: '700' },
  title: { fontSize: 24, lineHeight: 32, fontWeight: '700' },
  headline: { fontSize: 18, lineHeight: 26, fontWeight: '600' },
  heading: { fontSize: 20, lineHeight: 28, fontWeight: '600' },
  body: { fontSize: 16, lineHeight: 24, fontWeight: '400' },
  subhead: { fontSize: 14, lineHeight: 20, fontWeight: '400' },
  caption: { fontSize: 12, lineHeight: 16, fontWeight: '400' },
};

export const controls = {
  minHeight: 48,
  compactHeight: 36,
  minTouchTarget: 44,
  borderWidth: 1,
  gap: spacing.sm,
  cardPadding: 16,
  screenPadding: 16,
  contentMaxWidth: 720,
  /** None: the platform's own. */
  fontFamily: undefined,
} as const;

/** Keeps a label in the middle of its control. */
export const controlText = {
  includeFontPadding: false,
  textAlignVertical: 'center',
  textAlign: 'center',
} as const satisfies TextStyle;

export const BUTTON_MIN_WIDTH = 72;
export const SWITCH_THUMB = '#ffffff';
export const TEXT_SIZE_SCALE: Readonly<Record<UiTextSize, number>> = { small: 0.9, medium: 1, large: 1.2 };
/** Text is never rendered larger than this many times its base size. */
export const MAX_TEXT_SCALE = 2;

// Colours

const SCRIM: Record<Mode, string> = { light: 'rgba(15, 23, 42, 0.45)', dark: 'rgba(0, 0, 0, 0.6)' };
const SHADOW: Record<Mode, string> = {
  light: '0 8px 24px rgba(15, 23, 42, 0.18)',
  dark: '0 8px 24px rgba(0, 0, 0, 0.5)',
};

/**
 * Names the palette's colours by use. Several tokens share one palette role, so a change to
 * `text`, for instance, reaches six of them. `mode` picks just the chart colours, scrim and
 * shadow, which have no high-contrast variant. `UiTokens` is inferred from this result, so a token
 * added here is part of the type at once.
 */
const tokensOf = (mode: Mode, colours: PaletteHex) => ({
  page: colours.canvas,
  background: colours.card,
  card: colours.card,
  popover: colours.card,
  foreground: colours.text,
  cardForeground: colours.text,
  popoverForeground: colours.text,
  secondaryForeground: colours.text,
  accentForeground: colours.text,
  warningForeground: colours.text,
  secondary: colours.neutralFill,
  muted: colours.neutralFill,
  accent: colours.primaryTint,
  primaryTint: colours.primaryTint,
  mutedForeground: colours.secondaryText,
  border: colours.separator,
  separator: colours.separator,
  input: colours.controlEdge,
  primary: colours.primary,
  ring: colours.primary,
  primaryForeground: colours.onPrimary,
  primaryPressed: colours.primaryPressed,
  /** A fill that always carries `destructiveForeground`; red text is `destructiveText`. */
  destructive: colours.error,
  destructiveForeground: colours.onPrimary,
  destructiveText: colours.error,
  destructiveSoft: colours.errorTint,
  success: colours.success,
  successTint: colours.successTint,
  warningText: colours.guidance,
  warning: colours.accentTint,
  attentionTint: colours.accentTint,
  warningBorder: colours.guidance,
  attention: colours.accent,
  onAttention: colours.onAccent,
  disabled: colours.disabled,
  ...chartColours[mode],
  scrim: SCRIM[mode],
  shadow: SHADOW[mode],
});

export type UiTokens = Readonly<ReturnType<typeof tokensOf>>;

/**
 * Needs both palettes because the dark half borrows its destructive fill from the light one. The
 * overrides have to come after the spread, or the spread would undo them.
 */
export const petrolTokens = (light: PaletteHex, dark: PaletteHex): Readonly<Record<Mode, UiTokens>> => ({
  light: tokensOf('light', light),
  dark: {
    ...tokensOf('dark', dark),
    // The deep red of the light half carries light text; the dark half's pale red would not.
    destructive: light.error,
    destructiveForeground: dark.text,
    warningBorder: dark.accent,
  },
});

/**
 * Built once at load. `getTheme` hands out these very objects, so a memo that depends on `ui`
 * holds while mode and contrast stay the same.
 */
export const ui = petrolTokens(petrolHex('light'), petrolHex('dark'));
export const uiHighContrast = petrolTokens(petrolHex('light', true), petrolHex('dark', true));

/**
 * Some names mean something else than in the tokens: `accent` here is the token `primary`, while
 * the token `accent` is called `accentSoft`; `background` is the page, while the token
 * `background` is the card colour.
 */
const shortNames = (tokens: UiTokens) => ({
  background: tokens.page,
  surface: tokens.card,
  surfaceMuted: tokens.muted,
  text: tokens.foreground,
  textMuted: tokens.mutedForeground,
  border: tokens.border,
  borderStrong: tokens.input,
  accent: tokens.primary,
  accentPressed: tokens.primaryPressed,
  accentSoft: tokens.accent,
  onAccent: tokens.primaryForeground,
  danger: tokens.destructiveText,
  dangerSoft: tokens.destructiveSoft,
  success: tokens.success,
  warning: tokens.warningText,
  focus: tokens.ring,
  disabled: tokens.disabled,
});

type Colours = Readonly<ReturnType<typeof shortNames>>;

export const palette: Readonly<Record<Mode, Colours>> = { light: shortNames(ui.light), dark: shortNames(ui.dark) };
const paletteHighContrast: Readonly<Record<Mode, Colours>> = {
  light: shortNames(uiHighContrast.light),
  dark: shortNames(uiHighContrast.dark),
};

/**
 * A map and not a plain object, so that a role called 'constructor' finds nothing instead of an
 * inherited property.
 */
const TONE_OF_ROLE: ReadonlyMap<string, RoleToneName> = new Map([
  ['death_reporter', 'reporter'],
  ['interviewer', 'interviewer'],
  ['interview_supervisor', 'supervisor'],
  ['coder', 'coder'],
  ['reviewer', 'reviewer'],
  ['data_manager', 'manager'],
  ['project_pi', 'pi'],
  ['site_pi', 'pi'],
  ['admin', 'admin'],
]);

/**
 * The match is exact, including case: 'Coder' gets the neutral tone.
 */
export const roleToneName = (role: string): RoleToneName => TONE_OF_ROLE.get(role) ?? 'neutral';
export const roleTone = (mode: Mode, role: string): Tone => roleTones[mode][roleToneName(role)];

export type ButtonVariant = 'default' | 'secondary' | 'outline' | 'ghost' | 'destructive';

/**
 * The 'destructive' variant is red text without a fill, so it takes `destructiveText` and not the
 * fill colour `destructive`. There is no default branch: with strict null checks, a variant added
 * to the type without a case here doesn't compile.
 */
export function buttonTone(tokens: UiTokens, variant: ButtonVariant): Tone {
  const filled = (fill: string, fg: string): Tone => ({ bg: fill, border: fill, fg });
  switch (variant) {
    case 'default':
      return filled(tokens.primary, tokens.primaryForeground);
    case 'secondary':
      return filled(tokens.primaryTint, tokens.primary);
    case 'outline':
      return { bg: tokens.background, border: tokens.input, fg: tokens.foreground };
    case 'ghost':
      return filled('transparent', tokens.foreground);
    case 'destructive':
      return filled('transparent', tokens.destructiveText);
  }
}

/**
 * The least contrast that WCAG 2 asks of normal text at level AA.
 */
const READABLE_CONTRAST = 4.5;

/** A faded button whose label can still be read. */
export function disabledButtonTone(tokens: UiTokens): Tone {
  const fill = tokens.primaryTint;
  // The label starts as 60% primary over the fill and gains 5 points per step until it is
  // readable.
  let weight = 0.6;
  let fg = blendHex(tokens.primary, fill, weight);
  // Ends at a weight of 1 at the latest, even if the contrast is still too low.
  while (weight < 1 && contrastRatio(fg, fill) < READABLE_CONTRAST) {
    weight = Math.min(1, weight + 0.05);
    // At full weight the token itself is used, so it keeps its own spelling; `blendHex` would
    // return capitals.
    fg = weight === 1 ? tokens.primary : blendHex(tokens.primary, fill, weight);
  }
  return { bg: fill, border: fill, fg };
}

/**
 * Expects '#rrggbb': '#1f4d60' gives 31, 77 and 96. Short forms and `rgba()` texts give NaN.
 */
const channels = (hex: string): number[] => [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16));
/**
 * Rounds and pads, so 8 becomes '08', but doesn't clamp: values have to lie between 0 and 255, as
 * 256 would come out as three digits.
 */
const toHex = (values: number[]): string =>
  `#${values.map((value) => Math.round(value).toString(16).padStart(2, '0')).join('')}`.toUpperCase();

/** Mixes two colours; a weight of 1 gives the first. */
export function blendHex(a: string, b: string, weight: number): string {
  // `channels` returns three numbers, so the `?? 0` below is there for the index type.
  const other = channels(b);
  return toHex(channels(a).map((value, index) => value * weight + (other[index] ?? 0) * (1 - weight)));
}

/**
 * Undoes the sRGB gamma curve for each channel and then weights the channels by how bright they
 * look, green most. The weights add up to 1, so white gives 1 and black 0.
 */
function luminance(hex: string): number {
  const [red = 0, green = 0, blue = 0] = channels(hex).map((value) => {
    const share = value / 255;
    return share <= 0.03928 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

/** 1 for equal colours up to 21 for black on white, as WCAG 2 counts. */
export function contrastRatio(a: string, b: string): number {
  // The order of the arguments doesn't matter. The 0.05 keeps black from dividing by zero and sets
  // the upper end: 1.05 / 0.05 = 21.
  const [first, second] = [luminance(a), luminance(b)];
  return (Math.max(first, second) + 0.05) / (Math.min(first, second) + 0.05);
}

/** Hue in degrees, saturation and lightness in percent. */
export function hsl(hue: number, saturation: number, lightness: number): string {
  const light = lightness / 100;
  const reach = (saturation / 100) * Math.min(light, 1 - light);
  // The offsets stand for red, green and blue. For `hsl(120, 100, 25)` both `light` and `reach`
  // are 0.25; `k` is 4, 0 and 8, so red and blue fall to 0 and green rises to 0.5, which gives
  // '#008000'.
  return toHex(
    [0, 8, 4].map((offset) => {
      const k = (offset + hue / 30) % 12;
      return 255 * (light - reach * Math.max(-1, Math.min(k - 3, 9 - k, 1)));
    }),
  );
}

// Text sizes

/** The factor for theme sizes, given that the platform multiplies rendered text by its own font scale once more. */
export function tokenTextScale(textSize: UiTextSize, systemScale: number): number {
  // A scale of zero, below zero or NaN counts as 1, since the result is divided by it.
  const system = systemScale > 0 ? systemScale : 1;
  // The cap applies to what ends up on screen, the product of both factors; the division then
  // takes out the share that the platform adds itself.
  return Math.min(TEXT_SIZE_SCALE[textSize] * system, MAX_TEXT_SCALE) / system;
}

export function scaleTypography(scale: number): { typography: Typography; fontSize: FontSizes } {
  // Doubling before the rounding and halving after it gives steps of half a unit: 14 × 1.2 = 16.8
  // becomes 17.
  const scaled = (size: number) => Math.round(size * scale * 2) / 2;
  // Changes the values of a table and keeps its keys in the type, which `Object.fromEntries` alone
  // would lose.
  const mapped = <Key extends string, From, To>(table: Record<Key, From>, change: (value: From) => To) =>
    Object.fromEntries(Object.entries<From>(table).map(([key, value]) => [key, change(value)])) as Record<Key, To>;
  return {
    typography: mapped(typography, (style) => ({
      ...style,
      fontSize: scaled(style.fontSize),
      lineHeight: scaled(style.lineHeight),
    })),
    fontSize: mapped(fontSize, scaled),
  };
}

/**
 * One entry per factor, so themes with the same text scale share their `typography` and `fontSize`
 * objects and can be compared by identity.
 */
const scaledTypes = new Map<number, ReturnType<typeof scaleTypography>>();

// The theme

export interface ThemeOptions {
  highContrast?: boolean | undefined;
  textScale?: number | undefined;
}

/**
 * The outer object is new on each call, while `ui`, `colors` and the type tables are shared. Memos
 * should therefore depend on those parts and not on the whole result.
 */
export function getTheme(mode: Mode, { highContrast = false, textScale = 1 }: ThemeOptions = {}) {
  const type = scaledTypes.get(textScale) ?? scaleTypography(textScale);
  scaledTypes.set(textScale, type);
  return {
    mode,
    highContrast,
    textScale,
    /** Width of focus outlines. */
    focusWidth: highContrast ? 3 : 2,
    colors: (highContrast ? paletteHighContrast : palette)[mode],
    ui: (highContrast ? uiHighContrast : ui)[mode],
    ...type,
    spacing,
    radius,
    controls,
  };
}

export type Theme = Readonly<ReturnType<typeof getTheme>>;

/**
 * The user's choices and the system's settings are kept apart and combined in `shownTheme`. That
 * way a choice of 'system' goes on following the system, and an explicit choice can be lifted
 * without asking the system again.
 */
export interface DisplayState {
  theme: UiTheme;
  textSize: UiTextSize;
  highContrast: UiHighContrast;
  osHighContrast: boolean;
  osDark: boolean;
  fontScale: number;
  /** The window is a phone's. */
  narrow: boolean;
}

/**
 * 767 is narrow, 768 is not.
 */
const NARROW_BELOW = 768;
const windowState = ({ width, fontScale }: { width: number; fontScale: number }) => ({
  fontScale,
  narrow: width < NARROW_BELOW,
});

export const highContrastOn = (preference: UiHighContrast, osHighContrast: boolean): boolean =>
  preference === 'system' ? osHighContrast : preference === 'on';

/**
 * The screen changes first and doesn't wait for storage. When the write has settled, the
 * subscription below reports the same value again, which `applyDisplay` ignores.
 */
const setPreference = async (theme: UiTheme): Promise<void> => {
  applyDisplay({ theme });
  await setUiTheme(theme);
};
const setTextSize = async (textSize: UiTextSize): Promise<void> => {
  applyDisplay({ textSize });
  await setUiTextSize(textSize);
};
/**
 * Takes a boolean, so using it ends the following of the system: it stores 'on' or 'off', not
 * 'system'.
 */
const setHighContrast = async (on: boolean): Promise<void> => {
  const highContrast = on ? 'on' : 'off';
  applyDisplay({ highContrast });
  await setUiHighContrast(highContrast);
};

/**
 * The rest parameter holds the two contrast fields, which leaves the name `highContrast` free for
 * the resolved boolean that the theme carries. `preference` and `textSize` are passed on as
 * chosen, so a settings screen can show 'system' as the current choice.
 */
function shownTheme({ theme, textSize, osDark, fontScale, narrow, ...contrast }: DisplayState) {
  const mode: Mode = theme === 'system' ? (osDark ? 'dark' : 'light') : theme;
  const highContrast = highContrastOn(contrast.highContrast, contrast.osHighContrast);
  const textScale = tokenTextScale(textSize, fontScale);
  const choices = { preference: theme, textSize, setPreference, setTextSize, setHighContrast };
  return { ...getTheme(mode, { highContrast, textScale }), ...choices, narrow };
}

/**
 * Starts from what is already in memory, with defaults for the rest, so that the first render
 * needn't wait. Stored choices and the system's contrast are applied later.
 */
let display: DisplayState = {
  theme: peekUiTheme() ?? 'system',
  textSize: peekUiTextSize() ?? 'medium',
  highContrast: peekUiHighContrast() ?? 'system',
  osHighContrast: false,
  osDark: Appearance.getColorScheme() === 'dark',
  ...windowState(Dimensions.get('window')),
};
/**
 * Kept between renders because `useSyncExternalStore` compares snapshots by identity: a theme
 * built anew on each read would look like a change each time and render without end.
 */
let shown = shownTheme(display);
const listeners = new Set<() => void>();

/**
 * Changes to `display` and `shown` go through here. Both are replaced before the listeners run, so
 * a listener reads the new theme.
 */
function applyDisplay(patch: Partial<DisplayState>): void {
  const next = { ...display, ...patch };
  // A patch that changes nothing stops here, which keeps the identity of `shown` and spares a
  // render. It also ends the echo of a choice coming back from storage.
  if ((Object.keys(next) as (keyof DisplayState)[]).every((key) => next[key] === display[key])) return;
  display = next;
  shown = shownTheme(next);
  // Goes through a copy, since a listener may unsubscribe or add others while it runs.
  for (const listener of [...listeners]) listener();
}

/**
 * Defined at module level so that its identity is stable; a new function on each render would make
 * React subscribe again each time.
 */
function subscribeDisplay(listener: () => void): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}

// Followed here once: every control on screen asks for the theme, and a long list has hundreds of them.
Appearance.addChangeListener(({ colorScheme }) => applyDisplay({ osDark: colorScheme === 'dark' }));
type WindowChange = { window: Parameters<typeof windowState>[0] };
// A resize from 1000 to 1200 leaves `narrow` false, so with the same font scale nothing is
// rendered again.
Dimensions.addEventListener('change', ({ window }: WindowChange) => applyDisplay(windowState(window)));

async function loadDisplayPreferences(): Promise<void> {
  // With all three in memory, the initial `display` has them already.
  if (peekUiTheme() && peekUiTextSize() && peekUiHighContrast()) return;
  // Read together and applied in one patch, so listeners are called once at most. What isn't
  // stored comes back as its default.
  const [theme, textSize, highContrast] = await Promise.all([getUiTheme(), getUiTextSize(), getUiHighContrast()]);
  applyDisplay({ theme, textSize, highContrast });
}

/** Settles once the stored choices are applied; never fails. */
export const displayPreferencesLoaded: Promise<void> = loadDisplayPreferences();

// Brings in choices made through the preference setters directly. A value not yet in memory peeks
// as null and is left out of the patch, or it would overwrite the current one. News of another
// key, such as the language, ends in a patch without changes.
subscribeUiPreferences(() => {
  const [theme, textSize, highContrast] = [peekUiTheme(), peekUiTextSize(), peekUiHighContrast()];
  applyDisplay({ ...(theme && { theme }), ...(textSize && { textSize }), ...(highContrast && { highContrast }) });
});

async function followSystemContrast(): Promise<void> {
  try {
    // Registered before the first read is awaited, so changes are already followed while it is
    // pending. If either call fails, the contrast stays as it was, which is off at the start.
    onHighTextContrast((enabled) => applyDisplay({ osHighContrast: Boolean(enabled) }));
    applyDisplay({ osHighContrast: Boolean(await highTextContrast()) });
  } catch {
    // A system without such a setting.
  }
}
// Not awaited: failures are caught inside, so no rejection is left unhandled.
void followSystemContrast();

const shownNow = () => shown;

/** The current theme and the user's choices about it. */
export const useTheme = () => useSyncExternalStore(subscribeDisplay, shownNow, shownNow);
