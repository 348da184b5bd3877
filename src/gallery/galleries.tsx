/** Pages without a path of their own, to be looked at: every control and every sheet in its states. */
import { type ComponentType, lazy, type ReactNode, Suspense, useEffect } from 'react';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { hideSplash } from '../platform/screen';

const GALLERIES: Readonly<Record<string, ComponentType>> = {
  kit: lazy(async () => ({ default: (await import('./KitGallery')).Gallery })),
  shell: lazy(async () => ({ default: (await import('./ShellGallery')).ShellGallery })),
};

/** `/phone/app/?gallery=kit` shows one of them in the place of the app. */
export function GalleryOrApp({ children }: { children: ReactNode }) {
  const Gallery = GALLERIES[new URLSearchParams(location.search).get('gallery') ?? ''];
  const isAsked = Gallery !== undefined;
  useEffect(() => {
    if (isAsked) void hideSplash();
  }, [isAsked]);
  if (!Gallery) return children;
  return (
    <SafeAreaProvider>
      <Suspense>
        <Gallery />
      </Suspense>
    </SafeAreaProvider>
  );
}
