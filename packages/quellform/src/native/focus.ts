/** Brings a question into sight on the phone, for the eye and for the screen reader. Neither ever fails. */
import { AccessibilityInfo, type HostInstance } from 'react-native';
import type { ScrollViewHandle } from '../form/types';

const ROW_MARGIN = 12;

interface Measurable {
  measureLayout(
    relativeTo: unknown,
    onMeasured: (left: number, top: number, width: number, height: number) => void,
    onFailed: () => void,
  ): void;
}

/** `position` is the row's place on the page and serves where it cannot be measured. */
export const scrollToNativeQuestion = (row: unknown, scrollView: ScrollViewHandle | null, position: number): void => {
  const scrollTo = (top: number) => scrollView?.scrollTo?.({ y: Math.max(0, top - ROW_MARGIN), animated: true });
  const content = scrollView?.getInnerViewRef?.();
  if (!content || typeof (row as Partial<Measurable> | undefined)?.measureLayout !== 'function') {
    scrollTo(position);
    return;
  }
  try {
    (row as Measurable).measureLayout(
      content,
      (_left, top) => scrollTo(top),
      () => scrollTo(position),
    );
  } catch {
    scrollTo(position);
  }
};

export const focusNativeNode = (node: unknown): void => {
  try {
    if (node) AccessibilityInfo.sendAccessibilityEvent(node as HostInstance, 'focus');
  } catch {
    // The page is as usable as before.
  }
};
