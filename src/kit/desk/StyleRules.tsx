import { type CSSProperties, memo } from 'react';

const UNITLESS = new Set(['fontWeight', 'flexGrow', 'flexShrink', 'opacity', 'zIndex']);

const declaration = ([name, value]: [string, unknown]) =>
  `${name.replace(/[A-Z]/g, '-$&').toLowerCase()}:${value}${typeof value === 'number' && !UNITLESS.has(name) ? 'px' : ''}`;

/** Styles by selector, for elements that come by the hundred: as inline styles they take longer than the elements do. */
export const StyleRules = memo(function StyleRules({ rules }: { rules: Readonly<Record<string, CSSProperties>> }) {
  const blocks = Object.entries(rules).map(
    ([selector, style]) => `${selector}{${Object.entries(style).map(declaration).join(';')}}`,
  );
  return <style>{blocks.join('\n')}</style>;
});
