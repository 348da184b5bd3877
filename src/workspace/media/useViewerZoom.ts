import { useRef } from 'react';
import { usePanGesture, usePinchGesture, useSimultaneousGestures, useTapGesture } from 'react-native-gesture-handler';
import { useAnimatedStyle, useSharedValue, withTiming } from 'react-native-reanimated';
import { clampView, doubleTapped, MIN_SCALE, NO_ZOOM, type Stage, type Zoom, zoomAt, zoomedBy } from './viewerGeometry';

const UNMEASURED: Stage = { stageW: 0, stageH: 0, natW: 0, natH: 0, rot: 0 };

/** The viewer's zoom and offset. Gestures change them on the UI thread, without waiting for a render. */
export function useViewerZoom() {
  const scale = useSharedValue(MIN_SCALE);
  const x = useSharedValue(0);
  const y = useSharedValue(0);
  const stage = useSharedValue(UNMEASURED);
  // A shared value that was written from this thread doesn't read back at once.
  const measured = useRef(UNMEASURED);

  const shown = (): Zoom => {
    'worklet';
    return { scale: scale.value, x: x.value, y: y.value };
  };
  const show = (zoom: Zoom) => {
    'worklet';
    scale.value = zoom.scale;
    x.value = zoom.x;
    y.value = zoom.y;
  };

  // Two fingers pinch and pan at once. Each gesture applies only its latest change, so neither undoes the other.
  const pinch = usePinchGesture({
    onUpdate: ({ scaleChange, focalX, focalY }) => {
      'worklet';
      show(zoomAt(shown(), scale.value * scaleChange, focalX, focalY, stage.value));
    },
  });
  const pan = usePanGesture({
    averageTouches: true,
    onUpdate: ({ changeX, changeY }) => {
      'worklet';
      if (scale.value <= MIN_SCALE) return;
      show(clampView({ scale: scale.value, x: x.value + changeX, y: y.value + changeY }, stage.value));
    },
  });
  const doubleTap = useTapGesture({
    numberOfTaps: 2,
    onActivate: (tap) => {
      'worklet';
      const target = doubleTapped(shown(), tap.x, tap.y, stage.value);
      scale.value = withTiming(target.scale);
      x.value = withTiming(target.x);
      y.value = withTiming(target.y);
    },
  });

  function measure(change: Partial<Stage>, zoom = shown()) {
    measured.current = { ...measured.current, ...change };
    stage.value = measured.current;
    show(clampView(zoom, measured.current));
  }

  return {
    gesture: useSimultaneousGestures(pinch, pan, doubleTap),
    style: useAnimatedStyle(() => ({
      transform: [{ translateX: x.value }, { translateY: y.value }, { scale: scale.value }],
    })),
    measure,
    zoomBy: (factor: number) => show(zoomedBy(shown(), factor, measured.current)),
    reset: () => measure({ rot: 0 }, NO_ZOOM),
  };
}
