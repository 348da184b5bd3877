/** An attachment that is still only in the encrypted store. Its decrypted copy exists only while it is on screen. */
import { useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import { AttachmentAudioPlayer } from '../capture/AttachmentAudioPlayer';
import { Button } from '../kit/phone/phoneControls';
import { Card } from '../kit/phone/phoneLists';
import { useUiStyles } from '../kit/phone/ui';
import { spacing } from '../kit/theme/theme';
import { t } from '../language/i18n';
import { useInFront } from '../lib/useInFront';
import { type IsCurrent, useLatest } from '../lib/useLatest';
import type { StoreHandle } from '../model/storeHandle';
import { getAttachmentBytes, getAttachmentMeta, referenceId } from '../store/media/attachmentStore';
import { removeFile, writePlaybackCopy } from '../store/media/mediaFiles';
import { InlineImage } from '../workspace/media/InlineImage';
import { ON_STAGE, type RenderImage } from '../workspace/media/renderMedia';

/**
 * Each of these four fields is a dependency of the loading effect in `useMedia`, so a change to
 * one of them drops the current copy and loads again.
 */
interface Source {
  db: StoreHandle;
  draftId: string;
  /** The answer to the attachment's question. */
  reference: unknown;
  /**
   * Rejects when the case may not be read at this moment. Pass a function with a stable identity:
   * a new one on each render would restart the load each time.
   */
  assertAllowed: () => Promise<unknown>;
}

interface LocalAttachmentMediaProps extends Source {
  path?: string | undefined;
  /** Given inside the full-screen viewer. */
  renderImage?: RenderImage | undefined;
}

/** A document has no copy, and an empty `uri`. */
type Media = { uri: string; kind: string } | 'missing';

/** Of the one attachment that is open in the whole app. */
let closeOpenAttachment: (() => void) | undefined;

/**
 * Checks before it reads: access first, then the row's owner, and the bytes last. A row that
 * doesn't exist fails the same comparison as one of another draft, since `undefined` never equals
 * a draft id.
 */
async function loadMedia({ db, draftId, reference, assertAllowed }: Source, isCurrent: IsCurrent): Promise<Media> {
  const id = referenceId(reference);
  if (!id) return 'missing';
  await assertAllowed();
  const row = await getAttachmentMeta(db, id);
  if (row?.draft_id !== draftId) return 'missing';
  if (row.kind === 'document') return { uri: '', kind: row.kind };
  const bytes = await getAttachmentBytes(db, id);
  // Stops a load that was cancelled during the read from writing a decrypted copy. One that is
  // cancelled later than this is left to the effect's cleanup.
  if (!bytes || !isCurrent()) return 'missing';
  return { uri: await writePlaybackCopy(row.id, row.ext, bytes), kind: row.kind };
}

/**
 * Yields `undefined` while loading or not in front, and a function that marks the media as
 * missing. That function deletes nothing: the cleanup removes the copy, as it works from the
 * load's result and not from the state.
 */
function useMedia({ db, draftId, reference, assertAllowed }: Source) {
  const inFront = useInFront();
  const loads = useLatest();
  const [media, setMedia] = useState<Media>();
  useEffect(() => {
    if (!inFront) return;
    const isCurrent = loads.start();
    // Any failure becomes 'missing', so both handlers that wait for this promise get a value.
    const loading = loadMedia({ db, draftId, reference, assertAllowed }, isCurrent).catch((): Media => 'missing');
    void loading.then((loaded) => isCurrent() && setMedia(loaded));
    return () => {
      // Cancelled before the state is cleared, so a load that ends now can't put the media back.
      loads.cancel();
      setMedia(undefined);
      // Also catches a copy that is still being written.
      void loading.then((loaded) => (loaded === 'missing' ? undefined : removeFile(loaded.uri)));
    };
  }, [inFront, loads, db, draftId, reference, assertAllowed]);
  return [media, () => setMedia('missing')] as const;
}

function Content({ path, renderImage, ...source }: LocalAttachmentMediaProps) {
  const styles = useUiStyles();
  const [media, fail] = useMedia(source);
  const onStage = renderImage && { color: ON_STAGE };
  if (media === 'missing') {
    return (
      <Text accessibilityRole="alert" style={[styles.error, onStage]}>
        {t('offlineAttachmentUnavailable')}
      </Text>
    );
  }
  // The text 'missing' has been dealt with above, so what is left is either nothing yet or an
  // object with a `kind`.
  if (!media || media.kind === 'document') {
    return (
      <Text style={[styles.muted, onStage]}>{t(media ? 'offlineAttachmentDocument' : 'offlineAttachmentLoading')}</Text>
    );
  }
  const { uri, kind } = media;
  if (kind !== 'image') {
    const player = <AttachmentAudioPlayer uri={uri} accessibilityLabel={t('offlineAttachedAudio')} onError={fail} />;
    // The player has the theme's colours, which don't show on the viewer's black.
    return onStage ? <Card style={{ alignSelf: 'stretch', margin: spacing.md }}>{player}</Card> : player;
  }
  return renderImage ? (
    renderImage(uri)
  ) : (
    <InlineImage uri={uri} path={path} label={t('offlineAttachedImage')} onError={fail} />
  );
}

export function LocalAttachmentMedia(props: LocalAttachmentMediaProps) {
  const inViewer = props.renderImage !== undefined;
  const [open, setOpen] = useState(inViewer);
  useEffect(() => {
    if (!open) return;
    const close = () => setOpen(false);
    // When B opens while A is open, this sets A's state to closed and then registers B. A's
    // cleanup runs later, finds B's function in the variable and leaves it there.
    closeOpenAttachment?.();
    closeOpenAttachment = close;
    return () => {
      if (closeOpenAttachment === close) closeOpenAttachment = undefined;
    };
  }, [open]);

  if (inViewer) return open && <Content {...props} />;
  return (
    <View style={{ gap: spacing.xs }}>
      {open && <Content {...props} />}
      <Button
        kind="secondary"
        label={t(open ? 'offlineAttachmentClose' : 'offlineAttachmentOpen')}
        onPress={() => setOpen(!open)}
      />
    </View>
  );
}
