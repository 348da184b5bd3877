/*
 * Shows one stored attachment by its kind: a recording in a player, an image in a gallery of one,
 * any other accepted path as a download link. The path is checked before anything else, so a
 * refused one reaches no link or media element. When a recording fails, its key is kept in state
 * and a download link takes the player's place.
 */
import { useState } from 'react';
import type { WorkspaceIdentity } from '../../coding/contracts/workspace';
import { useWebPalette } from '../../kit/theme/webPalette';
import { useInFront } from '../../lib/useInFront';
import { attachmentMediaExtension, attachmentMediaKind } from '../../store/media/attachmentPaths';
import { AttachmentGallery } from './AttachmentGallery';
import { AudioPlayer, DownloadLink, PAGE_FONT } from './browserMedia';

export interface AttachmentMediaProps {
  identity: WorkspaceIdentity;
  attachmentPath: string;
}

/** One attachment of a case. Nothing loads or plays while the page is hidden. */
export function AttachmentMedia({ identity: { mode, vaSid }, attachmentPath: path }: AttachmentMediaProps) {
  const visible = useInFront();
  const palette = useWebPalette();
  // Holds the key and not a mere flag, so another case or path gets its player without a reset.
  const [failedKey, setFailedKey] = useState<string>();
  const key = `${mode}:${vaSid}:${path}`;
  const kind = attachmentMediaKind(path);
  const message = (role: string, color: string, text: string) => (
    <p role={role} style={{ margin: 0, font: PAGE_FONT, color }}>
      {text}
    </p>
  );

  if (!attachmentMediaExtension(path)) return message('alert', palette.blocked, 'Attachment unavailable.');
  if (failedKey === key) return <DownloadLink path={path}>Download audio attachment</DownloadLink>;
  if (!visible) return message('status', palette.textMuted, 'Loading attachment…');
  if (kind === 'audio')
    return <AudioPlayer key={key} path={path} label="Attached audio" onError={() => setFailedKey(key)} />;
  if (!kind) return <DownloadLink path={path}>Download document attachment</DownloadLink>;
  const label = 'Attached image';
  return <AttachmentGallery items={[{ label, value: path }]} label={label} workspaceIdentity={`${mode}:${vaSid}`} />;
}
