// What route files share: conditions, and the shapes a route can have besides a plain screen.
import { type Href, Redirect, useLocalSearchParams } from 'expo-router';
import type { ComponentType } from 'react';
import { platformName } from '../platform/build';
import { isOrvoPhone } from '../server/variant';

/** A screen that only the browser front end shows; the phone goes to the worklist instead. */
export function BrowserOnly({ Screen }: { Screen: ComponentType }) {
  return platformName() === 'web' ? <Screen /> : <Redirect href="/worklist" />;
}

/** A screen for phones that can run the coding engines. */
export function EnginesOnly({ Screen }: { Screen: ComponentType }) {
  return isOrvoPhone() ? <Screen /> : <ToHome />;
}

// Paths of the phone that the browser front end does not have.
export const ToHome = () => <Redirect href="/" />;
export const ToCollection = () => <Redirect href="/collection" />;

/** Goes to another path with all parameters of the current route. */
export function RedirectWithParams({ pathname }: { pathname: string }) {
  const params = useLocalSearchParams();
  return <Redirect href={{ pathname, params } as unknown as Href} />;
}
