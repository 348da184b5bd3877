/*
 * Draws a fetched image across the full width and wraps it in a button only where both a viewer
 * and a path are at hand; elsewhere it stays a plain image, with no button that would do nothing.
 */
import { Image, StyleSheet } from 'react-native';
import { Touchable } from '../../kit/Touchable';
import { useImageViewer } from './ImageViewerProvider';

interface InlineImageProps {
  uri: string;
  /** The attachment on which a tap opens the viewer. */
  path: string | undefined;
  onError: () => void;
  label?: string | undefined;
  openLabel?: string | undefined;
}

/** A fetched image among the answers. */
export function InlineImage({
  uri,
  path,
  onError,
  label = 'Attached image',
  openLabel = 'Open image full screen',
}: InlineImageProps) {
  const open = useImageViewer();
  const image = (
    <Image source={{ uri }} resizeMode="contain" accessibilityLabel={label} onError={onError} style={sheet.image} />
  );
  if (!open || path === undefined) return image;
  return (
    <Touchable accessibilityLabel={openLabel} onPress={() => open(path)} style={sheet.opener}>
      {image}
    </Touchable>
  );
}

/**
 * The fixed ratio reserves the height before the image has loaded: 240 at a width of 320. An
 * upright picture is fitted inside, not cropped.
 */
const sheet = StyleSheet.create({
  opener: { width: '100%' },
  image: { width: '100%', aspectRatio: 4 / 3 },
});
