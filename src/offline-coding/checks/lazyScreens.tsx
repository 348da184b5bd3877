// Few users ever open these screens, and they bring the editor and the engines' samples along.
import { type ComponentType, lazy, Suspense } from 'react';
import { FullSpinner } from '../../kit/phone/stateViews';

function lazyScreen(load: () => Promise<ComponentType>): ComponentType {
  const Loaded = lazy(async () => ({ default: await load() }));
  return () => (
    <Suspense fallback={<FullSpinner />}>
      <Loaded />
    </Suspense>
  );
}

export const DorisDemo = lazyScreen(async () => (await import('./DorisDemo')).DorisDemo);
export const EngineCheck = lazyScreen(async () => (await import('./EngineCheck')).EngineCheck);
