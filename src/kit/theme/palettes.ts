/** The app's colours: a standard and a high-contrast palette, each with a light and a dark half. */
export type Mode = 'light' | 'dark';

/**
 * One colour in four variants. The position is the column that `half` reads: 0 and 1 are standard
 * light and dark, 2 and 3 the same in high contrast. All four are plain strings, so the compiler
 * can't notice two that are swapped.
 */
type Row = readonly [light: string, dark: string, contrastLight: string, contrastDark: string];

/**
 * The keys here define the roles: `ColourRole` and `ROLES` are derived from them, and a role
 * without a row in `OKLCH` doesn't compile. `satisfies` checks the rows but keeps the key names,
 * which a `Record<string, Row>` annotation would lose. Values need the full six digits, because
 * the colour arithmetic of the theme cuts them at fixed places: '#fff' would leave nothing to
 * parse for blue.
 */
const HEX = {
  canvas: ['#e8edf0', '#0f1418', '#e8e8e8', '#161616'],
  card: ['#ffffff', '#1a2127', '#ffffff', '#292929'],
  text: ['#1b232a', '#e8edf0', '#1b1b1b', '#f5f5f5'],
  secondaryText: ['#5c6872', '#9aa6af', '#3a3a3a', '#cecece'],
  primary: ['#1f4d60', '#6fb6d6', '#222222', '#e8e8e8'],
  primaryPressed: ['#0f3b4c', '#85c8e6', '#121212', '#ffffff'],
  onPrimary: ['#ffffff', '#0f1418', '#ffffff', '#161616'],
  primaryTint: ['#d2e5ec', '#1f3a47', '#d7d7d7', '#353535'],
  accent: ['#d6a24a', '#d6a24a', '#aeaeae', '#aeaeae'],
  onAccent: ['#1b232a', '#1b232a', '#1b1b1b', '#161616'],
  accentTint: ['#fbe7c6', '#3a2f1c', '#ebebeb', '#2e2e2e'],
  error: ['#b3261e', '#f08a80', '#7c130d', '#febab3'],
  errorTint: ['#fbe9e7', '#3a1f1d', '#fceae8', '#3e1e1c'],
  success: ['#1f7a4d', '#6cc796', '#01502e', '#9de4bc'],
  successTint: ['#dcefe2', '#1b3326', '#e1f4e7', '#162f22'],
  neutralFill: ['#e0e7eb', '#232a2e', '#dedede', '#303030'],
  separator: ['#d1d9dd', '#2d3438', '#747474', '#7a7a7a'],
  controlEdge: ['#69777e', '#7a8990', '#636363', '#8c8c8c'],
  disabled: ['#869196', '#697379', '#7a7a7a', '#717171'],
  guidance: ['#7e541b', '#edc47d', '#3a3a3a', '#d7d7d7'],
} satisfies Record<string, Row>;

type ColourRole = keyof typeof HEX;
export type PaletteHex = Readonly<Record<ColourRole, string>>;
/**
 * Both notations of a colour stand side by side under its role, so a change to one table has to be
 * made in the other too.
 */
type PaletteHalf = Readonly<Record<ColourRole, { oklch: string; hex: string }>>;

// The same colours as lightness, chroma and hue.
const OKLCH: Record<ColourRole, Row> = {
  canvas: ['94.3% 0.007 234', '18.8% 0.011 242', '93% 0 0', '20% 0 0'],
  card: ['100% 0 0', '24.3% 0.015 244', '100% 0 0', '28% 0 0'],
  text: ['25.1% 0.018 245', '94.3% 0.007 234', '22% 0 0', '97% 0 0'],
  secondaryText: ['51.1% 0.022 243', '71.8% 0.019 240', '35% 0 0', '85% 0 0'],
  primary: ['39.7% 0.059 228', '74.1% 0.085 229', '25% 0 0', '93% 0 0'],
  primaryPressed: ['33% 0.055 228', '80% 0.08 228', '18% 0 0', '100% 0 0'],
  onPrimary: ['100% 0 0', '18.8% 0.011 242', '100% 0 0', '20% 0 0'],
  primaryTint: ['91% 0.022 222', '33.3% 0.04 230', '88% 0 0', '33% 0 0'],
  accent: ['74.4% 0.121 78', '74.4% 0.121 78', '75% 0 0', '75% 0 0'],
  onAccent: ['25.1% 0.018 245', '25.1% 0.018 245', '22% 0 0', '20% 0 0'],
  accentTint: ['93.6% 0.048 80', '31.2% 0.035 81', '94% 0 0', '30% 0 0'],
  error: ['50.1% 0.178 29', '74% 0.126 26', '38% 0.14 29', '85% 0.08 26'],
  errorTint: ['94.8% 0.02 25', '27.5% 0.043 25', '95% 0.02 25', '28% 0.05 25'],
  success: ['51.5% 0.11 157', '76% 0.114 159', '38% 0.09 157', '86% 0.09 159'],
  successTint: ['93.4% 0.027 156', '29.7% 0.039 159', '95% 0.027 156', '28% 0.04 159'],
  neutralFill: ['92.5% 0.009 228', '28% 0.012 228', '90% 0 0', '31% 0 0'],
  separator: ['88% 0.01 228', '32% 0.012 228', '56% 0 0', '58% 0 0'],
  controlEdge: ['56% 0.02 228', '62% 0.02 228', '50% 0 0', '64% 0 0'],
  disabled: ['65% 0.015 228', '55% 0.015 228', '58% 0 0', '55% 0 0'],
  guidance: ['48% 0.09 70', '84% 0.1 80', '35% 0 0', '88% 0 0'],
};

/**
 * `Object.keys` is typed as plain strings, hence the cast. `half` and `petrolHex` both walk this
 * list, so their results have the same roles.
 */
const ROLES = Object.keys(HEX) as ColourRole[];

/**
 * Joins the two tables for one column: `half(3).primary` is `oklch(93% 0 0)` with '#e8e8e8'.
 * `Object.fromEntries` forgets the role names, and the cast gives them back.
 */
const half = (column: 0 | 1 | 2 | 3) =>
  Object.fromEntries(
    ROLES.map((role) => [role, { oklch: `oklch(${OKLCH[role][column]})`, hex: HEX[role][column] }]),
  ) as PaletteHalf;

export const petrol: Readonly<Record<Mode, PaletteHalf>> = { light: half(0), dark: half(1) };
export const petrolHighContrast: Readonly<Record<Mode, PaletteHalf>> = { light: half(2), dark: half(3) };

/**
 * Leaves out the OKLCH notation, since the theme's arithmetic parses hex digits:
 * `petrolHex('dark', true).error` is '#febab3'. The result is a new object on each call, so
 * callers that compare by identity must keep it.
 */
export function petrolHex(mode: Mode, highContrast = false): PaletteHex {
  const entries = (highContrast ? petrolHighContrast : petrol)[mode];
  return Object.fromEntries(ROLES.map((role) => [role, entries[role].hex])) as PaletteHex;
}

/**
 * In both modes `tint` lies nearer to the ground than `soft`: paler in the light, darker in the
 * dark. `foreground` is dark in the light mode and pale in the dark one.
 */
export interface ChartColour {
  bar: string;
  tint: string;
  soft: string;
  foreground: string;
}

/**
 * Chosen by mode alone, so a high-contrast theme gets the same chart colours. Both modes list five
 * entries in the same order, and an index therefore keeps its hue when the mode changes.
 * `tokensOf` spreads one half into the tokens, which makes `chart` and `chartPart2` token names.
 */
export const chartColours: Readonly<Record<Mode, { chart: readonly ChartColour[]; chartPart2: ChartColour }>> = {
  light: {
    chart: [
      { bar: '#C2185B', tint: '#FCE4EC', soft: '#F8BBD0', foreground: '#4A0A24' },
      { bar: '#B45309', tint: '#FEF3C7', soft: '#FCD34D', foreground: '#3B2200' },
      { bar: '#0F766E', tint: '#CCFBF1', soft: '#99F6E4', foreground: '#032F2B' },
      { bar: '#4338CA', tint: '#E0E7FF', soft: '#C7D2FE', foreground: '#1B1670' },
      { bar: '#7E22CE', tint: '#F3E8FF', soft: '#E9D5FF', foreground: '#3B0764' },
    ],
    chartPart2: { bar: '#475569', tint: '#F1F5F9', soft: '#E2E8F0', foreground: '#1E293B' },
  },
  dark: {
    chart: [
      { bar: '#F48FB1', tint: '#3B1A27', soft: '#6A2540', foreground: '#FFE4EE' },
      { bar: '#FBBF24', tint: '#38280B', soft: '#6B4A0C', foreground: '#FFF3D1' },
      { bar: '#2DD4BF', tint: '#0E3330', soft: '#145C55', foreground: '#D9FFF8' },
      { bar: '#A5B4FC', tint: '#22264F', soft: '#3B418D', foreground: '#EEF0FF' },
      { bar: '#D8B4FE', tint: '#2E1A47', soft: '#5B2A8C', foreground: '#F7ECFF' },
    ],
    chartPart2: { bar: '#94A3B8', tint: '#1E2733', soft: '#334155', foreground: '#F1F5F9' },
  },
};

/**
 * Shared by role badges and buttons. The fields aren't necessarily hex: a ghost button has
 * 'transparent' for `bg` and `border`, which `contrastRatio` can't parse.
 */
export interface Tone {
  bg: string;
  border: string;
  fg: string;
}

/** Colours of role badges. */
export const roleTones = {
  light: {
    reporter: { bg: '#FFE4E6', border: '#E11D48', fg: '#9F1239' },
    interviewer: { bg: '#DBEAFE', border: '#2563EB', fg: '#1E3A8A' },
    supervisor: { bg: '#FEF3C7', border: '#D97706', fg: '#78350F' },
    coder: { bg: '#DCFCE7', border: '#16A34A', fg: '#14532D' },
    reviewer: { bg: '#EDE9FE', border: '#7C3AED', fg: '#4C1D95' },
    manager: { bg: '#CFFAFE', border: '#0891B2', fg: '#164E63' },
    pi: { bg: '#FAE8FF', border: '#C026D3', fg: '#701A75' },
    admin: { bg: '#CBD5E1', border: '#334155', fg: '#0F172A' },
    neutral: { bg: '#F1F5F9', border: '#64748B', fg: '#334155' },
  },
  dark: {
    reporter: { bg: '#4C1426', border: '#FB7185', fg: '#FFE4E6' },
    interviewer: { bg: '#172A52', border: '#60A5FA', fg: '#DBEAFE' },
    supervisor: { bg: '#46300A', border: '#FBBF24', fg: '#FEF3C7' },
    coder: { bg: '#0F3B22', border: '#4ADE80', fg: '#DCFCE7' },
    reviewer: { bg: '#2E1F5C', border: '#A78BFA', fg: '#EDE9FE' },
    manager: { bg: '#0B3A47', border: '#22D3EE', fg: '#CFFAFE' },
    pi: { bg: '#4A1559', border: '#E879F9', fg: '#FAE8FF' },
    admin: { bg: '#475569', border: '#CBD5E1', fg: '#F8FAFC' },
    neutral: { bg: '#243449', border: '#7C90AB', fg: '#E2E8F0' },
  },
} satisfies Record<Mode, Record<string, Tone>>;

/**
 * Read off the light half, but `roleTone` indexes either half with it, so a new name needs a tone
 * in both.
 */
export type RoleToneName = keyof typeof roleTones.light;
