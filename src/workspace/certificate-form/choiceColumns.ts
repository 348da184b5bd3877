import { gap } from '../../kit/desk/formKit';

const PHONE_BELOW = 768;
const LONG_LABEL = 28;
const CHARACTER_WIDTH = 8.5;
/** A radio row's mark, gap, padding and border. */
const ROW_EXTRA = 62;

const longest = (texts: string[]) => Math.max(0, ...texts.map((text) => [...text].length));

export const columnWidth = (width: number, columns: number): number => (width - gap.md * (columns - 1)) / columns;

/** How many columns of radio rows suit these labels. `measuredWidth` is 0 until the group has been laid out. */
export function choiceColumns(windowWidth: number, labels: string[], measuredWidth = 0): number {
  const long = longest(labels) > LONG_LABEL;
  const wide = long ? 2 : labels.length <= 4 ? Math.max(1, labels.length) : 3;
  const base = windowWidth < PHONE_BELOW ? (long ? 1 : 2) : wide;
  if (measuredWidth <= 0 || base === 1) return base;
  const fits = (texts: string[], columns: number) =>
    longest(texts) * CHARACTER_WIDTH <= columnWidth(measuredWidth, columns) - ROW_EXTRA;
  for (let columns = base; columns >= 2; columns--) {
    // Never three options above a lone fourth.
    if (fits(labels, columns)) return columns === 3 && labels.length === 4 ? 2 : columns;
  }
  const words = labels.flatMap((label) => label.split(/\s+/));
  return fits(words, 2) ? 2 : 1;
}
