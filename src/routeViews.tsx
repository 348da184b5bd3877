// What route files share: conditions, and the shapes a route can have besides a plain screen.
import { type Href, Redirect, useLocalSearchParams } from 'expo-router';
import type { ComponentType } from 'react';
import { platformName } from './platform/build';

/** A screen that only the browser front end shows; the phone goes to the worklist instead. */
export function BrowserOnly({ Screen }: { Screen: ComponentType }) {
  return platformName() === 'web' ? <Screen /> : <Redirect href="/worklist" />;
}

/** Goes to another path with all parameters of the current route. */
export function RedirectWithParams({ pathname }: { pathname: string }) {
  const params = useLocalSearchParams();
  return <Redirect href={{ pathname, params } as unknown as Href} />;
}
