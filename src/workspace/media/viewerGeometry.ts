// The arithmetic of the image viewer, in screen points from the centre of the stage. It also runs on the UI thread.

export const MIN_SCALE = 1;
export const MAX_SCALE = 5;
export const DOUBLE_TAP_SCALE = 2.5;
export const ZOOM_STEP = 1.5;

/** The image is moved by (x, y), then scaled about its centre. */
export interface Zoom {
  scale: number;
  x: number;
  y: number;
}

export interface Stage {
  stageW: number;
  stageH: number;
  /** The image's size in pixels; 0 until it has loaded. */
  natW: number;
  natH: number;
  rot: number;
}

export const NO_ZOOM: Zoom = { scale: MIN_SCALE, x: 0, y: 0 };

export function clamp(value: number, low: number, high: number): number {
  'worklet';
  return Math.min(high, Math.max(low, value));
}

/** An image can be moved until its edge meets the stage's; where it fits, it stays centred. */
export function clampOffset(offset: number, scale: number, imageSize: number, stageSize: number): number {
  'worklet';
  const limit = (imageSize * scale - stageSize) / 2;
  return limit > 0 ? clamp(offset, -limit, limit) : 0;
}

/** The image is not fitted again after a quarter turn, so it may overhang the stage. */
export function displayedSize(naturalW: number, naturalH: number, stageW: number, stageH: number, rotation: number) {
  'worklet';
  if (naturalW === 0 || naturalH === 0) return { w: stageW, h: stageH };
  const fit = Math.min(stageW / naturalW, stageH / naturalH);
  return rotation % 180 === 0 ? { w: naturalW * fit, h: naturalH * fit } : { w: naturalH * fit, h: naturalW * fit };
}

/** The offset that keeps the point under the focus where it is. */
export function focalZoom(scale: number, tx: number, ty: number, nextScale: number, focalX: number, focalY: number) {
  'worklet';
  const ratio = nextScale / scale;
  return { x: focalX - (focalX - tx) * ratio, y: focalY - (focalY - ty) * ratio };
}

export function clampView({ scale, x, y }: Zoom, { natW, natH, stageW, stageH, rot }: Stage): Zoom {
  'worklet';
  const { w, h } = displayedSize(natW, natH, stageW, stageH, rot);
  return { scale, x: clampOffset(x, scale, w, stageW), y: clampOffset(y, scale, h, stageH) };
}

/** Zooms about a point that is measured from the stage's top left corner, as gestures report it. */
export function zoomAt(from: Zoom, wanted: number, left: number, top: number, stage: Stage): Zoom {
  'worklet';
  const scale = clamp(wanted, MIN_SCALE, MAX_SCALE);
  const { x, y } = focalZoom(from.scale, from.x, from.y, scale, left - stage.stageW / 2, top - stage.stageH / 2);
  return clampView({ scale, x, y }, stage);
}

export function doubleTapped(from: Zoom, left: number, top: number, stage: Stage): Zoom {
  'worklet';
  return from.scale > MIN_SCALE ? NO_ZOOM : zoomAt(from, DOUBLE_TAP_SCALE, left, top, stage);
}

export function zoomedBy(from: Zoom, factor: number, stage: Stage): Zoom {
  const scale = from.scale * factor;
  return scale <= MIN_SCALE ? NO_ZOOM : zoomAt(from, scale, stage.stageW / 2, stage.stageH / 2, stage);
}
