/** The attachments of a subcategory in a browser: one at a time, with thumbnails and a lightbox. */
import { useMemo, useRef, useState } from 'react';
import { useWebStyles } from '../../kit/theme/webPalette';
import { type CollectedAttachment, collectPaths } from '../../store/media/attachmentPaths';
import { AudioAttachment, DownloadLink, useAttachmentUrl } from './browserMedia';
import { galleryCss } from './galleryStyles';
import { CHEVRON_LEFT, CHEVRON_RIGHT, Glyph, Lightbox } from './Lightbox';
import { cycled, type RenderMedia } from './renderMedia';
import { useGalleryPosition } from './useGalleryPosition';

/**
 * Unlike the gallery for phones, this one works without renderMedia, because it draws images,
 * recordings and links itself.
 */
export interface AttachmentGalleryProps {
  items: readonly { label: string; value: unknown }[];
  label: string;
  visible?: boolean | undefined;
  /** Changes with the case and the category. */
  workspaceIdentity: string;
  /** Plays a recording in the place of the gallery's own player. */
  renderMedia?: RenderMedia | undefined;
}

/**
 * Hiding the gallery unmounts it, which drops its rotations, its list of failed images and an open
 * lightbox. The key does the same when the case, the category, the label or any of the paths
 * changes.
 */
export function AttachmentGallery({ items, visible = true, workspaceIdentity, ...rest }: AttachmentGalleryProps) {
  const found = useMemo(() => collectPaths(items), [items]);
  const key = [workspaceIdentity, rest.label, ...found.attachments.map(({ path }) => path)].join('|');
  return visible ? <Gallery key={key} id={key} {...found} {...rest} /> : null;
}

type GalleryProps = ReturnType<typeof collectPaths> &
  Pick<AttachmentGalleryProps, 'label' | 'renderMedia'> & { id: string };

/**
 * The viewer, the thumbnails and the lightbox all work on the same position, rotations and list of
 * failures. A picture turned in the lightbox is therefore turned in the page as well, and stepping
 * there also moves the gallery behind it.
 */
function Gallery({ id, attachments, truncated, label: name, renderMedia }: GalleryProps) {
  const [css] = useWebStyles(galleryCss);
  const urlOf = useAttachmentUrl();
  const opener = useRef<HTMLButtonElement>(null);
  const [position, setPosition] = useGalleryPosition(id);
  const [rotations, setRotations] = useState<Record<string, number>>({});
  // Paths of images the browser could not load. Nothing removes a path again, so such an image
  // stays a download link until the gallery is mounted anew.
  const [failed, setFailed] = useState<readonly string[]>([]);
  const [expanded, setExpanded] = useState(false);
  const shown = attachments[position];
  // Reached with no attachments, or with a position past the end. The hooks are all above it, as
  // React needs the same ones on each render.
  if (!shown) return null;

  const { path, label, kind } = shown;
  const count = attachments.length;
  const degrees = rotations[path] ?? 0;
  // Decides whether an attachment is drawn as an image, in the viewer and among the thumbnails,
  // and whether the lightbox stops at it. An image that failed in either place counts as failed in
  // both.
  const isPicture = (attachment: CollectedAttachment) =>
    attachment.kind === 'image' && !failed.includes(attachment.path);
  // Returns the handler for one path. It adds to the latest list rather than the rendered one,
  // since several thumbnails can fail before the next render. A path may get in twice, which does
  // no harm to a test with includes.
  const markFailed = (broken: string) => () => setFailed((before) => [...before, broken]);
  const rotate = (by: number) => setRotations({ ...rotations, [path]: degrees + by });

  // Steps for the lightbox, which can show only images. With an image, a recording and an image,
  // the indexes are [0, 2]; one step on from position 0 gives place 1 in that list, so position 2.
  // If no image is left, the position stays as it is.
  function stepAmongImages(by: 1 | -1): void {
    // flatMap filters and maps in one pass: a number is kept, an empty array vanishes.
    const images = attachments.flatMap((attachment, at) => (isPicture(attachment) ? at : []));
    setPosition(images[cycled(images.indexOf(position), by, images.length)] ?? position);
  }

  function close(): void {
    setExpanded(false);
    // After the key event, which would otherwise press the button again.
    setTimeout(() => opener.current?.focus());
  }

  // Picks the view by kind. A recording goes to the caller's renderer if there is one; whatever is
  // neither a recording nor an image becomes a download link, and so does an image that failed to
  // load.
  function content() {
    if (kind === 'audio') return renderMedia ? renderMedia(path) : <AudioAttachment path={path} label={label} />;
    if (kind !== 'image')
      return <DownloadLink path={path}>{`Download ${label || 'document attachment'}`}</DownloadLink>;
    if (failed.includes(path)) return <DownloadLink path={path}>Download image attachment</DownloadLink>;
    return (
      <button
        ref={opener}
        type="button"
        className="picture"
        aria-label={`Open ${label || 'attachment'} full screen`}
        onClick={() => setExpanded(true)}
      >
        <img
          key={path}
          src={urlOf(path)}
          alt={label || 'Attached image'}
          // On its side an image fits only into a square.
          className={degrees % 180 === 0 ? undefined : 'turned'}
          style={{ transform: `rotate(${degrees}deg)` }}
          onError={markFailed(path)}
        />
      </button>
    );
  }

  // Steps through attachments of every kind and goes round at the ends, unlike stepAmongImages,
  // which skips what the lightbox can't show.
  const arrow = (by: 1 | -1) => (
    <button
      type="button"
      className="arrow"
      style={by === 1 ? { right: 8 } : { left: 8 }}
      aria-label={by === 1 ? 'Next attachment' : 'Previous attachment'}
      onClick={() => setPosition(cycled(position, by, count))}
    >
      <Glyph path={by === 1 ? CHEVRON_RIGHT : CHEVRON_LEFT} />
    </button>
  );

  // The rotation buttons depend on isPicture, so they vanish when the image fails, while the
  // lightbox depends only on the kind. Thumbnails set the position directly and mark the current
  // one with aria-current.
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for form fields
    <div role="group" aria-label={name} className="tamsel-gallery">
      <style>{css}</style>
      <div className="row">
        {label && <span className="badge">{label}</span>}
        <span className="counter" aria-live="polite">{`${position + 1} / ${count}`}</span>
      </div>
      {truncated && (
        <p role="status" className="notice">
          Some attachments were omitted because the attachment data exceeded the safe display limit.
        </p>
      )}
      <div className={count > 1 && !isPicture(shown) ? 'viewer beside-arrows' : 'viewer'}>
        {content()}
        {count > 1 && arrow(-1)}
        {count > 1 && arrow(1)}
      </div>
      {isPicture(shown) && (
        <div className="row">
          <button type="button" onClick={() => rotate(-90)}>
            ↶ Rotate left
          </button>
          <button type="button" onClick={() => rotate(90)}>
            ↷ Rotate right
          </button>
        </div>
      )}
      {count > 1 && (
        <ul aria-label="Attachment thumbnails" className="row thumbnails">
          {attachments.map((other, at) => (
            <li key={other.path}>
              <button
                type="button"
                aria-label={`Show ${other.label || `attachment ${at + 1}`}`}
                aria-current={at === position}
                onClick={() => setPosition(at)}
              >
                {isPicture(other) ? (
                  <img src={urlOf(other.path)} alt="" loading="lazy" onError={markFailed(other.path)} />
                ) : (
                  (MARKS[other.kind] ?? 'PDF')
                )}
              </button>
            </li>
          ))}
        </ul>
      )}
      {expanded && kind === 'image' && (
        <Lightbox
          url={urlOf(path)}
          label={label}
          degrees={degrees}
          onRotate={rotate}
          onStep={stepAmongImages}
          onClose={close}
        />
      )}
    </div>
  );
}

/**
 * Shown in a thumbnail that has no picture. The image mark is for images that failed to load;
 * kinds without an entry fall back to "PDF".
 */
const MARKS: Partial<Record<CollectedAttachment['kind'], string>> = { image: '▧', audio: '♫' };
