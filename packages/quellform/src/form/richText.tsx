/**
 * Reads the little markup that questionnaire texts may carry. `createRichText` shows it as styled runs, `plainText`
 * strips it for names and lists. Everything outside the accepted set stays text: nothing from a questionnaire becomes
 * a live element, and links are underlined words that open nothing.
 */
import { type ComponentType, type ReactNode, useMemo } from 'react';
import type { TextStyle } from 'react-native';
import type { TextElementProps } from '../controls/types';

interface RunStyle {
  bold?: true;
  italic?: true;
  underline?: true;
  color?: string;
  backgroundColor?: string;
}

export interface RichSegment extends RunStyle {
  text: string;
  heading?: number;
}

const RICH_TEXT_ENTITIES: Record<string, string> = {
  '&nbsp;': '\u00a0',
  '&amp;': '&',
  '&lt;': '<',
  '&gt;': '>',
  '&quot;': '"',
  '&#39;': "'",
  '&apos;': "'",
};

const BASE_SIZE = 15;
/** By heading level; the level's index is one less. */
const HEADING_SCALES = [1.5, 1.35, 1.2, 1.1, 1, 1];

const HEADING = /^(#{1,6})\s+/;
/** Text in which no markup can begin. */
const PLAIN = /[^<*_[]+/y;
const TAG = /<\s*(\/?)\s*(br|b|strong|i|em|u|span)(?=[\s/>])([^>]*)>/iy;
const LINK = /\[([^\]]*)\]\([^)\s]+\)/y;
const STYLE_ATTRIBUTE = /(?:^|\s)style\s*=\s*(?:"([^"]*)"|'([^']*)')/i;
const DECLARATION = /([a-z-]+)\s*:\s*([^;]*)/gi;
const SAFE_COLOR = /^(?:#[0-9a-f]{3,8}|[a-z]+|rgba?\([\d\s.,%]+\))$/i;

const EMPHASIS: [marker: string, style: RunStyle][] = [
  ['**', { bold: true }],
  ['__', { bold: true }],
  ['*', { italic: true }],
  ['_', { italic: true }],
];

const decode = (text: string) => text.replace(/&(?:\w+|#39);/g, (entity) => RICH_TEXT_ENTITIES[entity] ?? entity);

export const safeColor = (value: string): string | undefined => {
  const color = value.trim();
  return SAFE_COLOR.test(color) ? color : undefined;
};

/** The safe colours of a tag's style attribute. */
export const styleFromAttributes = (attributes: string): { color?: string; backgroundColor?: string } => {
  const found = STYLE_ATTRIBUTE.exec(attributes);
  const colours: { color?: string; backgroundColor?: string } = {};
  for (const [, property = '', value = ''] of (found?.[1] ?? found?.[2] ?? '').matchAll(DECLARATION)) {
    const color = safeColor(value);
    if (color === undefined) continue;
    if (property.toLowerCase() === 'color') colours.color = color;
    if (property.toLowerCase() === 'background-color') colours.backgroundColor = color;
  }
  return colours;
};

const styleOfTag = (name: string, attributes: string): RunStyle => {
  switch (name) {
    case 'b':
    case 'strong':
      return { bold: true };
    case 'i':
    case 'em':
      return { italic: true };
    case 'u':
      return { underline: true };
    default:
      return styleFromAttributes(attributes);
  }
};

const matchAt = (pattern: RegExp, text: string, position: number) => {
  pattern.lastIndex = position;
  return pattern.exec(text);
};

export const parseRichText = (source: string): RichSegment[] => {
  const heading = HEADING.exec(source);
  const level = heading?.[1] ? { heading: heading[1].length } : {};
  const segments: RichSegment[] = [];
  const open: RunStyle[] = [];
  let pending = '';
  let position = heading?.[0].length ?? 0;

  const emit = (text: string, style: RunStyle = {}) =>
    segments.push(Object.assign({ text: decode(text) }, ...open, style, level));
  const flush = () => {
    if (pending) emit(pending);
    pending = '';
  };

  while (position < source.length) {
    const plain = matchAt(PLAIN, source, position);
    if (plain) {
      pending += plain[0];
      position += plain[0].length;
      continue;
    }
    const tag = matchAt(TAG, source, position);
    if (tag) {
      const [whole, slash, written = '', attributes = ''] = tag;
      const name = written.toLowerCase();
      flush();
      if (name === 'br') segments.push({ text: '\n', ...level });
      else if (slash) open.pop();
      else open.push(styleOfTag(name, attributes));
      position += whole.length;
      continue;
    }
    const emphasis = EMPHASIS.find(([marker]) => source.startsWith(marker, position));
    if (emphasis) {
      const [marker, style] = emphasis;
      const start = position + marker.length;
      const end = source.indexOf(marker, start);
      if (end >= 0) {
        flush();
        if (end > start) emit(source.slice(start, end), style);
        position = end + marker.length;
        continue;
      }
    }
    const link = matchAt(LINK, source, position);
    if (link) {
      flush();
      emit(link[1] ?? '', { underline: true });
      position += link[0].length;
      continue;
    }
    pending += source[position];
    position += 1;
  }
  flush();
  return segments.length > 0 ? segments : [{ text: '', ...level }];
};

const styleOf = (segment: RichSegment, plainColor: boolean): TextStyle | undefined => {
  const style: TextStyle = {
    ...(segment.bold && { fontWeight: '700' }),
    ...(segment.italic && { fontStyle: 'italic' }),
    ...(segment.underline && { textDecorationLine: 'underline' }),
    ...(segment.color && !plainColor && { color: segment.color }),
    ...(segment.backgroundColor && { backgroundColor: segment.backgroundColor }),
    ...(segment.heading && { fontWeight: '700', fontSize: BASE_SIZE * (HEADING_SCALES[segment.heading - 1] ?? 1) }),
  };
  return Object.keys(style).length > 0 ? style : undefined;
};

export interface RichTextProps {
  source?: string | null | undefined;
  /** Leaves out the text colours that the source asks for. */
  plainColor?: boolean | undefined;
}

/** Makes the inline content of a text element, with the host's text primitive for the styled runs. */
export const createRichText = (Text: ComponentType<TextElementProps>) =>
  function RichText({ source, plainColor = false }: RichTextProps): ReactNode {
    const segments = useMemo(() => parseRichText(source ?? ''), [source]);
    return segments.map((segment, index) => {
      const style = styleOf(segment, plainColor);
      if (!style) return segment.text;
      return (
        // biome-ignore lint/suspicious/noArrayIndexKey: the runs of a text have no identity but their place
        <Text key={index} style={style}>
          {segment.text}
        </Text>
      );
    });
  };

/** The text without its tags, for labels and comparisons. */
export const plainText = (text: string | null | undefined): string =>
  (text ?? '')
    .replace(/<br\s*\/?\s*>/gi, '\n')
    .replace(/<[^>]*>/g, '')
    .replaceAll('&nbsp;', ' ')
    .replaceAll('&amp;', '&')
    .trim();
