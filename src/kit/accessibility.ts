/**
 * What screen readers are told, once for the phone's and once for the browser's. The phone takes one state record for
 * every role; in the browser each role has its own attributes, and a wrong one is an error.
 */
import type { AccessibilityRole, AccessibilityState } from 'react-native';

const SELECTABLE = new Set(['tab', 'option', 'row', 'treeitem']);

export function stateProps(role: AccessibilityRole, state: AccessibilityState): object {
  const { checked, selected, disabled, busy, expanded } = state;
  return {
    accessibilityState: state,
    ...(disabled !== undefined && { 'aria-disabled': disabled }),
    ...(busy !== undefined && { 'aria-busy': busy }),
    ...(expanded !== undefined && { 'aria-expanded': expanded }),
    ...(checked !== undefined && { 'aria-checked': checked }),
    ...(selected !== undefined &&
      (SELECTABLE.has(role)
        ? { 'aria-selected': selected }
        : role === 'button'
          ? { 'aria-pressed': selected }
          : { 'aria-current': selected })),
  };
}

/** The language in which a text is to be read out; none: the one around it. */
export const inLanguage = (tag: string | undefined): object =>
  tag === undefined ? {} : { accessibilityLanguage: tag, lang: tag };

/** A heading; only a screen's title has level 1. */
export const heading = (level: 1 | 2 | 3): object => ({ accessibilityRole: 'header', 'aria-level': level });
