import { clampView, doubleTapped, NO_ZOOM, ZOOM_STEP, zoomedBy } from './viewerGeometry';

const stage = { stageW: 400, stageH: 800, natW: 4000, natH: 3000, rot: 0 };

test('an image moves only until its edge meets the edge of the stage', () => {
  const far = { scale: 2.5, x: 999, y: -999 };
  expect(clampView(far, stage)).toEqual({ scale: 2.5, x: 300, y: 0 });
  expect(clampView(far, { ...stage, rot: 90 })).toEqual({ scale: 2.5, x: 175, y: -100 });
});

test('a double tap zooms in on its point, and the next one out', () => {
  const zoomed = doubleTapped(NO_ZOOM, 300, 400, stage);
  expect(zoomed).toEqual({ scale: 2.5, x: -150, y: 0 });
  expect(doubleTapped(zoomed, 10, 10, stage)).toEqual(NO_ZOOM);
});

test('the buttons zoom about the centre, within limits', () => {
  expect(zoomedBy({ scale: 4, x: 100, y: 0 }, ZOOM_STEP, stage)).toEqual({ scale: 5, x: 125, y: 0 });
  expect(zoomedBy({ scale: 1.2, x: 30, y: 0 }, 1 / ZOOM_STEP, stage)).toEqual(NO_ZOOM);
});
