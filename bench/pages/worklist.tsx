/** The list of interviews as a page of its own, for a browser that measures it. */
import { createRoot, type Root } from 'react-dom/client';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { InterviewsView } from '../../src/cases/worklist/InterviewsView';
import { buildInterviewItems, type InterviewSources } from '../../src/cases/worklist/interviewListItems';

const nothing = () => {};
const frame = () => new Promise((resolve) => requestAnimationFrame(resolve));
const cards = () => document.querySelectorAll('[data-testid^="interview-"]').length;
const SCROLL_STEP = 600;
const RESTING_FRAMES = 20;
/** Waiting at the end of the list is not scrolling, and would only flatter the median. */
const IDLE_FRAME_MS = 20;
const NO_INSETS = { top: 0, right: 0, bottom: 0, left: 0 };

let drawn: Root | undefined;

const page = {
  /** Milliseconds from the lists of the store to the first cards on screen. */
  async open(sources: InterviewSources): Promise<number> {
    drawn?.unmount();
    const root = document.createElement('div');
    root.style.cssText = 'display: flex; height: 100vh';
    document.body.replaceChildren(root);
    const begun = performance.now();
    drawn = createRoot(root);
    drawn.render(
      <SafeAreaProvider initialMetrics={{ frame: { x: 0, y: 0, width: 411, height: 891 }, insets: NO_INSETS }}>
        <InterviewsView
          {...{ loaded: true, offline: false, canRegister: true, refreshing: false, busy: false, canRefresh: true }}
          {...{ hasMore: false, loadingMore: false, loadFailed: false, onAction: nothing, onRetryDemo: nothing }}
          {...{ onRegister: nothing, onRefresh: nothing, onLoadMore: nothing }}
          items={buildInterviewItems(sources)}
        />
      </SafeAreaProvider>,
    );
    while (cards() === 0) await frame();
    await frame();
    return performance.now() - begun;
  },

  /** Milliseconds from a change of the search text to the frame that shows its result. */
  async search(text: string): Promise<number> {
    const field = document.querySelector('input');
    const begun = performance.now();
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(field, text);
    field?.dispatchEvent(new Event('input', { bubbles: true }));
    await frame();
    await frame();
    return performance.now() - begun;
  },

  /** Scrolls to the end, faster than a thumb can; returns every frame's time and the most cards in the page at a time. */
  async scroll(): Promise<{ frames: number[]; most: number; end: number }> {
    const list = document.querySelector('[data-testid="interviews-list"]') as HTMLElement;
    const frames: number[] = [];
    let most = 0;
    let last = performance.now();
    // The list grows while it is read: it has ended when it no longer does.
    for (let resting = 0; resting < RESTING_FRAMES; ) {
      const before = list.scrollTop;
      list.scrollTop += SCROLL_STEP;
      resting = list.scrollTop === before ? resting + 1 : 0;
      await frame();
      most = Math.max(most, cards());
      if (resting === 0 || performance.now() - last > IDLE_FRAME_MS) frames.push(performance.now() - last);
      last = performance.now();
    }
    return { frames, most, end: list.scrollTop };
  },
};

export type WorklistPage = typeof page;
Object.assign(globalThis, { page });
