/** The images of a category on the whole screen, to be zoomed, moved and turned. */
import { useState } from 'react';
import { Image, type ImageLoadEvent, StyleSheet, Text, View } from 'react-native';
import { GestureDetector, GestureHandlerRootView } from 'react-native-gesture-handler';
import Animated from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { heading } from '../../kit/accessibility';
import { Icon, type IconName, icons } from '../../kit/icons';
import { ModalWindow } from '../../kit/ModalWindow';
import { Touchable } from '../../kit/Touchable';
import { spacing, useTheme } from '../../kit/theme/theme';
import { cycled, ON_STAGE, type RenderMedia, type ViewerImage } from './renderMedia';
import { useViewerZoom } from './useViewerZoom';
import { ZOOM_STEP } from './viewerGeometry';

interface ImageViewerProps {
  images: readonly ViewerImage[];
  /**
   * The index of the first image to show. It is read on mounting only; later moves go through
   * step.
   */
  start: number;
  /**
   * Receives the path and the viewer's own renderImage, and calls the latter once it has a uri
   * that can be shown.
   */
  renderMedia: RenderMedia;
  onClose: () => void;
}

/**
 * Position and rotation are React state, while zoom and movement live in useViewerZoom. That hook
 * learns its measures piece by piece through zoom.measure: the stage's size on layout, the image's
 * natural size on load and the angle on each turn.
 */
export function ImageViewer({ images, start, renderMedia, onClose }: ImageViewerProps) {
  const { typography } = useTheme();
  const insets = useSafeAreaInsets();
  const zoom = useViewerZoom();
  const [position, setPosition] = useState(start);
  const [rotation, setRotation] = useState(0);
  // Should the position lie outside the list, the empty defaults keep the render from throwing,
  // and the name falls back to 'Attached image'.
  const { path = '', label = '' } = images[position] ?? {};
  const several = images.length > 1;
  const name = `${label || 'Attached image'} full screen`;

  // Keeps the angle at 0, 90, 180 or 270. The remainder of a negative number is negative in
  // JavaScript, hence the added 360: from 0, a turn by -90 gives 270 % 360 = 270, and from 270 a
  // turn by 90 gives 720 % 360 = 0. The new angle goes to the zoom too, since a quarter turn swaps
  // the image's width and height on the stage.
  function rotate(degrees: number) {
    const rot = (rotation + degrees + 360) % 360;
    setRotation(rot);
    zoom.measure({ rot });
  }
  // The angle is held here and the zoom in the hook, so both have to be cleared together.
  function reset() {
    setRotation(0);
    zoom.reset();
  }
  // The next image starts upright and unzoomed. Its different path also changes the key of the
  // content view, which remounts the media, so that nothing loaded for the previous image stays on
  // the stage.
  function step(by: 1 | -1) {
    setPosition(cycled(position, by, images.length));
    reset();
  }
  // Reports the natural size to the zoom. Where the event has none, the size is asked for
  // separately; if that fails too, the error is swallowed and the image stays visible, only
  // without its measures reported.
  function loaded(uri: string, { nativeEvent }: ImageLoadEvent) {
    const measure = (natW: number, natH: number) => zoom.measure({ natW, natH });
    // A page's load event carries no size.
    if (nativeEvent.source) measure(nativeEvent.source.width, nativeEvent.source.height);
    else Image.getSize(uri, measure, () => {});
  }
  // Handed to renderMedia, so the caller decides where the uri comes from while loading, turning
  // and measuring stay here. The rotation sits on the image itself, inside the view that carries
  // zoom.style, and so turns the picture without turning that outer view.
  const renderImage = (uri: string) => (
    <Image
      source={{ uri }}
      resizeMode="contain"
      // Android would decode it at the screen's size, too coarse for zooming in on small print.
      resizeMethod="scale"
      accessibilityLabel={name}
      testID="image-viewer-image"
      onLoad={(event) => loaded(uri, event)}
      style={[StyleSheet.absoluteFill, { transform: [{ rotate: `${rotation}deg` }] }]}
    />
  );

  // Shared by both bars, to keep the buttons clear of a notch or rounded corners when the phone is
  // held sideways.
  const sides = { paddingLeft: insets.left + spacing.sm, paddingRight: insets.right + spacing.sm };
  return (
    <ModalWindow label={name} onClose={onClose}>
      <GestureHandlerRootView accessibilityViewIsModal style={sheet.screen}>
        {/* The recognisers sit on a view that doesn't move, so that they report screen points. */}
        <GestureDetector gesture={zoom.gesture}>
          <View
            collapsable={false}
            testID="image-viewer-stage"
            style={sheet.fill}
            onLayout={({ nativeEvent: { layout } }) => zoom.measure({ stageW: layout.width, stageH: layout.height })}
          >
            <Animated.View style={[sheet.fill, zoom.style]}>
              <View key={path} style={sheet.content}>
                {renderMedia(path, renderImage)}
              </View>
            </Animated.View>
          </View>
        </GestureDetector>
        <View style={[sheet.bar, sheet.top, sides, { paddingTop: insets.top + spacing.xs }]}>
          <Control label="Close full screen" icon={icons.close} onPress={onClose} />
          {/* Two texts, so that a long label is cut and the count stays. */}
          <View accessible {...heading(2)} style={sheet.counter}>
            <Text numberOfLines={1} style={[typography.body, sheet.label]}>
              {label}
            </Text>
            <Text style={[typography.body, sheet.count]}>{`${position + 1} / ${images.length}`}</Text>
          </View>
        </View>
        <View style={[sheet.bar, sheet.bottom, sides, { paddingBottom: insets.bottom + spacing.xs }]}>
          <View style={sheet.controls}>
            {several && <Control label="Previous attachment" icon={icons.previous} onPress={() => step(-1)} />}
            <Control label="Rotate left" icon={icons.rotateLeft} onPress={() => rotate(-90)} />
            <Control label="Rotate right" icon={icons.rotate} onPress={() => rotate(90)} />
            {several && <Control label="Next attachment" icon={icons.chevronRight} onPress={() => step(1)} />}
          </View>
          <View style={sheet.controls}>
            <Control label="Zoom out" icon={icons.zoomOut} onPress={() => zoom.zoomBy(1 / ZOOM_STEP)} />
            <Control label="Reset view" icon={icons.resetView} onPress={reset} />
            <Control label="Zoom in" icon={icons.zoomIn} onPress={() => zoom.zoomBy(ZOOM_STEP)} />
          </View>
        </View>
      </GestureHandlerRootView>
    </ModalWindow>
  );
}

/**
 * The 28-point icon sits in an area of at least 48 by 48 points, and hitSlop widens the touch area
 * a little beyond that.
 */
const Control = ({ label, icon, onPress }: { label: string; icon: IconName; onPress: () => void }) => (
  <Touchable accessibilityLabel={label} hitSlop={spacing.xxs} onPress={onPress} style={sheet.control}>
    <Icon name={icon} size={28} color={ON_STAGE} />
  </Touchable>
);

/**
 * The bars lie over the stage and take no room from it, so the measured stage is the whole screen
 * and the image passes beneath them. The screen clips what zooming pushes past its edges.
 */
const sheet = StyleSheet.create({
  screen: { flex: 1, overflow: 'hidden', backgroundColor: '#000000' },
  fill: { flex: 1 },
  content: { flex: 1, alignItems: 'center', justifyContent: 'center' },
  bar: { position: 'absolute', left: 0, right: 0, backgroundColor: 'rgba(0, 0, 0, 0.6)' },
  top: { top: 0, flexDirection: 'row', alignItems: 'center', gap: spacing.xs, paddingBottom: spacing.xs },
  bottom: { bottom: 0, paddingTop: spacing.xs },
  counter: { flex: 1, flexDirection: 'row', gap: spacing.xs },
  label: { flexShrink: 1, color: ON_STAGE },
  count: { flexShrink: 0, color: ON_STAGE },
  controls: { flexDirection: 'row', justifyContent: 'center', gap: spacing.md },
  control: { minWidth: 48, minHeight: 48, alignItems: 'center', justifyContent: 'center' },
});
