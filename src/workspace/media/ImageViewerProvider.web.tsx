import type { ReactNode } from 'react';
import type { RenderMedia, ViewerImage } from './renderMedia';

interface ImageViewerProviderProps {
  images: readonly ViewerImage[];
  renderMedia?: RenderMedia | undefined;
  children?: ReactNode;
}

// In a browser each gallery has a lightbox of its own, so the phone's viewer and its gesture libraries stay out.
export const useImageViewer = (): ((path: string) => void) | undefined => undefined;
export const ImageViewerProvider = ({ children }: ImageViewerProviderProps) => children;
