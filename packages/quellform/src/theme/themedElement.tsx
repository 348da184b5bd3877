/** Makes elements that render their style roles in the colours of the form's theme. */
import { type ComponentType, createElement } from 'react';
import { StyleSheet } from 'react-native';
import { type FormTheme, useFormTheme } from './theme';
import { isLasting } from './themeBridge';

type ApplyTheme = (style: unknown, theme: FormTheme | undefined) => unknown;

const known = new WeakSet<object>();

/** Lets the platform prepare the styles that are rendered again and again; in a browser this halves the work. */
const prepared = (style: unknown): unknown => {
  if (Array.isArray(style)) style.forEach(prepared);
  else if (isLasting(style) && !known.has(style)) {
    known.add(style);
    StyleSheet.create({ style });
  }
  return style;
};

/** The element must take what `Props` say, and may take more. */
export const themedElement = <Props extends { style?: unknown }>(name: string, element: unknown, apply: ApplyTheme) =>
  Object.assign(
    ({ style, ...props }: Props) =>
      createElement(element as ComponentType<object>, { ...props, style: prepared(apply(style, useFormTheme())) }),
    { displayName: name },
  ) as ComponentType<Props>;
