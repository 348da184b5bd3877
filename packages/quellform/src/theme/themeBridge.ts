/**
 * Turns the form's style roles into what is rendered: a phone gets the colours and text size of the host's theme, a
 * browser gets style variables that a page may set, or the theme's colours where a host provides them.
 * What a role is bound to hangs on the identity of its style record, so a role must not be copied before it is themed.
 */
import type { TextStyle } from 'react-native';
import { defaultFormTheme, type FormTheme, webDefaults } from './theme';

type ThemeColour = Exclude<keyof FormTheme, 'fontScale'>;

/** The theme colour of every colour token; several tokens share one and differ only in an unthemed browser. */
export const TOKEN_THEME_KEYS = {
  canvas: 'canvas',
  surface: 'surface',
  ink: 'text',
  inkSubtle: 'text',
  muted: 'textMuted',
  brandDeep: 'primary',
  brand: 'primary',
  brandSoft: 'primarySoft',
  border: 'border',
  controlBorder: 'borderStrong',
  guidance: 'accent',
  danger: 'danger',
  dangerBorder: 'danger',
  dangerStrong: 'danger',
  dangerSoft: 'dangerSoft',
  imageBackground: 'surfaceAlt',
} as const satisfies Partial<Record<keyof typeof webDefaults, ThemeColour>>;

type ColourToken = keyof typeof TOKEN_THEME_KEYS;

const isColourToken = (token: Token): token is ColourToken => token in TOKEN_THEME_KEYS;

const STICKY_TOP = 'var(--rud-2022-web-sticky-top, 64px)';

const formPadding = (side: 'block' | 'inline') =>
  `var(--rud-2022-web-form-padding-${side}, var(--rud-2022-web-form-padding, clamp(1rem, 2.5vw, 1.5rem)))`;

/** What a token without a theme colour does to the property that is bound to it, in the browser only. */
const BROWSER_RULES = {
  controlRadius: (style, property) => {
    style[property] = 'var(--rud-2022-web-radius-control, 8px)';
  },
  cardRadius: (style, property) => {
    style[property] = 'var(--rud-2022-web-radius-card, 12px)';
  },
  formMaxWidth: (style, property) => {
    style[property] = 'var(--rud-2022-web-form-max-width, 64rem)';
  },
  formPadding: (style, property) => {
    delete style[property];
    Object.assign(style, { paddingBlock: formPadding('block'), paddingInline: formPadding('inline') });
  },
  /** Covers the browser window, not only the form. */
  overlayPosition: (style, property) => {
    style[property] = 'fixed';
  },
  stickyRail: (style) => {
    Object.assign(style, {
      position: 'sticky',
      top: STICKY_TOP,
      // The page's own title and the form's edge stand above it, too.
      maxHeight: `calc(100vh - ${STICKY_TOP} - 96px)`,
      overflowY: 'auto',
      overscrollBehavior: 'contain',
      scrollbarWidth: 'thin',
    });
  },
  /** The page scrolls, not the form: only then can its parts stick to the window. */
  pageScroll: (style, property) => {
    delete style[property];
    Object.assign(style, { overflowX: 'visible', overflowY: 'visible', transform: 'none' });
  },
  scrollMargin: (style) => {
    style.scrollMarginTop = STICKY_TOP;
  },
  entryTransition: (style) => {
    style.transitionProperty = 'opacity';
    style.transitionDuration = prefersReducedMotion() ? '0ms' : '400ms';
  },
} satisfies Record<string, (style: Record<string, unknown>, property: string) => void>;

export type Token = ColourToken | keyof typeof BROWSER_RULES;

const kebab = (name: string) => name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);

export const WEB_TOKEN_VALUES = Object.fromEntries(
  (Object.keys(TOKEN_THEME_KEYS) as ColourToken[]).map((token) => [
    token,
    `var(--rud-2022-web-color-${kebab(token)}, ${webDefaults[token]})`,
  ]),
) as Record<ColourToken, string>;

type StyleRecord = Readonly<Record<string, unknown>>;
type Bindings<Value> = Readonly<Record<string, Value>>;

const tokenBindings = new WeakMap<object, Bindings<Token>>();
const themeKeyBindings = new WeakMap<object, Bindings<ThemeColour>>();
const themedOverlays = new WeakMap<object, StyleRecord>();
/** Roles, and what themes make of them: styles that are rendered again and again. */
const lastingStyles = new WeakSet<object>();

export const isLasting = (style: unknown): style is object => isStyleRecord(style) && lastingStyles.has(style);

interface ThemeBindings {
  /** Style property to theme colour; wins over a token, and in a browser needs a token map beside it. */
  keys?: Bindings<ThemeColour>;
  /** A role that is laid over this one while a theme is provided. */
  overlay?: TextStyle;
}

/** A style that every element takes, not only a text. */
export type RoleStyle = Readonly<Omit<TextStyle, 'userSelect'>>;

/**
 * Makes a style role whose properties are bound to design tokens. A colour that the style leaves open is the light
 * theme's colour of its binding.
 */
export const role = (style: TextStyle, tokens?: Bindings<Token>, { keys, overlay }: ThemeBindings = {}): RoleStyle => {
  const colours: Record<string, unknown> = {};
  for (const [property, key] of Object.entries(keys ?? {})) colours[property] = themeColour(defaultFormTheme, key);
  for (const [property, token] of Object.entries(tokens ?? {})) {
    if (isColourToken(token)) colours[property] = themeColour(defaultFormTheme, TOKEN_THEME_KEYS[token]);
  }
  const record = { ...colours, ...style };
  if (tokens) tokenBindings.set(record, tokens);
  if (keys) themeKeyBindings.set(record, keys);
  if (overlay) themedOverlays.set(record, overlay as StyleRecord);
  lastingStyles.add(record);
  return record;
};

export const themeColour = (theme: FormTheme, key: ThemeColour): string | undefined =>
  key === 'canvas' ? (theme.canvas ?? theme.surfaceAlt) : theme[key];

const NOTHING: StyleRecord = Object.freeze({});

/** The theme's colours for the properties that a role binds. */
export const themeColours = (style: object, theme: FormTheme): StyleRecord => {
  const tokens = tokenBindings.get(style);
  const keys = themeKeyBindings.get(style);
  if (!tokens && !keys) return NOTHING;
  const colours: Record<string, string> = {};
  for (const property in tokens) {
    const token = tokens[property];
    const colour = token && isColourToken(token) && themeColour(theme, TOKEN_THEME_KEYS[token]);
    if (colour) colours[property] = colour;
  }
  for (const property in keys) {
    const key = keys[property];
    const colour = key && themeColour(theme, key);
    if (colour) colours[property] = colour;
  }
  return colours;
};

/** Text sizes at a scale, to the nearest half. */
export const scaledText = (style: object, scale: number): { fontSize?: number; lineHeight?: number } => {
  const { fontSize, lineHeight } = style as StyleRecord;
  const scaled = (size: number) => Math.round(size * scale * 2) / 2;
  return {
    ...(typeof fontSize === 'number' && { fontSize: scaled(fontSize) }),
    ...(typeof lineHeight === 'number' && { lineHeight: scaled(lineHeight) }),
  };
};

const isStyleRecord = (style: unknown): style is StyleRecord => typeof style === 'object' && style !== null;

const isEmpty = (record: object) => {
  for (const _ in record) return false;
  return true;
};

const withThemeValues = (style: StyleRecord, theme: FormTheme): StyleRecord => {
  const colours = themeColours(style, theme);
  const text = (theme.fontScale ?? 1) === 1 ? NOTHING : scaledText(style, theme.fontScale ?? 1);
  return isEmpty(colours) && isEmpty(text) ? style : { ...style, ...colours, ...text };
};

type ThemeStyle = (style: StyleRecord, theme: FormTheme | undefined) => StyleRecord;

const UNTHEMED = {};

/** Themes a lasting style once for each theme, and lists entry by entry; what is no style record passes through. */
const applyWith = (themeStyle: ThemeStyle) => {
  const themes = new WeakMap<object, WeakMap<object, StyleRecord>>();
  const themeOnce: ThemeStyle = (style, theme) => {
    const key = theme ?? UNTHEMED;
    const known = themes.get(key) ?? new WeakMap<object, StyleRecord>();
    themes.set(key, known);
    const themed = known.get(style) ?? themeStyle(style, theme);
    known.set(style, themed);
    lastingStyles.add(themed);
    return themed;
  };
  const apply = <Style>(style: Style, theme: FormTheme | undefined): Style => {
    if (!isStyleRecord(style)) return style;
    if (Array.isArray(style)) return style.map((entry) => apply(entry, theme)) as Style;
    return (lastingStyles.has(style) ? themeOnce(style, theme) : themeStyle(style, theme)) as Style;
  };
  return apply;
};

const applyToPhone = applyWith((style, theme) => {
  if (!theme) return style;
  const overlay = themedOverlays.get(style);
  const themed = withThemeValues(style, theme);
  return overlay ? { ...themed, ...withThemeValues(overlay, theme) } : themed;
});

/** The phone's form of a style; without a theme the style itself. */
export const applyNativeTheme = <Style>(style: Style, theme: FormTheme | undefined): Style =>
  theme ? applyToPhone(style, theme) : style;

/** The browser's form of one style record, without its overlay. */
export const webThemed = <Style extends object>(style: Style, theme: FormTheme | undefined): Style => {
  const tokens = tokenBindings.get(style);
  if (!tokens) return style;
  const themed: Record<string, unknown> = { ...(style as StyleRecord) };
  for (const [property, token] of Object.entries(tokens)) {
    if (!isColourToken(token)) BROWSER_RULES[token](themed, property);
    else if (!theme) themed[property] = WEB_TOKEN_VALUES[token];
  }
  return (theme ? Object.assign(themed, themeColours(style, theme)) : themed) as Style;
};

/** The browser's form of a style. */
export const applyWebTheme = applyWith((style, theme) => {
  const overlay = theme && themedOverlays.get(style);
  const themed = webThemed(style, theme);
  return overlay ? { ...themed, ...webThemed(overlay, theme) } : themed;
});

export const prefersReducedMotion = (): boolean =>
  typeof window !== 'undefined' &&
  typeof window.matchMedia === 'function' &&
  window.matchMedia('(prefers-reduced-motion: reduce)').matches;

/** The node where it is a browser element that has every one of the named members; nothing on a phone. */
export const domElement = (node: unknown, ...members: (keyof HTMLElement & string)[]): HTMLElement | undefined => {
  if (!isStyleRecord(node) || typeof node.querySelector !== 'function') return undefined;
  return members.every((member) => node[member] !== undefined) ? (node as unknown as HTMLElement) : undefined;
};
