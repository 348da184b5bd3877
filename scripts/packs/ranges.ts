import { STEM_CODE } from '../../src/coding/icd11/codeSyntax';
import { listOf } from './csv';

interface Item<Row> {
  row: Row;
  text: string;
  first: string;
  last: string;
  covered: string[];
}

/** The order of the range's end: it takes in every code that begins with `last`. */
const endOf = ({ last }: { last: string }) => `${last}~`;

const encloses = <Row>(outer: Item<Row>, inner: Item<Row>) =>
  outer.first <= inner.first && endOf(inner) <= endOf(outer);

/**
 * The row of each code that a row's `icd11` ranges cover. Where ranges overlap, the one that covers the fewest codes
 * wins. Among the few practice terms a range and one inside it may cover as many; then the inner one wins.
 */
export function assignByRanges<Row extends { icd11: string }>(rows: Row[], codes: string[]): Map<string, Row> {
  const items = rows.flatMap((row) =>
    listOf(row.icd11).map((text): Item<Row> => {
      const [first = '', last = first, ...rest] = text.split('-');
      if (!STEM_CODE.test(first) || !STEM_CODE.test(last) || rest.length > 0 || endOf({ last }) < first)
        throw new Error(`"${text}" is no ICD-11 code or range`);
      const end = endOf({ last });
      return { row, text, first, last, covered: codes.filter((code) => first <= code && code <= end) };
    }),
  );
  const winners = new Map<string, Item<Row>>();
  for (const item of items.sort((one, other) => one.covered.length - other.covered.length)) {
    for (const code of item.covered) {
      const held = winners.get(code);
      if (held && (held.covered.length < item.covered.length || held.row === item.row)) continue;
      if (held && encloses(held, item) === encloses(item, held))
        throw new Error(`${code} lies in both ${held.text} and ${item.text}, and neither is narrower`);
      if (!held || encloses(held, item)) winners.set(code, item);
    }
  }
  return new Map([...winners].map(([code, { row }]) => [code, row]));
}
