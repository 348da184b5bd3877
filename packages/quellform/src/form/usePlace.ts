/** Takes the interviewer to the right place on the page: the top of a new section, or one question. */
import { useCallback, useEffect, useRef, useState } from 'react';
import { domElement, prefersReducedMotion } from '../theme/themeBridge';
import { useElements } from './elements';
import { onNextFrame, useHandler } from './handlers';
import type { FormView, ScrollViewHandle } from './types';

/** Until the rows of a new page have been laid out. */
const FOCUS_DELAY_MS = 80;
const FOCUS_RETRY_MS = 60;
const FOCUS_RETRIES = 12;
const HIGHLIGHT_MS = 2500;
const NOTICE_MS = 10_000;
/** How long a new section may still grow above the place that was scrolled to. */
const SETTLING_MS = 500;
const ROW_MARGIN = 12;

const FIELD = 'input, textarea, select, button, [tabindex]';

interface Timed<Value> {
  value: Value;
}

/** A value that goes by itself; setting it again starts its time anew. */
function usePassing<Value>(lifetime: number) {
  const [held, setHeld] = useState<Timed<Value>>();
  useEffect(() => {
    if (!held) return;
    const timer = setTimeout(() => setHeld(undefined), lifetime);
    return () => clearTimeout(timer);
  }, [held, lifetime]);
  const set = useCallback((value?: Value) => setHeld(value === undefined ? undefined : { value }), []);
  return [held?.value, set] as const;
}

export function usePlace(view: FormView, section: string) {
  const { scrollToQuestion, focusNode } = useElements();
  const [page] = useState(() => ({
    outer: null as unknown,
    heading: null as unknown,
    scrollView: null as ScrollViewHandle | null,
    rows: new Map<string, unknown>(),
    settlingUntil: 0,
  }));
  const [wanted, setWanted] = useState<{ question: string }>();
  const [highlighted, highlight] = usePassing<string>(HIGHLIGHT_MS);
  const [notice, setNotice] = usePassing<string>(NOTICE_MS);

  const scrollToRow = useCallback(
    (question: string) => {
      page.settlingUntil = 0;
      const row = page.rows.get(question) as { offsetTop?: number } | undefined;
      // Measured only when it is needed: layout events would come with every answer that moves the cards below it.
      const y = row?.offsetTop ?? 0;
      if (scrollToQuestion) scrollToQuestion(row, page.scrollView, y);
      else page.scrollView?.scrollTo?.({ y: Math.max(0, y - ROW_MARGIN), animated: !prefersReducedMotion() });
    },
    [page, scrollToQuestion],
  );

  const shownSection = useRef(section);
  const startSection = useHandler(() => {
    if (wanted) return;
    page.scrollView?.scrollTo?.({ y: 0, animated: false });
    const outer = domElement(page.outer, 'scrollIntoView');
    if (outer) {
      outer.scrollIntoView({ block: 'start', behavior: prefersReducedMotion() ? 'auto' : 'smooth' });
      domElement(page.heading, 'focus')?.focus({ preventScroll: true });
    } else {
      page.settlingUntil = Date.now() + SETTLING_MS;
      focusNode?.(page.heading);
    }
  });
  useEffect(() => {
    if (view !== 'form' || shownSection.current === section) return;
    shownSection.current = section;
    startSection();
  }, [view, section, startSection]);

  useEffect(() => {
    if (!wanted || view !== 'form') return;
    const { question } = wanted;
    const focused = () => domElement(page.outer)?.ownerDocument.activeElement;
    const before = focused();
    let retries = FOCUS_RETRIES;
    let callOff = () => {};
    const wait = (delay: number) => {
      const timer = setTimeout(attempt, delay);
      callOff = () => clearTimeout(timer);
    };
    const arrive = () => {
      const now = focused();
      // Whoever has begun to type elsewhere meanwhile stays there.
      if (now !== before && now?.matches('input, textarea')) return setWanted(undefined);
      const row = page.rows.get(question);
      scrollToRow(question);
      if (domElement(row)) domElement(row)?.querySelector<HTMLElement>(FIELD)?.focus({ preventScroll: true });
      else focusNode?.(row);
      highlight(question);
      setWanted(undefined);
    };
    const attempt = () => {
      if (page.rows.get(question)) callOff = onNextFrame(arrive);
      else if (retries-- > 0) wait(FOCUS_RETRY_MS);
      else setWanted(undefined);
    };
    wait(FOCUS_DELAY_MS);
    return () => callOff();
  }, [wanted, view, page, scrollToRow, focusNode, highlight]);

  const [refs] = useState(() => ({
    outer: (node: unknown) => {
      page.outer = node;
    },
    heading: (node: unknown) => {
      page.heading = node;
    },
    scrollView: (node: ScrollViewHandle | null) => {
      page.scrollView = node;
    },
    registerNode: (question: string, node: unknown) => {
      if (node) page.rows.set(question, node);
      else page.rows.delete(question);
    },
    onContentSizeChange: () => {
      if (Date.now() > page.settlingUntil) return;
      page.settlingUntil = 0;
      page.scrollView?.scrollTo?.({ y: 0, animated: false });
    },
  }));

  return {
    ...refs,
    highlighted,
    wanted: wanted?.question,
    notice: notice ?? '',
    setNotice,
    /** Scrolls to the question, focuses and marks it, as soon as it is on the page. */
    goTo: useCallback((question: string) => setWanted({ question }), []),
    /** Scrolls to a question of this page. */
    reveal: useCallback((question: string) => void onNextFrame(() => scrollToRow(question)), [scrollToRow]),
  };
}

export type Place = ReturnType<typeof usePlace>;
