/** One attachment of a case on the server: an image, a recording or a PDF. No copy outlives the view that shows it. */
import { useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import { getAuthenticatedAttachmentSource } from '../../accounts/authedRequest';
import { AttachmentAudioPlayer } from '../../capture/AttachmentAudioPlayer';
import type { WorkspaceIdentity } from '../../coding/contracts/workspace';
import { Button } from '../../kit/phone/phoneControls';
import { useUiStyles } from '../../kit/phone/ui';
import { spacing } from '../../kit/theme/theme';
import { useAction } from '../../kit/useAction';
import { useInFront } from '../../lib/useInFront';
import { useLatest } from '../../lib/useLatest';
import { downloadFile } from '../../platform/download';
import { attachmentMediaExtension, attachmentMediaKind } from '../../store/media/attachmentPaths';
import { ATTACHMENT_COPY_PREFIX, cacheFile, removeFile } from '../../store/media/mediaFiles';
import { PDF_TYPE, shareAndDelete } from '../../store/media/sharedFiles';
import { InlineImage } from './InlineImage';
import { ON_STAGE, type RenderImage } from './renderMedia';

/**
 * Only userId can stop the attachment from showing: without one nothing is requested and the alert
 * appears. The mode and the vaSid of the identity serve only to tell one case's attachment from
 * another's in the key.
 */
export interface AttachmentMediaProps {
  identity: WorkspaceIdentity;
  attachmentPath: string;
  userId?: string | undefined;
  training?: boolean | undefined;
  /** Given inside the full-screen viewer. */
  renderImage?: RenderImage | undefined;
}

interface Attachment {
  userId: string;
  path: string;
  training: boolean;
}

/**
 * Chooses the component by the path's extension, and gives a PDF before asking whether the view is
 * in front. The PDF's button therefore stays mounted when the view leaves the front, and an
 * opening under way keeps its state, whereas images and recordings are unmounted.
 */
export function AttachmentMedia(props: AttachmentMediaProps) {
  const { identity, attachmentPath: path, userId, training = false, renderImage } = props;
  const inFront = useInFront();
  const extension = attachmentMediaExtension(path);
  if (!userId || !extension) return <Unavailable onStage={Boolean(renderImage)} />;
  // A change in any part remounts the child, so a failure or a loaded source is not carried over.
  // The hooks below depend on userId, path and training alone; a change of mode or vaSid takes
  // effect only through this key.
  const key = [identity.mode, identity.vaSid, userId, training, path].join(':');
  const attachment = { userId, path, training };
  if (extension === 'pdf') return <AttachmentDocument key={key} {...attachment} />;
  // Unmounting stops the player and deletes the image's copy.
  if (!inFront) return <Loading onStage={Boolean(renderImage)} />;
  return <AttachmentPlayback key={key} {...attachment} renderImage={renderImage} />;
}

function Unavailable({ onStage = false }: { onStage?: boolean }) {
  const styles = useUiStyles();
  return (
    <Text accessibilityRole="alert" style={[styles.error, onStage && { color: ON_STAGE }]}>
      Attachment unavailable.
    </Text>
  );
}

function Loading({ onStage }: { onStage: boolean }) {
  const styles = useUiStyles();
  return <Text style={[styles.muted, onStage && { color: ON_STAGE }]}>Loading attachment…</Text>;
}

function AttachmentDocument({ userId, path, training }: Attachment) {
  const { busy, run } = useAction();
  const shown = useLatest();
  const [failed, setFailed] = useState(false);

  // Downloads the PDF into a cache file, shares it and removes it. The copy keeps the readable
  // last part of the path: '/x/my%20scan.pdf' becomes the prefix, the time in milliseconds and
  // '-my scan.pdf'.
  async function open() {
    const isShown = shown.watch();
    const name = decodeURIComponent(path.slice(path.lastIndexOf('/') + 1));
    const file = cacheFile(`${ATTACHMENT_COPY_PREFIX}${Date.now()}-${name}`);
    // Takes away the alert of an earlier attempt, so that a retry starts clean.
    setFailed(false);
    try {
      await downloadFile(await getAuthenticatedAttachmentSource(userId, path, training), file);
      // After a slow download the phone may be locked, or in other hands.
      if (isShown()) await shareAndDelete(file, PDF_TYPE);
    } catch {
      setFailed(true);
    } finally {
      // Reached on each way out of the try, so a download that broke off halfway, or one whose
      // sharing was skipped, leaves no copy either.
      await removeFile(file);
    }
  }

  return (
    <View style={{ gap: spacing.xs }}>
      <Button
        label={busy ? 'Opening PDF…' : 'Open PDF'}
        accessibilityLabel="Open attached PDF"
        kind="secondary"
        disabled={busy}
        onPress={() => void run(open)}
      />
      {failed && <Unavailable />}
    </View>
  );
}

/**
 * The random part keeps two images mounted in the same millisecond from sharing a file, as one's
 * clean-up would delete the other's copy. A random 0.5 is '0.i' in base 36, and slice(2) leaves
 * 'i'.
 */
const imageCopy = (path: string) =>
  cacheFile(
    `${ATTACHMENT_COPY_PREFIX}img-${Date.now()}-${Math.random().toString(36).slice(2)}.${attachmentMediaExtension(path)}`,
  );

/**
 * The headers also tell the two kinds apart: AttachmentPlayback takes a source with headers for a
 * recording and one without for an image.
 */
type Source = { uri: string; headers?: Record<string, string> };

/** A recording is streamed; an image is fetched into a file of its own, which is deleted with the caller. */
function useAttachmentSource({ userId, path, training }: Attachment) {
  // Undefined while loading, then either a source or 'failed'.
  const [source, setSource] = useState<Source | 'failed'>();
  const latest = useLatest();
  // Each run has its own controller and its own file name, so a slow load for an earlier path can
  // neither replace the source of the new one nor delete its copy.
  useEffect(() => {
    const cancel = new AbortController();
    const copy = attachmentMediaKind(path) === 'image' ? imageCopy(path) : undefined;
    async function load(): Promise<Source> {
      const remote = await getAuthenticatedAttachmentSource(userId, path, training);
      // An image given up during the request is not downloaded at all; the remote source returned
      // here is then dropped, because the signal is aborted.
      if (!copy || cancel.signal.aborted) return remote;
      await downloadFile(remote, copy, cancel.signal);
      return { uri: copy };
    }
    void load()
      .catch(() => 'failed' as const)
      .then((result) => {
        // The clean-up may have run before the download had let go of the file, so the copy is
        // removed once more when the load has settled.
        if (cancel.signal.aborted || result === 'failed') void removeFile(copy);
        if (!cancel.signal.aborted) setSource(result);
      });
    return () => {
      cancel.abort();
      void removeFile(copy);
    };
  }, [userId, path, training]);

  // Called when the player or the inline image reports an error. With token A and a fresh token B,
  // the new source is set and the player gets another try. If the token is still A, or the request
  // fails, the result is 'failed', which keeps a broken recording from being retried for ever. An
  // image has no token and fails at once.
  async function fail(): Promise<void> {
    const isLast = latest.start();
    const token = source !== 'failed' && source?.headers?.Authorization;
    // A recording is fetched piece by piece while it plays, and its token may have been replaced meanwhile.
    const next = token && (await getAuthenticatedAttachmentSource(userId, path, training).catch(() => undefined));
    if (isLast()) setSource(next && next.headers.Authorization !== token ? next : 'failed');
  }
  return [source, fail] as const;
}

function AttachmentPlayback({ renderImage, ...attachment }: Attachment & Pick<AttachmentMediaProps, 'renderImage'>) {
  const [source, fail] = useAttachmentSource(attachment);
  const onStage = Boolean(renderImage);
  if (source === 'failed') return <Unavailable onStage={onStage} />;
  if (!source) return <Loading onStage={onStage} />;
  if (source.headers) return <AttachmentAudioPlayer {...source} accessibilityLabel="Attached audio" onError={fail} />;
  return renderImage ? renderImage(source.uri) : <InlineImage uri={source.uri} path={attachment.path} onError={fail} />;
}
