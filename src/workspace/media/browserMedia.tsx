/** The page elements through which a browser plays and downloads a case's attachments. */
import { createContext, useCallback, useContext, useState } from 'react';
import { PAGE_FONT_FAMILY, useWebPalette } from '../../kit/theme/webPalette';
import { trainingScopedPath } from '../../server/api';
import { browserAudioSupported } from '../../store/media/attachmentPaths';

/**
 * False unless a provider above says otherwise; the links and players below read it through
 * useAttachmentUrl.
 */
export const AttachmentTrainingContext = createContext(false);

/**
 * Reads the context once and returns a plain function, which can then be called in a loop or a
 * callback, where a hook may not be.
 */
export function useAttachmentUrl(): (path: string) => string {
  const training = useContext(AttachmentTrainingContext);
  return (path) => trainingScopedPath(path, training);
}

export const PAGE_FONT = `14px/20px ${PAGE_FONT_FAMILY}`;

/**
 * The saved file is named after the last part of the path; a path ending in a slash has an empty
 * last part and gets 'attachment'.
 */
export function DownloadLink({ path, children }: { path: string; children: string }) {
  const style = { font: PAGE_FONT, fontWeight: 600, padding: '12px 0', color: useWebPalette().primary };
  return (
    <a href={useAttachmentUrl()(path)} download={path.split('/').at(-1) || 'attachment'} style={style}>
      {children}
    </a>
  );
}

/**
 * Searches the whole document, so it also finds players in other React trees. The data attribute
 * leaves out audio elements that aren't attachments.
 */
function pauseOthers(playing: HTMLAudioElement): void {
  const all = document.querySelectorAll<HTMLAudioElement>('audio[data-tamsel-attachment="true"]');
  for (const audio of Array.from(all)) if (audio !== playing) audio.pause();
}

/** Only one of them plays at a time, and none once it has left the page. */
export function AudioPlayer({ path, label, onError }: { path: string; label: string; onError: () => void }) {
  // React calls the function returned by a ref when the element goes, and an audio element could
  // otherwise play on after its removal. useCallback keeps the ref the same: a new one on each
  // render would run the clean-up and pause the recording.
  const pauseWhenGone = useCallback((audio: HTMLAudioElement) => () => audio.pause(), []);
  return (
    // biome-ignore lint/a11y/useMediaCaption: an interview's recording has no captions
    <audio
      ref={pauseWhenGone}
      controls
      preload="none"
      src={useAttachmentUrl()(path)}
      aria-label={label}
      data-tamsel-attachment="true"
      onPlay={({ currentTarget }) => pauseOthers(currentTarget)}
      onError={onError}
      style={{ width: '100%', maxWidth: 480 }}
    />
  );
}

/**
 * Offers the download at once for a format the browser can't play, or after an error. Because the
 * failed path is stored, a different path gets its player again.
 */
export function AudioAttachment({ path, label }: { path: string; label: string }) {
  const [failedPath, setFailedPath] = useState<string>();
  return browserAudioSupported(path) && failedPath !== path ? (
    <AudioPlayer key={path} path={path} label={label || 'Attached audio'} onError={() => setFailedPath(path)} />
  ) : (
    <DownloadLink path={path}>{`Download ${label || 'audio attachment'}`}</DownloadLink>
  );
}
