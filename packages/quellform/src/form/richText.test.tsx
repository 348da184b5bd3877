import { render } from '@testing-library/react';
import type { CSSProperties } from 'react';
import type { TextElementProps } from '../controls/types';
import { createRichText, parseRichText, plainText, type RichSegment } from './richText';

const bold = (text: string): RichSegment => ({ text, bold: true });
const italic = (text: string): RichSegment => ({ text, italic: true });

const Text = ({ style, children }: TextElementProps) => <span style={style as CSSProperties}>{children}</span>;
const RichText = createRichText(Text);

test.each<[string, RichSegment[]]>([
  ['', [{ text: '' }]],
  ['<b>Did</b> he <EM>cough</em>', [bold('Did'), { text: ' he ' }, italic('cough')]],
  // A closing tag closes the innermost style, whatever its name.
  ['<b>a<i>b</b>c</i>d', [bold('a'), { text: 'b', bold: true, italic: true }, bold('c'), { text: 'd' }]],
  ['a<b/>b</u>c', [{ text: 'a' }, bold('b'), { text: 'c' }]],
  [
    'a<br>b< / br >c<br/>',
    [{ text: 'a' }, { text: '\n' }, { text: 'b' }, { text: '\n' }, { text: 'c' }, { text: '\n' }],
  ],
  ['<p>a</p><bold>b', [{ text: '<p>a</p><bold>b' }]],
  ['&lt;b&gt;a&amp;lt; &copy;', [{ text: '<b>a&lt; &copy;' }]],
  ['**a <i>b** c', [bold('a <i>b'), { text: ' c' }]],
  ['**a* b', [{ text: '*' }, italic('a'), { text: ' b' }]],
  ['2 * 3 ** 4', [{ text: '2 ' }, italic(' 3 '), { text: '* 4' }]],
  ['a ** b', [{ text: 'a ** b' }]],
  ['age_in_days', [{ text: 'age' }, italic('in'), { text: 'days' }]],
  [
    'see [the &amp; guide](https://x.org) or [a b](c d)',
    [{ text: 'see ' }, { text: 'the & guide', underline: true }, { text: ' or [a b](c d)' }],
  ],
  [
    '## Fever **high**',
    [
      { text: 'Fever ', heading: 2 },
      { text: 'high', bold: true, heading: 2 },
    ],
  ],
  ['####### Fever', [{ text: '####### Fever' }]],
])('%j', (source, segments) => {
  expect(parseRichText(source)).toEqual(segments);
});

test.each<[string, Partial<RichSegment>]>([
  [`style="color: Red; background-color:#FFF"`, { color: 'Red', backgroundColor: '#FFF' }],
  [`class='a' style = 'color: rgb(1, 2, 3); color: blue'`, { color: 'blue' }],
  ['style="color: var(--x); background-color: url(javascript:x)"', {}],
  ['style="color: red !important; border-color: red"', {}],
  ['style=color:red', {}],
  ['data-style="color: red"', {}],
])('a span with %s', (attributes, style) => {
  expect(parseRichText(`<span ${attributes}>a</span>b`)).toEqual([{ text: 'a', ...style }, { text: 'b' }]);
});

test('renders plain runs as text, and colours only where they are wanted', () => {
  const source = '# a <span style="color: red; background-color: blue">b</span>';
  const { container, rerender } = render(<RichText source="a &amp; b" />);
  expect(container.innerHTML).toBe('a &amp; b');
  rerender(<RichText source={source} />);
  const runs = () => [...container.querySelectorAll('span')].map((run) => run.style);
  expect(runs().map((style) => [style.fontSize, style.fontWeight, style.color])).toEqual([
    ['22.5px', '700', ''],
    ['22.5px', '700', 'red'],
  ]);
  rerender(<RichText source={source} plainColor />);
  expect([runs()[1]?.color, runs()[1]?.backgroundColor]).toEqual(['', 'blue']);
});

test.each<[string | null | undefined, string]>([
  [undefined, ''],
  [' <p class="x">Did&nbsp;he<br />cough</br> &amp; sneeze?</p> ', 'Did he\ncough & sneeze?'],
  ['**a** &lt;b&gt;', '**a** &lt;b&gt;'],
])('%j without tags', (source, text) => {
  expect(plainText(source)).toBe(text);
});
