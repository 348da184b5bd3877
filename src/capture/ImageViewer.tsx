/** Shows a photograph or scan on the whole screen, to be zoomed, moved and turned. */
import type { ImageViewerProps } from '@corvelle/quellform/native';
import { useState } from 'react';
import { Image, StyleSheet, useWindowDimensions, View } from 'react-native';
import {
  GestureDetector,
  GestureHandlerRootView,
  usePanGesture,
  usePinchGesture,
  useSimultaneousGestures,
  useTapGesture,
} from 'react-native-gesture-handler';
import Animated, { useAnimatedStyle, useSharedValue, withTiming } from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Icon, type IconName, icons } from '../kit/icons';
import { ModalWindow } from '../kit/ModalWindow';
import { Touchable } from '../kit/Touchable';

/**
 * The scale at which the picture just fits. It also serves as the test for "not zoomed", which
 * switches dragging off and makes a double tap zoom in.
 */
const MIN_SCALE = 1;
const MAX_SCALE = 5;
/**
 * Has to lie above MIN_SCALE and no higher than MAX_SCALE, since the double tap sets it without
 * clamping.
 */
const DOUBLE_TAP_SCALE = 2.5;
const BACKGROUND = '#000000';
const ICON_COLOR = '#ffffff';

/** The picture's zoom and place, which live on the thread that draws. */
function useZoom() {
  // `scale`, `x` and `y` are what is drawn. The saved values hold the state from which the next
  // gesture starts, because a gesture reports its change since its own beginning. None of them is
  // React state, so moving the picture renders nothing again.
  const scale = useSharedValue(MIN_SCALE);
  const savedScale = useSharedValue(MIN_SCALE);
  const x = useSharedValue(0);
  const y = useSharedValue(0);
  const savedX = useSharedValue(0);
  const savedY = useSharedValue(0);

  // The drawn place glides back while the saved one is 0 at once, so a drag that begins during the
  // animation counts from the centre. It is a worklet because the gesture callbacks, themselves
  // worklets, call it.
  const recentre = () => {
    'worklet';
    x.value = withTiming(0);
    y.value = withTiming(0);
    savedX.value = 0;
    savedY.value = 0;
  };

  const pinch = usePinchGesture({
    onUpdate: (event) => {
      'worklet';
      // Starting from a saved scale of 2, a pinch of 3 would give 6 and is held to 5; a pinch of
      // 0.3 would give 0.6 and is held to 1.
      scale.value = Math.min(MAX_SCALE, Math.max(MIN_SCALE, savedScale.value * event.scale));
    },
    onDeactivate: () => {
      'worklet';
      savedScale.value = scale.value;
      // Dragging does nothing at the smallest scale, so a picture left off centre there could not
      // be moved back by hand.
      if (scale.value <= MIN_SCALE) recentre();
    },
  });
  const pan = usePanGesture({
    averageTouches: true,
    onUpdate: (event) => {
      'worklet';
      if (scale.value <= MIN_SCALE) return;
      // With 30 saved, a drag of 20 so far puts the picture at 50.
      x.value = savedX.value + event.translationX;
      y.value = savedY.value + event.translationY;
    },
    onDeactivate: () => {
      'worklet';
      savedX.value = x.value;
      savedY.value = y.value;
    },
  });
  const doubleTap = useTapGesture({
    numberOfTaps: 2,
    onActivate: () => {
      'worklet';
      // Any zoom above the smallest goes back to it; otherwise the picture goes to 2.5.
      const target = scale.value > MIN_SCALE ? MIN_SCALE : DOUBLE_TAP_SCALE;
      scale.value = withTiming(target);
      // Takes the target and not `scale.value`, which has only begun to move and would give the
      // next pinch a wrong start.
      savedScale.value = target;
      recentre();
    },
  });

  // Moving stands before scaling so that `x` and `y` stay in screen units; the other way round, a
  // drag would be multiplied by the zoom.
  const style = useAnimatedStyle(() => ({
    transform: [{ translateX: x.value }, { translateY: y.value }, { scale: scale.value }],
  }));
  return { gesture: useSimultaneousGestures(pinch, pan, doubleTap), style };
}

/**
 * Zoom and drag act on the outer view and the turn on the image inside it, so a drag follows the
 * finger at any angle. The buttons lie outside the gesture detector and keep their size and place
 * while the picture moves.
 */
export function AttachmentImageViewer({ uri, accessibilityLabel, rotateLabel, closeLabel, onClose }: ImageViewerProps) {
  const insets = useSafeAreaInsets();
  const room = useWindowDimensions();
  // Goes through 0, 90, 180 and 270. In a window of 400 by 800, a quarter turn gives the image a
  // box of 800 by 400, which fills the window once it is turned.
  const [angle, setAngle] = useState(0);
  const { gesture, style } = useZoom();
  // On its side, the picture has the screen's height for its width.
  const fitted =
    angle % 180 === 0 ? { width: room.width, height: room.height } : { width: room.height, height: room.width };
  return (
    <ModalWindow label={accessibilityLabel} onClose={onClose}>
      <GestureHandlerRootView accessibilityViewIsModal aria-modal style={sheet.screen}>
        <GestureDetector gesture={gesture}>
          <Animated.View style={[sheet.stage, style]}>
            <Image
              source={{ uri }}
              accessibilityLabel={accessibilityLabel}
              resizeMode="contain"
              style={[fitted, { transform: [{ rotate: `${angle}deg` }] }]}
              testID="photo-viewer-image"
            />
          </Animated.View>
        </GestureDetector>
        <View style={[sheet.bar, { top: insets.top + 8, right: insets.right + 12 }]}>
          <BarButton
            icon={icons.rotate}
            label={rotateLabel}
            testID="photo-viewer-rotate"
            onPress={() => setAngle((angle + 90) % 360)}
          />
          <BarButton icon={icons.close} label={closeLabel} testID="photo-viewer-close" onPress={onClose} />
        </View>
      </GestureHandlerRootView>
    </ModalWindow>
  );
}

interface BarButtonProps {
  icon: IconName;
  label: string;
  testID: string;
  onPress: () => void;
}

const BarButton = ({ icon, label, testID, onPress }: BarButtonProps) => (
  <Touchable accessibilityLabel={label} hitSlop={8} onPress={onPress} testID={testID} style={sheet.barButton}>
    <Icon name={icon} size={26} color={ICON_COLOR} />
  </Touchable>
);

const sheet = StyleSheet.create({
  screen: { flex: 1, overflow: 'hidden', backgroundColor: BACKGROUND },
  stage: { flex: 1, alignItems: 'center', justifyContent: 'center' },
  bar: { position: 'absolute', flexDirection: 'row', gap: 12 },
  barButton: { minWidth: 48, minHeight: 48, alignItems: 'center', justifyContent: 'center' },
});
