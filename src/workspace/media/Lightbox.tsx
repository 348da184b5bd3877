/** The browser's full-screen view of an image. */
import { type PointerEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { X_PATH } from '../../kit/choices';
import { useStore } from '../../lib/createStore';
import { useStableCallback } from '../../lib/useStableCallback';
import { createLightboxZoom } from './lightboxZoom';

/**
 * Moves the children to the end of the body, out of reach of clipping and stacking by the elements
 * around the gallery. Where there is no document, as when rendering on a server, they stay in
 * place.
 */
export const BodyPortal = ({ children }: { children: ReactNode }) =>
  typeof document === 'undefined' ? children : createPortal(children, document.body);

export const CHEVRON_LEFT = 'M15 6l-6 6l6 6';
export const CHEVRON_RIGHT = 'M9 6l6 6l-6 6';

export const Glyph = ({ path }: { path: string }) => (
  <svg aria-hidden="true" width={22} height={22} viewBox="0 0 24 24" fill="none">
    <path d={path} stroke="currentColor" strokeWidth={2.5} strokeLinecap="round" strokeLinejoin="round" />
  </svg>
);

export interface LightboxProps {
  url: string;
  label: string;
  /**
   * The caller owns the angle and gets only the change through onRotate; zoom and movement are the
   * lightbox's own.
   */
  degrees: number;
  onRotate: (by: number) => void;
  onStep: (by: 1 | -1) => void;
  onClose: () => void;
}

/**
 * Lets Tab go its normal way between the buttons and steps in only at the ends: Tab on the last
 * goes to the first, Shift+Tab on the first to the last. Focus that has strayed outside the dialog
 * is brought back in the same way.
 */
function keepFocusInside(event: KeyboardEvent, dialog: HTMLElement | null): void {
  const buttons = Array.from(dialog?.querySelectorAll('button') ?? []);
  const [edge, other] = event.shiftKey ? [buttons[0], buttons.at(-1)] : [buttons.at(-1), buttons[0]];
  if (document.activeElement !== edge && dialog?.contains(document.activeElement)) return;
  event.preventDefault();
  other?.focus();
}

const pointOf = ({ clientX: x, clientY: y }: PointerEvent) => ({ x, y });

export function Lightbox({ url, label, degrees, onRotate, onStep, onClose }: LightboxProps) {
  const dialog = useRef<HTMLDivElement>(null);
  const viewport = useRef<HTMLDivElement>(null);
  // Swipes, arrow keys and buttons all come through here, so the zoom is cleared before each
  // change of image.
  const step = useStableCallback((by: 1 | -1) => {
    zoom.reset();
    onStep(by);
  });
  // The zoom needs step for its swipes, and step needs the zoom. This works because step reads the
  // variable only when called, after the first render has set it. The initialiser creates one zoom
  // for the life of the lightbox.
  const [zoom] = useState((): ReturnType<typeof createLightboxZoom> => createLightboxZoom(step));
  // In the image's transform the rightmost part applies first: the picture is turned, then scaled,
  // then moved. So x and y are screen pixels, unaffected by scale or angle.
  const { scale, x, y } = useStore(zoom);

  // The equals sign counts as plus, because on many keyboards both share a key and plus alone
  // would need Shift.
  const onKey = useStableCallback((event: KeyboardEvent) => {
    const { key } = event;
    if (key === 'Escape') onClose();
    else if (key === 'ArrowLeft' || key === 'ArrowRight') step(key === 'ArrowLeft' ? -1 : 1);
    else if (key === '+' || key === '=' || key === '-') zoom.step(key === '-' ? -1 : 1);
    else if (key === 'Tab') keepFocusInside(event, dialog.current);
  });
  // Focus starts on the first button, which closes the dialog. Keys are heard on the document, so
  // they work even when focus has left the buttons.
  useEffect(() => {
    const area = viewport.current;
    if (!area) return;
    const onWheel = (event: WheelEvent) => {
      event.preventDefault();
      const { left, top, width, height } = area.getBoundingClientRect();
      // Measured from the middle of the viewport, about which CSS scales the image. In a viewport
      // 800 wide starting at 0, a pointer at 500 gives x = 100.
      const at = { x: event.clientX - left - width / 2, y: event.clientY - top - height / 2 };
      // A purely sideways scroll has a deltaY of 0 and must not count as zooming out.
      if (event.deltaY !== 0) zoom.wheel(event.deltaY < 0 ? 1 : -1, at);
    };
    dialog.current?.querySelector('button')?.focus();
    document.addEventListener('keydown', onKey);
    // React's own wheel listener is passive and could not keep the page from scrolling.
    area.addEventListener('wheel', onWheel, { passive: false });
    return () => {
      document.removeEventListener('keydown', onKey);
      area.removeEventListener('wheel', onWheel);
    };
  }, [zoom, onKey]);

  const control = (name: string, content: ReactNode, onClick: () => void, className?: string) => (
    <button type="button" aria-label={name} className={className} onClick={onClick}>
      {content}
    </button>
  );
  // A cancelled pointer ends like a lifted one; otherwise the zoom would go on counting it as
  // down.
  const release = (event: PointerEvent) => zoom.up(event.pointerId, pointOf(event));
  return (
    <BodyPortal>
      <div
        ref={dialog}
        role="dialog"
        aria-modal
        aria-label={`${label || 'Attachment'} full screen`}
        className="tamsel-lightbox"
      >
        {control('Close full screen', <Glyph path={X_PATH} />, onClose, 'close')}
        <div
          ref={viewport}
          className="viewport"
          style={{ cursor: scale > 1 ? 'grab' : 'default' }}
          onPointerDown={(event) => {
            // Keeps the moves and the release coming to the viewport even when a drag ends outside
            // it.
            event.currentTarget.setPointerCapture(event.pointerId);
            zoom.down(event.pointerId, pointOf(event));
          }}
          onPointerMove={(event) => zoom.move(event.pointerId, pointOf(event))}
          onPointerUp={release}
          onPointerCancel={release}
        >
          <img
            src={url}
            alt={label || 'Expanded attachment'}
            draggable={false}
            style={{ transform: `translate(${x}px, ${y}px) scale(${scale}) rotate(${degrees}deg)` }}
          />
        </div>
        <div className="row">
          {control('Previous attachment', <Glyph path={CHEVRON_LEFT} />, () => step(-1))}
          {control('Rotate left', '↶', () => onRotate(-90))}
          {control('Zoom out', '−', () => zoom.step(-1))}
          <output>{Math.round(scale * 100)}%</output>
          {control('Zoom in', '+', () => zoom.step(1))}
          {control('Rotate right', '↷', () => onRotate(90))}
          {control('Next attachment', <Glyph path={CHEVRON_RIGHT} />, () => step(1))}
        </div>
      </div>
    </BodyPortal>
  );
}
