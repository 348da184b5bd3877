/** Gives the page's own elements the looks of the form's style roles. */
import type { CSSProperties } from 'react';
import { isRecord } from '../engine/values';
import type { FormTheme } from '../theme/theme';
import { applyWebTheme } from '../theme/themeBridge';

const flatten = (style: unknown): Record<string, unknown> => {
  if (Array.isArray(style)) return Object.assign({}, ...style.map(flatten));
  return isRecord(style) ? style : {};
};

/** What the form's texts are written in. */
export const fontFamily = '-apple-system, BlinkMacSystemFont, "Segoe UI", Roboto, Helvetica, Arial, sans-serif';

export const domStyle = (style: unknown, theme: FormTheme | undefined): CSSProperties => {
  const { paddingHorizontal, paddingVertical, lineHeight, ...rest } = flatten(applyWebTheme(style, theme));
  return {
    ...rest,
    ...(paddingHorizontal !== undefined && { paddingInline: paddingHorizontal }),
    ...(paddingVertical !== undefined && { paddingBlock: paddingVertical }),
    ...(lineHeight !== undefined && { lineHeight: typeof lineHeight === 'number' ? `${lineHeight}px` : lineHeight }),
  } as CSSProperties;
};
