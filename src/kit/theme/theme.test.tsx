/*
 * Checks the theme from two sides: a rendered probe that follows the user's choices and the
 * system's contrast, and direct calls for text scaling, tokens and colour arithmetic. The probe
 * passes its latest theme out through `choices`, so the test can call a setter and compare token
 * objects. Display state belongs to the module and not to a render, which is why the first test
 * sets its starting choices itself.
 */
import { act, render, screen } from '@testing-library/react';
import { setHighTextContrast } from '../../platform/screen.node';
import { setUiHighContrast, setUiTextSize, setUiTheme } from './displayPreferences';
import { petrolHex } from './palettes';
import {
  blendHex,
  contrastRatio,
  disabledButtonTone,
  getTheme,
  hsl,
  roleTone,
  scaleTypography,
  type Theme,
  tokenTextScale,
  ui,
  uiHighContrast,
  useTheme,
} from './theme';

const choices = { theme: undefined as Theme | undefined, setHighContrast: (_on: boolean) => Promise.resolve() };

function Probe() {
  const theme = useTheme();
  choices.theme = theme;
  choices.setHighContrast = theme.setHighContrast;
  return <p>{[theme.mode, theme.highContrast ? 'strong' : 'normal', theme.textScale].join(' ')}</p>;
}

test('screens follow the choices and, unless the user chose, the system', async () => {
  await setUiTheme('system');
  await setUiTextSize('medium');
  await setUiHighContrast('system');
  render(<Probe />);
  screen.getByText('light normal 1');
  const tokens = choices.theme?.ui;

  // The preference is 'system', so the system's setting counts. The choice of `false` that follows
  // wins over it, although the system still reports high contrast.
  act(() => setHighTextContrast(true));
  screen.getByText('light strong 1');
  await act(() => choices.setHighContrast(false));
  screen.getByText('light normal 1');
  // The same object and not just an equal one: token sets are built once, so switching back
  // returns the earlier reference.
  expect(choices.theme?.ui).toBe(tokens);

  await act(() => setUiTheme('dark'));
  await act(() => setUiTextSize('large'));
  screen.getByText('dark normal 1.2');

  await act(async () => {
    setHighTextContrast(false);
    await setUiTheme('light');
    await setUiTextSize('medium');
  });
});

test('rendered text never exceeds twice its base size', () => {
  // At system scale 1.8, 'large' would reach 1.2 × 1.8 = 2.16; it is cut to 2, and 2 / 1.8 gives
  // 1.111. At 2.5 the factor drops to 0.8 to keep the product at 2. A scale of 0 counts as 1.
  const scales = [0, 1, 1.8, 2, 2.5].map((system) => tokenTextScale('large', system));
  expect(scales.map((scale) => Number(scale.toFixed(3)))).toEqual([1.2, 1.2, 1.111, 1, 0.8]);
  expect(tokenTextScale('small', 2)).toBe(0.9);
  const { typography, fontSize } = scaleTypography(1.2);
  // Sizes go to the nearest half: 24 × 1.2 = 28.8 becomes 29, and 32 × 1.2 = 38.4 becomes 38.5.
  expect(typography.title).toEqual({ fontSize: 29, lineHeight: 38.5, fontWeight: '700' });
  expect(typography.subhead).toMatchObject({ fontSize: 17, lineHeight: 24 });
  expect(fontSize).toMatchObject({ caption: 14.5, body: 17, display: 31 });
});

test('in the dark, red fills are deep and red texts are pale', () => {
  expect(ui.dark).toMatchObject({
    destructive: '#b3261e',
    destructiveForeground: '#e8edf0',
    destructiveText: '#f08a80',
    warningBorder: '#d6a24a',
  });
  expect(uiHighContrast.dark).toMatchObject({
    destructive: '#7c130d',
    destructiveForeground: '#f5f5f5',
    destructiveText: '#febab3',
  });
  expect(getTheme('dark').colors.danger).toBe('#f08a80');
  expect(petrolHex('light').accent).toBe('#d6a24a');
});

test('texts of every theme can be read on their grounds', () => {
  const pairs = [
    ['foreground', 'page'],
    ['mutedForeground', 'card'],
    ['primaryForeground', 'primary'],
    ['primary', 'primaryTint'],
    ['destructiveForeground', 'destructive'],
    ['destructiveText', 'destructiveSoft'],
    ['success', 'card'],
    ['warningForeground', 'warning'],
    ['onAttention', 'attention'],
  ] as const;
  // A palette edit that makes one of these pairs unreadable fails here, with the pair named in the
  // message.
  for (const tokens of [ui.light, ui.dark, uiHighContrast.light, uiHighContrast.dark]) {
    for (const [text, ground] of pairs) {
      expect(contrastRatio(tokens[text], tokens[ground]), `${text} on ${ground}`).toBeGreaterThanOrEqual(4.5);
    }
    const { fg, bg } = disabledButtonTone(tokens);
    expect(contrastRatio(fg, bg)).toBeGreaterThanOrEqual(4.5);
  }
});

test('colour arithmetic', () => {
  expect(contrastRatio('#000000', '#ffffff')).toBe(21);
  expect(contrastRatio('#ffffff', '#000000')).toBe(21);
  // 255 × 0.5 is 127.5, which rounds to 128, or 80 in hex.
  expect(blendHex('#FF0000', '#0000ff', 0.5)).toBe('#800080');
  expect(blendHex('#1f4d60', '#ffffff', 1)).toBe('#1F4D60');
  expect([hsl(0, 100, 50), hsl(120, 100, 25), hsl(210, 50, 60)]).toEqual(['#FF0000', '#008000', '#6699CC']);
  // One that stays below a readable contrast up to the last step is left as it is.
  expect(disabledButtonTone({ ...ui.light, primary: '#777777', primaryTint: '#888888' }).fg).toBe('#777777');
  // Two roles may share a tone, and names outside the role map both end at the neutral one.
  expect(roleTone('light', 'site_pi')).toBe(roleTone('light', 'project_pi'));
  expect(roleTone('dark', 'collaborator')).toBe(roleTone('dark', 'anything'));
});
