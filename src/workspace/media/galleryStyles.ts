// The browser's gallery needs hover and focus rules, which inline styles can't hold.
import { ui } from '../../kit/theme/theme';
import type { WebPalette } from '../../kit/theme/webPalette';
import { PAGE_FONT } from './browserMedia';

/**
 * Builds one stylesheet for the gallery and the lightbox from the palette. Rules common to both
 * come first through :is(), and the more specific ones after them override borders, padding and
 * colours. The lightbox takes its text and focus colours from the dark theme, since its backdrop
 * is nearly black in either theme. Pictures in the gallery leave vertical panning to the browser,
 * so the page still scrolls, while the lightbox's viewport takes over all touches. A turned
 * picture gets a square box, so that it fits at any quarter turn. Arrows are 44 pixels high, hence
 * the 22 in their centring.
 */
export const galleryCss = (c: WebPalette): string => `
.tamsel-gallery, .tamsel-lightbox { display: flex; flex-direction: column; gap: 8px; font: ${PAGE_FONT}; }
.tamsel-gallery { width: 100%; min-width: 0; color: ${c.text}; }
:is(.tamsel-gallery, .tamsel-lightbox) button {
  display: inline-flex; align-items: center; justify-content: center; flex: none; box-sizing: border-box;
  min-width: 44px; min-height: 44px; padding: 0 12px; border: 1px solid ${c.border}; border-radius: 6px;
  font: inherit; font-weight: 600; color: ${c.primary}; background: ${c.card}; cursor: pointer;
}
:is(.tamsel-gallery, .tamsel-lightbox) button:hover { filter: brightness(1.08); }
:is(.tamsel-gallery, .tamsel-lightbox) button:focus-visible { outline: 2px solid ${c.primary}; outline-offset: 2px; }
:is(.tamsel-gallery, .tamsel-lightbox) .row { display: flex; flex-wrap: wrap; align-items: center; gap: 8px; }
.tamsel-gallery .badge { padding: 2px 10px; border-radius: 12px; font-weight: 600; color: ${c.onBar}; background: ${c.bar}; }
.tamsel-gallery .counter { margin-left: auto; color: ${c.textMuted}; }
.tamsel-gallery .notice {
  margin: 0; padding: 8px 12px; border: 1px solid ${c.warnBorder}; border-radius: 6px;
  color: ${c.warnText}; background: ${c.warnBg};
}
.tamsel-gallery .viewer {
  position: relative; display: flex; align-items: center; justify-content: center; overflow: hidden;
  min-height: 96px; padding: 8px; border: 1px solid ${c.border}; border-radius: 8px; background: ${c.viewerBg};
}
.tamsel-gallery .viewer.beside-arrows { padding-inline: 60px; }
.tamsel-gallery button.picture { flex: initial; padding: 0; border: 0; background: none; cursor: zoom-in; }
.tamsel-gallery .picture img { display: block; max-width: 100%; max-height: min(62vh, 560px); touch-action: pan-y; }
.tamsel-gallery .picture img.turned { width: min(62vh, 560px); aspect-ratio: 1; object-fit: contain; }
.tamsel-gallery button.arrow {
  position: absolute; top: calc(50% - 22px); padding: 0; border: 0; border-radius: 22px;
  color: ${c.onBar}; background: ${c.bar};
}
.tamsel-gallery .thumbnails { margin: 0; padding: 0; list-style: none; }
.tamsel-gallery .thumbnails button { width: 64px; height: 64px; padding: 0; overflow: hidden; }
.tamsel-gallery .thumbnails button[aria-current='true'] { border: 3px solid ${c.primary}; }
.tamsel-gallery .thumbnails img { width: 100%; height: 100%; object-fit: cover; }
.tamsel-lightbox {
  position: fixed; inset: 0; z-index: 2147483647; padding: 12px;
  color: ${ui.dark.foreground}; background: rgba(0, 0, 0, 0.94);
}
.tamsel-lightbox button:focus-visible { outline-color: ${ui.dark.ring}; }
.tamsel-lightbox button.close {
  position: absolute; top: 12px; right: 12px; z-index: 1; padding: 0; border-radius: 22px;
  color: ${c.closeText}; background: ${c.closeBg};
}
.tamsel-lightbox .viewport { flex: 1; min-height: 0; overflow: hidden; touch-action: none; user-select: none; }
.tamsel-lightbox .viewport img { display: block; width: 100%; height: 100%; object-fit: contain; }
.tamsel-lightbox .row { justify-content: center; gap: 4px; }
.tamsel-lightbox .row button { padding: 0; font-size: 20px; }
.tamsel-lightbox output { min-width: 44px; text-align: center; font-variant-numeric: tabular-nums; }
`;
