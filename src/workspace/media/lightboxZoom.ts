/** Zooming, panning and swiping in the browser's lightbox. */
import { createStore } from '../../lib/createStore';
import { clamp, focalZoom, NO_ZOOM, type Zoom } from './viewerGeometry';

interface Point {
  x: number;
  y: number;
}

const MAX_ZOOM = 6;
const STEP = 0.25;
const SWIPE_ACROSS = 48;
const SWIPE_ASIDE = 72;

const bounded = (scale: number) => clamp(scale, 1, MAX_ZOOM);

/** A store, so that quick wheel steps build on each other and not on the last render. */
export function createLightboxZoom(onSwipe: (step: 1 | -1) => void) {
  const store = createStore(NO_ZOOM);
  const pointers = new Map<number, Point>();
  let drag: { from: Point; zoom: Zoom } | undefined;

  const scaleTo = (scale: number) => store.set({ ...store.get(), scale: bounded(scale) });
  function pinchDistance(): number {
    const [one, other] = pointers.values();
    return one && other ? Math.hypot(one.x - other.x, one.y - other.y) : 0;
  }

  return {
    get: store.get,
    subscribe: store.subscribe,
    reset: () => store.set(NO_ZOOM),
    step: (direction: 1 | -1) => scaleTo(store.get().scale + direction * STEP),

    /** Keeps the point under the pointer in place; `at` is measured from the viewport's centre. */
    wheel(direction: 1 | -1, at: Point): void {
      const { scale, x, y } = store.get();
      const next = bounded(scale + direction * STEP);
      if (next !== scale)
        store.set(next === 1 ? NO_ZOOM : { scale: next, ...focalZoom(scale, x, y, next, at.x, at.y) });
    },

    down(id: number, at: Point): void {
      pointers.set(id, at);
      drag = pointers.size === 1 ? { from: at, zoom: store.get() } : undefined;
    },

    move(id: number, at: Point): void {
      if (!pointers.has(id)) return;
      const before = pinchDistance();
      pointers.set(id, at);
      if (before > 0) scaleTo((store.get().scale * pinchDistance()) / before);
      else if (drag && drag.zoom.scale > 1) {
        store.set({ ...store.get(), x: drag.zoom.x + at.x - drag.from.x, y: drag.zoom.y + at.y - drag.from.y });
      }
    },

    up(id: number, at: Point): void {
      const swipe = drag?.zoom.scale === 1 ? drag.from : undefined;
      pointers.delete(id);
      drag = undefined;
      if (!swipe || Math.abs(at.x - swipe.x) <= SWIPE_ACROSS || Math.abs(at.y - swipe.y) >= SWIPE_ASIDE) return;
      onSwipe(at.x < swipe.x ? 1 : -1);
    },
  };
}
