/*
 * Remembers which path is open full screen and passes the opener down through a context. When a
 * descendant calls it with a path, the provider finds the image's index and mounts the viewer next
 * to its children; closing clears the path. Without renderMedia the context holds undefined, so
 * descendants can tell that there is no viewer.
 */
import { createContext, lazy, type ReactNode, Suspense, useContext, useState } from 'react';
import type { RenderMedia, ViewerImage } from './renderMedia';

// The libraries for gestures and animations are large and come only with the viewer.
const ImageViewer = lazy(async () => ({ default: (await import('./ImageViewer')).ImageViewer }));

const OpenerContext = createContext<((path: string) => void) | undefined>(undefined);

/** Opens the full-screen viewer on a path; undefined where there is no viewer. */
export const useImageViewer = () => useContext(OpenerContext);

interface ImageViewerProviderProps {
  images: readonly ViewerImage[];
  renderMedia?: RenderMedia | undefined;
  children?: ReactNode;
}

export function ImageViewerProvider({ images, renderMedia, children }: ImageViewerProviderProps) {
  const paths = images.map(({ path }) => path).join('|');
  const [knownPaths, setKnownPaths] = useState(paths);
  const [opened, setOpened] = useState<string>();
  // Setting state during the render makes React start it over before the children are rendered, so
  // a viewer opened on the old images never appears over a new list.
  if (paths !== knownPaths) {
    setKnownPaths(paths);
    setOpened(undefined);
  }
  // A path missing from the list gives -1; the viewer then gets that image alone, at index 0.
  const start = images.findIndex(({ path }) => path === opened);
  return (
    <OpenerContext value={renderMedia && setOpened}>
      {children}
      {renderMedia && opened !== undefined && (
        <Suspense>
          <ImageViewer
            images={start >= 0 ? images : [{ path: opened, label: '' }]}
            start={Math.max(0, start)}
            renderMedia={renderMedia}
            onClose={() => setOpened(undefined)}
          />
        </Suspense>
      )}
    </OpenerContext>
  );
}
