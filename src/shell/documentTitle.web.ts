import { usePathname } from 'expo-router';
import { useEffect } from 'react';
import { isDemoServer } from '../accounts/accountServer';
import { withDemoPrefix } from './demoTitle';

/** Titles the browser's tab and marks the public demo there, also after the router has set another title. */
export function useDemoDocumentTitle(title?: string): void {
  const pathname = usePathname();
  // biome-ignore lint/correctness/useExhaustiveDependencies: each page can bring a title of its own
  useEffect(() => {
    const shown = title ?? document.title;
    document.title = isDemoServer(window.location.origin) ? withDemoPrefix(shown) : shown;
  }, [pathname, title]);
}
