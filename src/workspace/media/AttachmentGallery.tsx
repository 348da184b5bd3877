/** The attachments of a subcategory, one at a time. */
import { useMemo, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button, ErrorText } from '../../kit/phone/phoneControls';
import { useUiStyles } from '../../kit/phone/ui';
import { spacing } from '../../kit/theme/theme';
import { collectPaths } from '../../store/media/attachmentPaths';
import { cycled, type RenderMedia } from './renderMedia';
import { useGalleryPosition } from './useGalleryPosition';

/**
 * The values are of unknown type on purpose of the contract: collectPaths looks for the attachment
 * paths in them.
 */
export interface AttachmentGalleryProps {
  items: readonly { label: string; value: unknown }[];
  label: string;
  /** Changes with the case and the category. */
  workspaceIdentity: string;
  renderMedia?: RenderMedia | undefined;
}

/**
 * Without a renderer there is nothing to draw a file with, so the gallery stays empty. The search
 * for paths runs before that test because hooks must be called on every render; it is repeated
 * only when the caller passes another items array.
 */
export function AttachmentGallery({ items, label, workspaceIdentity, renderMedia }: AttachmentGalleryProps) {
  const found = useMemo(() => collectPaths(items, true), [items]);
  if (!renderMedia) return null;
  // Made of the case and category, the label and every path in order. When any of them changes,
  // React mounts a new Gallery, so the rotations of one set of files can't carry over to another.
  // The same string is the id under which the position is looked up.
  const key = [workspaceIdentity, label, ...found.attachments.map(({ path }) => path)].join('|');
  return <Gallery key={key} id={key} {...found} label={label} renderMedia={renderMedia} />;
}

type GalleryProps = ReturnType<typeof collectPaths> & { id: string; label: string; renderMedia: RenderMedia };

/**
 * Shows the attachment at the current position and the buttons that fit it: rotation only for
 * images, stepping only when there is more than one.
 */
function Gallery({ id, attachments, truncated, label, renderMedia }: GalleryProps) {
  const styles = useUiStyles();
  const [position, setPosition] = useGalleryPosition(id);
  const [rotations, setRotations] = useState<Record<string, number>>({});
  const shown = attachments[position];
  // Covers an empty list as well as a position beyond its end. It has to stay below the hooks,
  // whose number must not vary between renders.
  if (!shown) return null;
  const count = attachments.length;
  const rotation = rotations[shown.path] ?? 0;
  // Degrees are kept per path, so an image is found turned as it was left after stepping away and
  // back. They add up without wrapping: four turns to the right make 360, not 0, and the test for
  // a sideways image uses the remainder by 180, which holds for negative angles too.
  const rotate = (degrees: number) => setRotations({ ...rotations, [shown.path]: rotation + degrees });
  // Goes round at the ends: "Previous" on the first of two shows the second.
  const step = (by: 1 | -1) => setPosition(cycled(position, by, count));
  const button = { kind: 'secondary', style: sheet.button } as const;
  return (
    <View role="group" aria-label={label} style={sheet.column}>
      <Text style={styles.muted}>{count > 1 ? `${shown.label}  ${position + 1} / ${count}` : shown.label}</Text>
      {truncated && (
        <ErrorText text="Some attachments were omitted because the attachment data exceeded the safe display limit." />
      )}
      {/* On its side an image is as tall as it was wide, and would cover the buttons. */}
      <View style={[sheet.frame, shown.kind === 'image' && { aspectRatio: rotation % 180 === 0 ? 4 / 3 : 1 }]}>
        <View key={shown.path} testID="attachment-gallery-media" style={{ transform: [{ rotate: `${rotation}deg` }] }}>
          {renderMedia(shown.path)}
        </View>
      </View>
      {shown.kind === 'image' && (
        <View style={sheet.row}>
          <Button {...button} label="↶ Rotate left" onPress={() => rotate(-90)} />
          <Button {...button} label="↷ Rotate right" onPress={() => rotate(90)} />
        </View>
      )}
      {count > 1 && (
        <View style={sheet.row}>
          <Button {...button} label="Previous" accessibilityLabel="Previous attachment" onPress={() => step(-1)} />
          <Button {...button} label="Next" accessibilityLabel="Next attachment" onPress={() => step(1)} />
        </View>
      )}
    </View>
  );
}

/**
 * Equal flex gives the two buttons of a row the same width, whatever the length of their labels.
 */
const sheet = StyleSheet.create({
  column: { gap: spacing.xs },
  frame: { width: '100%', justifyContent: 'center' },
  row: { flexDirection: 'row', gap: spacing.xs },
  button: { flex: 1, paddingHorizontal: spacing.xs },
});
