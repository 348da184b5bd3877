/*
 * Checks how style roles turn into rendered styles, first for a phone, then for a browser, and
 * last whether the stored colours can be read. The marker theme holds a text such as "the border"
 * for each key of the default theme, so an expected value names the key it came from. Optional
 * keys like `canvas` and `fontScale` are absent from it, and tests add them by spreading. The
 * imported roles are handed over uncopied, since a copy would have no bindings.
 */
import { controlStyles, formStyles, navigationStyles, problemsStyles } from './styles';
import { defaultFormTheme, type FormTheme } from './theme';
import { applyNativeTheme, applyWebTheme, prefersReducedMotion } from './themeBridge';

/** Every colour differs, so that a wrong binding shows. */
const theme = Object.fromEntries(
  Object.keys(defaultFormTheme).map((key) => [key, `the ${key}`]),
) as unknown as FormTheme;

describe('on a phone', () => {
  test('without a theme, and for roles that bind nothing, the same style comes back', () => {
    const styles = [controlStyles.input, false, [controlStyles.inputError]];
    expect(applyNativeTheme(styles, undefined)).toBe(styles);
    expect(applyNativeTheme(controlStyles.narrativeInput, theme)).toBe(controlStyles.narrativeInput);
    // With a theme a list is rebuilt entry by entry, so its contents are compared and not its
    // identity.
    expect(applyNativeTheme([undefined, false, ''], theme)).toEqual([undefined, false, '']);
  });

  test('the theme gives the colours, and its text size scales every text', () => {
    expect(applyNativeTheme(formStyles.root, theme).backgroundColor).toBe('the surfaceAlt');
    expect(applyNativeTheme(formStyles.root, { ...theme, canvas: 'page' }).backgroundColor).toBe('page');
    expect(applyNativeTheme(formStyles.questionStatusBadge, theme).backgroundColor).toBe('the success');
    // An empty colour counts as absent: the `success` key is skipped, and the colour from the
    // badge's token stays.
    expect(applyNativeTheme(formStyles.questionStatusBadge, { ...theme, success: '' }).backgroundColor).toBe(
      'the primary',
    );
    expect(applyNativeTheme(navigationStyles.scrim, theme).backgroundColor).toBe('the scrim');
    // A plain record is scaled like a role: 13 × 1.15 = 14.95 goes to 15, and 16 × 1.15 = 18.4 to
    // 18.5, the nearest halves.
    expect(applyNativeTheme({ fontSize: 13, lineHeight: 16 }, { ...theme, fontScale: 1.15 })).toEqual({
      fontSize: 15,
      lineHeight: 18.5,
    });
    expect(applyNativeTheme(navigationStyles.panelTitle, { ...theme, fontScale: 1.5 })).toMatchObject({
      fontSize: 30,
      lineHeight: 42,
      fontWeight: '600',
      color: 'the text',
    });
  });
});

describe('in a browser', () => {
  test('without a theme the page may set the colours', () => {
    expect(applyWebTheme(formStyles.sectionTitle, undefined).color).toBe(
      'var(--rud-2022-web-color-brand-deep, #004687)',
    );
    // The badge's `success` binding needs a theme; without one its token decides.
    expect(applyWebTheme(formStyles.questionStatusBadge, undefined).backgroundColor).toBe(
      'var(--rud-2022-web-color-brand, #1b4f9c)',
    );
    // No colour token exists for the scrim, so the role's stored colour comes back instead of a
    // variable.
    expect(applyWebTheme(problemsStyles.scrim, undefined).backgroundColor).toBe('rgba(15, 23, 42, 0.45)');
    expect(applyWebTheme(navigationStyles.closeGlyph, undefined).color).toMatch('brand-deep');
  });

  test('a theme wins over the page, the shapes stay with the page', () => {
    const [input, slot] = applyWebTheme([controlStyles.input, false] as const, theme);
    expect(input).toMatchObject({
      borderWidth: 2,
      borderColor: 'the border',
      color: 'the text',
      borderRadius: 'var(--rud-2022-web-radius-control, 8px)',
    });
    expect(slot).toBe(false);
    expect(applyWebTheme(navigationStyles.overlay, theme).position).toBe('fixed');
    const content = applyWebTheme(formStyles.content, theme);
    // The shorthand has to go, because the rule writes `paddingBlock` and `paddingInline` in its
    // place.
    expect(content).not.toHaveProperty('padding');
    expect(content).toHaveProperty('paddingInline', expect.stringContaining('clamp('));
  });

  test('new steps appear at once for a person who prefers less motion', () => {
    // Styles are made once for each theme.
    const duration = () => applyWebTheme(navigationStyles.stepEntry, { ...theme }) as { transitionDuration?: string };
    expect(prefersReducedMotion()).toBe(false);
    expect(duration().transitionDuration).toBe('400ms');
    // The stub matches this exact query alone. `window` is looked up at each call, so a stub set
    // after the import still takes effect.
    vi.stubGlobal('window', {
      matchMedia: (query: string) => ({ matches: query === '(prefers-reduced-motion: reduce)' }),
    });
    try {
      expect(duration().transitionDuration).toBe('0ms');
    } finally {
      // Runs even when the expectation fails, so the stub cannot leak into other tests.
      vi.unstubAllGlobals();
    }
  });
});

test('text can be read on its ground in the built-in colours', () => {
  // Relative luminance as WCAG defines it, from 0 for black to 1 for white. It reads `#rrggbb`;
  // another notation gives NaN, which fails the comparison below.
  const luminance = (color: string) => {
    const [red = 0, green = 0, blue = 0] = [1, 3, 5].map((at) => {
      const part = Number.parseInt(color.slice(at, at + 2), 16) / 255;
      return part <= 0.03928 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
    });
    return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
  };
  // Sorting makes the order of the arguments irrelevant. White on black gives 1.05 / 0.05 = 21.
  const contrast = (text: unknown, ground: unknown) => {
    const [dark = 0, light = 0] = [luminance(String(text)), luminance(String(ground))].sort((a, b) => a - b);
    return (light + 0.05) / (dark + 0.05);
  };
  // Text role first, ground second; a role that carries both colours is paired with itself. The
  // colours are those stored in the roles, with no theme applied.
  const pairs = [
    [controlStyles.buttonText, controlStyles.button],
    [controlStyles.buttonTextSecondary, controlStyles.buttonSecondary],
    [controlStyles.buttonTextDanger, controlStyles.buttonDanger],
    [controlStyles.buttonText, controlStyles.buttonError],
    [controlStyles.choiceText, controlStyles.choiceSelected],
    [formStyles.hint, formStyles.questionHighlight],
    [formStyles.instructionTag, formStyles.instructionTag],
    [formStyles.codeChip, formStyles.codeChip],
    [problemsStyles.goText, problemsStyles.go],
  ] as const;
  // 4.5 is the WCAG AA minimum for text of normal size.
  for (const [text, ground] of pairs) expect(contrast(text.color, ground.backgroundColor)).toBeGreaterThanOrEqual(4.5);
});
