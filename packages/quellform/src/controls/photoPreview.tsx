/** A picture in its question, and the plain full-screen viewer for hosts that bring none. */
import { useState } from 'react';
import type { UiMessages } from '../engine/messages';
import type { ImageViewerProps, PlatformServices } from '../platformServices';
import { controlStyles as styles } from '../theme/styles';
import { useHost } from './host';
import { IconButton } from './parts';

interface PhotoPreviewProps {
  uri: string;
  /** The picture's name. */
  label: string;
  /** The id of the question's main element. */
  id: string;
  messages: UiMessages;
  services: PlatformServices;
}

export function PhotoPreview({ uri, label, id, messages, services }: PhotoPreviewProps) {
  const { Pressable, Image } = useHost();
  const [open, setOpen] = useState(false);
  // Both viewers take the same props, so the rest of the component need not know which one it
  // shows.
  const Viewer = services.ImageViewer ?? PlainPhotoViewer;
  // Stands after the hooks, since React needs them to run in the same order on every render.
  if (!Image) return null;
  // The small picture has an empty alt because the button around it already names it. The viewer
  // is mounted only while open, so the plain one starts upright each time.
  return (
    <>
      <Pressable
        role="button"
        aria-label={`${messages.viewFullScreen}: ${label}`}
        testID={`${id}-preview-open`}
        onPress={() => setOpen(true)}
        style={styles.imageFrame}
      >
        <Image source={{ uri }} alt="" resizeMode="contain" style={styles.image} testID={`${id}-preview`} />
      </Pressable>
      {open && (
        <Viewer
          uri={uri}
          accessibilityLabel={label}
          rotateLabel={messages.rotate}
          closeLabel={messages.closeImage}
          onClose={() => setOpen(false)}
        />
      )}
    </>
  );
}

const QUARTER_TURN = 90;
const stage = {
  flex: 1,
  marginTop: 0,
  borderRadius: 0,
  alignItems: 'center',
} as const;

/**
 * Turning changes only the view; the picture at `uri` stays as it is.
 */
function PlainPhotoViewer({ uri, accessibilityLabel, rotateLabel, closeLabel, onClose }: ImageViewerProps) {
  const { View, Image, Modal } = useHost();
  const [rotation, setRotation] = useState(0);
  // Zero until the first layout is reported. Until then the fitted size is left out and the style
  // sheet's own size holds. In a room of 400 by 700, a picture turned by 90 degrees gets a box of
  // 700 by 400, which covers 400 by 700 once it is rotated.
  const [room, setRoom] = useState({ width: 0, height: 0 });
  // A picture on its side has the room's height for its width.
  const fitted = rotation % 180 === 0 ? room : { width: room.height, height: room.width };
  const viewer = (
    <View role="dialog" aria-modal aria-label={accessibilityLabel} style={styles.viewerOverlay} testID="photo-viewer">
      <View style={styles.viewerBar}>
        <IconButton
          icon="rotate"
          label={rotateLabel}
          testID="photo-viewer-rotate"
          onPress={() => setRotation((rotation + QUARTER_TURN) % 360)}
        />
        <IconButton icon="close" label={closeLabel} testID="photo-viewer-close" onPress={onClose} />
      </View>
      <View style={[styles.imageFrame, stage]} onLayout={({ nativeEvent }) => setRoom(nativeEvent.layout)}>
        {Image && (
          <Image
            source={{ uri }}
            alt={accessibilityLabel}
            resizeMode="contain"
            style={[styles.viewerImage, room.width > 0 && fitted, { transform: [{ rotate: `${rotation}deg` }] }]}
            testID="photo-viewer-image"
          />
        )}
      </View>
    </View>
  );
  // Without a Modal the viewer is drawn in place. With one, `onRequestClose` lets Android's back
  // button close it.
  if (!Modal) return viewer;
  return (
    <Modal transparent animationType="none" visible accessibilityLabel={accessibilityLabel} onRequestClose={onClose}>
      {viewer}
    </Modal>
  );
}
