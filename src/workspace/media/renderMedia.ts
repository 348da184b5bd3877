import type { ReactNode } from 'react';

/** Renders a fetched image for the full-screen viewer. */
export type RenderImage = (uri: string) => ReactNode;

/** The host's way to show an attachment: inline, or through `renderImage` inside the viewer. */
export type RenderMedia = (path: string, renderImage?: RenderImage) => ReactNode;

export interface ViewerImage {
  path: string;
  label: string;
}

/** A step through a list that goes on from its last entry to its first, and back. */
export const cycled = (position: number, step: 1 | -1, count: number): number => (position + step + count) % count;

/** The colour of texts and icons in the viewer, which is black in every theme. */
export const ON_STAGE = '#ffffff';
